#pragma once
#include "player.h"

#include <algorithm>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

// What a car drives, lap by lap, before anybody looks at a moment of it.
namespace simulator {

struct Plan;

enum class Stage : std::uint8_t { garage, out_lap, lap, in_lap, grid, formation };

struct Lap {
    std::shared_ptr<const SpeedProfile> profile;
    double start = 0, pace = 1;      // s; a higher pace is slower
    Stage stage = Stage::lap;        // behind its stop, if it has one
    std::optional<Stage> stop = {};  // garage or grid; a pit stop in a race is part of its lap
    bool begins_in_lane = false, ends_in_lane = false;
    std::optional<double> green = {};  // s: the light that started its clock, if that was not the line

    // Its place among the others, worked out once all are known
    int completed = 0, lines_crossed = 0;
    int since_garage = 0;
    int until_timed = 0;  // whole laps behind this one until one is timed
    // Of the timed laps before it, by index; 0: none
    std::size_t last = 0, best = 0, best_but_first = 0;

    [[nodiscard]] bool is_timed() const { return !stop && (stage == Stage::lap || stage == Stage::in_lap); }
    [[nodiscard]] double clock_start() const { return green.value_or(start); }
    [[nodiscard]] double time_at(double metres) const { return start + pace * profile->time_at(metres); }
    [[nodiscard]] double end() const { return start + pace * profile->duration(); }
    [[nodiscard]] double duration() const { return end() - clock_start(); }
    [[nodiscard]] SpeedProfile::At at(double time) const {
        return profile->at(std::max(0.0, time - start) / pace);
    }
    [[nodiscard]] Stage stage_at(double time) const;
};

// How the cars come from the grid to the line behind which the race's first lap begins.
class Grid {
public:
    explicit Grid(const Plan& plan);
    [[nodiscard]] double green() const { return green_; }  // s

    struct Way {
        std::vector<Lap> laps;
        std::shared_ptr<const SpeedProfile> first;  // the lap behind it, for who does not come at full speed
    };
    [[nodiscard]] Way from(int place) const;  // counting from 0

private:
    bool formation_lap_, standing_start_;
    double green_from_, on_grid_, green_;
};

struct CarPlan {
    std::vector<Lap> laps;
    std::vector<int> stops;  // the laps of a race that end in the pit lane, counting from 1
};
inline constexpr double stands_for_good = 1e6;  // s
// `driver` drives the car, if there is one, and tells what he did in the corners.
[[nodiscard]] CarPlan plan_car(const Plan& plan, const Grid& grid, int car, Player* driver,
                               std::vector<Pass>& passes);

}
