#pragma once
#include "base/clock.h"
#include "base/record/json.h"
#include "base/reports.h"

#include <map>
#include <string>
#include <vector>

namespace app {

// What happened before a report, for whoever reads it.
struct Breadcrumb {
    double timestamp = 0;  // Unix seconds
    std::string category, level = "error", message;
};
constexpr auto description(Of<Breadcrumb>) {
    using B = Breadcrumb;
    return record("Breadcrumb", field<&B::timestamp>(), field<&B::category>(), field<&B::level>(),
                  field<&B::message>());
}

// What stays on every report from now on.
struct ReportScope {
    std::map<std::string, std::string> tags;
    std::map<std::string, JsonText> extra;
    std::vector<Breadcrumb> breadcrumbs;  // the newest hundred
};

// Failures that are known by their text leave in the scope what helps to find their cause. True: the program
// should simply end, without a report.
bool explain_failure(const Report& failure, WallTime now, ReportScope& scope);

// The end of a long text goes, between two characters.
[[nodiscard]] std::string cut_backtrace(std::string text);

}
