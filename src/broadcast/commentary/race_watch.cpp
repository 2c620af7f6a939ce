#include "broadcast/commentary/race_watch.h"

#include "telemetry/frame/session_codes.h"

#include <algorithm>

namespace commentary {

bool SessionWatch::step(const RaceFacts& facts) {
    namespace phases = telemetry::session_phase;
    const auto index = facts.frame.session.session_index;
    const std::string& track = facts.frame.track;
    const bool is_another = kind_
                            && (kind_ != facts.session || index_ != index
                                || (!track.empty() && !track_.empty() && track != track_));
    const bool went_back = facts.session_time && time_ && *facts.session_time < *time_;
    // Before the start there is no clock that could go back.
    const bool starts_again =
        facts.phase < phases::running
        && (was_over_ || (phase_ >= phases::running && facts.phase >= phases::starting));
    const bool changed = is_another || went_back || (facts.phase && starts_again);
    if (changed) *this = {};
    kind_ = facts.session;
    index_ = index;
    if (!track.empty()) track_ = track;
    if (facts.session_time) time_ = facts.session_time;
    if (facts.phase >= phases::starting) phase_ = facts.phase;  // 0 is none, but a gap between two
    was_over_ |= facts.result_is_final;
    return changed;
}

void ChequeredFlag::step(const RaceFacts& facts) {
    const bool flag_is_out = facts.phase >= telemetry::session_phase::over;
    if (!facts.is_race() || (facts.phase && !flag_is_out)) finished_.clear();
    if (!facts.is_race()) return before_.clear();
    // Some games end the session a moment after the winner has passed.
    if (flag_is_out && finished_.empty() && leader_passed_
        && facts.at - leader_passed_->first <= std::chrono::seconds(1))
        finished_.push_back(leader_passed_->second);
    for (const overlays::Car& car : facts.field.cars) {
        auto entry = grid_entry(car);
        if (!entry) continue;
        Seen& before = before_[entry->car];
        if (before.lap_distance - car.lap_distance > 0.5F) cross(before.car, facts);
        before = {car.lap_distance, *std::move(entry)};
    }
}

void ChequeredFlag::cross(GridEntry car, const RaceFacts& facts) {
    const bool flag_is_out = facts.phase >= telemetry::session_phase::over;
    if (!flag_is_out && car.position == 1) leader_passed_ = {facts.at, car};
    if (!flag_is_out || (finished_.empty() && car.position != 1)) return;
    if (std::ranges::count(finished_, car.car, &GridEntry::car) > 0) return;
    // While a car's lap is not counted yet, those right behind it seem to be one place further up.
    while (std::ranges::count(finished_, car.position, &GridEntry::position) > 0) ++car.position;
    finished_.push_back(std::move(car));
}

std::vector<std::uint16_t> TrackLimits::step(const RaceFacts& facts) {
    std::vector<std::uint16_t> cuts;
    for (const overlays::Car& car : facts.field.cars) {
        const auto index = car_index(car);
        if (!index || !car.lap_valid) continue;
        Lap& lap = laps_[*index];
        if (lap.valid && !*car.lap_valid && lap.number == car.lap_number && overlays::is_on_track(car))
            cuts.push_back(*index);
        lap = {car.lap_number, *car.lap_valid};
    }
    return cuts;
}

}
