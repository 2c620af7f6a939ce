#pragma once
#include <cstdint>
#include <string_view>

// What the car models of Assetto Corsa Competizione are known by, and two figures of each.
struct AccCarModel {
    std::uint32_t base_tc_level;  // the traction control that the car is made for
    std::uint32_t max_rpm;
};

// By the exact model id, "mercedes_amg_gt3"; null for any other text.
[[nodiscard]] const AccCarModel* canonical_content_lookup(std::string_view model_id);
// Whether the names that other simulators give a car may be read as this model: the GT3 and cup cars, which
// they share.
[[nodiscard]] bool content_key_accepted(std::string_view model_id);
