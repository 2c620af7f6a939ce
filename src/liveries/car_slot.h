#pragma once
#include "base/result.h"

#include <cstdint>
#include <filesystem>
#include <string>

namespace liveries {

// A file in the game's Customs/Cars: a car of the driver's own, which may wear a livery folder.
struct AccCarSlot {
    std::uint32_t car_guid = 0, team_guid = 0, race_number = 0, race_number_padding = 0, aux_light_key = 0,
                  aux_light_color = 0, skin_template_key = 0, skin_color1_id = 0, skin_color2_id = 0,
                  skin_color3_id = 0, sponsor_id = 0, skin_material_type1 = 0, skin_material_type2 = 0,
                  skin_material_type3 = 0, rim_color1_id = 0, rim_color2_id = 0, rim_material_type1 = 0,
                  rim_material_type2 = 0, nationality = 0, competitor_nationality = 0, team_template_key = 0,
                  cup_category = 0, license_type = 0, use_endurance_kit = 0, banner_template_key = 0;
    std::string team_name, display_name, competitor_name;
    std::uint32_t car_model_type = 0;  // see names/acc_car_models.h
    std::string custom_skin_name;      // the folder; may be empty
};

[[nodiscard]] Result<AccCarSlot> read_car_slot(const std::filesystem::path& file);
[[nodiscard]] std::string car_slot_text(AccCarSlot slot);  // one key a line

}
