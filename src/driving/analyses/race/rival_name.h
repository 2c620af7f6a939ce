#pragma once
#include <string_view>

namespace driving {

// What a game writes that does not know the driver: "Car 12", "Driver #7"
[[nodiscard]] bool is_placeholder(std::string_view name);

}
