#pragma once
#include <string>
#include <string_view>

namespace names {

// One car has many names: a model id, a display name with capitals and blanks, a team's name with a race
// number.

// Without the race number and the "Custom Team 2024" that the simulators add.
[[nodiscard]] std::string normalize_car_display_name(std::string_view name);
// The id of Assetto Corsa Competizione for a car that it has too; any other name comes back as it is.
[[nodiscard]] std::string canonical_content_key(std::string_view name);

}
