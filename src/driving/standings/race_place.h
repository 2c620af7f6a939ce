#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <cstdint>
#include <optional>
#include <string>

namespace driving {

// A car that races with the driver, out on the track and not too far away to matter.
struct Neighbour {
    std::int32_t id = 0;
    float gap = 0;  // s, to either side
};

// Where the driver stands. When several classes race, only the driver's own counts.
struct RacePlace {
    std::int32_t position = 0;  // 0: not known
    std::int32_t field = 0;     // cars, the driver's among them; 0: not known
    std::optional<Neighbour> ahead, behind, leader;
    std::optional<Neighbour> next_behind;    // the nearest behind him on the road, whatever place it holds
    std::optional<Neighbour> ahead_on_road;  // of any class, and lapped or not
    bool is_alone = false;                   // nobody is near, as far as the game tells
    std::string car_class;                   // empty: all cars are of one

    // Where another car stands; none when it does not race with the driver.
    [[nodiscard]] std::optional<std::int32_t> of(const telemetry::OpponentData& car) const;
};
// `driven`: of the lap, by the driver. `pace`: s, of a normal lap. Both tell which lapped cars are near.
[[nodiscard]] RacePlace race_place(const telemetry::SessionOpponents& standings,
                                   std::optional<float> driven = {}, std::optional<float> pace = {});

// Ahead in the race and yet behind on the road: he comes to lap the driver.
struct LappingCar {
    float gap = 0;  // s on the road
    bool leads = false;
};
[[nodiscard]] std::optional<LappingCar> lapping_car(const telemetry::SessionOpponents& standings,
                                                    const telemetry::TelemetryData& frame,
                                                    std::optional<float> pace);

// Some games tell only the place.
[[nodiscard]] bool tells_any_gap(const telemetry::SessionOpponents& standings);

}
