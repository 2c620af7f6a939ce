#include "loop/faults.h"

#include "base/log.h"
#include "base/reports.h"

#include <exception>

namespace loop {

void Faults::contain(const std::function<void()>& step) {
    try {
        step();
    } catch (const std::exception& error) {
        note(error.what());
    } catch (...) {
        note("an unknown exception");
    }
}

void Faults::note(const std::string& text) {
    constexpr std::size_t most = 100;  // a text may hold a number that changes each time
    if (known_.size() >= most || !known_.insert(text).second) return;
    log_error("[LOOP] A step failed, going on without it: {}", text);
    file_report({.message = "Telemetry loop step failed: " + text});
}

}
