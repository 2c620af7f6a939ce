#pragma once
#include "telemetry/f1/packets.h"
#include "telemetry/frame/telemetry_data.h"

namespace telemetry::f1 {

[[nodiscard]] std::uint16_t team_of(const Entry& participant);
[[nodiscard]] bool is_race(const Packets& packets);
[[nodiscard]] bool is_in_box(const Entry& lap);                            // or in the garage
[[nodiscard]] bool has_finished(const Packets& packets, std::size_t car);  // a race
[[nodiscard]] std::optional<std::size_t> leading_car(const Packets& packets);
// Where a car is, in laps: the number turns at the line, also behind a race's last lap and on the way from
// the grid or the garage, where the game leaves it as it is.
struct OnTheRoad {
    std::int32_t lap = 0;
    float distance = 0;  // m into it
};
[[nodiscard]] OnTheRoad on_the_road(const Packets& packets, std::size_t car);
[[nodiscard]] std::int32_t milliseconds(const Entry& laps, const lap_data::SplitTime& time);

[[nodiscard]] SessionOpponents standings(const Packets& packets);

}
