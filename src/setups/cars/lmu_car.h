#pragma once
#include "telemetry/lmu/garage/garage.h"

namespace setups {

using telemetry::lmu::BrakeBiasPoint;
using telemetry::lmu::GarageValue;
using telemetry::lmu::GarageValues;

// All that is known of a car of Le Mans Ultimate at one moment, so that the rules need no lock.
struct LmuCar {
    std::string name;                                 // as the game has it
    std::string model;                                // "ferrari_499p"
    std::shared_ptr<const GarageValues> garage;       // null: its garage was never seen
    std::optional<telemetry::lmu::LoadedCar> loaded;  // while it is the one in the game
    std::vector<BrakeBiasPoint> bias_points;          // of the driver's files, the garage, and earlier runs

    [[nodiscard]] std::optional<GarageValue> setting(std::string_view key) const;
    [[nodiscard]] std::optional<BrakeBiasPoint> garage_bias() const;
};

// May open the file of the remembered bias points: not for the loop.
[[nodiscard]] LmuCar lmu_car(telemetry::lmu::Garage& garage, std::string_view name);

// A click that the car does not have gives way to the one that the garage stands on.
[[nodiscard]] std::int32_t lmu_export_click(const LmuCar& car, std::string_view garage_key,
                                            std::int32_t click);

}
