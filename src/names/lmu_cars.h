#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace names {

// Le Mans Ultimate names a car after its entry: "Team WRT 2024 #46:LMGT3", now and then after its model,
// "BMW_M4_LMGT3_2023". This is the id of the model: "bmw_m4_gt3". None for a name that fits no model.
[[nodiscard]] std::optional<std::string> lmu_car_model(std::string_view name);
// As a driver says it: "BMW M4 GT3". None for a name that fits no model.
[[nodiscard]] std::optional<std::string> lmu_car_name(std::string_view name);
// The id, but a name that fits none comes back with "_" for blanks and dashes, in lower case and without
// accents.
[[nodiscard]] std::string car_class_key(std::string_view name);

enum class LmuClass : std::uint8_t { hypercar, lmp2, lmp3, gte, gt3 };
// That of its model, else the one that stands behind the colon.
[[nodiscard]] std::optional<LmuClass> lmu_car_class(std::string_view name);

}
