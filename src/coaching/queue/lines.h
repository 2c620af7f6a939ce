#pragma once
#include "coaching/queue/queue_core.h"
#include "coaching/queue/triggers.h"

#include <algorithm>
#include <iterator>
#include <string_view>
#include <vector>

// What all parts of the queue do with lines. Only for the files of this folder.
namespace coaching {

using LineList = std::vector<CoachingMessage>;
constexpr std::size_t max_queue = 5;  // lines that wait

// Of a module that shares the voice with the segment loop.
[[nodiscard]] bool is_dynamic_line(const CoachingMessage& line);
[[nodiscard]] bool is_setup_notification(const CoachingMessage& line);
// It was meant for the grid or the formation lap, and the race runs.
[[nodiscard]] bool comes_after_start(const CoachingMessage& line, const Situation& situation);
[[nodiscard]] bool tells_place(const CoachingMessage& line);
// In a fight it has changed again.
[[nodiscard]] bool tells_old_place(const CoachingMessage& line, const Situation& situation);
// It tells how to warm the tyres for the flying lap, which has begun.
[[nodiscard]] bool comes_after_out_lap(const CoachingMessage& line, const Situation& situation);
// Introductions and setup news pass where the user or the pit lane wants silence.
[[nodiscard]] bool line_bypasses_feature_gate(const CoachingMessage& line);
[[nodiscard]] bool is_segment_line(const CoachingMessage& line);    // of the segment loop
[[nodiscard]] bool is_race_engineers(const CoachingMessage& line);  // of coaching level 6

// For the logs
[[nodiscard]] std::string_view quote(const CoachingMessage& line, std::size_t characters = 60);
[[nodiscard]] std::string_view name_of(Priority priority);

// How long it takes to say the text.
[[nodiscard]] double speech_seconds(std::string_view text);
[[nodiscard]] double line_seconds(const CoachingMessage& line);
[[nodiscard]] double speaking_seconds(const CurrentLine& current);
[[nodiscard]] double wait_limit(const CoachingMessage& line);
[[nodiscard]] bool is_stale(const CoachingMessage& line, double now);

void send_tip(QueueCore& queue, TipEvent event);
// A line that never was in the queue.
void refuse(QueueCore& queue, const CoachingMessage& line, std::string_view reason, double time);
// A line that leaves the queue unheard. `skip` for those that the coaching log has told of in other words.
void drop(QueueCore& queue, const CoachingMessage& line, std::string_view reason);
void skip(QueueCore& queue, const CoachingMessage& line, std::string_view reason);

// Its setup changes are to be made open again.
void return_rows(QueueCore& queue, const CoachingMessage& line);

// Gives the line a number of its own and adds it to the tips.
void number_and_tell(QueueCore& queue, CoachingMessage& line);
// Behind the lines that are as urgent.
void insert_by_priority(LineList& lines, CoachingMessage line);

[[nodiscard]] LineList take_if(LineList& lines, auto&& matches) {
    const auto taken =
        std::stable_partition(lines.begin(), lines.end(), [&](const auto& line) { return !matches(line); });
    LineList result(std::make_move_iterator(taken), std::make_move_iterator(lines.end()));
    lines.erase(taken, lines.end());
    return result;
}

[[nodiscard]] double shared_cooldown_s(const QueueCore& queue, SharedCooldown family);
// When no line of its family is left, the family may speak again at once.
void forget_family_unless_waiting(QueueCore& queue, const CoachingMessage& removed);

// Whether there has been time to say all of the line being spoken, and nothing is playing any more.
[[nodiscard]] bool was_heard(const QueueCore& queue, double now);
void cut_current(QueueCore& queue, std::string_view reason);

// held_lines.cpp
void offer_held_lines_again(QueueCore& queue, double now);

// dynamic_lines.cpp: the lines of the modules wait for a gap that the segment loop leaves.
void add_dynamic_line(QueueCore& queue, CoachingMessage line);
[[nodiscard]] std::optional<CoachingMessage> take_dynamic_line(QueueCore& queue, double now);

// personal_best_lines.cpp: a new best lap, announced while the segment loop runs. Only the newest counts.
[[nodiscard]] bool is_pb_line(const CoachingMessage& line);
[[nodiscard]] bool is_time_for_pb(const QueueCore& queue);
[[nodiscard]] bool has_passed_braking_point(const QueueCore& queue);  // before which it had to be said
void follow_pb_window(QueueCore& queue);

// position_lines.cpp: a newer position makes the older ones pointless. Both let the new line live as long as
// the longest of those that it replaces.
void supersede_held_positions(QueueCore& queue, CoachingMessage& newest, double now);
void supersede_queued_positions(QueueCore& queue, CoachingMessage& newest, std::uint64_t except_id);

}
