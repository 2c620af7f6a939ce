/*
 * Judges for one wheel whether its cold pressure has to move, and by how much. The checks run in a
 * fixed order and the first that applies gives the verdict.
 */
#include "setups/step/pressure_decision.h"

namespace setups {

WheelDecision decide_pressure(std::size_t wheel, const rules::HotPressures& hot, float cold, float target,
                              std::int32_t lap) {
    using enum PressureVerdict;
    const float deviation = target - hot.mean();
    if (hot.streak < 3) return {no_streak, deviation};

    float step = std::clamp(deviation, -0.5F, 0.5F);
    std::int32_t laps_needed = 3;
    if (hot.settled && hot.tail.size() >= 3 && hot.tail.standard_deviation() < 0.3F) {
        const float lately = target - hot.tail.mean();
        if (std::fabs(lately) < pressure_deadband_psi) return {deadband, deviation};
        // The mean and the latest samples lie on opposite sides of the target, so no direction can
        // be trusted.
        if (lately * deviation < 0) return {tail_disagrees, deviation};
        // With the mean 0.8 short and the tail 0.4, the step is 0.4; the smaller wins, up to 3
        // psi.
        step = std::copysign(std::min({std::fabs(lately), std::fabs(deviation), 3.0F}), deviation);
        laps_needed = 1;
    }
    // An unknown first lap counts as age 0, hence too young.
    if (const std::int32_t age = std::max(lap - hot.since_lap.value_or(lap), 0); age < laps_needed) {
        step_log.info(
            "[SETUP] CVX-4888: skipping proactive correction wheel {}: sample window is {} lap(s) old, needs "
            "{} (tyre may still be coming up to temperature)",
            wheel_labels[wheel], age, laps_needed);
        return {window_too_young, deviation};
    }
    if (std::fabs(deviation) < pressure_deadband_psi) return {deadband, deviation};
    if (hot.mean() <= cold) {
        step_log.info(
            "[SETUP] CVX-3681: skipping proactive correction wheel {}: cold {:.1f} is not below observed hot "
            "{:.1f}, so it did not produce this reading",
            wheel_labels[wheel], cold, hot.mean());
        return {bad_anchor, deviation};
    }
    return {corrected, deviation, step};
}

}
