#pragma once
#include "platform/simulator_folders.h"
#include "setups/baselines/baselines.h"
#include "setups/cars/pressure_limits.h"
#include "setups/formats/setup_file.h"
#include "setups/formats/template.h"
#include "setups/garages/garage.h"
#include "setups/value_display.h"

// For the files of this folder
namespace setups {

namespace fs = std::filesystem;
using OwnFile = std::optional<fs::path>;
using StoredRange = std::optional<std::array<float, 2>>;

inline constexpr float no_limit = std::numeric_limits<float>::max();

// Most games have a folder for each car, and in it one for each track.
[[nodiscard]] inline std::vector<std::string> car_and_track(const ExportPlace& place) {
    return {place.car, place.track};
}
[[nodiscard]] inline std::optional<fs::path> below_documents(const fs::path& home, names::GameKind game,
                                                             std::initializer_list<std::string_view> names) {
    return folder_below(platform::simulator_folder(home, game, platform::KnownFolder::documents), names);
}
[[nodiscard]] inline Result<SectionedSetup> read_sections_or_none(const OwnFile& file) {
    return file ? read_sectioned_template(*file) : SectionedSetup();
}

// The cold pressures that the garage offers
inline void take_window(PressureTargets& targets, const CarSetupLimits& limits) {
    const auto& range = limits[Slot::tyre_pressure];
    if (!range || !range->min || !range->max) return;
    targets.min_cold_psi = *range->lowest();
    targets.max_cold_psi = *range->highest();
}

}
