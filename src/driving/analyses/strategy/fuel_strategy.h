#pragma once
#include "driving/analyses/strategy/race_fuel.h"
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <optional>

namespace driving {

struct DrivingSnapshot;

// Whether the fuel in the tank will bring the car to the end of the race, and what has to be done if not.
struct FuelStrategy {
    [[nodiscard]] static bool matters(const Tick& tick);
    void judge(const Tick& tick, Lines& lines);
    void publish(const Tick& tick, DrivingSnapshot& snapshot) const;

private:
    using Grade = RaceFuel::Grade;
    struct Told {
        Grade grade = Grade::comfortable;
        std::int32_t lap = 0;
        float to_save = 0;  // l a lap
        std::int32_t stop_lap = 0;
        bool saves = false;      // and does not stop for it
        std::int32_t stops = 0;  // that he had made
    };
    [[nodiscard]] bool settle(Grade now, double time);
    [[nodiscard]] bool is_news(const Told& now, const RaceFuel& fuel) const;
    void after_safety_car(const Tick& tick, const RaceFuel& fuel, const Told& now, Lines& lines);
    void release(const Tick& tick, const RaceFuel& fuel, Lines& lines);

    bool safety_car_ = false;
    std::int32_t stops_before_ = 0;   // when it came out: who has refuelled since has other fuel to think of
    std::optional<double> green_at_;  // until the driver knows what that means for the fuel
    Cooldown green_line_{35};
    Told offered_, told_;
    Cooldown not_enough_{20};  // since it was so
    Grade grade_ = Grade::comfortable;
    double since_ = 0, judged_at_ = 0;
    Cooldown pause_{20};
};

}
