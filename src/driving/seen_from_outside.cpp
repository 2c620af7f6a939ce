#include "driving/seen_from_outside.h"

#include "driving/driving_snapshot.h"
#include "driving/laps/laps_to_go.h"

#include <utility>

namespace driving {

namespace {
// Some games tell only how far each car is behind the leader.
void fill_gaps_to_player(telemetry::SessionOpponents& standings) {
    const auto behind_leader = [](std::int32_t position, std::optional<float> seconds) {
        return position == 1 ? std::optional(0.0F) : seconds;
    };
    const auto own = behind_leader(standings.player_position, standings.gap_to_leader);
    for (telemetry::OpponentData& car : standings.opponents) {
        const auto told = car.delta_to_leader_ms;
        const auto theirs =
            behind_leader(car.race_position.value_or(0),
                          told ? std::optional(static_cast<float>(*told) / 1000) : std::nullopt);
        if (!car.gap_to_player_seconds && own && theirs && car.drives())
            car.gap_to_player_seconds = *own - *theirs;
    }
}
}

std::shared_ptr<const DrivingSnapshot> seen_from_outside(DrivingSnapshot known,
                                                         const telemetry::TelemetryData& frame) {
    known.standings = frame.opponents;
    if (frame.session.is_race() && !frame.is_in_pit) fill_gaps_to_player(known.standings);
    known.place = race_place(known.standings);
    if (frame.session.is_race()) {  // the car is not as he has left it
        known.laps_to_go =
            RaceEnd().laps_to_go(frame, known.pace, leader_of(frame, frame.opponents, known.pace));
        known.fuel = {};
        known.fuel_stop = {};
        known.next_stop.reset();
        known.figures.pit_call = {};
        known.figures.tyre_stint.reset();
    }
    return std::make_shared<const DrivingSnapshot>(std::move(known));
}

}
