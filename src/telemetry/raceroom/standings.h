#pragma once
#include "telemetry/frame/telemetry_data.h"
#include "telemetry/raceroom/names.h"
#include "telemetry/raceroom/page.h"
#include "telemetry/shared/lap_on_road.h"

#include <unordered_map>

namespace telemetry::raceroom {

// The page has no headings of other cars; they follow from where each has moved to.
class Headings {
public:
    std::optional<float> of(std::int32_t car, const Vec3& position);

private:
    struct Car {
        float x = 0, z = 0;
        std::optional<float> heading;
    };
    std::unordered_map<std::int32_t, Car> cars_;
};

// What one frame after another tells of the cars, by their slots
struct CarsMemory {
    Headings headings;
    std::unordered_map<std::int32_t, LapOnRoad> laps;
};
// The player's own row among those of all cars
[[nodiscard]] std::optional<Fields> own_row(Fields published);
[[nodiscard]] SessionOpponents standings(Fields published, const Names& names, CarsMemory& memory);
[[nodiscard]] bool is_engine_running(Fields published);

}
