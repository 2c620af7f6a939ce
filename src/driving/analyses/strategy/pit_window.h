#pragma once
#include "driving/analyses/strategy/mandatory_stop.h"
#include "driving/analyses/strategy/reach.h"
#include "driving/analyses/strategy/stint_pace.h"
#include "driving/fuel_figures.h"
#include "driving/session_figures.h"
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <optional>

namespace driving {

struct DrivingSnapshot;

// Tells when to stop: for fuel, tyres, brakes or because the rules ask for it.
struct PitWindow {
    void observe(const Tick& tick);
    void judge(const Tick& tick, Lines& lines);
    void lap_done(const Tick& tick);
    void publish(const Tick& tick, DrivingSnapshot& snapshot) const;

private:
    using Line = std::optional<Remark>;
    [[nodiscard]] PitCall pit_call(const Tick& tick) const;
    // The seconds that each lap takes longer, when new tyres would pay for the stop
    [[nodiscard]] std::optional<float> costly_tyres(const Tick& tick) const;
    [[nodiscard]] bool owes_call_for_penalty(const Tick& tick) const;
    void call_in(const Tick& tick);
    Line about_rules(const Tick& tick, const std::optional<MandatoryStop>& stop, bool ends_by_fuel);
    Line about_stint(const Tick& tick, const std::optional<MandatoryStop>& owed);
    Line about_fuel(const Tick& tick, const Reach& reach);
    [[nodiscard]] Line about_tyres(const Tick& tick) const;
    [[nodiscard]] Line about_brakes(const Tick& tick) const;
    Line about_refuelling(const Tick& tick, const std::optional<MandatoryStop>& stop);
    [[nodiscard]] Line about_energy(const FuelStopPlan& plan, const Tick& tick) const;

    // Of one stint: what the driver has heard need not be said again before the next stop.
    struct Stint {
        StintPace pace;
        bool told_open = false, told_tyres = false, told_brakes = false;
        bool owes_call = false;  // into the pits
        std::optional<std::int32_t> stop_known_since, told_critical_lap;
        std::optional<float> told_fuel_to_add;  // l more than is set in the car
        bool told_energy_to_set = false;
    };
    Stint stint_;
    MandatoryStop::Stage told_stage_ = MandatoryStop::Stage::none;
    std::int32_t told_stage_lap_ = 0;
    std::optional<std::int32_t> owed_;    // mandatory stops
    std::int32_t called_in_on_ = 0;       // lap
    bool is_called_for_penalty_ = false;  // ... and for nothing else
    Cooldown pause_;
    Cooldown first_reckoned_{60};  // what a lap takes
    Cooldown needed_no_stop_{30};  // until he could not save the fuel any more

    float last_fuel_ = 0;
};

}
