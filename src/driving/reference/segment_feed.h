#pragma once
#include <cstdint>
#include <memory>

class Clock;

namespace coaching {
class FocusWriter;
struct MessageQueue;
}

namespace driving {

struct LapResult;
struct Tick;

// What the corner coach needs of the driving step: frames, corners, laps, and a reference from the store.
class SegmentFeed {
public:
    SegmentFeed(const coaching::FocusWriter* writer, const Clock& clock);
    ~SegmentFeed();

    void lap_ended(const LapResult& lap);    // the game has told its time
    void lap_written(const LapResult& lap);  // ... and the store has judged it
    // Every tick, behind the analyses. `has_references`: those of the tick are for the weather as it is.
    void feed(const Tick& tick, bool has_references);
    void coach(const Tick& tick, coaching::MessageQueue& queue);
    [[nodiscard]] bool is_at_work() const;  // at a corner that costs the driver time

    void read_lessons_again();  // of the last session
    void forget_references();   // their laps may have been deleted
    void close_session();       // the foci that are open are stored
    void begin_anew();          // ... and the laps so far are forgotten
    void leave_track();         // ... and its corners

private:
    struct State;
    std::unique_ptr<State> state_;
};

}
