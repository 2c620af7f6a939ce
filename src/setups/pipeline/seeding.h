#pragma once
#include "setups/cars/known_car.h"
#include "setups/formats/ac_evo_setup.h"
#include "setups/pipeline/driven_setups.h"

// A variant starts from the setups that were driven: the fastest where a comparison has decided a lever, else
// the latest. Around each value lies a band that the corrections of the coming session may not leave.
namespace setups {

void build_race_companion(ManagedSetup& setup, VariantKey variant, DrivenSetups driven, const KnownCar& car,
                          const AcEvoSetup* evo_baseline = nullptr);

// Once it is known what the car really has in this variant: the bias may stray a percent from that, or from
// the bias of the fastest setup.
void hold_bias_near_the_car(ManagedSetup& setup, VariantKey variant);

// The fastest setup of this variant whose brake ducts can be trusted.
[[nodiscard]] const SetupSnapshot* best_pace_for_ducts(DrivenSetups driven, VariantKey variant,
                                                       const KnownCar& car);

}
