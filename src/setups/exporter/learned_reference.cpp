#include "setups/exporter/learned_reference.h"

#include "setups/exporter/car_records.h"
#include "setups/log_target.h"

#include <fmt/ranges.h>

namespace setups {
namespace {

struct Certainty {
    int measured = 0;  // wheels
    float confidence = 0;

    [[nodiscard]] bool makes_a_reference() const {
        return measured == 4 && confidence >= converged_confidence;
    }
};

float hot_or_target(const PressureCorrection& correction, std::size_t wheel) {
    const auto hot = correction.hot_psi[wheel];
    return hot > 0.0F ? *hot : correction.target_hot_psi[wheel];
}

Certainty certainty_of(const PressureCorrection& correction) {
    Certainty certainty;
    float off_target = 0;
    for (std::size_t wheel = 0; wheel < correction.cold_psi.size(); ++wheel) {
        certainty.measured += correction.hot_psi[wheel] > 0.0F;
        // What the correction makes up for is no doubt about it.
        const float made_up_for =
            correction.driven_psi ? correction.cold_psi[wheel] - (*correction.driven_psi)[wheel] : 0;
        off_target +=
            std::abs(hot_or_target(correction, wheel) + made_up_for - correction.target_hot_psi[wheel]);
    }
    if (certainty.measured > 0)
        certainty.confidence =
            std::fmax(1 - 0.5F * off_target / static_cast<float>(certainty.measured), 0.0F);
    return certainty;
}

}

void take_corrected_pressures(ManagedSetup& setup, const ExportOrder& order) {
    const PerWheel<float>& psi = order.correction.cold_psi;
    const bool makes_a_reference = certainty_of(order.correction).makes_a_reference();
    for (const VariantKey key : {order.variant, VariantKey{SessionKind::race, order.variant.wet}}) {
        SetupVariant& variant = setup.variant(key);
        variant.tyre_pressures_psi = psi;
        variant.pressures_calibrated = true;
        // Until he loads the file, the tyres still ask for what it has done.
        for (std::size_t wheel = 0; wheel < psi.size(); ++wheel)
            if (order.correction.moved[wheel]) variant.measured_wheels[wheel] = makes_a_reference;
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
    PerWheel<float> gains{};
    for (std::size_t wheel = 0; wheel < gains.size(); ++wheel) {
        reference.hot_pressure[wheel] = hot_or_target(correction, wheel);
        gains[wheel] = reference.hot_pressure[wheel] - correction.cold_psi[wheel];
    }
    const Certainty certainty = certainty_of(correction);
    reference.confidence = certainty.confidence;
    const bool has_converged = certainty.makes_a_reference();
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
            weather, car, track, certainty.measured, reference.confidence, converged_confidence,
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
