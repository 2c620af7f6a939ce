#pragma once
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <optional>

namespace driving {

struct DrivingSnapshot;

// Whether the fuel in the tank will bring the car to the end of the race, and what has to be done if not.
struct FuelStrategy {
    void judge(const Tick& tick, Lines& lines);
    void accepted(const coaching::CoachingMessage& line, double now);
    void publish(const Tick& tick, DrivingSnapshot& snapshot) const;

private:
    enum class Grade : std::uint8_t { comfortable, marginal, critical, impossible };
    struct Outlook;
    [[nodiscard]] static Grade grade(const Tick& tick, const Outlook& outlook);
    void after_safety_car(const Tick& tick, const Outlook& outlook, Lines& lines);

    bool safety_car_ = false;
    std::optional<double> green_at_;  // until the driver knows what that means for the fuel
    Cooldown green_line_{35};
    Grade told_ = Grade::comfortable;
    bool is_refused_ = false;  // the word that a stop is needed: then it is for the radio
    std::int32_t told_lap_ = 0;
    Cooldown marginal_line_{45}, urgent_line_{20};
};

}
