#pragma once
#include "names/games.h"

#include <functional>

namespace driving {

// The traction control of the car's baseline setup for a track, if it has one. Never waits.
using BaselineTc =
    std::function<std::optional<std::int32_t>(names::GameKind, std::string_view car, std::string_view track)>;

// ... and its litres a lap
using BaselineFuel =
    std::function<std::optional<float>(names::GameKind, std::string_view car, std::string_view track)>;

}
