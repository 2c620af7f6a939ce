#pragma once
#include <optional>

namespace driving {

// How long an analysis keeps quiet after a line. Times are those of Tick::now, which starts again with each
// connection: a clock that went back makes it due.
//
//     if (hot.start_if_due(tick.now)) lines.add({...});
struct Cooldown {
    double seconds = 0;
    std::optional<double> started = {};

    // `factor`: of the tier, where the user's choice of intensity counts.
    [[nodiscard]] bool is_due(double now, double factor = 1) const {
        return !started || now < *started || now - *started >= seconds * factor;
    }
    void start(double now) { started = now; }
    [[nodiscard]] bool start_if_due(double now, double factor = 1) {
        const bool due = is_due(now, factor);
        if (due) start(now);
        return due;
    }
};

}
