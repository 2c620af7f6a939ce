/*
 * Finds which faults followed from an earlier one and puts that into a sentence.
 * explain_fault_chains starts a chain at each event whose kind can set off others, and chain_from
 * walks forward from there, guided by the table of links. The events must be sorted by time, since
 * the walk stops at the first one outside the window.
 */
#include "coaching/segments/fault_chains.h"

#include "base/row_for.h"

#include <fmt/core.h>

#include <algorithm>
#include <array>
#include <initializer_list>
#include <string_view>

namespace coaching {
namespace {

using enum FaultKind;

struct Link {
    std::string_view as_trigger, as_consequence;
    std::initializer_list<FaultKind> sets_off = {};  // in this order
};
// The rows have no key of their own: they must stand in the order of FaultKind, one for each kind.
const std::array<Link, 10> links{{
    {"Braked too late", "you ran out of road.", {understeer, missed_apex, slow_exit}},
    {"Braked too early", "you scrubbed off too much speed."},
    {"Lots of steering corrections", "you had to save it mid-corner."},
    {"Throttle applied too early on exit", "the rear couldn't hold it.", {oversteer, slow_exit}},
    {"Rear stepped out", "the rear stepped out."},
    {"Front washed out", "the front washed wide."},
    {"Missed the apex", "you missed the apex."},
    {"Slow exit speed", "the exit was slow."},
    {"Tires are still cold", "you couldn't trust the front end.", {oversteer, understeer}},
    {"Fully off the throttle mid-corner", "the balance shifted suddenly.", {oversteer}},
}};
const Link& link_of(const FaultEvent& event) { return row_for(links, event.kind); }

FaultChain chain_from(std::span<const FaultEvent> events, std::size_t trigger) {
    constexpr double window_s = 3;
    const FaultEvent& first = events[trigger];
    const Link& link = link_of(first);
    FaultChain chain{.trigger = trigger};
    const FaultEvent* worst = nullptr;
    const FaultKind* expected = link.sets_off.begin();
    // The window runs from the trigger, not from the last follow-up.
    for (std::size_t i = trigger + 1; i < events.size() && events[i].time - first.time <= window_s; ++i) {
        // The search goes on from the last match, so kinds may be skipped but not repeated or
        // reversed. After braking late, a missed apex and then a slow exit both follow; understeer
        // after the missed apex ends the chain, as does any kind not listed.
        expected = std::find(expected, link.sets_off.end(), events[i].kind);
        if (expected == link.sets_off.end()) break;
        ++expected;
        chain.follow_ups.push_back(i);
        // Of equally severe follow-ups the later one is named.
        if (!worst || events[i].severity >= worst->severity) worst = &events[i];
    }
    chain.sentence =
        fmt::format("{}{}{}.", link.as_trigger, first.location.empty() ? "" : " at ", first.location);
    if (worst) chain.sentence += fmt::format(" That's why {}", link_of(*worst).as_consequence);
    return chain;
}

}

std::vector<FaultChain> explain_fault_chains(std::span<const FaultEvent> events) {
    std::vector<FaultChain> chains;
    // Chains may overlap: one slow exit can follow both late braking and early throttle.
    for (std::size_t i = 0; i < events.size(); ++i)
        if (!std::empty(link_of(events[i]).sets_off)) chains.push_back(chain_from(events, i));
    return chains;
}

}
