#pragma once
#include "setups/baselines/baselines.h"
#include "setups/cars/known_car.h"
#include "setups/managed_setup.h"

// Each simulator's way to a baseline, with its fallbacks: another preset, another car of the class, the car's
// own files.
namespace setups {

class BaselineStore;

struct BaselineQuestion {
    const Baselines& baselines;
    const KnownCar& car;
    std::string_view track;  // as the game names it
    bool wet = false;
    std::string_view class_text = {};  // LMU's own: "Hyper"
};

struct FoundBaseline {
    ManagedSetup setup;
    bool is_makeshift = false;  // AC: another car's, or made of the car's defaults
    bool is_drivers = false;    // the clicks are those of the driver's file, or in LMU of his garage
};

// As it stands in the table.
[[nodiscard]] std::optional<FoundBaseline> look_up_baseline(const BaselineQuestion& question);

// Whether it is known before he joins that no setup will come. Without a car or track: for none of the
// game's. Not for the loop.
[[nodiscard]] bool is_without_baseline(BaselineStore& store, names::GameKind game,
                                       const std::optional<std::string>& car,
                                       const std::optional<std::string>& track);

}
