#include "driving/analyses/strategy/decide_stop.h"

#include "driving/analyses/strategy/mandatory_stop.h"
#include "driving/analyses/strategy/pit_advice.h"
#include "driving/analyses/strategy/reach.h"
#include "driving/coaching_state.h"
#include "driving/driving_snapshot.h"
#include "driving/tick/race_moment.h"

#include <algorithm>

namespace driving {

namespace {

bool is_home(const Tick& tick) {
    return tick.laps_to_go ? !(*tick.laps_to_go > 0) : tick.frame.is_finished();
}

// Without litres there is no plan, and still an answer.
bool share_of_tank_lasts(const Tick& tick) {
    const auto laps = laps_without_litres(*tick.coaching_state.fuel.get(), tick.frame);
    const auto to_go = laps_to_drive(tick);
    return laps && to_go && *laps >= *to_go;
}

void follow_rules(NextStop& stop, const MandatoryStop& owed, std::int32_t now) {
    const std::int32_t last = now + owed.chances - 1;
    if (stop.is_to_come() && stop.latest < last) return;  // he comes in before
    stop.latest = last;
    stop.reason = owed.ends_stint ? NextStop::Reason::end_of_stint : NextStop::Reason::mandatory;
}

}

std::optional<NextStop> decide_stop(const Tick& tick, const FuelStopPlan& plan) {
    using enum NextStop::Kind;
    using Reason = NextStop::Reason;
    if (!tick.race || tick.in_pits || is_home(tick)) return std::nullopt;
    if (is_last_lap(tick)) return NextStop{too_late};

    const std::int32_t now = tick.frame.lap_number;
    NextStop stop{.tyres = plan.tyres, .called_in_for = plan.called_in_for};
    if (plan.kind == FuelStopPlan::Kind::stop) stop.latest = std::max(plan.stop_lap, now);
    const auto owed = mandatory_stop(tick);
    if (owed) {
        follow_rules(stop, *owed, now);
    } else if (const auto window = stop_window_to_come(tick);
               window && stop.called_in_for.empty()
               && (!stop.is_to_come() || stop.latest >= window->first_lap)) {
        stop.kind = opens_later;
        stop.lap = window->first_lap;
        stop.latest = stop.is_to_come() ? std::min(stop.latest, window->last_lap) : window->last_lap;
        stop.reason = Reason::mandatory;
        return stop;
    }
    if (stop.is_to_come()) {
        const bool is_due = stop.latest == now, is_closed = is_due && has_to_stay_out(tick);
        if (is_closed) ++stop.latest;
        stop.lap = stop.latest;
        const bool is_last_chance =
            stop.reason == Reason::mandatory && owed->stage == MandatoryStop::Stage::last_lap;
        stop.kind = is_closed ? lane_closed : !is_due ? by_lap : is_last_chance ? last_chance : this_lap;
        return stop;
    }
    if (has_missed_stop(tick)) return NextStop{missed};
    const bool gets_home = plan.kind == FuelStopPlan::Kind::no_stop || share_of_tank_lasts(tick);
    return gets_home && !owes_stop(tick.frame.session) ? std::optional(NextStop{}) : std::nullopt;
}

bool is_called_in(const Tick& tick) {
    const auto last = tick.coaching_state.driving.get();
    return last->next_stop && !last->next_stop->called_in_for.empty();
}

bool refuels_when_called_in(const DrivingSnapshot& driving) {
    const FuelStopPlan& plan = driving.fuel_stop;
    return driving.next_stop && driving.next_stop->is_to_come() && !driving.next_stop->called_in_for.empty()
           && (plan.litres_to_add > 0 || plan.energy_to_set);
}

}
