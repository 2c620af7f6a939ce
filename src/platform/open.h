#pragma once
#include "base/result.h"

#include <string>

namespace platform {

// With the user's own program for it. Neither ever goes through a command line.
Result<> open_url(const std::string& url);
// The folder in the file manager, with the file marked.
Result<> show_in_folder(const std::string& path);

}
