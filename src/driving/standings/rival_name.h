#pragma once
#include "telemetry/frame/session.h"

#include <optional>
#include <string>
#include <string_view>

namespace driving {

// What a game writes that does not know the driver, or must not tell: "Car 12", "Driver #7", "Player 4"
[[nodiscard]] bool is_placeholder(std::string_view name);
// "#27" or "Miller": by the number, else by the driver. None when the game knows neither.
[[nodiscard]] std::optional<std::string> rival_name(const telemetry::OpponentData& car);

}
