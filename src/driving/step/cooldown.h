#pragma once
#include <optional>

namespace driving {

// How long an analysis keeps quiet after a line. Times are those of Tick::now, which starts again with each
// connection: a clock that went back makes it due.
//
//     if (hot.is_due(tick.now)) { lines.add({...}); hot.start(tick.now); }
struct Cooldown {
    double seconds = 0;
    std::optional<double> started = {};

    // `factor`: of the tier, where the user's choice of intensity counts.
    [[nodiscard]] bool is_due(double now, double factor = 1) const {
        return !started || now < *started || now - *started >= seconds * factor;
    }
    void start(double now) { started = now; }
};

}
