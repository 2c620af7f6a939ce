#include "setups/exporter/learned_reference.h"

#include "setups/exporter/car_records.h"
#include "setups/log_target.h"

#include <fmt/ranges.h>

namespace setups {

void take_corrected_pressures(ManagedSetup& setup, const ExportOrder& order) {
    const PerWheel<float>& psi = order.correction.cold_psi;
    for (const VariantKey key : {order.variant, VariantKey{SessionKind::race, order.variant.wet}}) {
        setup.variant(key).tyre_pressures_psi = psi;
        setup.variant(key).pressures_calibrated = true;
    }
    if (order.variant.session != SessionKind::race)
        step_log.info(
            "[SETUP] Propagated proactive correction to race variant: FL={:.1f} FR={:.1f} RL={:.1f} "
            "RR={:.1f}",
            psi[0], psi[1], psi[2], psi[3]);
}

Result<> store_learned_reference(database::Database& db, const ExportOrder& order) {
    const PressureCorrection& correction = order.correction;
    database::TirePressureReference reference{
        .key = pressure_key(order.seat, order.variant.wet),
        .reference_temp = static_cast<float>(order.air_temp.value_or(20)),
        .cold_pressure = correction.cold_psi,
        .target_hot_psi = correction.target_hot_psi.front()};
    int measured = 0;
    float off_target = 0;
    PerWheel<float> gains{};
    for (std::size_t wheel = 0; wheel < gains.size(); ++wheel) {
        const auto hot = correction.hot_psi[wheel] > 0.0F ? correction.hot_psi[wheel] : std::nullopt;
        measured += hot.has_value();
        reference.hot_pressure[wheel] = hot.value_or(correction.target_hot_psi[wheel]);
        // What the correction makes up for is no doubt about it.
        const float made_up_for =
            correction.driven_psi ? correction.cold_psi[wheel] - (*correction.driven_psi)[wheel] : 0;
        off_target +=
            std::abs(reference.hot_pressure[wheel] + made_up_for - correction.target_hot_psi[wheel]);
        gains[wheel] = reference.hot_pressure[wheel] - correction.cold_psi[wheel];
    }
    if (measured > 0)
        reference.confidence = std::fmax(1 - 0.5F * off_target / static_cast<float>(measured), 0.0F);
    const bool has_converged = measured == 4 && reference.confidence >= converged_confidence;
    const auto& [car, track, weather] = reference.key;
    step_log.info(
        "[SETUP] CVX-3943 learning event for {}/{} ({}) at {}C, conf {:.2f}, converged={} rain_intensity={} "
        "wetness={:.2f} cold=[{:.1f}] hot=[{:.1f}] gain=[{:.2f}]",
        car, track, weather, reference.reference_temp, reference.confidence, has_converged,
        correction.rain_intensity, correction.wetness, fmt::join(reference.cold_pressure, ","),
        fmt::join(reference.hot_pressure, ","), fmt::join(gains, ","));
    if (!has_converged) {
        step_log.info(
            "[SETUP] CVX-4019: not persisting unconverged {} reference for {}/{} ({} of 4 corners measured, "
            "confidence {:.2f} < {:.2f}, target {:.1f} PSI); keeping any existing reference",
            weather, car, track, measured, reference.confidence, converged_confidence,
            correction.target_hot_psi.front());
        return {};
    }
    TRY(database::save_tire_pressure_reference(db, reference, correction.rain_intensity));
    TRY(database::set_reference_fuel_load(db, reference.key, correction.fuel_l));
    step_log.info(
        "[SETUP] CVX-3511: persisted learned pressure reference for {}/{} ({}) at {}C, conf {:.2f}, fuel "
        "{:.0f} L",
        car, track, weather, reference.reference_temp, reference.confidence, correction.fuel_l);
    return {};
}

void learn_reference(StoreWriter& writer, const ExportOrder& order) {
    writer.write_or_retry("CVX-3511 learned pressure reference", [order](database::Database& db) {
        const InGame game(db, order.seat.game);
        return store_learned_reference(db, order);
    });
}

}
