#pragma once
#include "driving/session_figures.h"
#include "driving/step/cooldown.h"
#include "driving/step/lines.h"
#include "driving/step/tick.h"

#include <deque>
#include <map>
#include <optional>
#include <string>

namespace driving {

struct DrivingSnapshot;

// Hot tyre pressures outside their window, uneven ones, and a tyre that loses air.
struct TyrePressure {
    void judge(const Tick& tick, Lines& lines);
    void publish(const Tick& tick, DrivingSnapshot& snapshot) const;

private:
    using Window = SessionFigures::PressureWindow;
    [[nodiscard]] static Window window_of(names::GameKind game, bool wet);
    void follow_tyres(const Tick& tick);
    void tell(const Tick& tick, coaching::CoachingMessage line, Lines& lines);

    std::deque<telemetry::Wheels> samples_;  // psi, one a corner
    telemetry::Wheels highest_{};            // psi, of the settled ones
    bool wet_ = false;
    Cooldown line_{300};
    std::map<std::string, Cooldown> told_;  // by what was found
};

}
