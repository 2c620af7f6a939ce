/*
 * Measures how long pages wait for their commands and files a report when that is too long.
 * SlowCalls covers a fixed list of names: begin numbers and stamps a call, and end compares the
 * clock with that stamp. The session statistics have a second, stricter check that tells waiting
 * from querying.
 */
#include "commands/timing.h"

#include "base/log.h"
#include "base/reports.h"

#include <algorithm>
#include <array>

namespace commands {
namespace {

// Must be spelled as the commands are registered: a name that is not found here is simply not
// timed.
constexpr std::array<std::string_view, 12> timed{
    "get_audio_output_devices",
    "get_audio_input_devices",
    "connect_to_game",
    "reload_acc_broadcasting",
    "get_telemetry",
    "restore_overlay_windows",
    "set_overlay_layout",
    "clear_overlay_layout",
    "get_config",
    "get_session_stats",
    "frontend_log",
    "update_config",
};
constexpr std::int64_t slow_ms = 1000;

// Cuts off fractions, so 1000.9 ms counts as 1000 and is not over a limit of 1000. A clock that
// went back gives 0.
std::int64_t milliseconds_between(Instant from, Instant to) {
    return std::max<std::int64_t>(0,
                                  std::chrono::duration_cast<std::chrono::milliseconds>(to - from).count());
}

}

std::optional<SlowCalls::Call> SlowCalls::begin(std::string_view command) {
    if (std::ranges::find(timed, command) == timed.end()) return std::nullopt;
    const Instant now = clock_->now();
    // Held until the return, so two calls cannot get the same number and first is the start of
    // call 1.
    const auto count = count_.lock();
    if (++count->calls == 1) count->first = now;
    return Call{command, count->calls, now};
}

void SlowCalls::end(const Call& call) {
    const Instant now = clock_->now();
    const std::int64_t took = milliseconds_between(call.start, now);
    if (took <= slow_ms) return;
    // The lock ends with this statement and is not held while logging and reporting.
    const Instant first = count_.lock()->first;
    LogTarget{"corvex_lumora_lib::ipc_tracing"}.info("[IPC] {} took {}ms (slow)", call.command, took);
    Report report{.level = Report::Level::warning,
                  .message = fmt::format("Slow call from a page: {} took {}ms (call #{})", call.command, took,
                                         call.number)};
    report.tag("slow_ipc", "true").tag("ipc_command", std::string(call.command));
    report.extra("call_number", std::to_string(call.number)).extra("duration_ms", std::to_string(took));
    report.extra("since_startup_ms", std::to_string(milliseconds_between(first, now)));
    file_report(report);
}

void report_slow_session_stats(Instant start, Instant locked, Instant done) {
    constexpr std::int64_t slow_in_all_ms = 100, slow_part_ms = 50;
    const std::int64_t took = milliseconds_between(start, done);
    if (took <= slow_in_all_ms) return;
    const std::int64_t lock = milliseconds_between(start, locked), query = milliseconds_between(locked, done);
    Report report{.level = Report::Level::warning,
                  .message = fmt::format("Slow IPC: get_session_stats took {}ms (lock: {}ms, query: {}ms)",
                                         took, lock, query)};
    report.tag("ipc_command", "get_session_stats").tag("slow_ipc", "true");
    // The lock is tested first: 60 ms of lock and 70 ms of query give "lock_contention". Cut
    // fractions can leave both parts at 50 in a total of 101, as with 50.9 and 50.9, and then
    // there is no tag.
    if (std::max(lock, query) > slow_part_ms)
        report.tag("bottleneck", lock > slow_part_ms ? "lock_contention" : "slow_query");
    report.extra("elapsed_ms", std::to_string(took)).extra("lock_time_ms", std::to_string(lock));
    // A constant, because the caller returns before timing when there is no session.
    report.extra("query_time_ms", std::to_string(query)).extra("has_session", "true");
    file_report(report);
}

}
