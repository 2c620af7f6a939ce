/*
 * Puts coolant, oil and the game's overheating flag together into one level of heat, on which
 * judge decides for each tick. Critical and hot heat add warnings, cold asks for care, and normal
 * or cold ticks also run the cool-down that lets warnings be given anew. What was said of critical
 * or hot heat is noted by the function handed over with the line, not by the method that adds it.
 */
#include "driving/analyses/car/engine_temperature.h"

#include "coaching/trigger.h"

#include <fmt/core.h>

#include <algorithm>

namespace driving {

using coaching::Priority;
using coaching::Trigger;

namespace {

// The order from cold to critical matters, since the levels are compared with each other.
enum class Heat : std::uint8_t { cold, normal, warm, hot, critical };

struct Limits {
    float cold, warm, hot, critical;  // °C
};
constexpr Limits water{60, 105, 115, 125}, oil{70, 120, 140, 150};

// A temperature that is not told counts as normal, so it neither warns nor hides what the other
// one shows. Warm begins above its limit, hot and critical at theirs: water is normal at 105 °C
// and hot at 115 °C.
Heat heat_of(const telemetry::Told<float>& temperature, const Limits& limits) {
    const float* now = temperature.if_told();
    if (!now) return Heat::normal;
    if (*now >= limits.critical) return Heat::critical;
    if (*now >= limits.hot) return Heat::hot;
    if (*now > limits.warm) return Heat::warm;
    return *now < limits.cold ? Heat::cold : Heat::normal;
}

// Of what the game does not tell 0, which is far below every limit
float degrees(const telemetry::Told<float>& temperature) {
    const float* now = temperature.if_told();
    return now ? *now : 0;
}

Heat heat_of(const telemetry::TelemetryData& frame) {
    if (frame.engine_overheating) return Heat::critical;
    // Anything above normal wins, so cold oil with warm water is warm. Cold counts only when
    // neither is above normal: cold oil with normal water gives cold.
    const auto [coolest, hottest] =
        std::minmax({heat_of(frame.water_temp, water), heat_of(frame.oil_temp, oil)});
    return hottest == Heat::normal ? coolest : hottest;
}

coaching::CoachingMessage line(std::string_view key, float temperature) {
    return {.key = std::string(key), .values = {{"temp", fmt::format("{:.0f}", temperature)}}};
}

coaching::CoachingMessage critical_line(const telemetry::TelemetryData& frame) {
    const float coolant = degrees(frame.water_temp);
    // The flag comes first because it can be set while both temperatures are below their limits or
    // not told.
    if (frame.engine_overheating)
        return frame.water_temp.is_told() ? line("engine.critical_overheat", coolant)
                                          : line("engine.critical_unmeasured", 0);
    return coolant >= water.critical ? line("engine.critical_coolant", coolant)
                                     : line("engine.critical_oil", degrees(frame.oil_temp));
}

}

void EngineTemperature::judge(const Tick& tick, Lines& lines) {
    if (tick.has_finished()) return;
    const Heat heat = heat_of(tick.frame);
    // Warm resets this too, so the 20 s of cooling down must pass without a single tick above
    // normal.
    if (heat > Heat::normal) cool_since_.reset();
    switch (heat) {
        case Heat::critical: return tell_critical(tick, lines);
        case Heat::hot: return tell_hot(tick, lines);
        case Heat::warm: return;
        case Heat::cold:
            if (tick.analysis_enabled) tell_cold(tick, lines);
            [[fallthrough]];
        case Heat::normal: return cool_down(tick.now);
    }
}

// Some games only have a warning light, which may go out for a moment on a straight.
void EngineTemperature::cool_down(double now) {
    constexpr double for_good_s = 20;
    if (!cool_since_) cool_since_ = now;
    // The critical warning is forgotten only after the 20 s, the hot one at once. Forgetting both
    // at once would let a flickering light repeat the critical warning each time its pause is
    // over.
    if (Cooldown{for_good_s, cool_since_}.is_due(now)) told_excess_.reset();
    was_hot_ = false;
}

void EngineTemperature::tell_critical(const Tick& tick, Lines& lines) {
    constexpr float worse = 5;
    // Water at 127 °C gives an excess of 2, so the next warning needs 7: water at 132 °C or oil at
    // 157 °C. With only the flag and no temperatures the excess stays at -125, and the warning is
    // not repeated until the engine has cooled down.
    const float excess = std::max(degrees(tick.frame.water_temp) - water.critical,
                                  degrees(tick.frame.oil_temp) - oil.critical);
    if (told_excess_ && excess < *told_excess_ + worse) return;
    // Asked last, so that a warning held back for its excess does not start the pause.
    if (!critical_line_.start_if_due(tick.now)) return;
    auto warning = critical_line(tick.frame);
    warning.trigger = Trigger::save_energy;
    warning.priority = Priority::critical;
    warning.expiry_s = 12;
    lines.add(std::move(warning), [excess](EngineTemperature& self) { self.told_excess_ = excess; });
}

void EngineTemperature::tell_hot(const Tick& tick, Lines& lines) {
    // After a critical warning, a fall back to hot is no news, so this stays silent until
    // told_excess_ is forgotten.
    if (told_excess_ || was_hot_ || !hot_line_.start_if_due(tick.now)) return;
    const float coolant = degrees(tick.frame.water_temp);
    const bool is_water = coolant >= water.hot;
    auto warning =
        is_water ? line("engine.hot_water", coolant) : line("engine.hot_oil", degrees(tick.frame.oil_temp));
    if (!is_water) warning.trigger = Trigger::hot_oil;
    warning.priority = Priority::high;
    warning.expiry_s = 10;
    lines.add(std::move(warning), [](EngineTemperature& self) { self.was_hot_ = true; });
}

void EngineTemperature::tell_cold(const Tick& tick, Lines& lines) {
    // Said once at most, and only before lap 3. If both are cold, the coolant is named.
    if (cold_said_ || tick.frame.lap_number >= 3) return;
    cold_said_ = true;
    const bool is_water = heat_of(tick.frame.water_temp, water) == Heat::cold;
    lines.add({.key = is_water ? "engine.cold_coolant" : "engine.cold_oil",
               .priority = Priority::low,
               .expiry_s = 8});
}

}
