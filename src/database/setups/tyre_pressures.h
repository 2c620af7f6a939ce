#pragma once
#include "database/database.h"

namespace database {

extern const Sql tyre_pressures_tables;

// Whose pressures. The names are stored as they are.
struct PressureKey {
    std::string car;
    std::string track;
    std::string condition;  // dry or wet
};
constexpr auto description(Of<PressureKey>) {
    using R = PressureKey;
    return record("PressureKey", field<&R::car>(), field<&R::track>(), field<&R::condition>());
}

// Cold pressures that brought the tyres to their target once. In psi; FL, FR, RL, RR.
struct TirePressureReference {
    PressureKey key;
    float reference_temp = 0;  // of the air then, Celsius
    std::array<float, 4> cold_pressure{}, hot_pressure{};
    float target_hot_psi = 0;
    float confidence = 0;            // 0 to 1
    std::int64_t calibrated_at = 0;  // saving sets it
};
constexpr auto description(Of<TirePressureReference>) {
    using R = TirePressureReference;
    return record("TirePressureReference", field<&R::key>(), field<&R::reference_temp>(),
                  field<&R::cold_pressure>(), field<&R::hot_pressure>(), field<&R::target_hot_psi>(),
                  field<&R::confidence>(), field<&R::calibrated_at>());
}

// That of the current game, else one without a game.
Result<std::optional<TirePressureReference>> get_tire_pressure_reference(Database& db,
                                                                         const PressureKey& key);
// For the game of the handle's session. Its fuel load stays.
Result<> save_tire_pressure_reference(Database& db, TirePressureReference reference,
                                      std::int32_t rain_intensity);
// Of the reference that get_tire_pressure_reference finds; false without one, or without such a wheel.
Result<bool> adjust_reference_cold_pressure(Database& db, const PressureKey& key, std::size_t wheel,
                                            float change_psi);
Result<> set_reference_fuel_load(Database& db, const PressureKey& key, std::optional<float> litres);

struct PressureDecision {
    std::string game;
    PressureKey key;
    std::uint8_t wheel = 0;
    std::string outcome;  // "corrected", "deadband", ...
    float observed_hot_mean = 0, target = 0, deviation = 0, band = 0, cold_pressure = 0;
    std::optional<std::int32_t> ambient_temp, track_temp;
    std::optional<std::int64_t> session_id;
};
constexpr auto description(Of<PressureDecision>) {
    using R = PressureDecision;
    return record("PressureDecision", field<&R::game>(), field<&R::key>(), field<&R::wheel>(),
                  field<&R::outcome>(), field<&R::observed_hot_mean>(), field<&R::target>(),
                  field<&R::deviation>(), field<&R::band>(), field<&R::cold_pressure>(),
                  field<&R::ambient_temp>(), field<&R::track_temp>(), field<&R::session_id>());
}
Result<> insert_pressure_decision(Database& db, const PressureDecision& decision);

}
