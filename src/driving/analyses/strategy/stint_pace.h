#pragma once
#include <deque>
#include <optional>

namespace driving {

// How the lap times develop on one set of tyres.
class StintPace {
public:
    // No time: the lap says nothing about the tyres.
    void lap_done(std::optional<float> seconds);

    [[nodiscard]] int laps() const { return laps_; }
    // By how much a lap takes longer than the one before. One bad lap does not change it.
    [[nodiscard]] float loss_per_lap() const;

private:
    struct Lap {
        int number;
        float seconds;
    };
    std::deque<Lap> times_;  // the last ones
    int laps_ = 0;
};

}
