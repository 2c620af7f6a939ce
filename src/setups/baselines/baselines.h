#pragma once
#include "base/result.h"
#include "names/games.h"
#include "setups/baselines/records.h"
#include "setups/baselines/table.h"
#include "setups/formats/ac_evo_setup.h"
#include "setups/formats/acc_setup.h"

// The setups that the program carries, for a car on a track that nothing is known of yet.
namespace setups {

// Only the table of one game is ever filled.
struct Baselines {
    BaselineTable<AccSetup> acc;
    BaselineTable<AcBaselineSetup> ac;
    BaselineTable<AcEvoSetup> ac_evo;
    BaselineTable<RaceRoomBaselineSetup> raceroom;
    BaselineTable<LmuBaselineSetup> lmu;
};

// One wrong value refuses the whole table.
[[nodiscard]] Result<Baselines> parse_baselines(names::GameKind game, std::string_view json);
// Empty for a game without setups, and when its table is refused. Not for the loop.
[[nodiscard]] Baselines load_baselines(names::GameKind game);

// ACC: the preset that is asked for, else the aggressive one, else the safe one.
[[nodiscard]] const AccSetup* baseline_preset_with_fallback(const Baselines& baselines, std::string_view car,
                                                            std::string_view track_key,
                                                            BaselinePreset preset);
// By the track as the game names it. None in every other game, whose baselines have no table of ACC.
[[nodiscard]] std::optional<float> baseline_fuel_per_lap(const Baselines& baselines, std::string_view car,
                                                         std::string_view track);

// AC's setups are the same on each of these tracks, and there are none elsewhere.
[[nodiscard]] bool is_ac_baseline_track(std::string_view track_key);
[[nodiscard]] const AcBaselineSetup* ac_baseline_lookup(const Baselines& baselines, std::string_view car,
                                                        std::string_view track_key, BaselinePreset preset);

// For a track or car that has none: a setup of this car, else of one of its class, for this weather.
// `class_text` is the game's own: "Hyper", "GT3".
[[nodiscard]] const LmuBaselineSetup* lmu_class_fallback(const Baselines& baselines, std::string_view car,
                                                         std::string_view class_text = {}, bool wet = false);

}
