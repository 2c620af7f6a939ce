#pragma once
#include "coaching/queue/lines.h"

#include <cstdint>
#include <optional>
#include <string>

// The gates that an offered line passes, one after the other; offer.cpp holds their order.
namespace coaching {

struct Offer {
    QueueCore& queue;
    CoachingMessage line;
    double now;
    // Urgent, or to be said whatever happens: most gates let such a line through.
    bool insists = line.priority == Priority::critical || has(line, Trait::must_speak);
    // What the main log says of a refusal; absent: the usual words.
    std::optional<std::string> words{};
    // Where it is noted that this refusal has been told: it would come on every tick.
    bool* told = nullptr;

    [[nodiscard]] bool critical() const { return line.priority == Priority::critical; }
    // What the driver waits for at the line
    [[nodiscard]] bool is_qualifying_time() const {
        return !queue.situation.race && queue.situation.race_or_qualifying && has(line, Trait::on_push_lap);
    }
    [[nodiscard]] const Category& category() const { return category_row(line.category); }
};

enum class Answer : std::uint8_t {
    pass,
    refuse,  // with the gate's reason
    ignore,  // refused without a word
    taken,   // has found its place
    parked   // waits, but counts as refused
};
using QueueGate = Answer (*)(Offer& offer);

// Keeps the line in one of the lists outside the queue. A full list gives up its least urgent one.
Answer hold(Offer& offer, LineList& list, std::string_view evicted);
[[nodiscard]] LineList::iterator least_urgent(LineList& lines);
// Asks one gate about a line that waits outside.
[[nodiscard]] bool would_refuse(QueueCore& queue, const CoachingMessage& line, double now, QueueGate gate);
[[nodiscard]] bool has_speaking_time(const QueueCore& queue, const CoachingMessage& line);
// How long the line's family and its category will keep quiet still. Notes on the setup wait for it
// elsewhere.
[[nodiscard]] double topic_rest_s(const Offer& offer);

// offer.cpp
Answer keeps_to_its_class(Offer& offer);
Answer prepare(Offer& offer);
Answer queue_race_finish(Offer& offer);
Answer check_clock(Offer& offer);
Answer stamp(Offer& offer);
Answer replace_same_category(Offer& offer);
Answer drop_stale_lines(Offer& offer);
Answer admit(Offer& offer);

// situation_gates.cpp: does it fit the moment?
Answer needs_driving(Offer& offer);
Answer spares_push_lap(Offer& offer);
Answer within_dynamic_lines_per_lap(Offer& offer);
Answer no_dry_reference_in_the_wet(Offer& offer);
Answer no_comparison_in_the_wet(Offer& offer);
Answer no_pedal_technique_in_the_wet(Offer& offer);
Answer no_fine_technique_in_the_wet(Offer& offer);
Answer no_lap_times_in_a_wet_race(Offer& offer);
Answer no_comparison_when_damaged(Offer& offer);
Answer no_best_laps_when_it_counts(Offer& offer);
Answer session_is_open(Offer& offer);
Answer pit_lane_is_quiet(Offer& offer);
Answer is_about_a_priority_corner(Offer& offer);
Answer wait_for_corner_exit(Offer& offer);
Answer is_sure_enough(Offer& offer);

// cooldown_gates.cpp: was it said before?
Answer tells_something_new(Offer& offer);
Answer family_has_rested(Offer& offer);
Answer varies_the_family(Offer& offer);
Answer category_has_rested_for_laps(Offer& offer);
Answer corner_number_has_rested(Offer& offer);
Answer category_has_rested(Offer& offer);
Answer corner_has_rested(Offer& offer);
Answer corner_was_not_just_taken(Offer& offer);

// room_gates.cpp: is there room for it?
Answer wait_for_speaking_time(Offer& offer);
Answer queue_is_short_enough(Offer& offer);
Answer within_rate_limit(Offer& offer);
Answer within_speech_limit(Offer& offer);
Answer within_level_cap(Offer& offer);
Answer make_room(Offer& offer);

// segment_loop/admission.cpp
Answer take_segment_line(Offer& offer);

// personal_best_lines.cpp
Answer supersede_personal_best(Offer& offer);

}
