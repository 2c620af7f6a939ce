/*
 * Works out, for one pass through a segment, an ordered list of causes in which no advice comes
 * twice. faults_in_segment picks the seen faults that belong to the segment and fits some of their
 * advice to it. rank_causes takes that list, adds what rule_causes finds by comparing if time was
 * lost, and has finish_cause_list sort it and drop what merely followed. The FaultHistory must
 * hold the present pass before rank_causes reads it, for on a pass that lost no time it decides
 * which faults stay.
 */
#include "coaching/segments/causes.h"

#include <algorithm>
#include <set>
#include <tuple>

namespace coaching {

using enum LoopAction;

namespace {

// A late shift is no fault where the best lap shifted out of that gear, too: then the two are compared.
bool is_matched_shift(const SegmentCause& fault, const SegmentResult& pass) {
    // The gear in the evidence is taken as the one above that he shifted out of: event_gear 4
    // matches a pair with from_gear 3.
    const CauseEvidence* gear = fault.find("event_gear");
    if (!gear || !fault.find("shift_overshoot")) return false;
    return std::ranges::any_of(
        matched_upshifts(pass.lap->observation, pass.reference->observation),
        [&](const UpshiftPair& pair) { return pair.lap.from_gear == gear->value - 1; });
}

std::optional<SegmentCause> fault_for_segment(const TechniqueFault& fault, const SegmentResult& pass) {
    const Segment& segment = pass.segment;
    const double place_m = fault.at.distance;
    // A fault that names a corner goes by that number alone, wherever its distance lies; only one
    // without a corner is placed by distance.
    if (fault.at.corner ? fault.at.corner != segment.corner_number : !segment.contains(place_m))
        return std::nullopt;
    SegmentCause cause{.advice = {fault.cure},
                       .severity = fault.severity,
                       .evidence = fault.evidence,
                       .time_s = fault.at.time};
    if (fault.cure == upshift_sooner && is_matched_shift(cause, pass)) return std::nullopt;

    // Checked again because a fault matched by its corner number may lie outside the segment's
    // bounds.
    const auto lies_from = [&](double from_m) { return place_m >= from_m && place_m < segment.end_m; };
    const auto& turn_in = pass.lap->observation.turn_in;
    // Where he has stayed flat out, no lift is a good one.
    const bool needs_no_lift =
        pass.reference->observation.is_flat_out() && !pass.lap->observation.wet && !pass.has_less_grip;
    // Using both pedals counts as a lift on any pass; a lift or coasting only where the reference
    // stayed flat out and grip was no worse.
    const bool lifts = fault.cure == pick_a_pedal
                       || (needs_no_lift && (fault.cure == lift_gently || fault.cure == no_coast));
    if (lifts && lies_from(turn_in ? turn_in->distance_m : segment.entry_m))
        cause.advice = {no_lift_mid_corner};
    // The kerb is the apex kerb up to halfway between apex and end: with those at 200 m and 300 m,
    // a fault at 250 m is still the apex, one at 251 m the exit.
    if (fault.cure == kerb_softer && segment.corner_number && lies_from(segment.entry_m))
        cause.advice = {place_m <= (segment.apex_m + segment.end_m) / 2 ? kerb_less_apex : kerb_less_exit};
    return cause;
}

// What only followed from an earlier fault of the same pass
std::set<Advice> consequences(const std::vector<SegmentCause>& causes) {
    // Pointers into `causes`, which must stay unmoved until the advice is copied out below.
    std::vector<const SegmentCause*> links;
    for (const SegmentCause& cause : causes)
        if (row_of(cause.advice.action).cures) links.push_back(&cause);
    // explain_fault_chains needs its events in order of time. Events and links then share their
    // indices, so a follow-up's index finds its cause.
    std::ranges::stable_sort(links, {}, &SegmentCause::time_s);
    std::vector<FaultEvent> events;
    for (const SegmentCause* cause : links)
        events.push_back(
            {*row_of(cause->advice.action).cures, cause->time_s, static_cast<float>(cause->confidence())});
    std::set<Advice> followed;
    for (const FaultChain& chain : explain_fault_chains(events))
        for (const std::size_t follow_up : chain.follow_ups) followed.insert(links[follow_up]->advice);
    return followed;
}

void finish_cause_list(std::vector<SegmentCause>& causes, std::optional<Advice> kept) {
    // False sorts before true: the kept advice leads, then the earlier phase, then seen faults
    // before compared ones. Higher severity values come first through the minus sign, and the 1
    // puts causes without severity after them. Name and side only settle ties.
    std::ranges::stable_sort(causes, {}, [&](const SegmentCause& cause) {
        const ActionRow& row = row_of(cause.advice.action);
        return std::tuple(cause.advice != kept, row.phase, cause.delta,
                          cause.severity ? -static_cast<int>(*cause.severity) : 1, row.name,
                          cause.advice.side);
    });
    // Holds first what is to be dropped; the loop below also enters each advice it takes, so one
    // set serves both ends.
    std::set<Advice> left_out = consequences(causes);
    // Who lets go of the brake too early rolls, and is late on the throttle.
    if (find_cause(causes, {brake_into_turn_in}))
        left_out.insert({{no_coast}, {full_throttle_sooner}, {throttle_earlier}});
    // Who brakes too late is still hard on the brake when he turns, and cannot do with less.
    if (find_cause(causes, {brake_earlier})) left_out.insert({brake_before_lock});
    // The kept advice stays even if it is a consequence of another cause.
    if (kept) left_out.erase(*kept);
    std::vector<SegmentCause> once;
    // insert fails for an advice that is left out or was taken already. Of two causes with the
    // same advice the first in the sorted order stays, so the sort has to come before.
    for (SegmentCause& cause : causes)
        if (left_out.insert(cause.advice).second) once.push_back(std::move(cause));
    causes = std::move(once);
}

}

// The pointer leads into `evidence` and is valid only until that changes; null if the name is
// absent.
const CauseEvidence* SegmentCause::find(std::string_view name) const {
    const auto found = std::ranges::find(evidence, name, &CauseEvidence::name);
    return found == evidence.end() ? nullptr : &*found;
}

const SegmentCause* find_cause(std::span<const SegmentCause> causes, const Advice& advice) {
    const auto found = std::ranges::find(causes, advice, &SegmentCause::advice);
    return found == causes.end() ? nullptr : &*found;
}

// An empty list counts as a pass too: five clean passes push every older fault out.
void FaultHistory::add(std::vector<Advice> faults) {
    constexpr std::size_t most = 5;
    if (passes_.size() == most) passes_.pop_front();
    passes_.push_back(std::move(faults));
}

// Counts passes, not faults: an advice that occurs twice in one pass adds one.
std::size_t FaultHistory::passes_with(const Advice& fault) const {
    return static_cast<std::size_t>(std::ranges::count_if(
        passes_, [&](const std::vector<Advice>& faults) { return std::ranges::count(faults, fault) > 0; }));
}

std::vector<SegmentCause> faults_in_segment(std::span<const TechniqueFault> faults,
                                            const SegmentResult& pass) {
    std::vector<SegmentCause> causes;
    for (const TechniqueFault& fault : faults)
        if (auto cause = fault_for_segment(fault, pass)) causes.push_back(std::move(*cause));
    return causes;
}

std::vector<Advice> advice_of(std::span<const SegmentCause> causes) {
    std::vector<Advice> advice;
    for (const SegmentCause& cause : causes) advice.push_back(cause.advice);
    return advice;
}

std::vector<SegmentCause> rank_causes(const SegmentResult& pass, std::vector<SegmentCause> faults,
                                      const FaultHistory& history, std::optional<Advice> kept) {
    constexpr std::size_t a_habit = 3;
    // Nothing is said of a pass that cannot be relied on, or that beat the reference by more than
    // 0.05 s.
    if (!pass.reliable || pass.loss_s() < -on_pace_s) return {};
    std::vector<SegmentCause> causes = std::move(faults);
    // With 0.08 s lost, all seen faults stay and the rules add theirs. With 0.03 s lost, the rules
    // are not asked, and a fault stays only if at least three of the remembered passes had it,
    // this one included.
    if (pass.loss_s() > on_pace_s)
        std::ranges::move(rule_causes(pass), std::back_inserter(causes));
    else
        std::erase_if(causes,
                      [&](const SegmentCause& fault) { return history.passes_with(fault.advice) < a_habit; });
    finish_cause_list(causes, kept);
    return causes;
}

}
