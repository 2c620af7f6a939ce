#pragma once
#include "base/record/describe.h"
#include "liveries/folders.h"

class Texts;

namespace liveries {

// From a folder's decals.json, whose keys are the second ones. The game itself writes only the roughness
// there.
struct LiveryMetadata {
    std::string team_name;
    std::uint32_t race_number = 0, competition_id = 0, decals_type = 0;
    std::string custom_skin_name;
    std::uint32_t sponsors_type = 0, rim_type1 = 0, rim_type2 = 0, material_type = 0;
    float base_roughness = 0;
    std::uint32_t nationality = 0;
    std::string display_name;
};
constexpr auto description(Of<LiveryMetadata>) {
    using M = LiveryMetadata;
    return record(
        "LiveryMetadata", field<&M::team_name>(also("teamName")), field<&M::race_number>(also("raceNumber")),
        field<&M::competition_id>(also("competitionId")), field<&M::decals_type>(also("decalsType")),
        field<&M::custom_skin_name>("customSkinName"), field<&M::sponsors_type>("sponsorsType"),
        field<&M::rim_type1>("rimType1"), field<&M::rim_type2>("rimType2"),
        field<&M::material_type>("materialType"), field<&M::base_roughness>("baseRoughness"),
        field<&M::nationality>(), field<&M::display_name>("displayName"));
}

inline constexpr std::string_view unknown_car = "unknown";  // no car in the game wears the livery

struct Livery {
    std::string id;  // of this folder's name on this installation
    std::string car_model, car_name, folder_name, path;
    LiveryMetadata metadata;
    bool has_preview = false;
    std::optional<std::string> preview_path;
    std::uint64_t size_bytes = 0;
    std::uint64_t last_modified = 0;  // seconds since 1970
    bool is_uploadable = false;
};
constexpr auto description(Of<Livery>) {
    using L = Livery;
    return record("Livery", field<&L::id>(), field<&L::car_model>(), field<&L::car_name>(),
                  field<&L::folder_name>(), field<&L::path>(), field<&L::metadata>(),
                  field<&L::has_preview>(), field<&L::preview_path>(), field<&L::size_bytes>(),
                  field<&L::last_modified>(), field<&L::is_uploadable>());
}

struct LiveryScanResult {
    std::vector<Livery> liveries;
    std::uint64_t total_count = 0, valid_count = 0;  // of folders
    std::vector<std::string> errors;                 // "folder: why it is no livery"
    std::uint64_t duration_ms = 0;
};
constexpr auto description(Of<LiveryScanResult>) {
    using R = LiveryScanResult;
    return record("LiveryScanResult", field<&R::liveries>(), field<&R::total_count>(),
                  field<&R::valid_count>(), field<&R::errors>(), field<&R::duration_ms>());
}

// Every livery in that folder by name, each with the car that wears it.
[[nodiscard]] LiveryScanResult scan_liveries(const Path& liveries, std::string_view id_salt,
                                             const Texts& texts);

}
