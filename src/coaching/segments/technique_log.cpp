#include "coaching/segments/technique_log.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace coaching {

using enum LoopAction;

namespace {

constexpr std::size_t most = 4096;     // faults, and stretches of each kind
constexpr std::int32_t laps_kept = 5;  // of stretches

struct Ending {
    std::string_view text;
    Severity severity;
};
constexpr Ending endings[] = {
    {"_severe", Severity::severe},     {"_high", Severity::severe},     {"_long", Severity::severe},
    {"_moderate", Severity::moderate}, {"_medium", Severity::moderate}, {"_med", Severity::moderate},
    {"_mild", Severity::mild},         {"_low", Severity::mild},        {"_short", Severity::mild}};

struct Known {
    std::string_view key;  // without its severity
    LoopAction cure;
};
constexpr Known faults[] = {{"trail.dead_zone", brake_into_turn_in},
                            {"trail.brake_steer", brake_before_lock},
                            {"trail.release_sudden", release_slower},
                            {"trail.release_jerky", release_one_motion},
                            {"weight.simultaneous", brake_then_turn},
                            {"coasting.dead", no_coast},
                            {"coasting.partial", pick_a_pedal},
                            {"coasting.lift_to_brake", throttle_to_brake},
                            {"gear.low_rpm", gear_lower},
                            {"gear.late_shift", upshift_sooner},
                            {"gear.limiter", upshift_sooner},
                            {"liftoff.full_lift", no_lift_mid_corner},
                            {"liftoff.snap", lift_gently},
                            {"throttle.tc_spike", throttle_progressive},
                            {"throttle.tc_sustained", part_throttle_till_straight},
                            {"throttle.jerky", throttle_one_press},
                            {"throttle.hesitation", full_throttle_sooner},
                            {"throttle.steer_adding", no_steer_on_power},
                            {"throttle.steer_held", unwind_on_throttle},
                            {"throttle.turbo", keep_boost},
                            {"steering.corrections", one_steering_input},
                            {"curb.excessive_wet", kerb_off_wet},
                            {"curb.excessive_heavy", kerb_softer},
                            {"loop.action.kerb_more_apex", kerb_more_apex},
                            {"loop.action.kerb_more_exit", kerb_more_exit}};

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
    if (std::exchange(now_, now).lap == now.lap) return;
    for (auto& stretches : watched_)
        std::erase_if(stretches, [&](const Stretch& old) { return now.lap - old.lap > laps_kept; });
}

void TechniqueLog::add_fault(std::string_view key, const CauseEvidence& evidence, const TechniqueMoment& at) {
    const auto ending = std::ranges::find_if(endings, [&](const Ending& e) { return key.ends_with(e.text); });
    if (ending != std::end(endings)) key.remove_suffix(ending->text.size());
    const auto fault = std::ranges::find(faults, key, &Known::key);
    if (fault == std::end(faults) || (needs_tc(fault->cure) && !at.tc)) return;
    ++counts_[static_cast<std::size_t>(fault->cure)];
    if (faults_.size() >= most) return;
    faults_.push_back(
        {.cure = fault->cure,
         .severity = ending != std::end(endings) ? std::optional(ending->severity) : std::nullopt,
         .at = at,
         .evidence = with_moment(evidence, fault->cure, at)});
}

std::vector<TechniqueFault> TechniqueLog::take_faults() { return std::exchange(faults_, {}); }

void TechniqueLog::watched_for(LoopAction cure) {
    if (needs_tc(cure) && !now_.tc) return;
    auto& stretches = watched_[static_cast<std::size_t>(cure)];
    if (!stretches.empty() && stretches.back().last_tick + 1 >= tick_) {
        Stretch& last = stretches.back();
        last = {.from = last.from, .to = now_.time, .lap = now_.lap, .last_tick = tick_};
    } else if (stretches.size() < most) {
        stretches.push_back({now_.time, now_.time, now_.lap, tick_});
    }
}

void TechniqueLog::watched_for(LoopAction cure, const TechniqueMoment& at) {
    auto& stretches = watched_[static_cast<std::size_t>(cure)];
    if (stretches.size() < most) stretches.push_back({at.time, at.time, at.lap, 0});
}

bool TechniqueLog::was_watched_for(LoopAction cure, double from, double to) const {
    return std::ranges::any_of(watched_[static_cast<std::size_t>(cure)], [&](const Stretch& stretch) {
        return stretch.from <= to && stretch.to >= from;
    });
}

}
