#pragma once
#include "drive.h"

#include <string>
#include <string_view>
#include <vector>

namespace simulator {

// Something that goes wrong on a drive, though no plan has it. The value says how bad it is, or for how long.
struct Mishap {
    double at = 0, value = 0;
    std::string what;
};

// A drive on which things happen to the player:
//   spin S        he spins, and stands for so many seconds
//   garage S      he leaves the car where it is, and goes out again after so many seconds (with `runs`)
//   off S         he drives beside the road
//   cut 1         his lap does not count any more
//   penalty N     see Penalty; 0: he has served it
//   damage X, heat °C, puncture 1, all to the end
class Mishaps {
public:
    Mishaps(const Drive& drive, std::vector<Mishap> mishaps);
    [[nodiscard]] static bool knows(std::string_view what);
    [[nodiscard]] Moment at(double time) const;

private:
    // His own drive is another stretch of the planned one from a moment on.
    struct Stretch {
        double from = 0, until = 0;  // he stands
        double goes_on_at = 0;       // in the plan
        bool in_garage = false;
        int sector = 0;
        CarState before;  // at the moment when it happened
        // What the plan has between the two moments, and he has not
        int laps_left_out = 0, lines_left_out = 0;
    };
    [[nodiscard]] CarState own_car(double time) const;
    [[nodiscard]] CarState planned(double time) const;
    [[nodiscard]] double goes_out_after(double time) const;
    static void stand(CarState& car, const Stretch& stretch, double time);
    void place(Moment& moment) const;

    const Drive& drive_;
    std::vector<Mishap> mishaps_;
    std::vector<Stretch> stretches_;
};

}
