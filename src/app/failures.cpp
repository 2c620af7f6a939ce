#include "app/failures.h"

#include "base/throw_site.h"

#include <fmt/core.h>

#include <algorithm>
#include <array>

namespace app {
namespace {

struct KnownFailure {
    std::array<std::string_view, 2> texts;  // one of them
    std::string_view kind, category, heading, likely_cause;
    bool has_backtrace = false;
};
constexpr std::array<KnownFailure, 2> known_failures{{
    {.texts = {"HRESULT(0x80004001)", "Not implemented"},
     .kind = "hresult_e_notimpl",
     .category = "panic.hresult",
     .heading = "[STARTUP] HRESULT E_NOTIMPL panic detected",
     .likely_cause = "A Windows API call answered E_NOTIMPL at start-up. This edition of Windows probably "
                     "lacks a WinRT API."},
    {.texts = {"comparison function does not correctly implement"},
     .kind = "sort_total_order",
     .category = "panic.sort",
     .heading = "[FAILURE] A sort met a contradictory order, backtrace below",
     .likely_cause = "A sort was given a contradictory order. A list of numbers probably holds a NaN. The "
                     "extra data has the backtrace.",
     .has_backtrace = true},
}};

bool speaks_of(const std::string& message, std::string_view text) {
    return !text.empty() && message.find(text) != std::string::npos;
}

void explain(const KnownFailure& known, const std::string& message, WallTime now, ReportScope& scope) {
    constexpr std::size_t most_breadcrumbs = 100;
    fmt::print(stderr, "{}: {}\n", known.heading, message);
    scope.tags["panic.kind"] = known.kind;
    scope.extra["panic.message"].text = json_quoted(message);
    if (known.has_backtrace) {
        const std::string calls = calls_to_throw();
        fmt::print(stderr, "{}\n", calls);
        scope.extra["panic.backtrace_forced"].text = json_quoted(cut_backtrace(calls));
    }
    if (scope.breadcrumbs.size() == most_breadcrumbs) scope.breadcrumbs.erase(scope.breadcrumbs.begin());
    scope.breadcrumbs.push_back({.timestamp = Seconds(now.time_since_epoch()).count(),
                                 .category = std::string(known.category),
                                 .message = std::string(known.likely_cause)});
}

}

bool explain_failure(const Report& failure, WallTime now, ReportScope& scope) {
    if (speaks_of(failure.message, "cannot move state from Destroyed")) {
        fmt::print(stderr, "[SHUTDOWN] Caught a shutdown race of the window toolkit, exiting cleanly\n");
        return true;
    }
    for (const KnownFailure& known : known_failures)
        if (std::ranges::any_of(known.texts,
                                [&](std::string_view text) { return speaks_of(failure.message, text); }))
            explain(known, failure.message, now, scope);
    return false;
}

std::string cut_backtrace(std::string text) {
    constexpr std::size_t longest = 16'000;
    if (text.size() <= longest) return text;
    std::size_t end = longest;
    while (end > 0 && (static_cast<unsigned char>(text[end]) & 0xC0) == 0x80) --end;
    text.resize(end);
    return text + "\n... (truncated)";
}

}
