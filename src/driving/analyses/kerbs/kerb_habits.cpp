/*
 * Learns which kerbs belong to the driver's fast laps and reports one that has dropped out of use.
 * Each tick goes through step, which files kerb contact under the nearest corner in the record of
 * the current lap, and a finished lap moves on into the quickest and the latest laps. Those two
 * lists decide at the entry of a corner which kerb parts are expected there. The visit then
 * gathers what is really taken until it closes, and an expected part that is still missing becomes
 * a fault. Lap ids tie visits to laps, so a visit may outlive the lap that it began on.
 */
#include "driving/analyses/kerbs/kerb_habits.h"

#include "base/log.h"
#include "tracks/corner_position.h"

#include <algorithm>
#include <tuple>
#include <utility>

namespace driving {

using coaching::LoopAction;
using names::CornerDefinition;

namespace {

// No kerb is expected before both lists are full: three clean laps and two finished ones.
constexpr std::size_t quickest_laps = 3, latest_laps = 2;
constexpr float longest_step = 50;  // m; beyond it the car was moved

float metres(std::uint32_t distance) { return static_cast<float>(distance); }

// Only what places the corners is compared, so a reloaded list with the same layout does not wipe
// the history.
bool lie_alike(const CornerList& a, const CornerList& b) {
    const auto place = [](const CornerDefinition& c) {
        return std::tuple(c.corner_number, c.distance_entry, c.distance_apex, c.distance_exit,
                          c.entry_tolerance);
    };
    return a.track == b.track && std::ranges::equal(a.corners, b.corners, {}, place, place);
}

}

// A corner without an entry had no kerb contact on that lap, which gives an empty set of parts.
KerbHabits::Parts KerbHabits::Lap::taken_in(std::uint8_t corner) const {
    const auto found = kerbs.find(corner);
    return found != kerbs.end() ? found->second : Parts();
}

// The order matters. The new lap must begin before the jump is judged, or the drop in distance at
// the line would look like a car that was moved. The jump in turn needs the old distance_, which
// the exchange below replaces. After a reset there is no old distance, so that frame opens no
// visit and only gives the next one its starting point.
void KerbHabits::step(const Tick& tick, bool is_on_kerb) {
    const telemetry::TelemetryData& frame = tick.frame;
    if (corners_ != tick.corners) follow_corners(tick);
    if (frame.lap_number < 1) return lose_sight();
    if (frame.lap_number != lap_number_) begin_lap(tick);
    if (!frame.is_valid_lap || tick.wet) is_clean_ = false;
    notice_jump(tick);
    if (const auto from = std::exchange(distance_, frame.distance)) open_visits(tick, *from);
    if (is_on_kerb) note_kerb(frame.distance);
    close_visits(tick);
    for (const Visit& visit : visits_)
        if (visit.expected.any()) tick.technique.keep_kerb_visit_open(visit.corner.corner_number);
}

// The lap's number and the place on the lap do not turn together: either may go before the other.
void KerbHabits::notice_jump(const Tick& tick) {
    // A drop in distance is harmless at the line and a jump elsewhere. With two known places, the
    // line is a step from above 0.9 to below 0.1; without them, a lap that was counted less than 3
    // s ago has to do. A lap whose start was not seen falls back to -3, which does not pass as
    // recent.
    constexpr double longest_between_s = 3;
    const bool counted = tick.now - lap_began_.value_or(-longest_between_s) < longest_between_s;
    const auto before = std::exchange(place_, tick.frame.normalized_position);
    const bool is_line = before && place_ ? *before > 0.9F && *place_ < 0.1F : counted;
    // An empty optional compares as less than a number, so without an earlier distance there is no
    // jump.
    if (distance_ > tick.frame.distance + longest_step) {
        // The place turned first: the lap number now has 3 s to follow, otherwise the history is
        // dropped below.
        if (is_line && !counted) turned_at_ = tick.now;
        if (!is_line) lose_sight();
    }
    if (counted) turned_at_.reset();
    if (turned_at_ && tick.now - *turned_at_ >= longest_between_s) {  // it was carried to the line
        turned_at_.reset();
        lose_sight();
    }
}

// latest_ and the running lap's record stay, but that lap can no longer count as clean. With
// quickest_ empty, nothing is expected again until three more clean laps are done.
void KerbHabits::lose_sight() {
    visits_.clear();
    quickest_.clear();
    distance_.reset();
    is_clean_ = false;
}

// The record of kerbs starts afresh in the middle of a lap, while lap_number_ and lap_began_ stay:
// the lap is still timed to its end, but not as a clean one.
void KerbHabits::new_stint() {
    lose_sight();
    lap_ = {.id = lap_.id + 1};
}

// The new list is kept even when it lies like the old one; only a different layout starts the
// history again. latest_ goes too here, since its corner numbers would now mean other corners.
void KerbHabits::follow_corners(const Tick& tick) {
    const auto before = std::exchange(corners_, tick.corners);
    if (before && lie_alike(*before, *corners_)) return;
    new_stint();
    latest_.clear();
    if (!corners_->corners.empty())
        log_info("[CURB] {} corners loaded for '{}', clearing per-corner kerb history",
                 corners_->corners.size(), corners_->track);
}

// The start counts as seen if the lap before was being followed or the car is within the first 100
// m. Otherwise lap_began_ stays empty, and the lap is neither timed nor put into a list. The old
// lap is finished before lap_ is replaced, and its open visits keep the old id.
void KerbHabits::begin_lap(const Tick& tick) {
    constexpr float near_line = 100;  // m
    const bool saw_line = distance_ || tick.frame.distance < near_line;
    if (lap_began_ && tick.now > *lap_began_) finish_lap(tick);
    lap_ = {.id = lap_.id + 1};
    lap_number_ = tick.frame.lap_number;
    lap_began_ = saw_line ? std::optional(tick.now) : std::nullopt;
    is_clean_ = saw_line;
    distance_.reset();
}

void KerbHabits::finish_lap(const Tick& tick) {
    lap_.seconds = tick.now - *lap_began_;
    log_info("[CURB] Lap done in {:.1f}s, clean={}, kerbed {} of {} track corners", lap_.seconds, is_clean_,
             lap_.kerbs.size(), lap_.passed.size());
    // A last corner may still be open when the lap number changes, so an open visit counts as much
    // as a passed corner. A lap with neither shows nothing about kerbs.
    if (is_clean_ && (!lap_.passed.empty() || has_visit(lap_.id))) quickest_.push_back(lap_);
    keep_quickest();
    // Unlike quickest_, this takes laps that were not clean as well: they still show what the
    // driver does now.
    latest_.push_back(lap_);
    if (latest_.size() > latest_laps) latest_.erase(latest_.begin());
}

// A corner opens on the frame that crosses its entry: with an entry at 400 m and an exit at 480 m,
// a step from 398 to 403 does. It opens once a lap at most, even if the car comes back over the
// entry.
void KerbHabits::open_visits(const Tick& tick, float from) {
    const float here = tick.frame.distance;
    if (here - from > longest_step) return;
    for (const CornerDefinition& corner : corners_->corners) {
        const std::uint8_t number = corner.corner_number;
        const auto is_the_one = [&](const Visit& v) {
            return v.lap == lap_.id && v.corner.corner_number == number;
        };
        const bool enters = from < metres(corner.distance_entry) && here >= metres(corner.distance_entry)
                            && here < metres(corner.distance_exit);
        if (!enters || lap_.passed.contains(number) || std::ranges::any_of(visits_, is_the_one)) continue;
        // What is expected is fixed here, at the entry. Kerbs already noted for this corner are
        // copied in, so contact before the entry is not forgotten.
        visits_.push_back(
            {corner, lap_.id, tick.technique.now(), left_out_in(number), lap_.taken_in(number), tick.wet});
        // The moment is tied to this corner, whatever corner now() gives.
        visits_.back().at.corner = number;
    }
}

void KerbHabits::note_kerb(float distance) {
    const CornerDefinition* corner = tracks::nearest_corner(corners_->corners, distance);
    if (!corner) return;
    // Without an apex strictly between entry and exit the parts cannot be told apart, and all
    // contact goes to approach. Otherwise the exit part begins halfway from apex to exit: with
    // 400, 440 and 480 m, contact at 455 is apex and at 465 is exit.
    const bool has_apex =
        corner->distance_entry < corner->distance_apex && corner->distance_apex < corner->distance_exit;
    const Part part = !has_apex || distance < metres(corner->distance_entry)                 ? approach
                      : distance > metres(corner->distance_apex + corner->distance_exit) / 2 ? exit
                                                                                             : apex;
    lap_.kerbs[corner->corner_number].set(part);
    for (Visit& visit : visits_)
        if (visit.lap == lap_.id && visit.corner.corner_number == corner->corner_number)
            visit.taken.set(part);
}

// The end is set once, 3 s after the exit is passed or the lap has changed, to leave time for the
// exit kerb. A slow car that is still within entry_tolerance of the exit keeps the visit open for
// longer. For an earlier lap the distance past the exit means nothing, as it is measured on the
// new lap.
void KerbHabits::close_visits(const Tick& tick) {
    constexpr double exit_kerb_s = 3;
    bool closed_earlier_lap = false;
    for (auto visit = visits_.begin(); visit != visits_.end();) {
        const bool is_earlier = visit->lap != lap_.id;
        const float past_exit = tick.frame.distance - metres(visit->corner.distance_exit);
        if (!visit->ends_at && (is_earlier || past_exit >= 0)) visit->ends_at = tick.now + exit_kerb_s;
        const bool is_near = !is_earlier && past_exit <= metres(visit->corner.entry_tolerance);
        if (!visit->ends_at || tick.now < *visit->ends_at || is_near) {
            ++visit;
            continue;
        }
        close(*visit, tick);
        closed_earlier_lap |= is_earlier;
        visit = visits_.erase(visit);
    }
    if (closed_earlier_lap) keep_quickest();
}

// The corner counts as passed even when nothing is judged. Each expected part is reported as
// watched, taken or not, and only a missing one adds a fault.
void KerbHabits::close(const Visit& visit, const Tick& tick) {
    if (visit.lap == lap_.id) lap_.passed.insert(visit.corner.corner_number);
    if (visit.is_wet || visit.taken[approach]) return;  // which kerb that was is not known
    for (const Part part : {apex, exit}) {
        if (!visit.expected[part]) continue;
        const LoopAction cure = part == apex ? LoopAction::kerb_more_apex : LoopAction::kerb_more_exit;
        tick.technique.watched_for(cure, visit.at);
        if (!visit.taken[part])
            tick.technique.add_fault(cure, {}, {"kerb_phase_used", "boolean", 0}, visit.at);
    }
}

bool KerbHabits::has_visit(std::uint64_t lap) const {
    return std::ranges::find(visits_, lap, &Visit::lap) != visits_.end();
}

// The sort is stable, so of two equal times the earlier lap stays in front and the later one is
// the first to go.
void KerbHabits::keep_quickest() {
    std::ranges::stable_sort(quickest_, {}, &Lap::seconds);
    if (quickest_.size() > quickest_laps) quickest_.resize(quickest_laps);
}

// A part is left out when at least two of the quickest laps took it and neither of the latest did.
// A lap may be in both lists: if laps 1 and 2 took the apex kerb, 3 and 4 did not, and 1 to 3 are
// the quickest, it is expected on lap 5. The approach is never expected.
KerbHabits::Parts KerbHabits::left_out_in(std::uint8_t corner) const {
    if (quickest_.size() < quickest_laps || latest_.size() < latest_laps) return {};
    Parts left_out;
    for (const Part part : {apex, exit}) {
        const auto took_it = [&](const Lap& lap) -> bool { return lap.taken_in(corner)[part]; };
        left_out[part] =
            std::ranges::count_if(quickest_, took_it) >= 2 && std::ranges::none_of(latest_, took_it);
    }
    return left_out;
}

}
