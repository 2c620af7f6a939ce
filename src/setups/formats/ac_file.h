#pragma once
#include "setups/formats/sectioned_setup.h"
#include "setups/managed_setup.h"

// A setup of Assetto Corsa has a section for each setting, with the one key VALUE.
namespace setups {

// Those of the whole car; each wheel has its own `ac_wheel_section`.
struct AcSection {
    std::string_view name;
    Slot slot;
    std::int32_t SetupValues::*value;
};
inline constexpr std::array ac_sections{
    AcSection{"ARB_FRONT", Slot::arb_front, &SetupValues::front_arb},
    AcSection{"ARB_REAR", Slot::arb_rear, &SetupValues::rear_arb},
    AcSection{"BRAKE_POWER_MULT", Slot::brake_torque, &SetupValues::brake_pressure},
    AcSection{"DIFF_POWER", Slot::diff_preload, &SetupValues::diff_preload},
    AcSection{"WING_1", Slot::front_splitter, &SetupValues::front_wing},
    AcSection{"WING_2", Slot::rear_wing, &SetupValues::rear_wing},
};

// Some cars store their bars in N/m, far beyond any click.
[[nodiscard]] inline bool is_in_newtons(std::optional<std::int32_t> bar) { return bar >= 1000; }

// How much one click of the garage is in the numbers of a setup: 3 where a wing goes in steps of 3 degrees
[[nodiscard]] std::int32_t click_size(const ManagedSetup& setup, Slot slot);

// What is missing there stays as it is. Pressures, fuel and brake bias go to practice_dry alone.
void apply_ac_setup_ini(ManagedSetup& setup, const SectionedSetup& file);

// The way back. With the car's own data every value lies on one of its steps, and what it does not let one
// change is left out. Toe and tyres are always those of the driver's file, or of the car.
[[nodiscard]] SectionedSetup compose_ac_setup(const ManagedSetup& setup, VariantKey variant,
                                              SectionedSetup own_file = {});
// A cold pressure as such a file has it, which is on whole psi; 0: it has none of this car.
[[nodiscard]] float ac_psi_in_file(const ManagedSetup& setup, std::size_t wheel, float psi);
[[nodiscard]] std::string ac_setup_text(std::string_view car, SectionedSetup file);

}
