#pragma once
#include "coaching/segments/technique_log.h"
#include "names/games.h"

#include <functional>
#include <memory>
#include <optional>
#include <span>

class Clock;

namespace database {
struct PracticeKey;
}
namespace settings {
struct CoachingConfig;
}
namespace telemetry {
struct TelemetryData;
}

// The corner coach. It keeps one focus for each corner, says a short line before the brake point, judges the
// passes that follow, says whether it helped, and stores what came of it.
namespace coaching {

class AllowedTopics;
class FocusWriter;
class SegmentTimer;
struct LoopState;
struct MessageQueue;
struct Segment;
struct TelemetryPoint;

struct LoopTick {
    const telemetry::TelemetryData& frame;
    names::GameKind game;
    const settings::CoachingConfig& coaching;
    AllowedTopics& topics;
    const SegmentTimer& timer;  // has seen this frame
    const TechniqueLog& technique;
    std::span<const TechniqueFault> faults;  // the recent ones
    MessageQueue& queue;
    double now = 0;  // on the queue's clock

    bool loop_active = false;  // it may speak
    bool held_up = false;      // by a car close ahead
    bool hindered = false;     // by a flag, or beside the road: this pass is compared with none
    bool qualifying = false;
    bool qualifying_lap = false;  // ... on a flying lap, be it an easy one: how it went is told afterwards
    bool out_lap_phase = false;   // not yet on a timed lap
    bool last_lap = false;        // of a race: no corner comes behind the line
    bool takes_it_easy = false;   // home, to cool the tires, or behind a safety car
    bool shifts_itself = false;   // the game chooses the gears
    bool brakes_by_key = false;   // which is down or not
    bool asked_to_save = false;   // so he lifts early on purpose
    std::optional<float> pit_entry_m = {};  // along the lap; none: nobody has shown it yet
};

class SegmentLoop {
public:
    SegmentLoop(const FocusWriter* writer, const Clock& clock);
    ~SegmentLoop();

    // Every tick on which the queue can be had
    void step(const LoopTick& tick);

    // A corner costs the driver time again and again, or he has just been told what to do better there.
    [[nodiscard]] bool is_at_work() const;

    // Under which the rows are stored. Another one ends the last.
    void follow_session(const database::PracticeKey& session);
    // The store may know of another last session now.
    void read_lessons_again();
    // The foci that are open are stored as such.
    void close_session();
    // ... and the coach knows nothing of the laps so far.
    void begin_anew();

    // He drives on from an earlier moment: the passes behind it were never driven.
    void go_back(const TelemetryPoint& to);

    // The foci stay open, but say nothing until a pass has shown that they still apply.
    void weather_changed();

    // The number that a corner of the last list has in this one; none: it is gone.
    using Renumbering = std::function<std::optional<std::uint8_t>(std::uint8_t number)>;
    void adopt_segments(std::span<const Segment> segments, const Renumbering& renumbering);
    void rename_corners(std::span<const Segment> segments);  // the same segments

private:
    std::unique_ptr<LoopState> state_;
};

}
