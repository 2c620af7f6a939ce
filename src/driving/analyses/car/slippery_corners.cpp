/*
 * Follows each corner from the way in to 150 m past its exit, and on hot laps compares the
 * finished pass with the earlier ones there. A pass that shows near-locking, unusual wheelspin or
 * long braking while turning arms a warning for the next approach. Then observe moves the warning
 * into ahead_ and judge says it in the same tick. What was learned lasts until the car or track
 * changes, while open passes end with the session.
 */
#include "driving/analyses/car/slippery_corners.h"

#include "base/log.h"
#include "base/statistics.h"
#include "driving/sessions/live_context.h"
#include "names/raceroom_cars.h"
#include "tracks/corner_position.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace driving {
namespace {

constexpr std::size_t enough_passes = 3;

// Keeps the last eight values, so that what is usual follows the conditions of late.
template <class T>
void remember(std::deque<T>& last, const T& now) {
    constexpr std::size_t most = 8;
    if (last.size() == most) last.pop_front();
    last.push_back(now);
}

// The more of a wheel's turning is lost, the nearer to -1. 0 where the game does not tell.
float front_slip(const telemetry::TelemetryData& frame) {
    const telemetry::Wheels* slip = frame.slip_ratio.if_told();
    return slip ? std::min((*slip)[0], (*slip)[1]) : 0;
}

// The share must be above 0.4 and also above twice the median, which counts as 0.05 at least. With
// a usual 0.1 the 0.4 decides; with a usual 0.3 it takes more than 0.6.
bool spins_more_than_usual(const std::deque<SlipperyCorners::Exit>& usual, double spinning) {
    if (usual.size() < enough_passes || spinning <= 0.4) return false;
    std::vector<double> shares;
    shares.reserve(usual.size());
    for (const auto& exit : usual) shares.push_back(exit.spinning);
    return spinning > 2 * std::max(*median(std::move(shares)), 0.05);
}

bool is_longer_than_usual(const std::deque<double>& usual, double seconds) {
    return usual.size() >= enough_passes && seconds > *median({usual.begin(), usual.end()}) + 1;
}

// One in which the wheels have spun less, where both gears were tried more than once
std::optional<std::int32_t> better_gear(const std::deque<SlipperyCorners::Exit>& exits, std::int32_t gear) {
    std::map<std::int32_t, std::vector<double>> by_gear;
    for (const auto& exit : exits) by_gear[exit.gear].push_back(exit.spinning);
    const auto mean = [](const std::vector<double>& shares) {
        double sum = 0;
        for (const double share : shares) sum += share;
        return sum / static_cast<double>(shares.size());
    };
    // A gear used on a single pass proves little and is dropped. If the current gear is dropped
    // too, there is nothing to compare with; if it is itself the best, the strict comparison below
    // gives no advice.
    std::erase_if(by_gear, [](const auto& tried) { return tried.second.size() < 2; });
    if (!by_gear.contains(gear)) return std::nullopt;
    const auto best =
        std::ranges::min_element(by_gear, {}, [&](const auto& tried) { return mean(tried.second); });
    const bool is_better = mean(best->second) < mean(by_gear[gear]);
    return is_better ? std::optional(best->first) : std::nullopt;
}

}

void SlipperyCorners::Pass::add_way_in(const telemetry::TelemetryData& frame, double time) {
    const float steering = std::fabs(frame.steer_angle), slip = front_slip(frame);
    // Taken even without braking, because braking_while_turning needs the most steering of the
    // whole way in as its scale.
    most_steering = std::max(most_steering, steering);
    if (frame.brake <= 0.1F) return;
    braking.push_back({time, steering});
    // Counts only slip between -0.15 and -0.5 before the corner starts; beyond that, follow_passes
    // marks the pass as locked.
    if (frame.distance < corner_start && slip >= -0.5F && slip < -0.15F) near_lock += time;
}

void SlipperyCorners::Pass::add_way_out(const telemetry::TelemetryData& frame, double time) {
    if (frame.distance < corner_start || frame.distance > to) return;
    on_throttle += time;
    in_gear[frame.gear] += time;
    if (frame.tc_works().is(true)) tc_at_work += time;
}

std::optional<SlipperyCorners::Exit> SlipperyCorners::Pass::exit() const {
    // Without time on the throttle there is no share to work out, and in_gear may be empty. Past
    // this check it has at least one entry.
    if (on_throttle <= 0) return std::nullopt;
    const auto gear = std::ranges::max_element(in_gear, {}, [](const auto& used) { return used.second; });
    return Exit{gear->first, tc_at_work / on_throttle};
}

// Works on stored moments because the most steering is known only at the end. With 0.5 as the
// most, braking counts where the steering was above 0.15.
double SlipperyCorners::Pass::braking_while_turning() const {
    double time = 0;
    for (const Braking& moment : braking)
        if (moment.steering > 0.3F * most_steering) time += moment.time;
    return time;
}

void SlipperyCorners::observe(const Tick& tick) {
    ahead_.reset();
    if (!is_known_car(tick.frame.car)) return;
    // Asked before laps_.step, which replaces the track and car that this compares.
    if (laps_.is_elsewhere(tick)) {
        if (!known_.empty()) log_info("[WETCORNER] cleared ({} corners learned)", known_.size());
        *this = {};
    }
    // The corners will be driven again, so both the open passes and the list of those already
    // passed are dropped.
    if (laps_.step(tick) == LapsHere::Event::taken_back) {
        passes_.clear();
        passed_.clear();
    }
    if (tick.frame_tick.events.flashback) passes_.clear();  // he brakes for it once more
    follow_passes(tick);
    if (tick.in_pits) warnings_.clear();  // nobody brakes on his way in as he does on a flying lap
    const auto near = std::ranges::find_if(
        warnings_, [&](const Warning& warning) { return laps_.is_close_before(warning.from, tick); });
    if (near == warnings_.end()) return;
    // A lockup warning that only shows how these tires brake is dropped without a word, but still
    // erased below, so that it does not come up again in the next tick.
    if (near->key != "wetcorner.lockup" || !slips_by_nature()) ahead_ = std::move(*near);
    warnings_.erase(near);
}

// Without ABS, some tires brake best with that much slip: it shows wherever he brakes hard.
bool SlipperyCorners::slips_by_nature() const {
    constexpr std::ptrdiff_t enough_corners = 3;
    const auto count = [&](bool History::*what) {
        return std::ranges::count_if(known_, [&](const auto& corner) { return corner.second.*what; });
    };
    const auto nearly_locked = count(&History::nearly_locked);
    // With three nearly locked corners, it is natural among up to nine that are braked for; among
    // ten it is not.
    return nearly_locked >= enough_corners && 3 * nearly_locked >= count(&History::is_braked_for);
}

void SlipperyCorners::follow_passes(const Tick& tick) {
    const telemetry::TelemetryData& frame = tick.frame;
    const double elapsed =
        frame.timestamp - std::exchange(last_time_, frame.timestamp).value_or(frame.timestamp);
    // The first tick, a step back in time and a gap above 0.25 s all count as no time, so a pause
    // does not pass for long braking.
    const double time = elapsed > 0 && elapsed <= 0.25 ? elapsed : 0;
    // Only a drop of more than half a lap is the finish line: from 4990 m to 10 m on a lap of 5000
    // m is one, a short step back is not. This needs last_distance_ before it is updated below.
    if (last_distance_ - frame.distance > std::max(last_distance_, laps_.length) / 2) cross_finish_line();
    last_distance_ = frame.distance;

    if (frame.is_below_cornering_speed()) {  // he has held the brake with the wheel anywhere
        // Marking the corner as passed keeps it from being opened again on this lap with only half
        // of its way in.
        for (const auto& [name, pass] : passes_) passed_.insert(name);
        passes_.clear();
    }
    if (const names::CornerDefinition* corner = tick.in_corner;
        corner && frame.speed >= 40 && !passed_.contains(corner->corner_name)) {
        constexpr float way_out = 150;
        const Pass fresh{.corner = *corner,
                         .from = frame.distance,
                         .corner_start = static_cast<float>(corner->distance_entry),
                         .to = static_cast<float>(corner->distance_exit) + way_out};
        // An open pass is kept and only added to, so its from remains the place where it was first
        // seen.
        passes_.try_emplace(corner->corner_name, fresh).first->second.add_way_in(frame, time);
    }
    const bool is_on_throttle = frame.throttle > 0.5F && frame.brake < 0.05F;
    for (auto& [name, pass] : passes_) {
        if (is_on_throttle) pass.add_way_out(frame, time);
        pass.locked |= front_slip(frame) < -0.5F;
    }
    // A pass ends once the car is beyond its stretch. It is learned from only on a hot lap, but
    // closed in any case.
    std::erase_if(passes_, [&](const auto& entry) {
        const auto& [name, pass] = entry;
        if (pass.to >= frame.distance) return false;
        if (tick.phase == telemetry::LapPhase::HotLap) learn(tick, pass);
        // passed_ was emptied at the line and now belongs to the new lap. Adding a pass begun on
        // the old lap would keep the corner from being followed on this one.
        if (!pass.crossed_finish_line) passed_.insert(name);
        return true;
    });
}

// Moves the ends of open passes into the new lap: one that ends at 5100 m on a lap of 5000 m now
// ends at 100 m. Their from is left alone, since learn uses it as a place along the lap for the
// next warning.
void SlipperyCorners::cross_finish_line() {
    const float lap = std::max(last_distance_, laps_.length);
    for (auto& [name, pass] : passes_) {
        pass.corner_start -= lap;
        pass.to -= lap;
        pass.crossed_finish_line = true;
    }
    passed_.clear();
}

void SlipperyCorners::learn(const Tick& tick, const Pass& pass) {
    History& usual = known_[pass.corner.corner_name];
    const auto exit = pass.exit();
    const double turning = pass.braking_while_turning();
    const bool nearly_locked = pass.near_lock > 0.15 && !pass.locked;
    usual.is_braked_for = !pass.braking.empty();
    usual.nearly_locked = nearly_locked;
    // Both comparisons come before this pass is remembered, or it would count as part of what is
    // usual.
    const bool spun = exit && spins_more_than_usual(usual.exits, exit->spinning);
    const bool braked_long = is_longer_than_usual(usual.braking_while_turning, turning);
    if (exit) remember(usual.exits, *exit);
    remember(usual.braking_while_turning, turning);

    // Read from the corner itself, because corner_start may have been moved by a lap at the finish
    // line.
    const auto start = static_cast<float>(pass.corner.distance_entry);
    // One pass arms one warning at most, with near-locking first, then wheelspin outside races,
    // then long braking in practice.
    if (nearly_locked) {
        warnings_.push_back({"wetcorner.lockup", pass.corner, pass.from, pass.from});
    } else if (spun && !tick.race) {
        // Here the pass is already among the exits, so its gear needs only one earlier pass to
        // count as tried twice.
        const auto gear = better_gear(usual.exits, exit->gear);
        warnings_.push_back(
            {gear ? "wetcorner.exit_spin_gear" : "wetcorner.exit_spin", pass.corner, pass.from, start, gear});
    } else if (braked_long && tick.frame.session.is_practice() && !usual.knows_to_brake_straight) {
        warnings_.push_back({"wetcorner.brake_straight", pass.corner, pass.from, pass.from});
    } else {
        return;
    }
    log_info("[WETCORNER] lap {}: armed {} for {}", tick.frame.lap_number, warnings_.back().key,
             pass.corner.corner_name);
}

void SlipperyCorners::judge(const Tick& tick, Lines& lines) {
    constexpr std::int32_t apart = 3;  // laps
    const std::int32_t lap = tick.frame.lap_number;
    // In a race, a warning given on lap 5 silences the others until lap 8. Those are lost, not put
    // off, because observe has already taken them from the list.
    if (!ahead_ || (tick.race && last_warned_lap_ && lap - *last_warned_lap_ < apart)) return;
    last_warned_lap_ = lap;
    if (ahead_->key == "wetcorner.brake_straight")
        known_[ahead_->corner.corner_name].knows_to_brake_straight = true;
    const std::string label = tracks::corner_label(tick.texts, ahead_->corner, tick.coaching.corner_naming);
    log_info("[WETCORNER] {} before {} ({:.0f} m)", ahead_->key, label, ahead_->from);
    NamedValues values{{"corner", label}};
    if (ahead_->gear)
        values.push_back(
            {"gear", std::to_string(names::normalize_truck_gear(tick.game, tick.frame.car, *ahead_->gear))});
    lines.add(coaching::about_corner({.key = std::string(ahead_->key),
                                      .values = std::move(values),
                                      .expiry_s = 6,
                                      .category = "wet_corner",
                                      .due_distance_m = ahead_->useful_to},
                                     label));
}

// known_ and warnings_ stay, so a warning armed at the end of one session can still be given in
// the next.
void SlipperyCorners::new_session() {
    laps_.new_session();
    passes_.clear();
    passed_.clear();
    last_warned_lap_.reset();
}

}
