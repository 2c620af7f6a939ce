/*
 * Answers the questions that the frame's types declare, from values that a game may leave out. The
 * session's answers build on each other: kind and laps_remaining ask is_race, and the frame's own
 * is_wet, runs_wet and wetness join the session's weather with the name of the fitted tyre.
 * Nothing is stored between calls, so each answer depends only on its arguments and the object
 * asked. Where a value is absent, the answer is mostly an empty optional, an "unknown" or false.
 */
#include "base/text.h"
#include "telemetry/frame/class_that_counts.h"
#include "telemetry/frame/session_codes.h"
#include "telemetry/frame/telemetry_data.h"
#include "telemetry/race_clock.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>

namespace telemetry {
namespace {

// Splits the lowered name at whatever is neither a letter from a to z nor a digit, and asks `fits`
// about one word at a time: "Soft (C3)" gives "soft" and "c3". The views point into the local
// text, so `fits` must not keep them.
bool any_word(std::string_view name, const std::function<bool(std::string_view)>& fits) {
    const std::string text = lower(name);
    const auto in_word = [](char c) { return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9'); };
    for (auto at = text.begin(); at != text.end();) {
        const auto end = std::find_if_not(at, text.end(), in_word);
        if (at != end && fits(std::string_view(at, end))) return true;
        at = std::find_if(end, text.end(), in_word);
    }
    return false;
}

bool is_dry_word(std::string_view word) {
    constexpr std::array<std::string_view, 6> words{"dry", "slick", "slicks", "soft", "medium", "hard"};
    return std::ranges::find(words, word) != words.end();
}

// An aid
Told<bool> works(const Told<float>& strength, const Told<bool>& in_action) {
    const float* told = strength.if_told();
    // A known strength decides, except that an aid reported in action works even at strength 0.
    // Without a strength the report is passed on, unknown included.
    return told && !in_action.is(true) ? *told > 0.01F : in_action;
}

}

std::optional<SessionKind> SessionContext::kind() const {
    // Asked first, because a race can be recognised by its phase even where the type is absent.
    if (is_race()) return SessionKind::race;
    if (!session_type) return std::nullopt;
    return is_practice() ? SessionKind::practice : SessionKind::qualifying;
}

Rain SessionContext::rain() const {
    if (!rain_level && !rain_intensity) return Rain::unknown;
    return is_raining() ? Rain::falls : Rain::none;
}

Road SessionContext::road() const {
    // A surface code outranks the wetness figure. Without one, a wetness of 0.6 is wet, 0.3 damp
    // and 0.2 still dry.
    if (track_grip && track_grip_is_surface)
        return *track_grip >= wet_track_grip    ? Road::wet
               : *track_grip == damp_track_grip ? Road::damp
                                                : Road::dry;
    if (!wetness) return Road::unknown;
    return *wetness > 0.5F ? Road::wet : *wetness > 0.2F ? Road::damp : Road::dry;
}

bool SessionContext::is_race() const {
    if (session_type) return *session_type > session_type::superpole;
    return session_phase == session_phase::pre_formation || session_phase == session_phase::formation_lap;
}

bool SessionContext::may_be_race() const { return is_race() || (!session_type && !has_only_led); }

bool SessionContext::is_practice() const { return session_type && *session_type < session_type::qualifying; }

bool SessionContext::tells_weather() const {
    return rain() != Rain::unknown || road() != Road::unknown || track_grip;
}

bool SessionContext::is_wet() const {
    const bool wet_surface = track_grip && *track_grip >= wet_track_grip;
    if (track_grip && track_grip_is_surface) return wet_surface;
    // An absent optional compares as less than any number, so a missing value never makes it wet.
    return rain_level > 0.2F || wetness > 0.3F || rain_intensity > 0 || wet_surface;
}

bool SessionContext::is_neutralized() const {
    return safety_car_status == safety_car::virtual_car || safety_car_status == safety_car::full;
}

bool SessionContext::is_raining() const { return rain_level > 0.1F || rain_intensity > 0; }

float SessionContext::wetness_level() const {
    // A surface code below wet gives 0 even while it rains.
    if (track_grip_is_surface && track_grip && *track_grip < wet_track_grip) return 0;
    const float intensity = static_cast<float>(std::max(rain_intensity.value_or(0), 0)) / heaviest_rain;
    // fmax, since it prefers the other operand to a NaN
    return std::fmin(std::fmax(std::fmax(rain_level.value_or(0), wetness.value_or(0)), intensity), 1.0F);
}

std::pair<float, float> SessionContext::track_grip_scales() const {
    // An absent code becomes -1 and ends, like code 2, in the neutral pair.
    switch (track_grip.value_or(-1)) {
        case 0: return {1.15F, 0.85F};
        case 1: return {1.05F, 0.95F};
        case 3: return {1.1F, 0.85F};
        case 4: return {1.25F, 0.75F};
        default: return {1.0F, 1.0F};
    }
}

bool SessionContext::stint_time_ok(std::optional<float> elapsed_base_ms) const {
    constexpr float longest_s = 86'460;  // a day and a minute
    // Written as a negation so that an absent time and a NaN are refused along with 0.
    if (!(time_remaining_ms > 0.0F)) return false;
    float seconds = *time_remaining_ms / 1000;
    // While the session runs, the time since green is added, so the limit applies to the whole
    // length: 3,600,000 ms left after 1800 s make 5400 s.
    if (session_phase == session_phase::running)
        seconds += seconds_since_green(*this, elapsed_base_ms.value_or(0)).value_or(0);
    return seconds <= longest_s;
}

std::optional<std::int32_t> SessionContext::missing_mandatory_pits_count() const {
    constexpr std::uint32_t no_count = 250;
    if (!is_race() || !missing_mandatory_pits) return std::nullopt;
    // The cast turns a negative count into a huge one, so a single comparison refuses both -1 and
    // 250.
    return static_cast<std::uint32_t>(*missing_mandatory_pits) < no_count ? missing_mandatory_pits
                                                                          : std::nullopt;
}

std::optional<std::int32_t> SessionContext::laps_remaining(std::int32_t completed_laps) const {
    if (!is_race() || !total_race_laps) return std::nullopt;
    // Subtracted in 64 bits, so that extreme lap counts cannot overflow. With 20 laps, 19
    // completed leave 1, and 20 completed give no answer.
    const std::int64_t left = std::int64_t{*total_race_laps} - completed_laps;
    return left >= 1 && left <= 1000 ? std::optional(static_cast<std::int32_t>(left)) : std::nullopt;
}

bool SessionContext::session_finished(std::int32_t current_lap_time_ms) const {
    if (!is_race()) return false;
    if (flag_status == flag_status::chequered || session_phase == session_phase::over) return true;
    if (!time_remaining_ms) return false;
    return *time_remaining_ms <= 0
           || (current_lap_time_ms > 0 && *time_remaining_ms <= static_cast<float>(current_lap_time_ms));
}

bool OpponentData::is_on_track() const {
    return pit_status.value_or(CarLocation::OnTrack) == CarLocation::OnTrack;
}

bool OpponentData::stands() const {
    constexpr float rolls = 5;  // km/h
    return speed && *speed < rolls;
}

std::string class_that_counts(const SessionOpponents& standings) {
    const std::string own = standings.player_car_class.value_or("");
    if (own.empty() || standings.player_class_position.value_or(0) < 1) return {};
    // A car whose class is not told does not count as one of another class.
    const bool others = std::ranges::any_of(standings.opponents, [&](const OpponentData& car) {
        return !car.car_class.value_or("").empty() && car.car_class != own;
    });
    return others ? own : std::string();
}

std::int32_t cars_in_class(const SessionOpponents& standings, const std::string& car_class) {
    // The 1 is the player, who is not among the opponents.
    return 1
           + static_cast<std::int32_t>(
               std::ranges::count_if(standings.opponents, [&](const OpponentData& car) {
                   return car.car_class == car_class && (car.is_active || car.class_position);
               }));
}

SpokenPosition SessionOpponents::spoken_position_and_field() const {
    const std::string own_class = class_that_counts(*this);
    const std::int32_t* cars = total_cars.if_told();
    if (own_class.empty()) return {spoken_position.value_or(player_position), cars ? *cars : 0};
    // class_that_counts gives a class only when the player's place in it is at least 1, so the
    // optional holds a value here.
    return {*player_class_position, cars_in_class(*this, own_class)};
}

Tyre TelemetryData::tyre() const {
    // Has to come before the wet compound, which accepts "inter" as well.
    if (on_intermediates()) return Tyre::intermediate;
    if (on_wet_compound()) return Tyre::wet;
    return any_word(tyre_compound_name, is_dry_word) ? Tyre::dry : Tyre::unknown;
}

names::TrackIdentity TelemetryData::circuit() const {
    names::TrackIdentity circuit = names::resolve_track_alias(track, track_layout);
    // A length told by the game replaces the resolved one, and makes even an unresolved track
    // known.
    if (track_length) {
        circuit.length_m = *track_length;
        circuit.is_known = true;
    }
    return circuit;
}

bool TelemetryData::on_wet_compound() const {
    return any_word(tyre_compound_name, [](std::string_view word) {
        return word.starts_with("wet") || word.starts_with("rain") || word.starts_with("inter");
    });
}

bool TelemetryData::on_intermediates() const {
    return any_word(tyre_compound_name, [](std::string_view word) { return word.starts_with("inter"); });
}

bool TelemetryData::runs_wet() const {
    // The tyre's name goes before the weather: slicks on a wet road do not run wet, while a name
    // that says nothing leaves it to the session.
    return on_wet_compound() || (!any_word(tyre_compound_name, is_dry_word) && session.is_wet());
}

bool TelemetryData::is_wet() const { return session.is_wet() || on_wet_compound(); }

float TelemetryData::wetness() const { return on_wet_compound() ? 1.0F : session.wetness_level(); }

std::optional<double> TelemetryData::front_load_share() const {
    if (travel_from_rest) return std::nullopt;
    const auto pressed = [&](std::size_t wheel) {
        // Negative travel counts as no load. Travel of 0.03 on both front wheels and 0.02 on both
        // rear ones gives a share of 0.6.
        return static_cast<double>(std::max(suspension_travel[wheel], 0.0F));
    };
    const double front = pressed(0) + pressed(1), total = front + pressed(2) + pressed(3);
    // Keeps the division from a total near 0, and gives no share when a wheel's travel is NaN or
    // infinite.
    return total > 0.001 && std::isfinite(total) ? std::optional(front / total) : std::nullopt;
}

Told<bool> TelemetryData::tc_works() const { return works(tc, tc_in_action); }

Told<bool> TelemetryData::abs_works() const { return works(abs, abs_in_action); }

bool TelemetryData::may_be_driven() const {
    return game_session_status == GameSessionStatus::Active
           || game_session_status == GameSessionStatus::Unknown;
}

bool TelemetryData::is_out_of_car() const { return game_session_status == GameSessionStatus::MenuOrInactive; }

bool TelemetryData::is_below_cornering_speed() const { return speed < 20; }

std::optional<float> TelemetryData::kerb_vibration_opt() const {
    return kerb_vibration_published && std::isfinite(kerb_vibration) ? std::optional(kerb_vibration)
                                                                     : std::nullopt;
}

bool TelemetryData::is_finished() const {
    return outcome != Outcome::open || session.session_finished(current_lap_time_ms);
}

bool TelemetryData::owes_penalty() const { return penalty == Penalty::slow_down || has_to_pit_for_penalty(); }

bool TelemetryData::has_to_pit_for_penalty() const {
    // Compares by the order of the enumerators: what is declared between these two counts as well.
    return penalty >= Penalty::to_serve && penalty <= Penalty::stop_and_go;
}

float TelemetryData::added_at_flag() const {
    if (penalty != Penalty::added_time) return 0;
    // An added time of unknown size counts as infinite, so that it is not mistaken for none.
    return penalty_time_seconds >= 1 ? penalty_time_seconds : std::numeric_limits<float>::infinity();
}

bool TelemetryData::before_race_start() const {
    return session.is_race() && session.session_phase >= session_phase::starting
           && session.session_phase <= session_phase::formation_lap;
}

bool TelemetryData::in_start_procedure() const {
    // Before the start, a speed above 20 tells a car under way from one waiting on the grid.
    return session.safety_car_status == safety_car::formation_or_start || (before_race_start() && speed > 20);
}

bool TelemetryData::driver_busy() const {
    constexpr float standing = 5;  // km/h: on the grid the foot is on the brake, and all attention free
    // With 1.5 g sideways at full throttle he is busy at 200 km/h but not at 120; hard braking
    // counts at any speed above standing.
    return speed > standing && (brake > 0.5F || (std::fabs(g_lat) > 1 && (throttle < 0.5F || speed > 180)));
}

bool TelemetryData::is_torn() const {
    return !std::isfinite(distance) || !std::isfinite(speed) || !std::isfinite(timestamp)
           || !std::isfinite(normalized_position.value_or(0)) || lap_number < 0;
}

bool TelemetryData::is_empty() const {
    // Fuel that is not told counts like 0, so its absence alone does not make a frame look filled.
    return gear == -1 && speed == 0 && rpms == 0 && !(fuel.is_told() && !fuel.is(0)) && g_lat == 0
           && g_lon == 0;
}

double TelemetryData::lap_time_tolerance() const {
    if (session.is_race()) return 0.5;
    // The 0.3 also holds where the kind of session is not known.
    return session.kind() == SessionKind::qualifying ? 0.2 : 0.3;
}

}
