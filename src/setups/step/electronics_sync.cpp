/*
 * When a session ends, brings the stored setup in line with the electronics levels and the brake
 * bias that the car really had. The first half works on the step's state and the last frame and
 * decides whether the levels and the bias may be taken over at all. The second half is a job for
 * the exporter, which compares them with the stored values, writes what differs and publishes the
 * seat if something changed.
 */
#include "setups/exporter/workbench.h"
#include "setups/garages/garage.h"
#include "setups/step/step_state.h"

namespace setups {
namespace {

// The stored values are copied once before the loop, so the comparison and the log show what was
// there before.
bool sync_levels(ManagedSetup& setup, VariantKey key, const AidLevels& live) {
    struct Level {
        std::string_view name;
        std::int32_t live, stored;
        std::optional<std::int32_t> SetupVariant::*own;
    };
    const SetupValues stored = setup.values_in(key);
    bool has_changed = false;
    for (const Level& level :
         {Level{"TC", live.tc, stored.tc, &SetupVariant::tc},
          {"TC2", live.tc2, stored.tc2, &SetupVariant::tc2},
          {"ABS", live.abs, stored.abs, &SetupVariant::abs},
          {"engine map", live.engine_map, stored.engine_map, &SetupVariant::engine_map}}) {
        // An invalid level must not overwrite a stored one, and an equal one is no change that
        // would call for publishing.
        if (!is_valid_electronics_level(level.live) || level.live == level.stored) continue;
        step_log.info("[SETUP] CVX-980: Syncing {} {} -> {} (from telemetry at session end)", level.name,
                      level.stored, level.live);
        // A level dialled in on a dry track goes to every dry variant, not just to the one driven,
        // and leaves the wet ones alone.
        for (const VariantKey each : variant_keys)
            if (each.wet == key.wet) setup.variant(each).*level.own = level.live;
        has_changed = true;
    }
    return has_changed;
}

bool sync_bias(ManagedSetup& setup, VariantKey key, float live) {
    // Read before the call below changes it, or the log would show the new bias twice.
    const float stored = setup.values_in(key).brake_bias;
    if (!apply_value_to_variants(setup, key, live)) return false;
    step_log.info("[SETUP] CVX-980: Syncing brake bias {:.1f}% -> {:.1f}% (from telemetry at session end)",
                  stored, live);
    return true;
}

}

void sync_electronics_at_session_end(StepState& state, const telemetry::TelemetryData& frame) {
    const Seat& seat = state.car->seat;
    const VariantKey variant = variant_of(frame);
    const LiveCar live = live_car(frame);
    // The car may still have the levels of a file that the driver never loaded.
    const bool keeps_levels = std::exchange(state.car->baseline_is_fresh, false);
    if (keeps_levels) {
        step_log.info("[SETUP] CVX-2421: Skipping TC/ABS sync for {}/{} (baseline just populated)", seat.car,
                      seat.track_key);
        step_log.info(
            "[SETUP] CVX-4647: Baseline guard consumed for {}/{} - the next session end syncs TC/ABS "
            "normally",
            seat.car, seat.track_key);
    }
    if (!tyres_suit(live.tyres, variant.wet))
        return step_log.info(
            "[SETUP] CVX-6048: '{}' keeps its own TC, ABS and bias at session end (the tyres on the car are "
            "the other weather's)",
            variant.text());
    // Levels from a file that was never loaded are not his choice, so they are not remembered
    // either.
    if (const auto levels = evidence::dialled_in(frame); levels && !keeps_levels)
        remember_levels(state, *levels);
    // Captures copies, the seat included, because the job may run when the state and the frame
    // have moved on.
    state.parts.exporter.post(
        {.name = "electronics sync", .work = [=](Workbench& bench) {
             ManagedSetup& setup = bench.setup_of(seat);
             const auto garage =
                 garage_or_none(seat.game).tells_clicks ? bench.car_of(seat).lmu.garage_bias() : std::nullopt;
             const bool has_new_levels = !keeps_levels && sync_levels(setup, variant, live.levels);
             // The levels were synced above, outside this condition, so a changed bias cannot cut
             // them short.
             if (!sync_bias(setup, variant, garage ? garage->front : live.brake_bias) && !has_new_levels)
                 return;
             step_log.info("[SETUP] CVX-980: Telemetry values synced to {}/{} ({}) at session end", seat.car,
                           seat.track_key, variant.text());
             bench.publish(seat);
         }});
}

}
