#include "driving/analyses/laps/flow.h"

#include "base/texts.h"
#include "driving/analyses/laps/consistency.h"
#include "driving/laps/lap_result.h"

#include <algorithm>
#include <cmath>

namespace driving {

using coaching::Priority;

namespace {

template <class Laps, class T>
std::vector<float> known(const Laps& laps, T member) {
    std::vector<float> values;
    for (const auto& lap : laps)
        if (const std::optional<float> value = lap.*member) values.push_back(*value);
    return values;
}

float mean(const std::vector<float>& values) {
    float sum = 0;
    for (const float value : values) sum += value;
    return values.empty() ? 0 : sum / static_cast<float>(values.size());
}

}

void Flow::observe(const Tick& tick) {
    handling_.observe(tick);
    if (!tick.racing_line_offset || !std::isfinite(*tick.racing_line_offset)) return;
    racing_line_offset_sum_ += std::fabs(*tick.racing_line_offset);
    ++racing_line_samples_;
}

void Flow::judge(const Tick& tick, Lines& lines) {
    constexpr std::size_t fewest = 3, most = 10;
    const LapResult& lap = *tick.lap;
    handling_.lap_done(lap);
    const double racing_line_offset = std::exchange(racing_line_offset_sum_, 0);
    const int samples = std::exchange(racing_line_samples_, 0);
    // A stop, a lap home, a spin or a shower ends it, and the driver knows.
    constexpr double slowest = 1.1;  // of a normal lap
    if (lap.driven.visited_pit_lane || lap.notes.conditions.weather_turned
        || (lap.pace > 0 && lap.driven.lap_time > slowest * lap.pace)) {
        laps_.clear();
        state_ = State::none;
        return;
    }
    if (lap.notes.was_hindered) return;  // he may still have it
    if (lap.driven.lap_time > 0)
        laps_.push_back({.time = static_cast<float>(lap.driven.lap_time),
                         .is_valid = lap.notes.is_valid,
                         .calmness = handling_.last_lap(),
                         .racing_line_offset =
                             samples > 0 ? std::optional(static_cast<float>(racing_line_offset / samples))
                                         : std::nullopt});
    if (laps_.size() > most) laps_.pop_front();
    if (laps_.size() < fewest) return;
    const State now = tick.is_coached ? std::min(state_of_laps(), State::emerging) : state_of_laps();
    tell(std::exchange(state_, now), tick, lines);
}

std::optional<Flow::RacingLineKept> Flow::racing_line_kept() const {
    const std::vector<float> offsets = known(laps_, &Lap::racing_line_offset);
    if (offsets.empty()) return std::nullopt;
    const float off = mean(offsets);
    const float deviation = offsets.size() > 1 ? spread_of(offsets).deviation / 100 * off : 1;
    const float nearness = std::max(1 - off / 1.5F, 0.0F), evenness = std::max(1 - 2 * deviation, 0.0F);
    return RacingLineKept{off, 0.6F * nearness + 0.4F * evenness > 0.7F};
}

Flow::State Flow::state_of_laps() const {
    std::vector<float> times;
    for (const Lap& lap : laps_) times.push_back(lap.time);
    const float deviation = spread_of(times).deviation;  // percent
    const auto [quickest, slowest] = std::ranges::minmax(times);
    const float apart = slowest - quickest;
    const auto line = racing_line_kept();
    const float calmness = mean(known(laps_, &Lap::calmness)) * (line && line->is_even ? 1.15F : 1);
    const auto valid =
        std::count_if(laps_.end() - 3, laps_.end(), [](const Lap& lap) { return lap.is_valid; });

    if (deviation < 0.5F && apart < 0.3F && calmness >= 0.8F && valid == 3 && handling_.calm_laps() >= 3)
        return State::deep;
    if (deviation < 0.75F && apart < 0.45F && calmness >= 0.6F && valid >= 2) return State::flow;
    return deviation < 1.25F && apart < 0.6F && calmness >= 0.4F ? State::emerging : State::none;
}

std::string Flow::praise_of_racing_line(const Texts& texts) const {
    const auto line = racing_line_kept();
    if (!line || line->off >= 1.5F) return {};
    return texts.translate(line->off < 0.8F ? "flowctx.excellent" : "flowctx.good");
}

void Flow::tell(State before, const Tick& tick, Lines& lines) {
    const auto say = [&](std::string_view key, double expiry_s) {
        lines.add({.key = fmt::format("flow.{}", key),
                   .values = {{"ctx", praise_of_racing_line(tick.texts)}},
                   .priority = Priority::low,
                   .expiry_s = expiry_s});
    };
    if (state_ == State::none) {
        const auto quickest = std::ranges::min_element(laps_, {}, &Lap::time);
        const bool is_out_of_rhythm = quickest + 1 != laps_.end();  // and not just quicker than before
        if (before < State::flow || !is_out_of_rhythm || !lost_.start_if_due(tick.now)) return;
        return lines.add({.key = "flow.exit", .expiry_s = 6, .cooldown_exempt = true});
    }
    if (state_ <= before || !found_.start_if_due(tick.now)) return;
    if (state_ == State::emerging) return say("emerging", 5);
    if (state_ == State::deep) return say("deep", 7);
    const bool is_back = std::exchange(has_been_in_flow_, true);
    say(is_back ? "return" : "enter", is_back ? 5 : 6);
}

}
