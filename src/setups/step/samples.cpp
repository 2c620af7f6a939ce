/*
 * Gathers what the setup rules need to know into one sample and hands it to the car's aggregator.
 * A sample joins three sources: the frame itself, the evidence collected over the stint, and the
 * driving analyses, with the ducts of the stored setup added. The helpers write to separate
 * fields, and what a source does not know is left at zero, at its default or at a marker. In the
 * pits no sample is taken, but the aggregator still follows laps and air.
 */
#include "driving/coaching_state.h"
#include "driving/readings/tyre_temperatures.h"
#include "setups/garages/garage.h"
#include "setups/or_zero.h"
#include "setups/step/step_state.h"

#include <fmt/ranges.h>

namespace setups {
namespace {

// Values that the game does not tell become zero, so a zero here can mean unknown as well as
// measured.
void read_frame(SetupMetrics& sample, const telemetry::TelemetryData& frame) {
    sample.session_kind = session_kind(frame.session);
    sample.compound_class = compound_class(frame);
    sample.speed_kmh = frame.speed;
    sample.oil_temp = or_zero(frame.oil_temp.if_told());
    sample.water_temp = or_zero(frame.water_temp.if_told());
    sample.tire_zone_temps = or_zero(frame.tyre_inner_temp.if_told());
    sample.tire_temps = or_zero(driving::tyre_temperatures(frame));
    sample.tire_pressures = or_zero(frame.tyre_pressure.if_told());
    sample.cold_pressures = or_zero(frame.cold_tyre_pressure.if_told());
    // One frame has no history, so its peak is the temperature itself.
    sample.brake_temps = sample.brake_temp_peaks = or_zero(frame.brake_temp.if_told());
    sample.brake_bias = or_zero(frame.brake_bias.if_told());
    sample.suspension_travel_mm = frame.suspension_travel;
}

void read_evidence(SetupMetrics& sample, const evidence::Collector& collector) {
    const evidence::Stint& stint = collector.stint();
    sample.events = stint.events;
    sample.max_lateral_g = stint.max_lateral_g;
    sample.max_braking_g = stint.max_braking_g;
    sample.tc_level = stint.tc_level;
    sample.abs_level = stint.abs_level;
    sample.ride_height_mm = stint.ride_height_mm;
    sample.straight_wasted_m = stint.straights.wasted_m();
    sample.terminal_speed_m = stint.straights.terminal_m();
    sample.terminal_speed_kmh = stint.straights.terminal_kmh();
    sample.straight_run_count = stint.straights.runs();

    const evidence::Transients transients = collector.transients();
    sample.weight_transfer_variation = transients.weight_transfer_variation.value_or(0);
    // Tells a measured variation of zero from one that could not be measured, which the line above
    // also turns into zero.
    sample.weight_transfer_measured = transients.weight_transfer_variation.has_value();
    // Without a reading the sample keeps its default, as zero would pass for a measurement.
    sample.steering_smoothness = transients.steering_smoothness.value_or(sample.steering_smoothness);
    // One axle without a limit is enough to call the limits unknown.
    sample.bottoming_limits_known = std::ranges::all_of(both_axles, [&](std::size_t axle) {
        return evidence::limit_of_axle(collector.bottoming_limits(), axle).has_value();
    });
    sample.window_refused = {collector.bump_stops.refused(front_axle),
                             collector.bump_stops.refused(rear_axle)};
}

void read_analyses(SetupMetrics& sample, const driving::DrivingSnapshot& driving) {
    sample.tc_technique_events = driving.for_the_setup.throttle_faults;
    sample.abs_technique_events = driving.for_the_setup.brake_faults;
    sample.wear_difference = driving.for_the_setup.wear_difference;
    sample.kerb_events = driving.kerbs.contacts;
    sample.kerb_severity_samples = driving.kerbs.samples;
    sample.kerb_severity_mean = driving.kerbs.mean_severity;
    // No delay found becomes zero here, the same as for other missing figures.
    sample.steering_response_delay_ms = driving.steering_response.delay_ms.value_or(0);
}

// Only the stored setup tells them, once it has them from a baseline, and in LMU from the garage.
PerAxle<std::int32_t> ducts_of(const PreparedCar& car) {
    // Answers -1 for an axle whose clicks are not known, because 0 is a setting of its own. With a
    // filled baseline in a game that does not tell clicks, both axles are known; where the garage
    // tells them, an axle counts only once it has been seeded.
    const SetupValues& values = car.setup.values;
    const bool are_of_baseline = values.filled && !garage_or_none(car.seat.game).tells_clicks;
    const auto known = [&](bool is_seeded, std::int32_t clicks) {
        return is_seeded || are_of_baseline ? clicks : -1;
    };
    return {known(values.front_duct_seeded, values.brake_duct_front),
            known(values.rear_duct_seeded, values.brake_duct_rear)};
}

void log_steering_response(StepState& state, const driving::SteeringResponseFigures& response, Instant now) {
    // Logs at most once a minute, and only if the number of readings has changed since the last
    // line, so a car at rest does not repeat itself.
    const bool is_due = !state.told_steering_at || now - *state.told_steering_at >= std::chrono::minutes(1);
    if (response.readings == 0 || response.readings == state.told_steering_readings || !is_due) return;
    state.told_steering_readings = response.readings;
    state.told_steering_at = now;
    step_log.info(
        "[SETUP] CVX-4316: steering-response delay readings for {} at {}: n={}, mean delay {:.0f}ms, mean "
        "correlation {:.2f}, peak frames {}. The neutral band is 60-120ms; outside it, toe direction can "
        "resolve",
        state.car->seat.car, state.car->seat.track_key, response.readings, response.mean_delay_ms,
        response.mean_correlation, response.readings_by_lag);
}

}

// Needs a seated car, which is read without a test; a prepared one is optional, and without it the
// ducts keep their default.
void take_sample(StepState& state, const telemetry::FrameTick& tick) {
    Seated& car = *state.car;
    const telemetry::TelemetryData& frame = *tick.frame;
    const auto driving = state.parts.coaching_state.driving.get();
    log_steering_response(state, driving->steering_response, tick.at);
    const bool in_pits = frame.is_in_pit || frame.is_in_pit_lane;
    if (!in_pits) {
        SetupMetrics sample;
        read_frame(sample, frame);
        read_evidence(sample, car.collector);
        read_analyses(sample, *driving);
        if (car.prepared) sample.ducts = ducts_of(*car.prepared);
        // Marks the sample, so that readings from a setup other than the exported one can be told
        // apart later.
        sample.is_on_another_setup = state.parts.exporter.last_export()->is_ignored;
        car.aggregator.add_sample(sample);
    }
    // Runs in the pits too, so that lap changes there are not missed, but a lap never counts as
    // hot while the car is in them.
    car.aggregator.follow_lap(frame.lap_number, frame.session.wetness,
                              tick.phase == telemetry::LapPhase::HotLap && !in_pits);
    car.aggregator.pressures.air_temp = frame.session.ambient_temp;
}

}
