#pragma once
#include "setups/cars/slot.h"
#include "setups/clicks.h"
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
    // The same as it is on the road by now, where the game has been asked.
    [[nodiscard]] std::optional<GarageValue> driven_with(std::string_view key) const;
    [[nodiscard]] std::optional<BrakeBiasPoint> garage_bias() const;
};

inline constexpr PerWheel<std::string_view> lmu_wheel_sections{"FRONTLEFT", "FRONTRIGHT", "REARLEFT",
                                                               "REARRIGHT"};
// How the garage and a setup file name a setting of the chassis.
struct LmuSetting {
    Slot slot;                 // the first
    std::size_t places;        // that it fills
    std::string_view section;  // empty: that of each wheel
    std::string_view file_key, garage_key;

    [[nodiscard]] bool is_of_each_wheel() const { return section.empty(); }
    [[nodiscard]] std::string_view section_of(std::size_t place) const {
        return is_of_each_wheel() ? lmu_wheel_sections[place] : section;
    }
    [[nodiscard]] std::string garage_key_of(std::size_t place) const {
        return is_of_each_wheel() ? telemetry::lmu::wheel_key(garage_key, place) : std::string(garage_key);
    }
};
// clang-format off
inline constexpr std::array lmu_settings{
    LmuSetting{Slot::rear_wing,        1, "REARWING",   "RWSetting",             "VM_REAR_WING"},
    LmuSetting{Slot::front_splitter,   1, "FRONTWING",  "FWSetting",             "VM_FRONT_WING"},
    LmuSetting{Slot::brake_duct_front, 1, "BODYAERO",   "BrakeDuctSetting",      "VM_BRAKE_DUCTS"},
    LmuSetting{Slot::brake_duct_rear,  1, "BODYAERO",   "BrakeDuctRearSetting",  "VM_BRAKE_DUCTS_REAR"},
    LmuSetting{Slot::arb_front,        1, "SUSPENSION", "FrontAntiSwaySetting",  "VM_FRONT_ANTISWAY"},
    LmuSetting{Slot::arb_rear,         1, "SUSPENSION", "RearAntiSwaySetting",   "VM_REAR_ANTISWAY"},
    LmuSetting{Slot::toe,              2, "SUSPENSION", "FrontToeInSetting",     "VM_FRONT_TOEIN"},
    LmuSetting{Slot::toe + 2,          2, "SUSPENSION", "RearToeInSetting",      "VM_REAR_TOEIN"},
    LmuSetting{Slot::diff_preload,     1, "DRIVELINE",  "DiffPreloadSetting",    "VM_DIFF_PRELOAD"},
    LmuSetting{Slot::ride_height,      4, "",           "RideHeightSetting",     "WM_RIDEHEIGHT"},
    LmuSetting{Slot::camber,           4, "",           "CamberSetting",         "WM_CAMBER"},
    LmuSetting{Slot::wheel_rate,       4, "",           "SpringSetting",         "WM_SPRING"},
    LmuSetting{Slot::bump_slow,        4, "",           "SlowBumpSetting",       "WM_SLOWBUMP"},
    LmuSetting{Slot::rebound_slow,     4, "",           "SlowReboundSetting",    "WM_SLOWREBOUND"},
    LmuSetting{Slot::bump_fast,        4, "",           "FastBumpSetting",       "WM_FASTBUMP"},
    LmuSetting{Slot::rebound_fast,     4, "",           "FastReboundSetting",    "WM_FASTREBOUND"},
};
// clang-format on

// What the driver also turns while he drives, in his file and in the garage.
inline constexpr std::array<std::pair<std::string_view, std::string_view>, 5> lmu_cockpit_settings{
    {{"TractionControlMapSetting", "VM_TRACTIONCONTROLMAP"},
     {"TCPowerCutMapSetting", "VM_TRACTIONCONTROLPOWERCUTMAP"},
     {"TCSlipAngleMapSetting", "VM_TRACTIONCONTROLSLIPANGLEMAP"},
     {"AntilockBrakeSystemMapSetting", "VM_ANTILOCKBRAKESYSTEMMAP"},
     {"BrakePressureSetting", "VM_BRAKE_PRESSURE"}}};

// May open the file of the remembered bias points: not for the loop.
[[nodiscard]] LmuCar lmu_car(telemetry::lmu::Garage& garage, std::string_view name);

// A click that the car does not have gives way to the one that the garage stands on.
[[nodiscard]] std::int32_t lmu_export_click(const LmuCar& car, std::string_view garage_key,
                                            std::int32_t click);
[[nodiscard]] std::int32_t lmu_export_click(const LmuCar& car, Slot slot, std::int32_t click);

}
