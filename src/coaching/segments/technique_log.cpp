/*
 * Collects faults of technique and the stretches of time in which the driver was watched for each
 * of them. begin_tick has to come first in a tick, since the other calls take their moment and
 * tick number from it. Faults wait until take_faults hands them over, while stretches stay for
 * some laps so that was_watched_for can look back.
 */
#include "coaching/segments/technique_log.h"

#include "base/row_for.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace coaching {

using enum LoopAction;

namespace {

constexpr std::size_t most = 4096;     // faults, and stretches of each kind
constexpr std::int32_t laps_kept = 5;  // of stretches

bool needs_tc(LoopAction cure) { return cure == throttle_progressive || cure == part_throttle_till_straight; }

std::vector<CauseEvidence> with_moment(const CauseEvidence& found, LoopAction cure,
                                       const TechniqueMoment& at) {
    std::vector<CauseEvidence> evidence{
        found, {"event_time", "s", at.time}, {"event_distance", "m", at.distance}};
    if (needs_tc(cure)) evidence.push_back({"tc_activity", "fraction", *at.tc});
    if (cure == gear_lower || cure == upshift_sooner)
        evidence.push_back({"event_gear", "gear", static_cast<double>(at.gear)});
    return evidence;
}

}

void TechniqueLog::begin_tick(const TechniqueMoment& now) {
    ++tick_;
    open_kerb_visits_.reset();
    // The exchange stores the new moment and compares the old one's lap. On lap 12 the stretches
    // of lap 6 and before go, and those of lap 7 stay.
    if (std::exchange(now_, now).lap == now.lap) return;
    for (auto& stretches : watched_)
        std::erase_if(stretches, [&](const Stretch& old) { return now.lap - old.lap > laps_kept; });
}

void TechniqueLog::add_fault(LoopAction cure, std::optional<Severity> severity, const CauseEvidence& evidence,
                             const TechniqueMoment& at) {
    // with_moment reads tc without asking, so such a fault has to stop here. It is not counted
    // either.
    if (needs_tc(cure) && !at.tc) return;
    ++row_for(counts_, cure);
    // When the list is full, faults are still counted but no longer kept, until take_faults
    // empties it.
    if (faults_.size() >= most) return;
    faults_.push_back(
        {.cure = cure, .severity = severity, .at = at, .evidence = with_moment(evidence, cure, at)});
}

std::vector<TechniqueFault> TechniqueLog::take_faults() { return std::exchange(faults_, {}); }

void TechniqueLog::watched_for(LoopAction cure) {
    if (needs_tc(cure) && !now_.tc) return;
    auto& stretches = row_for(watched_, cure);
    // A stretch seen in this tick or the last one goes on: last seen in tick 41, it grows in tick
    // 42, but tick 43 starts a new one.
    if (!stretches.empty() && stretches.back().last_tick + 1 >= tick_) {
        Stretch& last = stretches.back();
        last = {.from = last.from, .to = now_.time, .lap = now_.lap, .last_tick = tick_};
    } else if (stretches.size() < most) {
        stretches.push_back({now_.time, now_.time, now_.lap, tick_});
    }
}

void TechniqueLog::watched_for(LoopAction cure, const TechniqueMoment& at) {
    auto& stretches = row_for(watched_, cure);
    // Tick 0 keeps the stretch a single moment, as from tick 2 on watched_for cannot extend it.
    if (stretches.size() < most) stretches.push_back({at.time, at.time, at.lap, 0});
}

bool TechniqueLog::was_watched_for(LoopAction cure, double from, double to) const {
    return std::ranges::any_of(row_for(watched_, cure), [&](const Stretch& stretch) {
        // Touching is enough: a stretch from 10 to 12 s answers for 12 to 15 s.
        return stretch.from <= to && stretch.to >= from;
    });
}

}
