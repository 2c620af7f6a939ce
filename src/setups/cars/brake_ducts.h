#pragma once
#include "setups/cars/lmu_car.h"
#include "setups/formats/sectioned_setup.h"
#include "setups/managed_setup.h"

// We count how far a duct is open, Le Mans Ultimate how far it is closed, and only its garage knows from
// where. `own_file` is the driver's, or an empty one.
namespace setups {

// Takes each duct that was not taken yet from that file, else from the garage.
void seed_lmu_brake_ducts(SetupValues& values, const LmuCar& car, const SectionedSetup& own_file);

// A duct that was never seeded stays where the driver has it.
void write_lmu_brake_ducts(const SetupValues& values, const LmuCar& car, const SectionedSetup& own_file,
                           SectionedSetup& file);

}
