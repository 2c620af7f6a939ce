#pragma once
#include "driving/analyses/incidents/spin_watch.h"
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <array>
#include <vector>

namespace driving {

// How evenly the driver repeats the laps and each of the three sectors.
struct Consistency {
    void observe(const Tick& tick);
    void judge(const Tick& tick, Lines& lines, Analyses& all);

    int even_laps = 0;  // how many, one after another, did not spoil an even session

private:
    struct Lap {
        std::array<float, 4> times;  // s, its own and those of its sectors; 0: not known
        bool is_disturbed;           // by a stop, a start from the pits, a safety car, or the weather
        std::optional<bool> is_wet;  // none: the game tells no weather
        int run;
    };
    struct Finding;
    [[nodiscard]] std::vector<Lap> comparable_laps() const;
    static std::vector<Lap> without_pace_of_runs(const std::vector<Lap>& laps);

    SpinWatch spin_;
    bool has_left_road_ = false;                                    // ... or spun, on this lap
    coaching::TrackSurface surface_ = coaching::TrackSurface::dry;  // of the last lap
    int run_ = 0;                                                   // a disturbed lap begins another
    std::vector<Lap> laps_;                                         // of this session
    std::array<Cooldown, 4> rest_{{{900}, {900}, {900}, {900}}};    // of the lap, and of the sectors
};

inline constexpr float even_laps_deviate = 1;  // percent, at most

// Those of the times that belong together: without accidents, and without laps that were cut short.
[[nodiscard]] std::vector<float> lap_times_in_band(const std::vector<float>& times, float margin);

struct Spread {
    float range;      // s, without the most extreme times
    float deviation;  // from the mean, in percent of it
    float mean;       // s
};
[[nodiscard]] Spread spread_of(std::vector<float> times);
// 100 for laps that are all alike, down to 50. A few laps alone say nothing against the driver.
[[nodiscard]] int consistency_score(const std::vector<float>& lap_times);

}
