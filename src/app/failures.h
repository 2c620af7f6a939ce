#pragma once
#include "base/reports.h"

#include <string>

namespace app {

// Failures that are known by their text get their own tag, what helps to find their cause, or an end without
// fuss. True: the program should simply end, without a report.
bool explain_failure(Report& report);

// The end of a long text goes, between two characters.
[[nodiscard]] std::string cut_backtrace(std::string text);

}
