#pragma once
#include "database/sqlite/connection.h"

#include <functional>

namespace database {

// Copies the rows of a table of a damaged file, with their ids, into the same table of another one. It reads
// past the indexes and goes on after pages that cannot be read. Answers whether it came over whole; an error
// is one of the new file.
Result<bool> copy_readable_rows(Connection& from, Connection& to, const std::string& table,
                                const std::function<bool()>& may_cross_holes);

}
