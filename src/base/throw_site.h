#pragma once
#include <string>

// Where the last exception of this thread was thrown, for whoever has caught it:
//
//     catch (const std::exception& error) { log_error("{} at {}", error.what(), place_of_throw()); }
[[nodiscard]] std::string place_of_throw();  // "src/loop/telemetry_loop.cpp:83"; "" when nobody knows
[[nodiscard]] std::string calls_to_throw();  // a line each, the innermost first
