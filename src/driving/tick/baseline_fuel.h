#pragma once
#include "names/games.h"

#include <functional>

namespace driving {

// The litres a lap of the car's baseline setup for a track, if it has one. Never waits.
using BaselineFuel =
    std::function<std::optional<float>(names::GameKind, std::string_view car, std::string_view track)>;

}
