#pragma once
#include "coaching/levels.h"
#include "coaching/line.h"

#include <array>
#include <cstddef>

namespace coaching {

// How much the coach may say.
struct Pacing {
    double min_interval_s = 1.5;  // between two lines
    double category_cooldown_s = 30, corner_cooldown_s = 30;
    std::size_t rate_limit = 5;                                      // lines a minute
    double speech_limit_s = 15;                                      // a minute
    std::array<std::size_t, 7> per_level_caps{0, 3, 2, 3, 2, 2, 3};  // lines a minute; level 0 is not capped
    double repeat_cooldown_s = 120, super_cat_cooldown_s = 120;
    // Of the modules' lines, while the segment loop owns the voice
    double dynamic_share = 0.5;  // of its speaking time
    int dynamic_lines_per_lap = 2;

    // The time that a line of this priority keeps its category silent.
    [[nodiscard]] double base_cooldown_s(Priority priority) const;
};

struct Intensity {
    double min_interval_s = 3;
    double cooldown_multiplier = 1;
    int lines_per_minute = 6;
    LevelTiers levels{};
    double repeat_cooldown_s = 120, super_cat_cooldown_s = 120;
};
[[nodiscard]] Intensity intensity_of(const settings::CoachingConfig& config);
// Whatever stands in the settings, the result is one that the coach can live with.
[[nodiscard]] Pacing pacing_for(const Intensity& intensity);

}
