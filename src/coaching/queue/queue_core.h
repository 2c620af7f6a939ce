#pragma once
#include "base/channel.h"
#include "base/texts.h"
#include "coaching/coaching_log.h"
#include "coaching/queue/modes.h"
#include "coaching/queue/pacing.h"
#include "coaching/queue/segment_loop/channel.h"
#include "coaching/queue/spoken_memory.h"
#include "coaching/queue/tip_events.h"
#include "coaching/queue/voice_link.h"

#include <cstddef>
#include <deque>
#include <functional>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

namespace coaching {

// The stretch of the lap in which the driver is at work on a corner.
struct CornerZone {
    double brake_m = 0, exit_m = 0;
};

// The car and its session. The driving step makes it anew on every tick; the queue reads no frame itself.
struct Situation {
    double frame_at = never;   // on the loop's clock
    double distance_m = -1;    // along the lap; below 0: not known
    double lap_length_m = 0;   // 0: not known
    bool driver_busy = false;  // braking or turning: lines wait for the end of the corner
    bool driving = false;      // on the track, at speed, not paused
    bool push_lap = false;     // a flying lap in qualifying
    bool race = false;
    bool start_is_over = false;  // the race runs
    bool flying_lap = false;
    bool lap_has_ended = false;  // a moment ago: what is offered now will be said on the next one
    bool race_or_qualifying = false;
    bool wet = false;
    bool in_pits = false;
    bool damaged = false;
    std::int32_t place = 0;                             // in the race; 0: not known
    std::optional<std::int32_t> car_ahead, car_behind;  // the last ones, in the race
    double tyre_wear = 0;                               // per cent, of the worst
    std::optional<std::uint8_t> corner;                 // that the car is in
    std::vector<std::uint8_t> priority_corners;         // the driver's worst; empty: all are equal
    std::vector<CornerZone> corners;                    // of the lap, in its order
};

struct BrakingPoint {
    double at_m = 0;
    double ahead_m = 0;  // of the car, when it was looked up
};

// What was remembered before a line that leaves no cooldown behind when it is cut short.
struct Undo {
    CategoryMemory category;
    std::deque<Family> families;
};

// The line that is being spoken.
struct CurrentLine {
    CoachingMessage line;
    double started_at = 0;
    bool handed_over = false;              // the voice has it
    std::optional<double> silent_since{};  // it was said to its end
    // For lines of the segment loop
    bool heard = false;         // it was played
    bool told_unheard = false;  // the list of tips has it as skipped, though it may still be playing
    // `line` is feedback on the last corner, and this is said right behind it, before the next one.
    std::optional<CoachingMessage> host{};
    std::optional<Undo> undo;
};

// A line for a corner that has its words, and waits for the loop to offer it.
struct PreparedLine {
    CoachingMessage line;
    std::optional<int> gear_call;  // that was asked for; the line may have lost it for lack of time
};

// The queue as the files of this folder see it; for all others it is a MessageQueue. `now` is the loop's
// clock, in seconds.
struct QueueCore {
    QueueCore(const Texts& texts, CoachingLog& log, VoiceLink& voice, Sender<TipEvent> tips);

    // True: the line waits for its turn. False: it was refused, and the coaching log says why.
    bool push(CoachingMessage line, double now);
    // Once a tick: lets go of what is too old, and answers the line that is to be heard now, if any.
    CurrentLine* next_message(double now);

    void see(Situation now);
    void apply_settings(const settings::CoachingConfig& config);
    void set_lap(int number);

    // Nothing that waits, or is on its way to the driver, will be heard.
    void clear();
    // As clear, but what still matters after the pause stays.
    void set_paused();
    // Nothing was said yet.
    void reset_cooldowns();
    void on_setup_session_change();
    // The driver has made the changes of this setup line unasked, or a newer one asks for others: it is not
    // heard, and its rows stay as they are. False: it is not here, or being spoken already.
    bool withdraw_setup_line(std::uint64_t fingerprint);
    // After the finish only critical lines pass, until a new session or another run begins.
    void close_after_session() { closed = true; }
    void reopen() { closed = false; }
    void reopen_after_session(bool race_finish_announced, std::string_view reason);

    // --- For the segment loop
    void refuse_loop_line(std::string_view reason);  // the one that is being spoken
    void set_in_battle(bool on);
    // The loop begins anew; what was heard of its current line may stay.
    void reset_delivery(bool keep_heard);
    // Those of its lines that have become pointless, waiting or on their way
    void withdraw_loop_lines(const std::function<bool(const CoachingMessage&)>& is_pointless,
                             std::string_view reason);
    // What it means to say before the coming corners, in place of the last such list. A line that could only
    // repeat the last one of its corner is left out.
    void prepare_approach_lines(std::vector<CoachingMessage> lines);
    [[nodiscard]] const std::vector<PreparedLine>& prepared_lines() const { return prepared; }
    // The corners that it wants to coach next; decides which of them may get their line.
    void open_corner_plan(std::vector<PlannedCorner> corners);
    [[nodiscard]] double estimated_line_seconds(const CoachingMessage& line) const;
    // In its shortest form and wording
    [[nodiscard]] double shortest_line_seconds(const CoachingMessage& line) const;
    // The driver shall hear why: "loop.why.brake_later"
    void request_why_line(const std::string& key);
    [[nodiscard]] bool why_line_due(std::string_view key, int lap_number) const;
    void offer_qualifying_summary(std::vector<CoachingMessage> results, std::uint64_t epoch, double now);
    // Nothing important is being said or waits: the loop may prepare its lines.
    [[nodiscard]] bool loop_idle() const;

    [[nodiscard]] bool has_fingerprint(std::uint64_t fingerprint) const;
    // Others have told what this line would. One that only waits may never be heard.
    [[nodiscard]] bool is_known(const CoachingMessage& line, double now) const;
    [[nodiscard]] bool category_held(std::string_view category) const;
    // For the voice; lines of the segment loop wait for their place on the lap.
    [[nodiscard]] std::size_t lines_waiting() const;
    [[nodiscard]] bool is_closed() const { return closed; }
    // Of the line that is being spoken; empty: none, or it has no key.
    [[nodiscard]] std::string current_key() const { return current ? current->line.key : std::string(); }
    // When the driver was last asked to save tires, energy or oil
    [[nodiscard]] std::optional<double> asked_to_save_at() const { return memory.asked_to_save_at; }
    [[nodiscard]] bool asked_to_save_fuel() const { return memory.asked_to_save_fuel; }
    // Setup changes whose lines will not be heard: to be made open again.
    [[nodiscard]] std::vector<InCarRow> take_unspoken_rows() { return std::exchange(unspoken_rows, {}); }
    // Whether the audio output must stop what it plays.
    [[nodiscard]] bool take_interrupt() { return std::exchange(interrupt, false); }

    Situation situation;
    bool greeting_is_due = false;  // the engineer will say hello in a moment
    Modes modes;
    LoopChannel segment_loop;

    const Texts* texts;
    CoachingLog* log;
    VoiceLink* voice;
    Sender<TipEvent> tips;

    Pacing pacing;
    Tier tier = Tier::balanced;
    bool dynamic_coaching = true;
    unsigned module_mask = 0;

    std::vector<CoachingMessage> waiting;  // the most urgent first, then the oldest
    std::vector<CoachingMessage> dynamic;  // of the modules, waiting for a gap in the segment loop
    std::vector<CoachingMessage> corner_held, budget_held;
    std::optional<CoachingMessage> held_setup_notification;
    std::optional<CurrentLine> current;
    std::vector<PreparedLine> prepared;

    SpokenMemory memory;
    double clock = 0;  // of the last tick
    double last_spoken_at = never;
    bool last_was_segment_line = false;
    std::optional<int> lap;
    std::optional<BrakingPoint> pb_window;  // a waiting personal best must be said before it
    bool full_queue_told = false, held_setup_update_told = false;
    bool closed = false;
    bool interrupt = false;
    std::vector<InCarRow> unspoken_rows;
    std::uint64_t last_id = 0;
};

}
