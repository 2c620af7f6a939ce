#pragma once
#include <atomic>
#include <chrono>

// A point of the monotonic clock. Whatever measures durations uses these and nothing else.
using Instant = std::chrono::steady_clock::time_point;
using WallTime = std::chrono::system_clock::time_point;
using Seconds = std::chrono::duration<double>;

inline double seconds_between(Instant from, Instant to) { return Seconds(to - from).count(); }

// Whoever needs the time is handed a clock, so that a test can move it.
class Clock {
public:
    virtual ~Clock() = default;
    [[nodiscard]] virtual Instant now() const = 0;
    [[nodiscard]] virtual WallTime wall_now() const = 0;
};

class SystemClock final : public Clock {
public:
    [[nodiscard]] Instant now() const override { return std::chrono::steady_clock::now(); }
    [[nodiscard]] WallTime wall_now() const override { return std::chrono::system_clock::now(); }
};

// Stands still until it is told to move. Starts well above zero, so that "an hour ago" can be expressed.
class ManualClock final : public Clock {
public:
    explicit ManualClock(WallTime wall = WallTime(std::chrono::seconds(1'773'480'605))) : wall_start_(wall) {}

    void advance(std::chrono::nanoseconds by) { elapsed_ += by.count(); }
    [[nodiscard]] Instant now() const override {
        return Instant(std::chrono::hours(1000) + std::chrono::nanoseconds(elapsed_.load()));
    }
    [[nodiscard]] WallTime wall_now() const override {
        return wall_start_
               + std::chrono::duration_cast<WallTime::duration>(std::chrono::nanoseconds(elapsed_.load()));
    }

private:
    WallTime wall_start_;
    std::atomic<std::int64_t> elapsed_ = 0;
};
