#pragma once
#include "base/clock.h"
#include "base/guarded.h"

#include <array>
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <memory>
#include <vector>

// Where the time of a loop goes. Written by the loop alone, which marks each stage as it begins; read by
// whoever watches it. Marking never waits.
class Profiler {
public:
    static constexpr std::size_t most_stages = 24;  // 0: no stage yet
    static constexpr std::size_t most_slow_entries = 64;
    static constexpr std::uint32_t slow_us = 500'000;

    struct SlowStage {
        std::uint64_t stage = 0, start_ms = 0;
        std::uint32_t duration_us = 0;
    };
    struct StageTotals {
        std::uint64_t total_us = 0, count = 0;
        std::uint32_t max_us = 0;
    };

    explicit Profiler(const Clock& clock, std::uint64_t late_threshold_us)
        : clock_(clock), epoch_(clock.now()), late_threshold_us_(late_threshold_us) {}

    // A stage lasts until the next one begins.
    void begin_stage(std::size_t stage);
    void begin_tick();

    [[nodiscard]] std::uint64_t now_ns() const;
    [[nodiscard]] std::uint64_t current_stage() const { return current_stage_; }
    [[nodiscard]] std::uint64_t stage_started_ns() const { return stage_started_ns_; }
    [[nodiscard]] std::uint64_t ticks() const { return ticks_; }
    [[nodiscard]] std::uint64_t max_tick_interval_us() const { return max_tick_interval_us_; }
    [[nodiscard]] std::uint64_t late_ticks() const { return late_ticks_; }
    [[nodiscard]] std::vector<SlowStage> slow_stages() const;  // oldest first
    [[nodiscard]] std::array<StageTotals, most_stages> totals() const;

private:
    const Clock& clock_;
    Instant epoch_;
    std::uint64_t late_threshold_us_;
    std::atomic<std::uint64_t> current_stage_ = 0, stage_started_ns_ = 0, ticks_ = 0, last_tick_ns_ = 0,
                               max_tick_interval_us_ = 0, late_ticks_ = 0;
    mutable Guarded<std::deque<SlowStage>> slow_;
    mutable Guarded<std::array<StageTotals, most_stages>> totals_;
};
