/*
 * Turns the current telemetry frame into translated sentences about penalties, damage, rain and
 * temperatures. The four public functions are independent and keep no state between calls. They
 * share one fallback text for values that the game or the frame does not tell, so a missing
 * reading is not spoken as a zero.
 */
#include "ai_coach/answers/told_by_game.h"

#include "base/sentences.h"
#include "base/texts.h"
#include "driving/analyses/incidents/penalty_watch.h"
#include "driving/readings/damage.h"
#include "driving/readings/game_cars.h"

#include <fmt/core.h>

#include <algorithm>

namespace ai_coach {
namespace {

using telemetry::TelemetryData;

constexpr const char* not_told = "voice.not_told";

// What it means for his driving; empty when it means nothing
std::string hurt_parts(const TelemetryData& frame, const Texts& texts) {
    std::string text;
    const auto add = [&](std::string_view part, float damage) {
        if (driving::severity(damage) > 0)
            append_sentence(text, texts.translate(driving::damage_key(part, damage)));
    };
    // The worst of the four sides counts: 0, 0, 12 and 3 go in as 12, not as a sum or an average.
    add("aero", driving::body_damage(std::max({frame.car_damage_front, frame.car_damage_rear,
                                               frame.car_damage_left, frame.car_damage_right}),
                                     frame));
    add("susp", driving::suspension_damage(frame));
    return text;
}

}

std::string penalty_text(const TelemetryData& frame, const names::Game& game, const Texts& texts) {
    // No penalty in the frame is only news if the game reports penalties at all.
    if (frame.penalty == telemetry::Penalty::none)
        return texts.translate(game.can.penalties ? "voice.no_penalty" : not_told);
    const float seconds = driving::penalty_seconds(frame);
    return texts.translate(driving::penalty_key(frame.penalty, seconds),
                           {{"secs", fmt::format("{:.0f}", seconds)}});
}

std::string damage_text(const TelemetryData& frame, const names::Game& game, const Texts& texts) {
    using enum telemetry::Repairs;
    // The order of checks matters: the game's own word on repairs comes before the damage figures
    // and ends the answer.
    if (!game.can.damage) return texts.translate(not_told);
    if (frame.repairs != none)
        return texts.translate(frame.repairs == required ? "incident.repairs_required"
                                                         : "incident.repairs_would_help");
    // Out of the car with neither fuel nor tank share told, the damage figures are not read, or
    // they could pass for an undamaged car.
    const bool hides_car = frame.is_out_of_car() && !frame.fuel.is_told() && !frame.share_of_tank;
    if (hides_car) return texts.translate(not_told);
    constexpr float scratched = 1;
    std::string text = hurt_parts(frame, texts);
    // No part was bad enough to name, so the overall score decides: 1 or more is light damage, 0.6
    // is none.
    if (text.empty())
        text = texts.translate(driving::damage_score(frame) >= scratched ? "voice.light_damage"
                                                                         : "voice.no_damage");
    const float repair_s = driving::repair_seconds(frame);
    if (driving::cars_of(game.kind).repair_time_is_known && repair_s >= driving::damaged_from)
        append_sentence(text,
                        texts.translate("voice.repair_time", {{"secs", fmt::format("{:.0f}", repair_s)}}));
    return text;
}

std::string rain_text(const TelemetryData& frame, const Texts& texts) {
    const telemetry::SessionContext& session = frame.session;
    const telemetry::Rain now = session.rain();
    if (now == telemetry::Rain::unknown) return texts.translate(not_told);
    const bool rains = now == telemetry::Rain::falls;
    // The nearer forecast is tried first, so the earliest change is told. Dry now, 0 in 10 minutes
    // and 0.4 in 30 gives rain beginning in 30 minutes. A missing forecast is skipped.
    for (const auto& [minutes, intensity] :
         {std::pair(10, session.rain_in_10min), std::pair(30, session.rain_in_30min)})
        if (intensity && (*intensity > 0) != rains)
            return texts.translate(rains ? "voice.rain_ends" : "voice.rain_begins", {{"minutes", minutes}});
    if (rains) return texts.translate("voice.rain");
    // Without the 30-minute forecast, only the present can be vouched for.
    return texts.translate(session.rain_in_30min ? "voice.no_rain_coming" : "voice.no_rain_now");
}

std::string temperatures_text(const TelemetryData& frame, const Texts& texts) {
    const auto &track = frame.session.track_temp, &air = frame.session.ambient_temp;
    if (!track || !air) return texts.translate(not_told);
    return texts.translate("sessionintro.conditions", {{"track", *track}, {"air", *air}});
}

}
