/*
 * Follows the car from the pits through its out lap and turns the mean core temperature of the
 * tyres into spoken lines. Each judged tick first updates the pit visit, then adds a temperature
 * sample, and only then looks for news. The first line of an out lap says where the tyres stand,
 * and later ones report a change of warmth or a telling rate. What was told is written back only
 * through the callback given to Lines, so a line that is not heard leaves that state alone and can
 * be tried again.
 */
#include "driving/analyses/car/tyre_warm_up.h"

#include "base/log.h"
#include "base/row_for.h"
#include "base/statistics.h"
#include "coaching/trigger.h"
#include "driving/analyses/car/tyre_compound.h"
#include "driving/readings/tyre_temperatures.h"
#include "driving/readings/wheel_readings.h"
#include "driving/tick/race_moment.h"
#include "telemetry/frame/session_codes.h"

#include <fmt/core.h>

#include <algorithm>
#include <array>
#include <utility>

namespace driving {

using coaching::CoachingMessage;
using coaching::Priority;
using telemetry::LapPhase;

namespace {

using Wear = telemetry::Told<telemetry::Wheels>;
// One wheel whose wear fell by more than 1 is enough: from 12 to 11.5 is the same set, from 12 to
// 3 a fresh one. If either reading is absent the answer is no.
bool is_fresh_set(const Wear& before, const Wear& now) {
    const telemetry::Wheels *old = before.if_told(), *fitted = now.if_told();
    if (!old || !fitted) return false;
    return !std::ranges::equal(*fitted, *old, [](float wear, float worn) { return wear >= worn - 1; });
}

// A track that gives little grip wants warmer tyres.
float missing_grip(const telemetry::TelemetryData& frame) {
    // An unknown or out-of-range grip, and any wet compound, adds nothing.
    constexpr std::array<float, 5> degrees{5, 2, 0, 3, 4};  // by track_grip, from green to damp
    const std::int32_t grip = frame.session.track_grip.value_or(-1);
    if (grip < 0 || grip >= std::ssize(degrees) || frame.on_wet_compound()) return 0;
    return degrees[static_cast<std::size_t>(grip)];
}

// The missing grip is taken off the temperature, not added to each limit. With cold at 70,
// optimal_min at 80 and 5 degrees missing, tyres at 80 feel like 75, which is the midpoint and so
// almost_ready; they are ready from 85.
TyreWarmth warmth_of(const Tick& tick, float temperature) {
    const TyreTemperatures window = tyre_temperatures_now(tick.frame, tick.game);
    const float felt = temperature - missing_grip(tick.frame);
    // Only the split between cold and warming uses the measured temperature instead of the felt
    // one.
    if (felt < window.cold)
        return temperature < no_grip_below(tick.frame, tick.game) ? TyreWarmth::cold : TyreWarmth::warming;
    if (felt < (window.cold + window.optimal_min) / 2) return TyreWarmth::warming;
    return felt < window.optimal_min ? TyreWarmth::almost_ready : TyreWarmth::ready;
}

// °C/s
std::optional<double> rate_of(const std::deque<TyreWarmUp::Sample>& samples) {
    // A slope over fewer than ten samples or less than 30 s would be mostly noise. The size is
    // tested first, so front and back are not read on an empty deque.
    if (samples.size() < 10 || samples.back().time - samples.front().time < 30) return std::nullopt;
    return slope(
        samples, [](const auto& sample) { return sample.time; },
        [](const auto& sample) { return sample.temperature; });
}

CoachingMessage line(std::string key, Priority priority, double expiry_s = 6) {
    return {.key = std::move(key),
            .priority = priority,
            .expiry_s = expiry_s,
            .trigger = coaching::Trigger::tire_warmup};
}

// With tyres that are good enough, a race goes on and a fast lap begins.
std::string key_for(std::string_view moment, TyreWarmth warmth, bool race) {
    constexpr std::array names{"cold", "warming", "almost", "ready"};
    // Gives for example warmup.init_cold, or warmup.trans_ready_race. The two lower grades have no
    // suffix, so their text is the same in a race and outside it.
    return fmt::format("warmup.{}_{}{}", moment, row_for(names, warmth),
                       warmth < TyreWarmth::almost_ready ? ""
                       : race                            ? "_race"
                                                         : "_quali");
}

// The tyres are no further than they were.
std::optional<CoachingMessage> line_about_rate(std::optional<double> rate, TyreWarmth warmth, float missing,
                                               bool race) {
    // Heating too fast is the one rate that is also mentioned in a race and, like the others, not
    // once the tyres are ready.
    constexpr double cooling = -0.05, slow = 0.3, fast = 1.5, soon = 60;  // °C/s, ..., s
    if (!rate || warmth == TyreWarmth::ready) return std::nullopt;
    if (*rate > fast) {
        CoachingMessage easy = line("warmup.rate_fast", Priority::medium, 5);
        easy.values = {{"rate", fmt::format("{:.1f}", *rate)}};
        return easy;
    }
    if (race) return std::nullopt;
    if (*rate <= cooling) return line("warmup.rate_cooling", Priority::medium, 5);
    // Slow alone is not enough; the target must also be out of reach within a minute. At 0.1 °C/s
    // the tyres gain 6 degrees, so with 8 missing the line comes, and with 5 it does not.
    if (*rate < slow && warmth == TyreWarmth::warming && *rate * soon < missing)
        return line("warmup.rate_slow", Priority::low, 5);
    return std::nullopt;
}

}

bool TyreWarmUp::matters(const Tick& tick) { return tick.phase != LapPhase::PostSession; }

void TyreWarmUp::judge(const Tick& tick, Lines& lines) {
    constexpr int most_lines = 3;
    constexpr float worth_a_word = 0.5F;  // laps
    // Has to run before any return, or a change of phase or a stop in the pits would go unnoticed.
    follow_pits(tick);
    // With laps_to_go unknown, 1 is assumed and the coaching goes on.
    if (tick.race && tick.laps_to_go.value_or(1) < worth_a_word) return;
    const telemetry::TelemetryData& frame = tick.frame;
    if (phase_ != LapPhase::OutLap || out_lap_.drove_through || frame.before_race_start()
        || frame.session.safety_car_status == telemetry::safety_car::formation_or_start || frame.speed < 30)
        return;
    const telemetry::Wheels* core = frame.tyre_core_temp.if_told();  // a surface warms up far too soon
    if (!core) return;

    const float temperature = mean_of_wheels(*core);
    // Sampled before the checks below, so that the rate stays known while no line may be spoken.
    add_sample(tick, temperature);
    // That is no warmth to push with, nor are these the tyres for it.
    if (temperature > tyre_temperatures_now(frame, tick.game).hot || has_wrong_tyres(frame)) return;
    if (out_lap_.lines == most_lines || !rest_.is_due(tick.now) || !next_try_.is_due(tick.now)) return;
    const TyreWarmth warmth = warmth_of(tick, temperature);
    // told is empty until the first line was heard, or was passed over at a race start; from then
    // on only next_line is asked.
    auto news = !out_lap_.told ? first_line(tick, warmth) : next_line(tick, warmth);
    if (!news) return;
    news->values.push_back({"temp", fmt::format("{:.0f}", temperature)});
    // Started for each attempt, while rest_ starts only when a line was heard. A refused line may
    // therefore be tried again after 10 s, and a heard one brings 35 s of silence.
    next_try_.start(tick.now);
    lines.add(std::move(*news), [warmth](TyreWarmUp& self, const Heard& heard) {
        self.rest_.start(heard.at);
        self.out_lap_.told = warmth;
        // Kept apart from told, which falls back when the tyres cool. Going from ready to
        // almost_ready and back does not announce ready a second time.
        self.out_lap_.ready_told |= warmth == TyreWarmth::ready;
        ++self.out_lap_.lines;
    });
}

// Works from changes of phase, so it needs every tick. The pit visit is updated before the out lap
// begins, because begin_out_lap decides by it.
void TyreWarmUp::follow_pits(const Tick& tick) {
    const LapPhase before = std::exchange(phase_, tick.phase);
    if (phase_ == LapPhase::PreSession) {
        pits_ = {};
    } else if (tick.in_pits) {
        pits_.visited = true;
        pits_.stopped |= phase_ == LapPhase::InPitBox || tick.frame.speed < 2;
    } else if (phase_ == LapPhase::HotLap) {
        // Overwritten on each tick of a hot lap outside the pits, so the wear kept is the last one
        // before the way in. It also forgets the previous visit.
        pits_ = {.wear_before = tick.frame.tyre_wear};
    }
    if (phase_ == LapPhase::OutLap && before != LapPhase::OutLap)
        begin_out_lap(tick, before != LapPhase::PreSession);
}

// Who sets off from the pits, or is first seen there, has not merely driven through.
void TyreWarmUp::begin_out_lap(const Tick& tick, bool has_driven) {
    const bool has_fresh_set = is_fresh_set(pits_.wear_before, tick.frame.tyre_wear);
    // Replacing the whole struct also clears the samples, the line count and what was told on the
    // out lap before.
    out_lap_ = {.after_pits = pits_.visited,
                .drove_through = has_driven && pits_.visited && !pits_.stopped && !has_fresh_set};
    pits_.wear_before = {};
    if (out_lap_.drove_through)
        log_info(
            "[TIRE_WARMUP] CVX-5833: pit exit without a stop or a fresh set (drive-through), no out-lap "
            "script");
}

void TyreWarmUp::add_sample(const Tick& tick, float temperature) {
    auto& samples = out_lap_.samples;
    samples.push_back({tick.now, temperature});
    // seen also counts the samples dropped below, which samples.size() would not. The loop ends at
    // the latest at the sample just added, whose age is 0.
    ++out_lap_.seen;
    while (tick.now - samples.front().time > 60) samples.pop_front();
}

std::optional<CoachingMessage> TyreWarmUp::first_line(const Tick& tick, TyreWarmth warmth) {
    constexpr std::uint32_t enough = 21;  // samples
    if (out_lap_.seen < enough || (tick.race && warmth < TyreWarmth::almost_ready)) return std::nullopt;
    // Setting told without a line makes next_line take over, so in a race only a later change or
    // fast heating is mentioned.
    if (tick.race && !out_lap_.after_pits) {  // the start: there is more to do than to listen
        out_lap_.told = warmth;
        return std::nullopt;
    }
    const float target =
        tyre_temperatures_now(tick.frame, tick.game).optimal_min;  // from there they are ready
    CoachingMessage first = line(key_for("init", warmth, tick.may_be_race()),
                                 warmth == TyreWarmth::cold ? Priority::medium : Priority::low);
    first.values = {{"target", fmt::format("{:.0f}", target)}};
    return first;
}

std::optional<CoachingMessage> TyreWarmUp::next_line(const Tick& tick, TyreWarmth warmth) const {
    if (warmth == out_lap_.told) {
        // The grip is added to the target here, where warmth_of takes it off the temperature; both
        // give the same gap. With optimal_min 80, 5 for the grip and tyres at 78, 7 degrees are
        // missing.
        const float missing = tyre_temperatures_now(tick.frame, tick.game).optimal_min
                              + missing_grip(tick.frame) - out_lap_.samples.back().temperature;
        return line_about_rate(rate_of(out_lap_.samples), warmth, missing, tick.race);
    }
    const bool is_old = warmth == TyreWarmth::ready && out_lap_.ready_told;
    if (is_old || (tick.race && warmth < TyreWarmth::almost_ready)) return std::nullopt;
    constexpr std::array priorities{Priority::medium, Priority::low, Priority::medium, Priority::high};
    // Behind a safety car they are ready, but he may not push.
    const std::string_view moment = is_behind_safety_car(tick) ? "init" : "trans";
    return line(key_for(moment, warmth, tick.may_be_race()), row_for(priorities, warmth));
}

}
