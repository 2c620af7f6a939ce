#include "liveries/car_slot.h"

#include "base/record/json.h"
#include "platform/read_text.h"

namespace liveries {

constexpr auto description(Of<AccCarSlot>) {
    using S = AccCarSlot;
    return record(
        "AccCarSlot", field<&S::car_guid>("carGuid"), field<&S::team_guid>("teamGuid"),
        field<&S::race_number>("raceNumber"), field<&S::race_number_padding>("raceNumberPadding"),
        field<&S::aux_light_key>("auxLightKey"), field<&S::aux_light_color>("auxLightColor"),
        field<&S::skin_template_key>("skinTemplateKey"), field<&S::skin_color1_id>("skinColor1Id"),
        field<&S::skin_color2_id>("skinColor2Id"), field<&S::skin_color3_id>("skinColor3Id"),
        field<&S::sponsor_id>("sponsorId"), field<&S::skin_material_type1>("skinMaterialType1"),
        field<&S::skin_material_type2>("skinMaterialType2"),
        field<&S::skin_material_type3>("skinMaterialType3"), field<&S::rim_color1_id>("rimColor1Id"),
        field<&S::rim_color2_id>("rimColor2Id"), field<&S::rim_material_type1>("rimMaterialType1"),
        field<&S::rim_material_type2>("rimMaterialType2"), field<&S::team_name>("teamName"),
        field<&S::nationality>(), field<&S::display_name>("displayName"),
        field<&S::competitor_name>("competitorName"),
        field<&S::competitor_nationality>("competitorNationality"),
        field<&S::team_template_key>("teamTemplateKey"), field<&S::car_model_type>("carModelType"),
        field<&S::cup_category>("cupCategory"), field<&S::license_type>("licenseType"),
        field<&S::use_endurance_kit>("useEnduranceKit"), field<&S::custom_skin_name>("customSkinName"),
        field<&S::banner_template_key>("bannerTemplateKey"));
}

Result<AccCarSlot> read_car_slot(const std::filesystem::path& file) {
    return platform::read_acc_json_text(file).and_then(from_json<AccCarSlot>);
}

std::string car_slot_text(AccCarSlot slot) {
    std::string text;
    for (const records::Field& field : records::type_of<AccCarSlot>.fields) {
        text += fmt::format("{}\n  \"{}\": ", text.empty() ? '{' : ',', field.key);
        records::write_json(*field.type, field.member(&slot), text);
    }
    return text + "\n}";
}

}
