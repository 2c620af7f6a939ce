#pragma once
#include "setups/formats/sectioned_setup.h"
#include "setups/managed_setup.h"

// A setup of Assetto Corsa has a section for each setting, with the one key VALUE.
namespace setups {

// What is missing there stays as it is. Pressures, fuel and brake bias go to practice_dry alone.
void apply_ac_setup_ini(ManagedSetup& setup, const SectionedSetup& file);

// The way back. With the car's own data every value lies on one of its steps, and what it does not let one
// change is left out. Toe and tyres are always those of the driver's file, or of the car.
[[nodiscard]] SectionedSetup compose_ac_setup(const ManagedSetup& setup, VariantKey variant,
                                              SectionedSetup own_file = {});
[[nodiscard]] std::string ac_setup_text(std::string_view car, SectionedSetup file);

}
