#pragma once
#include "coaching/queue/lines.h"

#include <optional>
#include <string_view>

// The road of a segment loop's line, from its offer to the driver's ear. Only for the files of the queue.
namespace coaching {

[[nodiscard]] bool is_feedback(const CoachingMessage& line);  // how the last corner went
[[nodiscard]] bool is_why(const CoachingMessage& line);       // explains an advice
[[nodiscard]] bool is_summary(const CoachingMessage& line);   // of a qualifying run
// The feedback is for the same stretch of track as the line before the next corner, its host.
[[nodiscard]] bool belongs_before(const CoachingMessage& result, const CoachingMessage& host);

// wording.cpp: what the line says, in the driver's language and as long as there is time for.
// A sentence that is among those to `keep` keeps its wording. No text: there is no new way to say it.
void word_segment_line(QueueCore& queue, CoachingMessage& line, const std::vector<Wording>& keep = {});
void shorten_to_fit(QueueCore& queue, CoachingMessage& line);
// How long a corner's own line takes when it is made short, whichever words it gets.
[[nodiscard]] double least_speech_seconds(const QueueCore& queue, const PlannedCorner& corner);
void follow_language(QueueCore& queue);
void set_voice_form(QueueCore& queue, bool explains_why);
void remember_wordings(QueueCore& queue, const CoachingMessage& line);

// admission.cpp: its place among those that wait; offer.h has the gate.
void sort_by_rank(QueueCore& queue);
// Why the line for a corner cannot be said here, or not on this lap; empty when it can.
[[nodiscard]] std::string_view reason_not_due(const QueueCore& queue, const CoachingMessage& line);
void remember_refusal(QueueCore& queue, const CoachingMessage& line, std::string_view reason);

// corner_plan.cpp: which corners get a line on this lap.
[[nodiscard]] bool exceeds_corner_cap(const QueueCore& queue, const CoachingMessage& line);
[[nodiscard]] bool is_pending(const QueueCore& queue, const PlannedCorner& corner);  // still to get it

// waiting.cpp: while it waits, the car drives on.
void follow_segment_lines(QueueCore& queue, double now);
// Why a line that waits is of no use any more; empty while it is.
[[nodiscard]] std::string_view fault_of(const QueueCore& queue, const CoachingMessage& line, double now);
// Feedback that missed its place can still be heard on a later straight.
bool defer(QueueCore& queue, CoachingMessage& line, Deferral how, double now);

// delivery.cpp: its turn has come.
[[nodiscard]] bool segment_line_must_wait(const QueueCore& queue, const CoachingMessage& line);
// Why it is too late for the line; empty when it is not.
[[nodiscard]] std::string_view segment_line_missed(const QueueCore& queue, const CoachingMessage& line);
void begin_segment_line(QueueCore& queue, CurrentLine& current, double now);
// Of the current line, now that its sound is made and lasts so long.
[[nodiscard]] bool approach_still_timely(const QueueCore& queue, double seconds);
[[nodiscard]] std::string_view optional_line_obstacle(const QueueCore& queue,
                                                      double seconds);  // empty: it fits
void confirm_segment_line(QueueCore& queue);                            // it was heard

// interruption.cpp: it was not.
void close_unheard(QueueCore& queue, CurrentLine& current, std::string_view reason);

// timing.cpp: metres ahead as seconds, and what has to be said in them.
constexpr double breath_s = 0.7;  // between two lines of the loop
[[nodiscard]] LapPlace car_place(const QueueCore& queue);
// None: nothing is timed, or the place is not on this lap or the next.
[[nodiscard]] std::optional<double> seconds_until(const QueueCore& queue, const LapPlace& place);
// How uncertain it is where the car will be when a line begins.
[[nodiscard]] double cadence_s(const QueueCore& queue);
struct TimeBudget {
    double left_s = 0;    // until the next corner, or until an instruction has to be over that leaves less
    double needed_s = 0;  // of it, for the instructions that come first
};
[[nodiscard]] std::optional<TimeBudget> loop_line_time_budget(const QueueCore& queue,
                                                              const CoachingMessage& line);
// Speaking for so long, the line would still be heard when the next corner wants the driver's attention.
[[nodiscard]] bool action_line_overruns(const QueueCore& queue, const CoachingMessage& line, double speech_s);

}
