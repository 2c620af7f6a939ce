#include "app/failures.h"

#include "base/record/json.h"
#include "platform/backtrace.h"

#include <fmt/core.h>

#include <array>

namespace app {
namespace {

enum class Action { end_quietly, name, name_with_backtrace };

struct KnownFailure {
    std::string_view text, tag;
    Action action;
};
constexpr std::array<KnownFailure, 4> known_failures{{
    // The window toolkit lost a race at shutdown
    {"cannot move state from Destroyed", "", Action::end_quietly},
    {"HRESULT(0x80004001)", "hresult_e_notimpl", Action::name},
    {"Not implemented", "hresult_e_notimpl", Action::name},
    // A comparison that a NaN contradicts
    {"comparison function does not correctly implement", "sort_total_order", Action::name_with_backtrace},
}};

}

bool explain_failure(Report& report) {
    for (const KnownFailure& known : known_failures) {
        if (report.message.find(known.text) == std::string::npos) continue;
        if (known.action == Action::end_quietly) {
            fmt::print(stderr, "[SHUTDOWN] Caught a shutdown race of the window toolkit, exiting cleanly\n");
            return true;
        }
        report.tag("panic.kind", std::string(known.tag)).extra("panic.message", json_quoted(report.message));
        if (known.action == Action::name_with_backtrace) {
            const std::string calls = platform::backtrace();
            fmt::print(stderr, "[FAILURE] A sort was given a contradictory order. Backtrace:\n{}\n", calls);
            report.extra("panic.backtrace_forced", json_quoted(cut_backtrace(calls)));
        } else {
            fmt::print(stderr, "[STARTUP] HRESULT E_NOTIMPL panic detected: {}\n", report.message);
        }
        break;
    }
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
