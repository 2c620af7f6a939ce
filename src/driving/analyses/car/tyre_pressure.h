#pragma once
#include "driving/analyses/car/wheel_history.h"
#include "driving/readings/hot_pressures.h"
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <map>
#include <optional>
#include <string>

namespace driving {

struct DrivingSnapshot;

// Hot tyre pressures outside their window, uneven ones, and a tyre that loses air.
struct TyrePressure {
    void observe(const Tick& tick);
    void judge(const Tick& tick, Lines& lines);
    void publish(const Tick& tick, DrivingSnapshot& snapshot) const;

private:
    struct Found {
        std::string what;
        coaching::CoachingMessage line;
        bool is_urgent = false;
    };
    [[nodiscard]] std::optional<Found> about_leak(const Tick& tick) const;
    [[nodiscard]] std::optional<Found> about_level(const Tick& tick) const;
    void tell(const Tick& tick, Found found, Lines& lines);
    [[nodiscard]] Cooldown& told(const std::string& what);

    WheelHistory history_;  // psi, since the last stop
    std::optional<PressureWindows> windows_;
    bool has_news_ = false;
    bool wet_ = false;
    bool is_called_in_ = false;             // with a puncture
    Cooldown line_{300}, offer_{15};        // until the queue has room for it
    std::map<std::string, Cooldown> told_;  // by what was found
};

}
