/*
 * Decides from two counters, the heartbeat and the profiler's ticks, whether the telemetry loop
 * still moves. A thread sleeps, then calls look(), which compares both with what the previous look
 * kept and counts the looks without progress in a row. That count gives the frozen time and
 * triggers report(), which condenses the profiler's figures into a short ranking and a timeline.
 * The watchdog only reads what it shares with the loop; its own counts belong to the one thread
 * that runs it.
 */
#include "loop/watchdog.h"

#include "base/log.h"
#include "base/record/json.h"
#include "base/reports.h"
#include "base/threads.h"
#include "telemetry/loop_stage.h"

#include <algorithm>
#include <utility>

namespace loop {

using namespace std::chrono_literals;
using telemetry::loop_stage_name;

namespace {

constexpr std::chrono::seconds between_looks = 3s;

struct SlowOp {
    std::string op;
    std::uint64_t start_ms = 0, duration_ms = 0;
};
// Lists the fields by hand: one added to the struct is left out here until it is named too.
constexpr auto description(Of<SlowOp>) {
    return record("SlowOp", field<&SlowOp::op>(), field<&SlowOp::start_ms>(), field<&SlowOp::duration_ms>());
}

struct WorstOp {
    std::string op;
    std::uint64_t max_ms = 0, avg_micros = 0, count = 0;
};
constexpr auto description(Of<WorstOp>) {
    return record("WorstOp", field<&WorstOp::op>(), field<&WorstOp::max_ms>(), field<&WorstOp::avg_micros>(),
                  field<&WorstOp::count>());
}

std::vector<SlowOp> slow_ops(const Profiler& profiler) {
    std::vector<SlowOp> ops;
    for (const Profiler::SlowStage& slow : profiler.slow_stages())
        ops.push_back({std::string(loop_stage_name(slow.stage)), slow.start_ms, slow.duration_us / 1000});
    return ops;
}

// The slowest first; of equal ones that which comes first in the loop's numbers.
std::vector<WorstOp> worst_ops(const Profiler& profiler) {
    constexpr std::size_t most = 10;
    std::vector<WorstOp> ops;
    const auto totals = profiler.totals();
    std::vector<std::size_t> order;
    for (std::size_t stage = 0; stage < totals.size(); ++stage)
        if (totals[stage].count > 0) order.push_back(stage);
    // Sorts by microseconds, before the division below drops the rest: stages with 1900 and 1200
    // both show 1 ms, yet the first stays ahead. Stages that never ran were left out above, so the
    // average never divides by zero.
    std::ranges::stable_sort(order, std::greater(), [&](std::size_t stage) { return totals[stage].max_us; });
    for (const std::size_t stage : order) {
        if (ops.size() == most) break;
        const Profiler::StageTotals& total = totals[stage];
        ops.push_back({std::string(loop_stage_name(stage)), total.max_us / 1000, total.total_us / total.count,
                       total.count});
    }
    return ops;
}

// Gives 0 when no start is noted or the start lies after the clock value read here, as the
// unsigned subtraction would wrap to a huge number. A start at 2'000'000'000 ns and a present of
// 8'500'000'000 give 6500.
std::uint64_t current_stage_ms(const Profiler& profiler) {
    const std::uint64_t started = profiler.stage_started_ns(), now = profiler.now_ns();
    return started == 0 || now < started ? 0 : (now - started) / 1'000'000;
}

}

void Watchdog::look() {
    const std::uint64_t heartbeat = heartbeat_, ticks = profiler_.ticks();
    // Progress of either counter is enough. A heartbeat of 0 counts as moving, so no stall is
    // counted before the first beat.
    const bool moves =
        heartbeat == 0 || std::exchange(last_heartbeat_, heartbeat) != heartbeat || ticks > last_ticks_;
    last_ticks_ = ticks;
    if (moves) {
        stalled_looks_ = 0;
        return;
    }
    ++stalled_looks_;
    const std::uint64_t frozen_s = stalled_looks_ * std::uint64_t{between_looks.count()};
    log_info(
        "[WATCHDOG] Telemetry loop frozen for {}s! heartbeat={} should_coach={} current_op={} "
        "current_op_ms={} "
        "iter_count={} max_iter_ms={} slow_iters={}",
        frozen_s, heartbeat, hot_lap_.load(), loop_stage_name(profiler_.current_stage()),
        current_stage_ms(profiler_), ticks, profiler_.max_tick_interval_us() / 1000, profiler_.late_ticks());
    // Equality, not "at least": a freeze of 12 s is logged at 3, 6, 9 and 12 but reported only at
    // 6. Any progress resets the count, so a later freeze is reported anew.
    if (stalled_looks_ == 2) report(frozen_s);
}

void Watchdog::report(std::uint64_t frozen_s) const {
    const std::vector<WorstOp> worst = worst_ops(profiler_);
    // The culprit is the stage with the longest single run so far, which need not be the current
    // one.
    const WorstOp culprit = worst.empty() ? WorstOp{.op = "unknown"} : worst.front();
    const std::string current(loop_stage_name(profiler_.current_stage()));
    const std::uint64_t current_ms = current_stage_ms(profiler_);
    // The fixed fingerprint groups the reports although the numbers in their messages differ.
    Report report{.message = fmt::format(
                      "Telemetry loop frozen {}s - culprit: {} (max {}ms), current: {} ({}ms), iter={}",
                      frozen_s, culprit.op, culprit.max_ms, current, current_ms, profiler_.ticks()),
                  .fingerprint = {"telemetry-loop-frozen"}};
    report.tag("freeze_type", "telemetry_loop")
        .tag("should_coach", hot_lap_ ? "true" : "false")
        .tag("culprit_op", culprit.op)
        .tag("current_op", current)
        .extra("heartbeat", to_json(heartbeat_.load()))
        .extra("frozen_seconds", to_json(frozen_s))
        .extra("current_op_duration_ms", to_json(current_ms))
        .extra("iteration_count", to_json(profiler_.ticks()))
        .extra("max_iteration_duration_ms", to_json(profiler_.max_tick_interval_us() / 1000))
        .extra("slow_iteration_count", to_json(profiler_.late_ticks()))
        .extra("culprit_max_duration_ms", to_json(culprit.max_ms))
        .extra("slow_ops_timeline", to_json(slow_ops(profiler_)))
        .extra("worst_ops_histogram", to_json(worst));
    file_report(report);
    log_info("[WATCHDOG] Reported freeze to Sentry - culprit={} ({}ms), current={}", culprit.op,
             culprit.max_ms, current);
}

std::jthread start_watchdog(Watchdog watchdog) {
    // The thread owns this copy, mutable because look() updates its counts. The profiler and both
    // atomics are held by reference and must outlive the thread.
    return start_thread("loop-watchdog", [watchdog](const std::stop_token& stop) mutable {
        while (sleep_unless_stopped(stop, between_looks)) watchdog.look();
    });
}

}
