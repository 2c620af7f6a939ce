#include "driving/analyses/rivals/overtaking_aids.h"

#include "base/log.h"
#include "coaching/trigger.h"
#include "driving/tick/race_moment.h"

#include <cmath>
#include <utility>

namespace driving {

using coaching::Priority;

namespace {

constexpr float in_reach_s = 1, threat_s = 1.5F;

bool is_within(const std::optional<Neighbour>& car, float seconds) { return car && car->gap <= seconds; }

}

// From the first corner to the flag: that is where they are worth the most.
bool OvertakingAids::matter(const Tick& tick) {
    return tick.analysis_enabled && tick.race && may_overtake(tick);
}

OvertakingAids::Battle OvertakingAids::battle_of(const Tick& tick) {
    const bool is_threatened = is_within(tick.place.behind, threat_s);
    if (is_within(tick.place.ahead, in_reach_s))
        return is_threatened ? Battle::sandwiched : Battle::attacking;
    return is_threatened ? Battle::defending : Battle::clear;
}

void OvertakingAids::judge(const Tick& tick, Lines& lines) {
    const Battle battle = battle_of(tick);
    const auto tell = [&](std::string_view key, Cooldown& rest, Priority priority, NamedValues values = {}) {
        rest.start(tick.now);
        lines.add(
            {.key = std::string(key),
             .values = std::move(values),
             .priority = priority,
             .expiry_s = 10,
             .trigger = key == "drs.ers_low" ? coaching::Trigger::save_energy : coaching::Trigger::none});
    };
    if (const auto key = about_drs(tick, battle); !key.empty()) return tell(key, drs_line_, Priority::high);
    if (const auto key = about_battery(tick, battle); !key.empty())
        return tell(key, battery_line_, Priority::medium);
    if (const auto key = about_push_to_pass(tick, battle); !key.empty()) {
        const std::int32_t left = *tick.frame.p2p_activations_remaining;
        tell(key, push_line_, Priority::medium,
             {{"n", std::to_string(left)}, {"word", left == 1 ? "activation" : "activations"}});
    }
}

OvertakingAids::Drs OvertakingAids::drs_of(const telemetry::TelemetryData& frame) const {
    if (frame.drs_active) return Drs::open;
    if (frame.drs_available) return Drs::available;
    if (frame.drs_activation_distance > 0 && frame.drs_activation_distance < 200) return Drs::approaching;
    return drs_ == Drs::available || drs_ == Drs::open ? Drs::ended : Drs::idle;
}

std::string_view OvertakingAids::about_drs(const Tick& tick, Battle battle) {
    const telemetry::TelemetryData& frame = tick.frame;
    if (!has_drs_ && !frame.drs_available && !frame.drs_active && !(frame.drs_activation_distance > 0))
        return {};
    if (!std::exchange(has_drs_, true))
        log_info("[DRS_P2P] DRS system detected, enabling DRS tactical advice");
    const Drs before = std::exchange(drs_, drs_of(frame));
    if (drs_ == Drs::ended) has_told_of_zone_ = false;
    if (!is_within(tick.place.behind, threat_s)) defended_lap_.reset();
    if (!drs_line_.is_due(tick.now)) return {};

    // In the wet nobody may open it.
    if (drs_ == Drs::idle && battle == Battle::defending && tick.place.behind->gap < in_reach_s && !tick.wet)
        return std::exchange(defended_lap_, frame.lap_number) != frame.lap_number ? "drs.defending" : "";
    std::string_view key;
    if (drs_ == Drs::approaching && battle == Battle::attacking && before == Drs::idle)
        key = frame.drs_activation_distance >= 101 ? "drs.approach_far" : "drs.approach_near";
    if (drs_ == Drs::available && battle == Battle::attacking && before <= Drs::approaching)
        key = "drs.attack";
    if (drs_ == Drs::available && battle == Battle::sandwiched) key = "drs.sandwich";
    if (key.empty() || std::exchange(has_told_of_zone_, true)) return {};
    // A fight may last for many laps, each with two or three zones.
    if (key == told_at_zone_ && !same_zone_line_.is_due(tick.now)) return {};
    told_at_zone_ = key;
    same_zone_line_.start(tick.now);
    return key;
}

std::string_view OvertakingAids::about_battery(const Tick& tick, Battle battle) {
    using telemetry::HybridMode;
    const float* charge = tick.frame.ers_store_energy.if_told();
    if (!charge || !battery_line_.is_due(tick.now)) return {};
    const float percent = 100 * *charge;
    // A driver who uses it well empties and fills it on each lap.
    if (percent < 15 && std::exchange(told_charge_, Charge::low) != Charge::low
        && low_line_.start_if_due(tick.now))
        return "drs.ers_low";
    if (percent > 90 && std::exchange(told_charge_, Charge::full) != Charge::full
        && full_line_.start_if_due(tick.now))
        return battle == Battle::attacking   ? "drs.ers_full_attack"
               : battle == Battle::defending ? "drs.ers_full_defend"
                                             : "drs.ers_full_clear";
    const HybridMode mode = tick.frame.hybrid_mode;
    if (mode == HybridMode::off && percent > 50) return "drs.ers_mode_off";
    return battle == Battle::clear && percent < 30 && mode == HybridMode::overtake ? "drs.ers_overtake_drain"
                                                                                   : "";
}

std::string_view OvertakingAids::about_push_to_pass(const Tick& tick, Battle battle) {
    const auto left = tick.frame.p2p_activations_remaining;
    if (!(left > 0) || !push_line_.is_due(tick.now)) return {};
    if (*left <= 2) return std::exchange(has_told_of_last_pushes_, true) ? "" : "drs.p2p_critical";
    if (*left <= 5) return battle == Battle::attacking ? "drs.p2p_usenow" : "drs.p2p_save";
    if (battle == Battle::attacking) return "drs.p2p_attack";
    return *left >= 9 && tick.frame.lap_number < 5 ? "drs.p2p_early" : "";
}

}
