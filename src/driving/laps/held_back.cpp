#include "driving/laps/held_back.h"

#include "base/log.h"
#include "driving/tick/analysis.h"

namespace driving {

using telemetry::LapPhase;

void HeldBack::see(const Tick& tick) {
    see_corner(tick);
    if (is_due(Cadence::level_5, tick)) engineers_[0].see(tick);
    if (is_due(Cadence::strategy, tick)) engineers_[1].see(tick);
}

void HeldBack::Engineer::see(const Tick& tick) {
    const bool is_off = !tick.allows(level, "level_gate_probe");
    slots += is_off || !tick.analysis_enabled;
    not_hot_lap += !tick.analysis_enabled;
    level_off += is_off;
}

void HeldBack::see_corner(const Tick& tick) {
    auto place = decltype(place_)();
    if (tick.in_corner)
        place = {tick.in_corner->corner_number, corner_phase(*tick.in_corner, tick.frame.distance)};
    if (std::exchange(place_, place) == place || !place) return;
    const auto level = tick.coaching.levels.find("3");
    const bool is_hot_lap = tick.phase == LapPhase::HotLap, has_level = level != tick.coaching.levels.end(),
               is_off = has_level && !level->second.enabled;
    if (is_hot_lap && !tick.close_battle && !tick.in_pits && has_level && !is_off) return;
    ++phase_events_;
    not_hot_lap_ += !is_hot_lap;
    in_battle_ += tick.close_battle;
    out_lap_ += tick.phase == LapPhase::OutLap;
    in_pits_ += tick.in_pits;
    no_level_ += !has_level;
    level_off_ += is_off;
}

void HeldBack::end_lap(std::int32_t lap, std::string_view how) {
    if (phase_events_ != 0)
        log_info(
            "[LAP] CVX-3903: L3 corner gate shut on lap {}{} - phase_events={} not_hotlap={} in_battle={} "
            "out_lap={} in_pit={} no_level3={} level_off={}",
            lap, how, phase_events_, not_hot_lap_, in_battle_, out_lap_, in_pits_, no_level_, level_off_);
    for (const Engineer& gate : engineers_)
        if (gate.slots != 0)
            log_info(
                "[LAP] CVX-3903: L{} engineer gate shut on lap {}{} - slots={} not_hotlap={} level_off={}",
                gate.level, lap, how, gate.slots, gate.not_hot_lap, gate.level_off);
    *this = {};
}

}
