#pragma once
#include "base/guarded.h"
#include "coaching/line.h"
#include "coaching/queue/modes.h"
#include "coaching/segments/segment.h"
#include "driving/corners/corner_scores.h"
#include "driving/laps/fuel_tracker.h"
#include "driving/laps/stint_tracker.h"
#include "driving/reference/live_track.h"
#include "driving/sessions/driver_history.h"
#include "driving/sessions/training_plan.h"

#include <atomic>

namespace driving {

struct DrivingSnapshot;

// What crosses from the driving step to other threads, and back. No analysis does.
struct CoachingState {
    CoachingState();

    // Written by the step, and read by anybody
    Snapshot<DrivingSnapshot> driving;                              // as of the last tick
    Snapshot<std::optional<DriverSessionContext>> session_context;  // of the session that is recorded
    Snapshot<std::optional<TrainingPlan>> training_plan;
    Snapshot<std::vector<coaching::CoachingMessage>> parting_words;  // once the driver has left the game
    Snapshot<FuelTracker> fuel;                                      // as of the last lap
    Snapshot<LiveTrack> live_track;
    Snapshot<std::vector<coaching::Segment>> segments;  // of that track, as the driver is told of them
    Snapshot<std::optional<CornerScore>> corner_score;  // of the last corner
    std::atomic<coaching::MentalState> state_of_mind = coaching::MentalState::calm;

    Guarded<StintTracker> stint;
    // From the setup step: the travel in mm at which each wheel is on its stop, where it knows
    Snapshot<std::array<std::optional<float>, 4>> bottoming_limits;

    std::atomic<bool> race_update_wanted = false;  // set by anybody; the next tick answers
};

}
