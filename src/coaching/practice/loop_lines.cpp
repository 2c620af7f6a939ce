/*
 * Turns the verdict on a pass into a message and picks the key of the explanation that goes with
 * it. build_loop_feedback_line() gathers the values, puts the gear as the car shows it and gives
 * up if the line would make no sense. why_key_of() explains praise only where was_carried_out()
 * finds proof in the lap, mostly by comparing it with the reference, so the pass needs both. A
 * missing measurement counts as no proof.
 */
#include "coaching/practice/loop_lines.h"

#include "base/numbers.h"
#include "coaching/delta_phrase.h"
#include "coaching/segments/optional_text.h"
#include "names/raceroom_cars.h"

#include <algorithm>
#include <cmath>

namespace coaching {

using enum LoopAction;

namespace {

using Seen = SegmentObservation;

bool has_fault(const JudgedPass& pass, LoopAction cure) {
    return std::ranges::count(pass.faults, Advice{cure}) > 0;
}

// One sample with both pedals at 0.02 or less, from the entry up to the end of the corner, is
// enough for false.
bool stayed_on_throttle(const SegmentResult& pass) {
    return std::ranges::none_of(pass.lap->observation.context, [&](const PedalSample& sample) {
        return sample.distance_m >= pass.segment.entry_m && sample.distance_m < pass.segment.end_m
               && sample.brake <= 0.02F && sample.throttle <= 0.02F;
    });
}

// A wet lap, or one that lacks either matched value, proves nothing and gives false.
bool only_lifted(const Seen& lap) {
    return !lap.wet && lap.matched_max_brake && lap.matched_max_brake->value <= 0.02
           && lap.matched_min_throttle && lap.matched_min_throttle->value <= 0.9;
}

bool held_the_gears(const JudgedPass& pass) {
    const DrivenSegment &lap = *pass.result.lap, &best = *pass.result.reference;
    const std::vector<UpshiftPair> pairs = matched_upshifts(lap.observation, best.observation);
    const auto exit_s = [](const DrivenSegment& driven) {
        return driven.boundaries.end_s - driven.boundaries.apex_s;
    };
    constexpr std::array unsettled{lift_gently, one_steering_input, throttle_progressive,
                                   part_throttle_till_straight};
    // all_of is true for an empty list, so without this test a pass with no matched upshift would
    // count as proof.
    return !pairs.empty()
           && std::ranges::all_of(pairs,
                                  [](const UpshiftPair& pair) { return pair.lap.rpm >= pair.reference.rpm; })
           && std::ranges::none_of(unsettled, [&](LoopAction cure) { return has_fault(pass, cure); })
           && exit_s(lap) - exit_s(best) <= on_pace_s;
}

bool was_carried_out(LoopAction action, const JudgedPass& pass, const TechniqueLog& technique) {
    const SegmentResult& result = pass.result;
    const Seen &lap = result.lap->observation, &best = result.reference->observation;
    // Not a number where a lap has no such event, so that every test of it fails
    const auto later_m = [&](std::optional<Seen::Event> Seen::*event) {
        return lap.*event && best.*event ? (lap.*event)->distance_m - (best.*event)->distance_m
                                         : std::nan("");
    };
    const auto on_line = [](std::optional<double> off_m) { return off_m && std::fabs(*off_m) <= 1; };
    // Silence alone is no proof: the technique must also have been watched for during this very
    // pass.
    const auto seen_without_fault = [&] {
        return technique.was_watched_for(action, pass.open.times.start_s, pass.open.times.end_s)
               && !has_fault(pass, action);
    };
    switch (action) {
        case carry_speed:
            // A reference of 95 against 93 driven gives 2 and passes, 91 gives 4 and fails. A
            // higher speed than the reference gives a negative number and passes.
            return lap.min_speed && best.min_speed && best.min_speed->value - lap.min_speed->value <= 3;
        // Positive means later than the reference. Braking at 505 m against 500 m gives 5, within
        // the 10 allowed; 515 m gives 15 and fails, while an earlier onset passes however early it
        // is.
        case brake_earlier: return later_m(&Seen::brake_onset) <= 10;
        case brake_later: return later_m(&Seen::brake_onset) >= -10;
        case release_earlier: return later_m(&Seen::brake_release) <= 5;
        case throttle_earlier: return later_m(&Seen::throttle_pickup) <= 5;
        case line_wider_entry: return later_m(&Seen::turn_in) >= -5;
        case line_tighter_apex: return on_line(result.to_outside[1]);
        // A missing offset fails here too, since an empty optional compares less than any number.
        case line_wider_exit: return result.to_outside[2] >= -1;
        case line_further_entry: return on_line(result.to_right[0]);
        case line_further_apex: return on_line(result.to_right[1]);
        case line_further_exit: return on_line(result.to_right[2]);
        // Two laps without a known gear would compare equal, so the driven one has to be there.
        case apex_gear: return lap.apex_gear && lap.apex_gear == best.apex_gear;
        case lift_not_brake: return only_lifted(lap);
        case no_lift_mid_corner: return !has_fault(pass, action) && stayed_on_throttle(result);
        case pick_a_pedal: return seen_without_fault() && !has_fault(pass, no_lift_mid_corner);
        case upshift_later: return held_the_gears(pass);
        // That no fault was seen proves nothing here.
        case gear_lower:
        case gear_higher:
        case upshift_sooner:
        case lift_gently:
        case keep_boost:
        case kerb_less_apex:
        case kerb_less_exit:
        case kerb_softer:
        case kerb_off_wet: return false;
        default: return seen_without_fault();
    }
}

}

int Gearbox::as_shown(int gear) const { return names::normalize_truck_gear(game, car, gear); }

CoachingMessage new_loop_line(std::string key, NamedValues values, std::string_view category, int level,
                              const std::string& corner) {
    // Takes out a corner that the caller's values already hold, so that it stands there once, in
    // front.
    std::erase_if(values, [](const NamedValue& value) { return value.name == "corner"; });
    values.insert(values.begin(), {"corner", corner});
    return about_corner({.key = std::move(key),
                         .values = std::move(values),
                         .category = fmt::format("{}:L{}", category, level),
                         .segment_loop = LoopLine{.level = level}},
                        corner);
}

// False means that the driven and the wanted gear differ but are shown as the same number, so the
// line would ask for what the driver already sees. If 5 and 6 are both shown as 3, it is refused;
// if they are shown as 3 and 4, it stands and says 4. A line without a readable gear passes.
bool normalize_line_gears(NamedValues& values, const Gearbox& gearbox) {
    const auto gear = std::ranges::find(values, "gear", &NamedValue::name);
    const auto from = std::ranges::find(values, "loop_gear_from", &NamedValue::name);
    const auto wanted = gear == values.end() ? std::nullopt : number_from<int>(gear->value);
    if (!wanted) return true;
    gear->value = std::to_string(gearbox.as_shown(*wanted));
    const auto driven = from == values.end() ? std::nullopt : number_from<int>(from->value);
    return !driven || driven == wanted || gearbox.as_shown(*driven) != gearbox.as_shown(*wanted);
}

std::optional<CoachingMessage> build_loop_feedback_line(const Feedback& feedback, const JudgedPass& pass,
                                                        std::string_view category, const Texts& texts,
                                                        const Gearbox& gearbox) {
    const Segment& corner = pass.result.segment;
    const Advice& advice = feedback.about.advice;
    const bool is_worse = feedback.key.starts_with("loop.feedback.worse_");
    const bool names_its_cause = advice.side || (is_worse && is_apex_gear(advice.action));
    // Feedback that does not name its cause starts with a list that is empty but present, so the
    // test below stops only a failed build or gears that look alike.
    auto values = names_its_cause ? build_corner_focus_items(feedback.about) : NamedValues();
    if (!values || !normalize_line_gears(*values, gearbox)) return std::nullopt;
    if (feedback.gain_s) values->push_back({"gain", delta_phrase(texts, *feedback.gain_s)});

    CoachingMessage line = new_loop_line(feedback.key, std::move(*values), category,
                                         record_kind_class(feedback.about), corner.name);
    const std::string number = optional_text(corner.corner_number);
    // The lap epoch makes the same words for the same corner a new line on the next lap, while
    // within one lap they share a fingerprint.
    line.fingerprint = fingerprint(fmt::format("{}:{}:{}", line.key, number, pass.open.lap_epoch));
    line.corner_number = corner.corner_number;
    line.segment_loop->evidence =
        fmt::format("corner={} cause={}", corner.name,
                    feedback.key == "loop.feedback.held" ? "held" : loop_action_key_sided(advice));
    line.segment_loop->for_safety = is_worse && row_of(advice.action).wet == WetRule::slide;
    return line;
}

// Worse feedback is explained without a check. Praise needs was_carried_out(), as a better time
// alone does not show that the advice was followed. An empty key means no explanation.
std::string why_key_of(const Feedback& feedback, const JudgedPass& pass, const TechniqueLog& technique) {
    const LoopAction action = feedback.about.advice.action;
    if (feedback.key.starts_with("loop.feedback.worse_")) return loop_key("why", action);
    return feedback.key != "loop.feedback.held" && was_carried_out(action, pass, technique)
               ? loop_key("why_good", action)
               : "";
}

// Goes by the endings of the keys, so the texts in the action table and the keys built from them
// have to change together.
bool is_lift_feedback_line(const CoachingMessage& line) {
    if (!line.category.starts_with("loop_feedback:L3:") || !line.segment_loop) return false;
    return std::ranges::any_of(std::array{lift_not_brake, no_lift_mid_corner}, [&](LoopAction action) {
        return line.key.ends_with(row_of(action).worse)
               || line.segment_loop->why_key.ends_with(row_of(action).name);
    });
}

}
