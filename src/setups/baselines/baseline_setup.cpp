#include "setups/baselines/baseline_setup.h"

#include "setups/baselines/name_match.h"
#include "setups/log_target.h"

namespace setups {
namespace {

// More wing and less rake: a car that understeers a little is the better start.
void add_safety_offset(SetupValues& values, const BaselineQuestion& asked,
                       const std::set<SetupParameter>& already_moved) {
    const KnownCar& car = asked.car;
    const auto stands_down = [&](SetupParameter parameter) {
        if (!already_moved.contains(parameter)) return false;
        pipeline_log.info(
            "[SETUP] CVX-4037: safety offset stands down on {} for {}/{}, the engine has already applied a "
            "measured change there",
            lever(parameter).spoken, car.name, asked.track);
        return true;
    };
    if (lower(asked.track).find("monza") != std::string::npos || is_le_mans_track(asked.track))
        pipeline_log.info("[SETUP] CVX-5607: safety offset adds no rear wing at low-drag {}", asked.track);
    else if (!stands_down(SetupParameter::RearWing))
        values.rear_wing =
            car.allowed(Slot::rear_wing, saturating_sum(values.rear_wing, 1), values.rear_wing);

    if (!stands_down(SetupParameter::RearRideHeight)) {
        std::int32_t& height = values.rear_ride_height;
        const auto lowest = car.range(Slot::ride_height + 2).value_or(ParamRange()).min;
        if (car.garage().counting == Counting::bounds && lowest)
            height = std::max(saturating_difference(height, 2), *lowest);
        else if (height >= 3)
            height -= 2;
        values.ride_height_wheel[2] = height;
    }
    pipeline_log.info("[SETUP] Safety offset pass done: rear wing now {}, rear ride height now {}",
                      values.rear_wing, values.rear_ride_height);
}

void clamp_aero(SetupValues& values, const BaselineQuestion& asked) {
    const auto clamp = [&](std::string_view name, Slot slot, std::int32_t& click) {
        const std::int32_t inside = asked.car.allowed(slot, click, click);
        if (inside != click)
            pipeline_log.info(
                "[SETUP] CVX-4290: {}/{} baseline {} {} is past the car's last click, starting from {}",
                asked.car.name, asked.track, name, click, inside);
        click = inside;
    };
    clamp("rear wing", Slot::rear_wing, values.rear_wing);
    clamp("splitter", Slot::front_splitter, values.front_wing);
}

void keep_pressures(ManagedSetup& rebuilt, const ManagedSetup& old) {
    for (const VariantKey key : variant_keys) {
        if (!old.variant(key).pressures_calibrated) continue;
        const auto& psi = rebuilt.variant(key).tyre_pressures_psi = old.variant(key).tyre_pressures_psi;
        rebuilt.variant(key).pressures_calibrated = true;
        pipeline_log.info(
            "[SETUP] Preserved calibrated pressures for variant '{}': FL={:.1f} FR={:.1f} RL={:.1f} "
            "RR={:.1f}",
            key.text(), psi[0], psi[1], psi[2], psi[3]);
    }
}

void keep_brake_bias(ManagedSetup& rebuilt, const ManagedSetup& old) {
    int kept = 0;
    for (const VariantKey key : variant_keys)
        if (const auto bias = old.variant(key).brake_bias) {
            rebuilt.variant(key).brake_bias = bias;
            ++kept;
        }
    if (kept == 0) return;
    rebuilt.values.bias_measured |= old.values.bias_measured;
    pipeline_log.info(
        "[SETUP] CVX-5941: preserved brake bias on {} variant(s) for {}/{} across the baseline rebuild", kept,
        old.car, old.track);
}

void keep_tyre_set(ManagedSetup& rebuilt, const ManagedSetup& old) {
    if (old.tyre_set <= rebuilt.tyre_set) return;
    rebuilt.tyre_set = old.tyre_set;
    pipeline_log.info(
        "[SETUP] CVX-4028: preserved weekend tyre set index {} (MFD Set {}) for {}/{} across the baseline "
        "rebuild",
        old.tyre_set, old.tyre_set + 1, old.car, old.track);
}

}

std::optional<ManagedSetup> baseline_setup_for(const BaselineQuestion& question,
                                               const std::set<SetupParameter>& already_moved) {
    auto found = look_up_baseline(question);
    if (!found) return std::nullopt;
    if (found->is_makeshift)
        pipeline_log.info(
            "[SETUP] Skipping safety offset for {}/{}: AC baseline was a cross-car fallback or the car's own "
            "data (no entry for this car)",
            question.car.name, question.track);
    else if (!question.wet && !found->is_drivers)
        add_safety_offset(found->setup.values, question, already_moved);
    clamp_aero(found->setup.values, question);
    found->setup.baseline_rear_wing = found->setup.values.rear_wing;
    return std::move(found->setup);
}

bool auto_populate_setup(ManagedSetup& setup, const BaselineQuestion& question,
                         const std::set<SetupParameter>& already_moved) {
    auto rebuilt = baseline_setup_for(question, already_moved);
    if (!rebuilt) return false;
    rebuilt->track = setup.track;  // the key that it is stored under
    keep_pressures(*rebuilt, setup);
    keep_brake_bias(*rebuilt, setup);
    keep_tyre_set(*rebuilt, setup);
    setup = std::move(*rebuilt);
    pipeline_log.info("[SETUP] Auto-populated {} managed setup from baseline (Safe preset) for {}/{}",
                      name_of(question.car.game), setup.car, setup.track);
    return true;
}

}
