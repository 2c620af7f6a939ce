#pragma once
#include "database/setups/history.h"
#include "database/setups/tyre_pressures.h"
#include "setups/cars/known_car.h"
#include "setups/managed_setup.h"
#include "setups/pipeline/pressure_outcome.h"

// The cold pressures that a variant starts the day with.
namespace setups {

// What was measured of a car on a track in one weather.
struct PressureRecords {
    std::optional<database::TirePressureReference> reference;
    std::vector<database::SetupHistoryRecord> history;  // a row for each kind of session and tyre
};

inline constexpr float converged_confidence = 0.5F;  // of a reference

struct LearnedColdPressures {
    enum class Source : std::uint8_t { reference, corroborated_reference, gain };

    PerWheel<float> psi;
    Source source;
    bool is_capped = false;
};

// From a reference that has converged, else from how far each tyre rises, else from any reference.
[[nodiscard]] std::optional<LearnedColdPressures> learned_gain_cold_pressures(const PressureRecords& records,
                                                                              const KnownCar& car,
                                                                              std::string_view track,
                                                                              bool wet, float air_temp);

struct Temperatures {
    std::optional<float> air, track;  // Celsius
};

// The learned ones if there are any, else those of the baseline moved for the day.
PressureOutcome apply_baseline_pressures(ManagedSetup& setup, VariantKey key,
                                         const std::optional<LearnedColdPressures>& learned,
                                         const KnownCar& car, const Temperatures& temperatures);

}
