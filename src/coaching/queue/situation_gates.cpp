/*
 * Judges an offered line against the car, the session and the track surface. Each gate looks at
 * the Offer by itself and answers pass or refuse, except that wait_for_corner_exit can hand the
 * line to hold; none relies on another having run. Some leave the log text of a refusal in
 * offer.words. The wet gates share surface(), and their comparisons depend on the order of the
 * TrackSurface values.
 */
#include "base/log.h"
#include "base/row_for.h"
#include "coaching/queue/offer.h"
#include "coaching/queue/track_position.h"
#include "coaching/segments/action_table.h"

#include <array>
#include <cmath>

namespace coaching {

namespace {

Answer refuse_if(bool refused) { return refused ? Answer::refuse : Answer::pass; }

// A briefing is a segment line but no coaching, so the pedal gate lets it through.
bool coaches(const CoachingMessage& line) {
    return is_segment_line(line) && loop_form(line.key) != "briefing";
}

bool compares_laps(const Offer& offer) { return offer.category().is(Mark::comparison | Mark::dry_reference); }

// Catching a slide is not among them.
bool is_fine_technique(const Offer& offer) {
    // Segment coaching is judged by its key, other lines by the marks of their category.
    if (coaches(offer.line)) return !falls_under(WetRule::slide, offer.line.key);
    return offer.category().is(Mark::technique | Mark::fine);
}

// What the surface forbids; nothing to a line that insists.
TrackSurface surface(const Offer& offer) {
    // An unknown surface counts as dry and forbids nothing.
    return offer.insists ? TrackSurface::dry : offer.queue.modes.surface.value_or(TrackSurface::dry);
}

}

Answer needs_driving(Offer& offer) {
    return refuse_if(is_dynamic_line(offer.line) && !drives_now(offer.queue.situation, offer.now));
}
Answer spares_push_lap(Offer& offer) {
    if (!offer.queue.situation.push_lap || offer.insists || is_segment_line(offer.line)) return Answer::pass;
    // Dynamic lines can wait whatever their priority; others only if they rank below high.
    const bool can_wait = is_dynamic_line(offer.line) || offer.line.priority > Priority::high;
    return refuse_if(can_wait && !has(offer.line, Trait::on_push_lap)
                     && !line_bypasses_feature_gate(offer.line));
}
Answer within_dynamic_lines_per_lap(Offer& offer) {
    // The count starts again in SpokenMemory::begin_lap. With a limit of 4, the fifth line of the
    // lap is refused, but once the lap has ended the limit no longer applies.
    return refuse_if(is_dynamic_line(offer.line) && !offer.queue.situation.lap_has_ended
                     && offer.queue.memory.dynamic_lines >= offer.queue.pacing.dynamic_lines_per_lap);
}

Answer no_dry_reference_in_the_wet(Offer& offer) {
    // Goes by situation.wet and not by surface(), so insisting does not help here.
    if (!offer.queue.situation.wet || !offer.category().is(Mark::dry_reference)) return Answer::pass;
    offer.words =
        fmt::format("[COACHING] Suppressing dry-reference message in wet conditions: {}", offer.line.key);
    return Answer::refuse;
}

Answer no_comparison_in_the_wet(Offer& offer) {
    // The hold keeps comparisons muted when the surface itself reads dry. It needs its own test of
    // insists, because surface() covers only the first half.
    const bool muted =
        surface(offer) > TrackSurface::dry || (offer.queue.modes.post_wet_hold && !offer.insists);
    return refuse_if(muted && compares_laps(offer));
}
// Outside a race, a damp track still allows all technique.
Answer no_pedal_technique_in_the_wet(Offer& offer) {
    const TrackSurface from = offer.queue.situation.race ? TrackSurface::damp : TrackSurface::wet;
    return refuse_if(surface(offer) >= from && coaches(offer.line)
                     && falls_under(WetRule::pedal, offer.line.key));
}
Answer no_fine_technique_in_the_wet(Offer& offer) {
    // Outside a race fine technique lasts longer than pedal technique: a wet track stops the pedal
    // lines, and only a flooded one stops these.
    const TrackSurface from = offer.queue.situation.race ? TrackSurface::damp : TrackSurface::flooded;
    return refuse_if(surface(offer) >= from && is_fine_technique(offer));
}
Answer no_lap_times_in_a_wet_race(Offer& offer) {
    return refuse_if(surface(offer) > TrackSurface::dry && offer.queue.situation.race
                     && offer.category().is(Mark::race_lap_time));
}

Answer no_comparison_when_damaged(Offer& offer) {
    return refuse_if(offer.queue.situation.damaged && !offer.insists && compares_laps(offer));
}

Answer no_best_laps_when_it_counts(Offer& offer) {
    const Situation& now = offer.queue.situation;
    return refuse_if(now.race_or_qualifying && !offer.is_qualifying_time() && !offer.insists
                     && offer.category().is(Mark::session_best));
}

Answer session_is_open(Offer& offer) {
    return refuse_if(offer.queue.closed && !offer.critical() && !has(offer.line, Trait::ends_session));
}

Answer pit_lane_is_quiet(Offer& offer) {
    // In a race the pit lane is not kept quiet.
    return refuse_if(offer.queue.situation.in_pits && !offer.queue.situation.race && !offer.critical()
                     && !line_bypasses_feature_gate(offer.line));
}

Answer is_about_a_priority_corner(Offer& offer) {
    const Situation& situation = offer.queue.situation;
    // The line's own corner goes before the one the car is in. If neither is known there is
    // nothing to compare, and the line passes.
    const std::optional<std::uint8_t> corner =
        offer.line.corner_number ? offer.line.corner_number : situation.corner;
    if (offer.insists || situation.priority_corners.empty() || !corner || !offer.category().is(Mark::tagged))
        return Answer::pass;
    return refuse_if(std::ranges::find(situation.priority_corners, *corner)
                     == situation.priority_corners.end());
}

Answer wait_for_corner_exit(Offer& offer) {
    if (!offer.queue.situation.driver_busy || offer.critical() || offer.category().is(Mark::in_corner))
        return Answer::pass;
    // Behind the corner it would still be refused, and whoever offers it now would take it for heard.
    constexpr double a_corner_s = 5;
    // With 8 s of rest left on its topic the line passes on from here; with 3 s it can be held.
    if (topic_rest_s(offer) > a_corner_s) return Answer::pass;
    log_info("[COACHING] CVX-4627: holding for the corner exit ({}): {}", name_of(offer.line.priority),
             quote(offer.line));
    return hold(offer, offer.queue.corner_held, "corner_hold_slot_evicted");
}

Answer is_sure_enough(Offer& offer) {
    constexpr std::array<double, 4> by_priority{0.3, 0.5, 0.7, 0.7};
    constexpr std::array<double, 3> by_tier{-0.1, 0, 0.1};
    // The second entry of each table gives 0.5 + 0 = 0.5, the last ones 0.7 + 0.1 = 0.8. The clamp
    // keeps the sum a valid confidence if the tables change.
    const double threshold =
        std::clamp(row_for(by_priority, offer.line.priority) + row_for(by_tier, offer.queue.tier), 0.0, 1.0);
    // NaN and infinity count as no confidence at all. As the lowest threshold is 0.3 - 0.1 = 0.2,
    // such a line is refused.
    const double confidence = std::isfinite(offer.line.confidence) ? double{offer.line.confidence} : 0;
    if (confidence >= threshold) return Answer::pass;
    offer.words = fmt::format("[COACHING] Skipped (confidence {:.2f} < threshold {:.2f} for {}): {}",
                              confidence, threshold, category_name(offer.line), quote(offer.line));
    return Answer::refuse;
}

}
