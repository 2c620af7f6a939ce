#include "base/profiler.h"

#include <algorithm>
#include <limits>

std::uint64_t Profiler::now_ns() const {
    return static_cast<std::uint64_t>(std::chrono::nanoseconds(clock_.now() - epoch_).count());
}

void Profiler::begin_stage(std::size_t stage) {
    const std::uint64_t now = now_ns();
    const std::uint64_t started = stage_started_ns_.exchange(now);
    const std::uint64_t ended = current_stage_.exchange(stage);
    if (ended == 0 || ended >= most_stages) return;
    const std::uint64_t us = std::min<std::uint64_t>((now - std::min(started, now)) / 1000,
                                                     std::numeric_limits<std::uint32_t>::max());
    const auto duration = static_cast<std::uint32_t>(us);
    totals_.try_with([&](auto& totals) {
        StageTotals& stage_totals = totals[ended];
        stage_totals.total_us += us;
        stage_totals.count += 1;
        stage_totals.max_us = std::max(stage_totals.max_us, duration);
    });
    if (duration < slow_us) return;
    slow_.try_with([&](auto& slow) {
        if (slow.size() == most_slow_entries) slow.pop_front();
        slow.push_back({ended, started / 1'000'000, duration});
    });
}

void Profiler::begin_tick() {
    const std::uint64_t now = now_ns();
    const std::uint64_t last = last_tick_ns_.exchange(now);
    const bool first = ticks_.fetch_add(1) == 0;
    if (first) return;
    const std::uint64_t interval_us = (now - std::min(last, now)) / 1000;
    if (interval_us > max_tick_interval_us_) max_tick_interval_us_ = interval_us;
    if (interval_us > late_threshold_us_) ++late_ticks_;
}

std::vector<Profiler::SlowStage> Profiler::slow_stages() const {
    return slow_.with([](const auto& slow) { return std::vector<SlowStage>(slow.begin(), slow.end()); });
}

std::array<Profiler::StageTotals, Profiler::most_stages> Profiler::totals() const {
    return totals_.with([](const auto& totals) { return totals; });
}
