#pragma once
#include "driving/step/step_parts.h"
#include "telemetry/frame_tick.h"
#include "telemetry/step.h"

#include <memory>

namespace driving {

struct DrivingState;

// The coaching work of one tick while the driver drives: which session, lap and sector it is, what is written
// down of it, and what the analyses find to say. The loop calls all of this from its one thread.
class DrivingStep {
public:
    explicit DrivingStep(const StepParts& parts);
    ~DrivingStep();

    // For the loop: the functions below, each at its place in the life cycle
    [[nodiscard]] telemetry::Step step();
    // ... and the driver's state of mind, five times a second
    [[nodiscard]] telemetry::Step state_of_mind_step();

    void keep_rows(Instant now);  // every tick, with or without a game
    void flush_samples();
    void connected(Instant now);
    void run(const telemetry::FrameTick& frame);
    // Writes what is still to be written. False: the store was busy, ask again on the next tick.
    [[nodiscard]] bool finish_session();
    // The analyses start anew; after a disconnect nothing is recorded any more.
    void reset(telemetry::SessionBreak why);

    // For another thread: has the loop hand over what the corner coach is practising, as at a session's end.
    // False: it did not come to it in time.
    bool close_practice(std::chrono::milliseconds patience);

private:
    std::unique_ptr<DrivingState> state_;
};

}
