/*
 * Declares the records for the car's instruments and the functions that fill them from a moment.
 * Beside each record stands its description, which names the record and lists its members as
 * fields, so a new member has to be added in both places. An empty optional around a record says
 * that there is nothing to show; an empty or untold member says that only this value is missing.
 */
#pragma once
#include "overlays/feeds/moment.h"

// The car's instruments.
namespace overlays {

// The limits by which a tyre's temperature is judged. They depend on the frame and the game, so
// they travel with each set of readings.
struct TyreBands {
    float cold = 0, optimal_min = 0, optimal_max = 0, hot = 0, critical = 0;
};
// Chosen by the type in the tag, so one function name serves all the records here.
constexpr auto description(Of<TyreBands>) {
    using R = TyreBands;
    return record("TyreBands", field<&R::cold>(), field<&R::optimal_min>(), field<&R::optimal_max>(),
                  field<&R::hot>(), field<&R::critical>());
}

// Built by place in tires(): a change in the order of the members must be made there as well.
struct TireData {
    telemetry::Told<telemetry::Wheels> core_temp, surface_temp, pressure, wear, brake_temp;
    // The three numbers of a vector are strips across the tread here, not a direction in space.
    telemetry::Told<std::array<telemetry::Vec3, 4>> tread_temp;  // inner, middle, outer
    std::string compound;
    std::int32_t age_laps = 0;
    TyreBands bands;
};
constexpr auto description(Of<TireData>) {
    using R = TireData;
    return record("TireData", field<&R::core_temp>(), field<&R::surface_temp>(), field<&R::pressure>(),
                  field<&R::wear>(), field<&R::brake_temp>(), field<&R::tread_temp>(), field<&R::compound>(),
                  field<&R::age_laps>(), field<&R::bands>());
}

struct SpeedometerData {
    float speed = 0;
    std::int32_t gear = 0;
    float rpms = 0, max_rpms = 0, shift_rpm = 0;
    std::optional<float> brake_bias;  // as the car's own display has it
    // Empty where the game does not tell the level. 0 is a level of its own and must not be taken
    // for a missing one.
    std::optional<std::int32_t> tc_level, abs_level, engine_map;
    bool speed_limiter = false;
    // Passed on as told or untold, so a page can tell an aid that is at rest from one that the
    // game says nothing about.
    telemetry::Told<bool> tc_in_action, abs_in_action;
};
constexpr auto description(Of<SpeedometerData>) {
    using R = SpeedometerData;
    return record("SpeedometerData", field<&R::speed>(), field<&R::gear>(), field<&R::rpms>(),
                  field<&R::max_rpms>(), field<&R::shift_rpm>(), field<&R::brake_bias>(),
                  field<&R::tc_level>(), field<&R::abs_level>(), field<&R::engine_map>(),
                  field<&R::speed_limiter>(), field<&R::tc_in_action>(), field<&R::abs_in_action>());
}

// Both are finite numbers when they come from gforce_meter, which gives no record otherwise.
struct GForceData {
    float g_lat = 0, g_lon = 0;
};
constexpr auto description(Of<GForceData>) {
    using R = GForceData;
    return record("GForceData", field<&R::g_lat>(), field<&R::g_lon>());
}

// Comes only with a score above 0; the other numbers are not tested.
struct DamageData {
    float score = 0, front = 0, rear = 0, left = 0, right = 0;
    telemetry::Wheels suspension{};
};
constexpr auto description(Of<DamageData>) {
    using R = DamageData;
    return record("DamageData", field<&R::score>(), field<&R::front>(), field<&R::rear>(), field<&R::left>(),
                  field<&R::right>(), field<&R::suspension>());
}

// The speed can be that of another car, the one in focus, while the rest is from the frame.
struct LiveTelemetryData {
    float speed = 0, rpms = 0, throttle = 0, brake = 0;
    std::int32_t gear = 0;
};
constexpr auto description(Of<LiveTelemetryData>) {
    using R = LiveTelemetryData;
    return record("LiveTelemetryData", field<&R::speed>(), field<&R::rpms>(), field<&R::throttle>(),
                  field<&R::brake>(), field<&R::gear>());
}

// None if neither temperatures nor pressures are told.
[[nodiscard]] std::optional<TireData> tires(const Moment& now);
[[nodiscard]] std::optional<SpeedometerData> speedometer(const Moment& now);
[[nodiscard]] std::optional<GForceData> gforce_meter(const Moment& now);
// None where the game tells no slip, zeros while the car is slower than 5, and otherwise 0 to 1
// for each wheel.
[[nodiscard]] std::optional<telemetry::Wheels> overlay_wheel_slip(const Moment& now);
// What the slip is of a wheel that spins or locks
[[nodiscard]] float slip_limit(const Moment& now);
[[nodiscard]] std::optional<DamageData> damage_indicator(const Moment& now);  // none while it is whole
[[nodiscard]] std::optional<LiveTelemetryData> live_telemetry(const Moment& now);

}
