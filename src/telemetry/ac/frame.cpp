#include "telemetry/ac/frame.h"

#include "telemetry/frame/session_codes.h"
#include "telemetry/shared/penalties.h"
#include "telemetry/shared/tread.h"
#include "telemetry/shared/units.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace telemetry::ac {
namespace {

void fill_car(TelemetryData& frame, const Page& physics) {
    namespace p = physics_page;
    constexpr int idle = 100;  // rpm
    p::fill(frame, physics);
    p::fill_chassis(frame, physics);
    frame.clutch = 1 - physics[p::clutch];  // 1 with the pedal released
    frame.fuel = physics[p::fuel];
    const Vec3 acceleration = physics[p::acceleration];
    frame.g_lat = acceleration[0];
    frame.g_lon = acceleration[2];
    frame.player_heading = p::heading_of(physics[p::velocity], physics[p::heading]);
    frame.is_engine_running = physics[p::rpm] > idle;
    const auto damage = physics[p::damage];
    frame.car_damage_front = frame.car_damage_aero = damage[0];
    frame.car_damage_rear = damage[1];
    frame.car_damage_left = damage[2];
    frame.car_damage_right = damage[3];
    frame.damage_total = std::accumulate(damage.begin(), damage.end(), 0.0F);
}

void fill_wheels(TelemetryData& frame, const Page& physics) {
    namespace p = physics_page;
    const Wheels inner = physics[p::tyre_temp_inner], middle = physics[p::tyre_temp_middle],
                 outer = physics[p::tyre_temp_outer];
    std::array<Vec3, 4> tread{};
    for (std::size_t wheel = 0; wheel < 4; ++wheel)
        tread[wheel] = {inner[wheel], middle[wheel], outer[wheel]};
    frame.tyre_inner_temp = tread;
    frame.tyre_surface_temp = means(tread);
    frame.tyre_core_temp = physics[p::tyre_core_temp];
    // From 100 for a new one
    if (const Wheels left = physics[p::tyre_wear]; std::ranges::min(left) > 0)
        frame.tyre_wear = wear_of(times(left, 0.01F));
}

void fill_lap(TelemetryData& frame, const Page& page) {
    namespace g = graphics;
    frame.lap_number = within_32_bits(std::int64_t{page[g::completed_laps]} + 1);
    frame.current_lap_time_ms = page[g::current_lap_time];
    frame.last_lap_time_ms = page[g::last_lap_time];
    frame.last_sector_time = page[g::last_sector_time];
    frame.times_sectors = true;
    frame.is_in_pit = page[g::in_pit];
    frame.is_in_pit_lane = page[g::in_pit_lane];
    frame.player_world_position = page.fields().as_published(g::car_position);
    frame.penalty_time_seconds = std::max(page[g::penalty_time], 0.0F);
    // Seconds are given back on the track, anything else in the pits.
    constexpr std::int32_t penalty_flag = 6;
    frame.penalty_type = page[g::flag] == penalty_flag || frame.penalty_time_seconds > 0 ? 1 : 0;
    frame.opponents.player_position = page[g::position];
    frame.opponents.player_best_lap_time_ms = when_positive(page[g::best_lap_time]);

    frame.tyre_compound_name = page[g::tyre_compound];
    frame.surface_grip = page[g::surface_grip];
    frame.ideal_line_on = page[g::ideal_line];
}

// What the static page adds, as soon as it is filled.
void fill_from_statics(TelemetryData& frame, const Pages& pages) {
    constexpr float usual_length = 5000;
    const Page& page = pages.statics;
    frame.track = page[statics::track];
    frame.car = page[statics::car];
    if (std::string layout = page[statics::layout]; !layout.empty()) frame.track_layout = std::move(layout);
    frame.sector_index = pages.graphics[graphics::sector];
    frame.normalized_position = std::clamp(pages.graphics[graphics::lap_fraction], 0.0F, 1.0F);
    frame.distance = usual_length * *frame.normalized_position;
    if (!is_filled(page)) return;
    frame.sector_index = sector_of_three(frame.sector_index, page[statics::sectors]);
    if (const std::int32_t cars = page[statics::cars]; cars > 0) frame.opponents.total_cars = cars;
    frame.track_length = when_positive(page[statics::track_length]);
    if (frame.track_length) frame.distance = *frame.track_length * *frame.normalized_position;
    frame.max_rpms = static_cast<float>(page[statics::max_rpm]);
    frame.fuel_capacity = page[statics::tank];
    frame.max_suspension_travel = times(page[statics::max_suspension_travel], mm_of_m);
}

std::optional<std::uint8_t> session_type_of(std::int32_t code) {
    constexpr std::array types{session_type::practice, session_type::qualifying, session_type::race,
                               session_type::practice, session_type::practice,   session_type::practice,
                               session_type::practice};
    const auto index = static_cast<std::size_t>(code);
    return index < types.size() ? std::optional(types[index]) : std::nullopt;
}

std::uint8_t flag_of(std::int32_t code) {
    using namespace flag_status;
    constexpr std::array flags{none, blue, yellow, black, white, chequered};
    const auto index = static_cast<std::size_t>(code);
    return index < flags.size() ? flags[index] : none;
}

GameSessionStatus status_of(std::int32_t status) {
    if (status == status_live) return GameSessionStatus::Active;
    return status == status_pause ? GameSessionStatus::Paused : GameSessionStatus::Unknown;
}

// In laps; that of a race by time is told in minutes.
void fill_pit_window(SessionContext& session, const Page& statics) {
    const std::int32_t start = statics[statics::pit_window_start], end = statics[statics::pit_window_end];
    if (start < 0 || end <= start) return;
    session.pit_window_start_lap = start;
    session.pit_window_end_lap = end;
}

void fill_race_by_time(SessionContext& session, const Pages& pages) {
    const auto seconds = [&](Field<std::int32_t> minutes) -> std::optional<std::int32_t> {
        const std::int64_t told = pages.statics[minutes];
        return told > 0 ? std::optional(within_32_bits(told * 60)) : std::nullopt;
    };
    session.time_remaining_ms = std::max(pages.graphics[graphics::session_time_left], 0.0F);
    session.laps_after_zero = pages.statics[statics::one_more_lap] ? 1 : 0;
    session.ends_for_each = session.laps_after_zero == 0;
    session.pit_window_start_seconds = seconds(statics::pit_window_start);
    session.pit_window_end_seconds = seconds(statics::pit_window_end);
}

void fill_session(SessionContext& session, const Pages& pages) {
    namespace g = graphics;
    const Page& page = pages.graphics;
    session.session_type = session_type_of(page[g::session_type]);
    // A race's clock stands on the grid.
    const bool is_on_grid = session.session_type == session_type::race && page[g::completed_laps] == 0
                            && page[g::current_lap_time] <= 0;
    session.session_phase = page[g::status] > status_pause ? 0
                            : is_on_grid                   ? session_phase::starting
                                                           : session_phase::running;
    session.race_start = RaceStart{.is_rolling = false};
    session.total_race_laps = race_laps(page[g::race_laps]);
    session.time_remaining_ms = when_positive(page[g::session_time_left]);
    if (session.session_type == session_type::race && page[g::race_laps] == 0)
        fill_race_by_time(session, pages);
    else if (session.session_type == session_type::race)
        fill_pit_window(session, pages.statics);
    session.flag_status = flag_of(page[g::flag]);
    session.track_grip = track_grip(page[g::surface_grip]);
    session.track_temp = whole_degrees(pages.physics[physics_page::road_temp]);
    session.ambient_temp = whole_degrees(pages.physics[physics_page::air_temp]);
    session.wind_speed = page[g::wind_speed] / kmh_of_ms;
    session.wind_direction = page[g::wind_direction] * std::numbers::pi_v<float> / 180;
    session.mandatory_pit_done = page[g::mandatory_stop_done];
    session.penalty_time_seconds = when_positive(page[g::penalty_time]);
}

}

bool LapValidity::check(std::int32_t completed_laps, std::int32_t wheels_off_track, Instant now) {
    constexpr std::chrono::milliseconds patience{250};
    if (lap_ != completed_laps) {
        lap_ = completed_laps;
        is_valid_ = true;
        off_since_.reset();
    }
    if (wheels_off_track < 4)
        off_since_.reset();
    else if (!off_since_)
        off_since_ = now;
    else if (now - *off_since_ >= patience)
        is_valid_ = false;
    return is_valid_;
}

std::uint32_t StartGate::passed(const TelemetryData& frame) {
    constexpr int long_enough = 10;  // at any line it may show 0 for a moment
    const bool waits = frame.current_lap_time_ms <= 0;
    if (!waits && waited_ >= long_enough && frame.speed > 10 && !frame.session.is_race()) ++passed_;
    waited_ = waits ? waited_ + 1 : 0;
    return passed_;
}

bool OwnFinish::step(const Page& graphics, std::uint64_t session, Instant now) {
    constexpr std::int32_t race = 2, chequered = 5;
    constexpr std::chrono::seconds just_now{1};
    if (session != session_) {
        *this = {};
        session_ = session;
    }
    const std::int32_t laps = graphics[graphics::completed_laps];
    if (std::exchange(laps_, laps) != laps) crossed_at_ = now;
    const bool is_shown = graphics[graphics::session_type] == race && graphics[graphics::flag] == chequered;
    // Who stands in his box is home as well. The results take the flag away.
    has_finished_ |=
        is_shown && (graphics[graphics::in_pit] || (crossed_at_ && now - *crossed_at_ <= just_now));
    return has_finished_;
}

std::optional<std::int32_t> track_grip(float surface_grip) {
    if (surface_grip >= 0.97F) return 2;
    if (surface_grip >= 0.93F) return 1;
    return surface_grip >= 0.8F ? std::optional(0) : std::nullopt;
}

TelemetryData car_frame(const Pages& pages) {
    TelemetryData frame;
    fill_car(frame, pages.physics);
    fill_wheels(frame, pages.physics);
    fill_lap(frame, pages.graphics);
    fill_from_statics(frame, pages);
    fill_session(frame.session, pages);
    tell_penalty(frame, frame.session.flag_status == flag_status::black);
    if (frame.penalty == Penalty::to_serve && frame.penalty_time_seconds > 0)
        frame.penalty = Penalty::slow_down;
    frame.game_session_status = status_of(pages.graphics[graphics::status]);
    return frame;
}

}
