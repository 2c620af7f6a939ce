#include "driving/seen_from_outside.h"

#include "driving/driving_snapshot.h"
#include "driving/laps/laps_to_go.h"

#include <utility>

namespace driving {

std::shared_ptr<const DrivingSnapshot> seen_from_outside(DrivingSnapshot known,
                                                         const telemetry::TelemetryData& frame) {
    known.standings = frame.opponents;
    known.place = race_place(frame.opponents);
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
