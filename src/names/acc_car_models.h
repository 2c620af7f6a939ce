#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace names {

// The car models of Assetto Corsa Competizione. The game means them by number or by id; other simulators have
// many of the same cars under names of their own.
struct AccCarModel {
    std::uint32_t number;
    std::string_view id;  // "mercedes_amg_gt3"
    std::string_view display_name;
    std::uint32_t max_rpm;
    // Whether the names that other simulators give a car may be read as this model: the GT3 and cup cars,
    // which they share.
    bool other_names_accepted = true;
};

[[nodiscard]] std::span<const AccCarModel> acc_car_models();
[[nodiscard]] std::optional<std::string_view> acc_car_model_key(std::uint32_t number);
// By the exact id; null for any other text.
[[nodiscard]] const AccCarModel* canonical_content_lookup(std::string_view id);
[[nodiscard]] bool content_key_accepted(std::string_view id);

// Of an unknown id, its words with capitals.
[[nodiscard]] std::string acc_car_display_name(std::string_view id);
// "porsche"; known for cars that the game does not have, too.
[[nodiscard]] std::optional<std::string_view> car_brand_of_model(std::string_view id);
// "GT3", "GT4", "GT2", "GTC" or "TCX"
[[nodiscard]] std::optional<std::string_view> acc_car_class(std::string_view id);

}
