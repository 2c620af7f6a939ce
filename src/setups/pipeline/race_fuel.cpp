#include "setups/pipeline/race_fuel.h"

#include "driving/analyses/strategy/fuel_plan.h"
#include "driving/laps/pace_reference.h"
#include "names/track_identity.h"
#include "setups/log_target.h"
#include "setups/or_zero.h"
#include "telemetry/frame/session_codes.h"
#include "telemetry/frame/telemetry_data.h"
#include "telemetry/race_clock.h"

namespace setups {
namespace {

constexpr std::int32_t most_stints = 50;  // as many as there are tyre sets

// Whoever joins late needs no fuel for what has been run.
float seconds_to_go(const RaceFacts& race) {
    if (race.laps > 0) return static_cast<float>(race.laps) * race.pace_s;
    if (!race.length_s) return 0;
    return race.time_remaining_s.value_or(*race.length_s)
           + static_cast<float>(race.laps_after_zero) * race.pace_s;
}

float within_tank(float litres, const RaceFacts& race) {
    return race.tank_l > 0 ? std::min(litres, race.tank_l) : litres;
}

constexpr float most_litres_per_m = 0.001F;  // that hardly a car burns more than

// Out, a flying lap and back, on a long track too
float qualifying_fuel(const RaceFacts& race) {
    constexpr float usual_l = 20;
    const bool is_known =
        race.litres_per_lap > 0 && race.fuel_source != "historical_fallback";  // other tracks'
    const float per_lap = is_known ? race.litres_per_lap : race.lap_length_m.value_or(0) * most_litres_per_m;
    return std::max(usual_l, within_tank(std::ceil(3 * per_lap), race));
}

std::optional<float> safe_fuel(const ManagedSetup& setup, const RaceFacts& race) {
    const float seconds = seconds_to_go(race), metres = race.lap_length_m.value_or(0);
    if (!(seconds > 0 && race.pace_s > 0 && metres >= 500)) {
        pipeline_log.info(
            "[SETUP] No fuel figure for {}/{} (source: {}, consumption {:.2f} L/lap, race {:.0f}s, lap "
            "{:.0f}m), "
            "using variant default",
            setup.car, setup.track, race.fuel_source, race.litres_per_lap, seconds, metres);
        return std::nullopt;
    }
    const float litres = within_tank((seconds / race.pace_s + 1) * metres * most_litres_per_m, race);
    pipeline_log.info(
        "[SETUP] CVX-6106: no consumption data (source {}), writing the safe fuel {:.1f}L ({:.0f}m lap, "
        "{:.0f}s "
        "race, {:.1f}s laps, tank {})",
        race.fuel_source, litres, metres, seconds, race.pace_s, race.tank_l);
    return litres;
}

std::optional<float> plan_race(ManagedSetup& setup, VariantKey key, const RaceFacts& race,
                               std::string_view strategy_label) {
    constexpr float nearly_over_s = 300;
    SetupVariant& variant = setup.variant(key);
    variant.race_length_s = race.length_s;
    variant.stints.reset();
    if (race.time_remaining_s > 0.0F && race.time_remaining_s < nearly_over_s) {
        pipeline_log.info(
            "[SETUP] Skipping race fuel auto-export for {}/{}: time_remaining={:.0f}s < {}s threshold "
            "(likely "
            "mid-race join), keeping variant default",
            setup.car, setup.track, *race.time_remaining_s, nearly_over_s);
        return std::nullopt;
    }
    const auto needed = driving::fuel_needed_for_race(race.litres_per_lap, race.fuel_source,
                                                      seconds_to_go(race), race.pace_s);
    if (!needed) return safe_fuel(setup, race);
    if (race.plans_stops && !strategy_label.empty())
        variant.stints = pit_strategy_for_race(*needed, race, strategy_label);
    return std::max(within_tank(std::ceil(*needed), race), 1.0F);
}

}

RaceFacts race_facts(const telemetry::TelemetryData& frame, float green_at_ms) {
    const telemetry::SessionContext& session = frame.session;
    RaceFacts race{.laps = session.laps_remaining(std::max(frame.lap_number - 1, 0)).value_or(0),
                   .laps_after_zero = session.laps_after_zero,
                   .mandatory_stops = session.missing_mandatory_pits_count().value_or(0),
                   .lap_length_m = frame.circuit().known_length(),
                   .tank_l = or_zero(frame.fuel_capacity.if_told())};
    race.pace_s = driving::PaceReference(race.lap_length_m).seconds();
    if (session.time_remaining_ms > 0.0F) race.time_remaining_s = *session.time_remaining_ms / 1000;
    if (!session.stint_time_ok(green_at_ms)) return race;
    race.length_s = race.time_remaining_s;
    if (session.session_phase == telemetry::session_phase::running)
        *race.length_s += telemetry::seconds_since_green(session, green_at_ms).value_or(0);
    return race;
}

std::optional<AccStintContext> pit_strategy_for_race(float race_fuel_l, const RaceFacts& race,
                                                     std::string_view label) {
    pipeline_log.info(
        "[SETUP] CVX-3964 pit strategy inputs ({}): race fuel {:.1f}L, tank {:.1f}L, {} lap(s), {} mandatory "
        "stop(s), stint time ok: {}",
        label, race_fuel_l, race.tank_l, race.laps, race.mandatory_stops, race.length_s.has_value());
    const auto by_fuel = race.tank_l > 0 ? saturated<std::int32_t>(std::ceil(race_fuel_l / race.tank_l)) : 1;
    const std::int32_t stints = std::max(by_fuel, saturating_sum(race.mandatory_stops, 1));
    if (stints <= 1 || stints > most_stints || !race.length_s) return std::nullopt;
    const auto litres = saturated<std::int32_t>(std::ceil(race_fuel_l / static_cast<float>(stints)));
    return AccStintContext{stints, litres, litres};
}

void plan_fuel(ManagedSetup& setup, VariantKey key, const RaceFacts& race, std::string_view strategy_label) {
    std::optional<float> litres;
    if (key.session == SessionKind::race) {
        litres = plan_race(setup, key, race, strategy_label);
    } else {
        const bool is_practice = key.session == SessionKind::practice;
        litres = is_practice ? 50.0F : qualifying_fuel(race);
        pipeline_log.info("[SETUP] {} session: using {}L for {}/{}", is_practice ? "Practice" : "Qualifying",
                          *litres, setup.car, setup.track);
    }
    if (!litres) return;
    float& stored = setup.variant(key).fuel_l;
    pipeline_log.info("[SETUP] Auto-export fuel for {}: {}L -> {}L for {}/{}", key.text(), stored, *litres,
                      setup.car, setup.track);
    stored = *litres;
}

}
