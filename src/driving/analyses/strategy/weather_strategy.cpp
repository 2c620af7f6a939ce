#include "driving/analyses/strategy/weather_strategy.h"

#include "driving/analyses/strategy/pit_advice.h"
#include "driving/driving_snapshot.h"
#include "driving/reference/references.h"

#include <cmath>
#include <limits>
#include <utility>

namespace driving {

using coaching::Priority;
using telemetry::Road;

// What the driver will have to cope with until the end of the race.
struct WeatherStrategy::Outlook {
    const telemetry::SessionContext& session;
    float lap_s, pit_loss_s, laps_left;
    bool slicks_pay;
    telemetry::Road road = session.road();
    float laps_to_rain = comes_soon()    ? 600 / lap_s
                         : comes_later() ? 1800 / lap_s
                                         : std::numeric_limits<float>::infinity();

    [[nodiscard]] bool comes_soon() const { return session.rain_in_10min.value_or(0) >= 1; }
    [[nodiscard]] bool comes_later() const { return session.rain_in_30min.value_or(0) >= 1; }
    [[nodiscard]] bool is_heavy_rain_coming() const {
        return session.rain_in_10min.value_or(0) >= 3 || session.rain_in_30min.value_or(0) >= 4;
    }
    [[nodiscard]] bool is_drying_for_good() const {
        return !comes_later() && session.rain() != telemetry::Rain::falls;
    }
};

namespace {

constexpr float slicks_in_the_wet_s = 8, wets_in_the_dry_s = 3, worn_wets_s = 6;  // lost per lap

float pit_loss_of(const Tick& tick) { return tick.references.pit_loss.value_or(50); }

}

bool pays_to_fit_slicks(const Tick& tick) {
    return !tick.laps_to_go || *tick.laps_to_go * worn_wets_s > pit_loss_of(tick);
}

bool WeatherStrategy::matters(const Tick& tick) {
    const telemetry::SessionContext& session = tick.frame.session;
    return tick.analysis_enabled && !pit_lane_is_closed(tick)
           && (session.is_raining() || session.rain_in_10min.value_or(0) >= 1
               || session.rain_in_30min.value_or(0) >= 1 || tick.frame.on_wet_compound());
}

void WeatherStrategy::judge(const Tick& tick, Lines& lines) {
    constexpr float usual_lap_s = 120;
    const bool on_wets = tick.frame.on_wet_compound();
    if (std::exchange(on_wets_, on_wets) != on_wets) {
        last_.reset();
        heavy_rain_said_ = drying_said_ = false;
    }
    const Outlook outlook{.session = tick.frame.session,
                          .lap_s = tick.pace.value_or(usual_lap_s),
                          .pit_loss_s = pit_loss_of(tick),
                          .laps_left = tick.laps_to_go.value_or(0),
                          .slicks_pay = pays_to_fit_slicks(tick)};
    if (!tick.race || !rest_.is_due(tick.now) || outlook.laps_left < 2) return;
    const auto decision = on_wets ? decide_on_wets(outlook) : decide_on_slicks(outlook);
    constexpr float worth_a_word = 5;  // laps
    const auto is_known = [&] {
        return decision == last_ && (decision->advice != Advice::pit_now || !reminders_.is_due(tick));
    };
    if (!decision || is_known()
        || (decision->advice == Advice::stay_out && outlook.laps_left <= worth_a_word))
        return;
    rest_.start(tick.now);
    lines.add(line_of(*decision), [decision](WeatherStrategy& self, const Heard& heard) {
        if (std::exchange(self.last_, decision) != decision) self.reminders_ = {};
        self.reminders_.has_heard(heard.at);
        self.heavy_rain_said_ |= decision->key.starts_with("weather.heavy_rain");
        self.drying_said_ |= decision->key.starts_with("weather.track_drying");
    });
}

coaching::CoachingMessage WeatherStrategy::line_of(const Decision& decision) {
    coaching::CoachingMessage line{.key = std::string(decision.key)};
    if (decision.advice == Advice::pit_soon) {
        line.values = {{"laps", decision.laps}};
        line.priority = Priority::high;
        line.expiry_s = 6;
    } else if (decision.advice == Advice::pit_now) {
        line.priority = Priority::critical;
        line.expiry_s = 8;
    }
    return line;
}

std::optional<WeatherStrategy::Decision> WeatherStrategy::decide_on_slicks(const Outlook& outlook) const {
    constexpr std::int32_t soon = 4;  // laps
    if (outlook.road == Road::wet && outlook.pit_loss_s < outlook.laps_left * slicks_in_the_wet_s)
        return Decision{Advice::pit_now, "weather.wet_on_drys_pit_now"};
    if (!outlook.comes_soon()) {
        const bool race_ends_first =
            outlook.comes_later()
            && outlook.laps_left < outlook.laps_to_rain + outlook.pit_loss_s / outlook.lap_s;
        return race_ends_first
                   ? std::optional(Decision{Advice::stay_out, "weather.rain_30min_session_ending"})
                   : std::nullopt;
    }
    const float laps_in_rain = outlook.laps_left - outlook.laps_to_rain;
    if (laps_in_rain <= 0) return std::nullopt;
    const float cost = laps_in_rain * slicks_in_the_wet_s;
    if (!outlook.is_heavy_rain_coming())
        return outlook.pit_loss_s > cost
                   ? std::optional(Decision{Advice::stay_out, "weather.light_rain_stay_out"})
                   : std::nullopt;
    if (heavy_rain_said_ || outlook.pit_loss_s >= cost) return std::nullopt;
    const auto laps = static_cast<std::int32_t>(std::ceil(outlook.laps_to_rain));
    return laps >= soon ? Decision{Advice::pit_soon, "weather.heavy_rain_pit_soon", laps}
                        : Decision{Advice::pit_now, "weather.heavy_rain_pit_now"};
}

std::optional<WeatherStrategy::Decision> WeatherStrategy::decide_on_wets(const Outlook& outlook) const {
    const bool is_damp = outlook.road == Road::damp;
    if (outlook.road == Road::unknown || outlook.road == Road::wet || (is_damp && outlook.comes_soon()))
        return std::nullopt;
    if (is_damp) {
        constexpr float worth_planning = 8;  // laps
        if (drying_said_ || !outlook.is_drying_for_good() || outlook.laps_left <= worth_planning)
            return std::nullopt;
        return Decision{Advice::pit_soon, "weather.track_drying_pit_soon", 5};
    }
    if (outlook.laps_left * wets_in_the_dry_s > outlook.pit_loss_s)
        return Decision{Advice::pit_now, "weather.dry_track_on_wets_pit_now"};
    if (outlook.slicks_pay) return Decision{Advice::pit_now, "weather.dry_track_wets_degrading"};
    return std::nullopt;
}

// Until he has other tyres, or these are right after all
void WeatherStrategy::publish(const Tick& tick, DrivingSnapshot& snapshot) const {
    const telemetry::SessionContext& session = tick.frame.session;
    const bool is_called_in = last_ && last_->advice == Advice::pit_now && !pit_lane_is_closed(tick)
                              && on_wets_ == tick.frame.on_wet_compound();
    const bool are_wrong = on_wets_ ? session.road() == Road::dry
                                    : session.road() == Road::wet || session.rain_in_10min.value_or(0) >= 3;
    if (is_called_in && are_wrong) snapshot.fuel_stop.call_in(tick.frame.lap_number, "other tires");
}

}
