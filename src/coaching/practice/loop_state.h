#pragma once
#include "coaching/levels.h"
#include "coaching/practice/loop_lines.h"
#include "coaching/practice/segment_loop.h"
#include "coaching/practice/session_ledger.h"
#include "coaching/queue/message_queue.h"
#include "coaching/segments/timer.h"
#include "telemetry/frame/telemetry_data.h"

// What the corner coach remembers, by how long it holds, and the phases of its tick. Only for the files of
// this folder. It counts laps by itself, in epochs that only grow, whatever the game's counter does.
namespace coaching {

struct LoopLap {
    ReferenceTimes trace;              // by the game's clock
    std::optional<double> crossed_at;  // none: it did not begin at the line
    bool is_invalid = false;
    bool no_feedback = false;  // through the pits, or out of them
    bool is_easy = false;      // he has taken it easy on the way, home or behind a safety car
    bool was_qualifying_lap = false;
    bool is_after_race = false;            // some games tell of the finish a moment behind the line
    std::vector<CoachingMessage> results;  // of a qualifying lap, held until it is over
    std::optional<std::pair<double, CoachingMessage>> summary;  // of a race lap: its largest change, in s
    std::set<std::string> told_of;                              // corners
    // As they were before its first pass, of which there may be none yet
    std::vector<CornerRecord> corners_before;
};

// Until time runs backwards, or the session or the weather is another one
struct LoopRun {
    std::optional<TelemetryPoint> last_point;
    std::int32_t lap_number = 0;
    bool was_last_lap = false;          // at the last point
    std::optional<double> hindered_at;  // the last time, by the game's clock
    std::optional<double> cut_at;       // ... that a lap was lost, until the pass behind it is over
    LoopLap lap;
    std::map<std::uint64_t, std::vector<CoachingMessage>>
        finished_results;                        // until their last corner is judged
    std::vector<CoachingMessage> waiting_lines;  // until the end of the tick

    // When there are too many corners for one advice to be given in all: by epoch and corner
    std::map<std::uint64_t, std::map<std::int16_t, Advice>> lap_plans;
    std::optional<std::uint64_t> explained_epoch;
    std::optional<std::pair<std::int16_t, std::uint64_t>> skipped_gear_call;

    std::optional<double> briefing_tried_at;
    bool briefing_is_over = false, is_seeded = false;

    std::map<Advice, std::set<std::uint64_t>> told;  // the laps on which the driver heard it, in any corner
};

struct LoopState {
    LoopState(const FocusWriter* writer, const Clock& clock) : clock(clock), ledger(writer, clock) {}

    const Clock& clock;
    SessionLedger ledger;
    std::vector<CornerRecord> corners;  // in the order of the lap
    LoopRun run;
    struct Briefed {
        database::PracticeKey session;
        Instant at;
    };
    std::optional<Briefed> briefed;  // when the driver was last told of an earlier session
    std::uint64_t lap_epoch = 1;

    bool replan = false;
    std::optional<bool> delivery_reset;  // the queue is to be told; true: a line that is being heard may end
    std::vector<double> tick_intervals;
};

// Both are about the wheel on the way out.
[[nodiscard]] inline Advice counted_as(const Advice& advice) {
    return advice.action == LoopAction::unwind_on_throttle ? Advice{LoopAction::no_steer_on_power} : advice;
}
// In a race, or what may be one, the driver is left alone about tenths.
[[nodiscard]] inline bool is_racing(const LoopTick& tick) { return tick.frame.session.may_be_race(); }
[[nodiscard]] inline Gearbox gearbox_of(const LoopTick& tick) { return {tick.game, tick.frame.car}; }
[[nodiscard]] inline LapPlace car_place(const LoopState& loop, const LoopTick& tick) {
    return {loop.lap_epoch, tick.frame.distance};
}
// ... and on a lap that counts, he is not told of corners farther on.
[[nodiscard]] inline bool has_time_to_listen(const LoopTick& tick) {
    return !is_racing(tick) && !tick.qualifying;
}
// On a lap that counts he is no pupil: few words, and none twice.
[[nodiscard]] inline bool is_lesson(const LoopTick& tick) {
    return tick.queue.segment_loop.settings.coach_every_corner || (!is_racing(tick) && !tick.qualifying_lap);
}
// Behind a slower car no pass can be compared with a free one; in a race nothing is.
[[nodiscard]] inline bool is_held_up(const LoopTick& tick) { return tick.held_up && !is_racing(tick); }
// A lift that a dry lap did without may be just right now, in the wet or to save fuel; and some cars choose
// their gears themselves.
[[nodiscard]] bool is_muted(const SegmentCause& cause, const LoopTick& tick);
void close_focus(LoopState& loop, const LoopTick& tick, const CornerRecord& corner, const LoopFocus& focus,
                 Outcome outcome);

// briefing.cpp: the two corners that cost the most last time
void open_with_last_session(LoopState& loop, const LoopTick& tick);

// passes.cpp
void note_heard_lines(LoopState& loop, const LoopTick& tick);
void time_passes(LoopState& loop, const LoopTick& tick);  // those whose end the lap's trace has reached
void judge_passes(LoopState& loop, const LoopTick& tick);
// The corners behind its last pass have shown it.
[[nodiscard]] bool has_lost_grip_since(const LoopState& loop, const CornerRecord& corner);
[[nodiscard]] bool owes_result(const LoopState& loop, const LoopTick& tick, const CornerRecord& corner);

// line_places.cpp
[[nodiscard]] double reference_brake_point(const CornerRecord& corner, const LoopTick& tick);
void find_straights(LoopState& loop, const LoopTick& tick);
// From the exit of the corner before to the brake point; it ends before it starts when the driver is on the
// brake by then.
[[nodiscard]] ApproachTarget straight_before(const LoopState& loop, const LoopTick& tick,
                                             const CornerRecord& corner, std::uint64_t lap_epoch);
[[nodiscard]] bool fits_before_corner(const LoopTick& tick, const CoachingMessage& instruction);
// Instructions that do not fit move to an earlier straight. Those that find none are left out.
void find_places(const LoopState& loop, const LoopTick& tick, std::vector<CoachingMessage>& lines);

// approach_lines.cpp: what is said before the brake points
void plan_approach_lines(LoopState& loop, const LoopTick& tick);
// Tells the queue how many corners are worked on.
void count_foci(const LoopState& loop, const LoopTick& tick);
// due_lines.cpp
void offer_due_lines(LoopState& loop, const LoopTick& tick);
void log_coverage(LoopState& loop, const LoopTick& tick);

// straight_lines.cpp: why it matters, where there is time to listen
void offer_straight_line(LoopState& loop, const LoopTick& tick);
// Behind the straight that the next explanation needs; none: none is due.
[[nodiscard]] std::optional<std::int16_t> corner_behind_next_why(const LoopState& loop, const LoopTick& tick);

}
