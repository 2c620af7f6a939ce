#pragma once
#include "base/clock.h"
#include "base/guarded.h"

#include <cstdint>
#include <optional>
#include <string_view>

namespace commands {

// Times the commands that a driver waits for. One that takes more than a second leaves a log line and a
// report.
class SlowCalls {
public:
    struct Call {
        std::string_view command;
        std::uint64_t number = 0;  // of all timed calls, from 1
        Instant start;
    };

    explicit SlowCalls(const Clock& clock) : clock_(&clock) {}

    [[nodiscard]] std::optional<Call> begin(std::string_view command);  // none: this one is not timed
    void end(const Call& call);

private:
    struct Count {
        std::uint64_t calls = 0;
        Instant first;  // the start of call 1
    };
    const Clock* clock_;
    Guarded<Count> count_;
};

// The pages ask for the statistics of the running session again and again: when that is slow, a report says
// whether the read handle was busy or the query took long.
void report_slow_session_stats(Instant start, Instant locked, Instant done);

}
