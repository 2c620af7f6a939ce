#pragma once
#include "driving/analyses/car/wheel_history.h"
#include "driving/session_figures.h"
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <array>
#include <optional>

namespace driving {

struct DrivingSnapshot;

// One side or one end of the car whose tyres run hotter than the others.
struct TyreBalance {
    void observe(const Tick& tick);
    void judge(const Tick& tick, Lines& lines);
    void publish(const Tick& tick, DrivingSnapshot& snapshot) const;

private:
    struct Side;
    [[nodiscard]] std::array<Side, 2> hotter_sides() const;
    [[nodiscard]] bool comes_from_track(const Side& side) const;
    void remember(const Side& side);

    WheelHistory history_;  // °C
    bool has_news_ = false;
    double left_s_ = 0, right_s_ = 0;  // in which the corners loaded the tyres of that side
    std::optional<double> last_;
    std::optional<std::int32_t> judged_lap_;
    RunningMean left_hotter_, front_hotter_;  // °C, of what was found, once a lap
    Cooldown line_{300};
    std::array<Cooldown, 4> sides_{Cooldown{600}, Cooldown{600}, Cooldown{600}, Cooldown{600}};
};

}
