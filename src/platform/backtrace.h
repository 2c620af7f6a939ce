#pragma once
#include <string>

namespace platform {

// The calls that led here, a line each.
[[nodiscard]] std::string backtrace();

}
