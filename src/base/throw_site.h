#pragma once
#include <string>

// A catch clause that catches nothing, but sees each exception while the calls that led to it still stand. It
// comes first:
//
//     try { work(); }
//     catch (const ThrowSiteProbe&) {}
//     catch (const std::exception& error) { log_error("{} at {}", error.what(), place_of_throw()); }
struct ThrowSiteProbe {
    virtual ~ThrowSiteProbe();
};

// Of the exception that a ThrowSiteProbe saw last on this thread
[[nodiscard]] std::string place_of_throw();  // "src/loop/telemetry_loop.cpp:83"; "" when nobody knows
[[nodiscard]] std::string calls_to_throw();  // a line each, the innermost first
