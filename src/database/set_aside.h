#pragma once
#include "base/clock.h"
#include "base/result.h"

#include <string>

namespace database {

// Moves a database file that cannot be read to a free name beside it, with its write-ahead log, which holds
// the rows that were written last. Answers with the new name. When it fails, everything is where it was.
Result<std::string> set_aside(const std::string& file, const Clock& clock);

}
