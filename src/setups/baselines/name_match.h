#pragma once
#include "base/text.h"
#include "setups/baselines/baselines.h"

// From a simulator's spelling of a car or track to that of the baseline tables. The aliases stand in
// assets/setups/baseline_names.json.
namespace setups {

[[nodiscard]] bool is_le_mans_track(std::string_view track);

[[nodiscard]] std::string ac_track_key(std::string_view track);
[[nodiscard]] std::string lmu_track_key(std::string_view track);
[[nodiscard]] std::string raceroom_car_key(std::string_view car);
// One of `tracks`, if any fits.
[[nodiscard]] std::optional<std::string> raceroom_track_key(std::string_view track,
                                                            const std::set<std::string>& tracks);

struct EvoBaselineSearch {
    const AcEvoSetup* found = nullptr;
    std::string car_key, track_key;  // under which it was found
    std::vector<std::string> tried_cars, tried_tracks;
};
[[nodiscard]] EvoBaselineSearch find_ac_evo_baseline(const Baselines& baselines, std::string_view car,
                                                     std::string_view track, BaselinePreset preset);

// The words that two cars' names share, in whatever case. "ks" is the maker of the game, and does not count.
[[nodiscard]] std::size_t word_overlap_score(std::string_view a, std::string_view b);

// The entry whose car is called most like `wanted`; of equals the first by the alphabet. Null when none
// passes the filter.
template <class Setup, class Filter>
[[nodiscard]] const std::pair<const BaselineKey, Setup>* best_name_match(std::string_view wanted,
                                                                         const BaselineTable<Setup>& table,
                                                                         Filter passes) {
    const std::pair<const BaselineKey, Setup>* best = nullptr;
    std::size_t most = 0;
    for (const auto& entry : table.entries) {
        if (!passes(entry.first)) continue;
        const std::size_t shared = word_overlap_score(wanted, entry.first.car);
        if (best && (shared < most || (shared == most && lower(entry.first.car) > lower(best->first.car))))
            continue;
        best = &entry;
        most = shared;
    }
    return best;
}

}
