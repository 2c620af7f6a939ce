#include "driving/state_of_mind/mind_reader.h"

#include "base/log.h"
#include "base/statistics.h"
#include "driving/analyses/laps/consistency.h"
#include "driving/analyses/steering/steering.h"
#include "driving/analyses/technique/throttle.h"
#include "driving/tick/analyses.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace driving {

void MindReader::Lately::step(std::uint64_t total, double seconds) {
    if (total < seen) *this = {};  // counted from 0 again
    count = count * static_cast<float>(std::exp(-seconds / 15)) + static_cast<float>(total - seen);
    seen = total;
}

void MindReader::observe(const Tick& tick) {
    const std::uint32_t run = tick.frame_tick.events.run;
    if (std::exchange(run_, run) != run && !tick.race) {  // whoever leaves his garage begins anew
        handling_ = {};
        mistakes_ = {};
        mind_ = {};
    }
    if (tick.phase != telemetry::LapPhase::HotLap) return;  // on the way out everybody is calm
    handling_.observe(tick);
    mistakes_.observe(tick);
    is_coached_ = tick.is_coached;
    takes_it_easy_ = tick.takes_it_easy;
    has_keys_ = tick.brakes_by_key;
    is_held_up_ = tick.is_behind_slower_car();
    was_easy_lap_ |= takes_it_easy_;
    has_seen_more_ = true;
}

void MindReader::lap_done(const LapResult& lap) {
    constexpr std::size_t lately = 5;
    const float peak = std::exchange(peak_, 0.0F);
    if (std::exchange(was_easy_lap_, false)) {
        handling_.forget_lap();
        return;
    }
    handling_.lap_done(lap);
    peaks_.push_back(peak);
    if (peaks_.size() > lately) peaks_.pop_front();
}

void MindReader::judge(double now, Analyses& analyses) {
    constexpr double longest_s = 0.6;  // after a pause it goes on where it was
    if (!std::exchange(has_seen_more_, false)) return;
    const auto foot = analyses.get<Throttle>().spells();
    const double seconds = std::max(now - std::exchange(judged_at_, now).value_or(now), 0.0);
    stabs_.step(foot.stabs, seconds);
    hesitations_.step(foot.hesitations, seconds);
    pumping_.step(foot.pumping, seconds);
    fast_corrections_.step(analyses.get<Steering>().at_speed(), seconds);

    const Signs signs = read_signs(now, analyses);
    const MentalState before = mind_.now();
    mind_.step(signs, std::min(seconds, longest_s));
    peak_ = std::max(peak_, mind_.smoothed().overdriving);
    log(signs, before, now);
}

// The counts at which something is as bad as it can be, and what each tells, come from experience.
Signs MindReader::read_signs(double now, Analyses& analyses) const {
    if (takes_it_easy_ || has_keys_) return {};  // on purpose, or by what no hand does: that is no mood
    const auto share = [](float count, float most) { return std::min(count / most, 1.0F); };

    float calm = 0.45F * handling_.calmness().value_or(0.5F) + 0.25F * (1 - share(pumping_.count, 1));
    float weights = 0.45F + 0.25F;
    if (const auto corrections = analyses.get<Steering>().beside_usual()) {
        calm += 0.3F * std::clamp((2.05F - *corrections) / 1.15F, 0.0F, 1.0F);
        weights += 0.3F;
    }
    calm /= weights;

    const auto in_a_row = static_cast<float>(mistakes_.in_a_row(now));
    const double since_mistake = mistakes_.since_last(now).value_or(1e9);
    const int calm_laps = std::max(handling_.calm_laps(), analyses.get<Consistency>().even_laps);
    // Calm hands without the rhythm that goes with them
    const bool dawdles = calm_laps == 0 && calm > 0.8F && !is_held_up_;
    return {.calm = calm,
            .overdriving = std::max({share(stabs_.count, 1.1F), share(fast_corrections_.count, 6.9F) * 5 / 6,
                                     share(in_a_row, 3)}),
            .usual_overdriving = static_cast<float>(median({peaks_.begin(), peaks_.end()}).value_or(0)),
            .holding_back = share(hesitations_.count, 0.9F) * 2 / 3 + (dawdles ? 1.0F / 3 : 0),
            .calm_laps = calm_laps,
            .is_coached = is_coached_,
            .is_shaken = in_a_row > 0,
            .may_tilt = since_mistake <= 75};
}

void MindReader::log(const Signs& signs, MentalState before, double now) {
    const Signs& smooth = mind_.smoothed();
    const auto figures = [](const Signs& of) {
        return fmt::format("calm={:.2f} over={:.2f} under={:.2f}", of.calm, of.overdriving, of.holding_back);
    };
    const std::string_view state = name_of(mind_.now());
    if (mind_.now() != before)
        log_info("[FOCUS] State: {} -> {} | raw {} | smoothed {} | flow_streak={} post_error={}",
                 name_of(before), state, figures(signs), figures(smooth), signs.calm_laps, signs.is_shaken);
    if (status_line_.start_if_due(now))
        log_info("[FOCUS] State={} | raw {} | smoothed {} | streak={}", state, figures(signs),
                 figures(smooth), signs.calm_laps);
}

}
