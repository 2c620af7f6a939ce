#include "telemetry/acc/session.h"

#include "telemetry/acc/log_target.h"
#include "telemetry/frame/session_codes.h"
#include "telemetry/shared/units.h"

#include <algorithm>

namespace telemetry::acc {
namespace {

constexpr std::int32_t longest_day_s = 86'400;
constexpr float longest_day_ms = 86'400'000;

std::uint8_t session_type_of(std::int32_t page_type) {
    switch (page_type) {
        case 1: return session_type::qualifying;
        case 2: return session_type::race;
        default: return session_type::practice;
    }
}

std::uint8_t flag_of(std::int32_t page_flag) {
    switch (page_flag) {
        case blue_flag: return flag_status::blue;
        case yellow_flag: return flag_status::yellow;
        case chequered_flag: return flag_status::chequered;
        default: return flag_status::none;
    }
}

std::uint8_t phase_of(std::int32_t page_status, bool chequered_flag_seen) {
    switch (page_status) {
        case status_replay: return session_phase::starting;
        case status_pause: return session_phase::pre_session;
        case status_live: return chequered_flag_seen ? session_phase::over : session_phase::running;
        default: return 0;
    }
}

void fill_pit_rules(SessionContext& session, const Pages& pages) {
    const std::int32_t start = pages.statics[statics::pit_window_start];
    const std::int32_t end = pages.statics[statics::pit_window_end];
    if (start != 0 || end != 0) {
        // In seconds or, as other times of the game, in milliseconds: no race is longer than a day.
        const std::int32_t second = end > longest_day_s ? 1000 : 1;
        session.pit_window_start_seconds = start / second;
        session.pit_window_end_seconds = end / second;
    }
    const Page& page = pages.graphics;
    session.mandatory_pit_done = page[graphics::mandatory_stop_done];
    session.missing_mandatory_pits = page[graphics::missing_mandatory_stops];
    session.penalty_type = page[graphics::penalty];
    session.penalty_time_seconds = page[graphics::penalty_time];
    session.stint_time_remaining_ms = page[graphics::stint_time_left];
    session.total_stint_time_remaining_ms = page[graphics::driver_time_left];
}

void fill_weather(SessionContext& session, const Pages& pages) {
    const Page& page = pages.graphics;
    const auto rain = [&](Field<std::int32_t> field) { return std::clamp(page[field], 0, heaviest_rain); };
    session.rain_intensity = rain(graphics::rain);
    session.rain_in_10min = rain(graphics::rain_in_10min);
    session.rain_in_30min = rain(graphics::rain_in_30min);
    session.track_grip = std::clamp(page[graphics::track_grip], 0, 6);
    session.track_grip_is_surface = true;
    session.track_temp = whole_degrees(pages.physics[physics_page::road_temp]);
    session.ambient_temp = whole_degrees(pages.physics[physics_page::air_temp]);
    session.wind_speed = page[graphics::wind_speed];
    session.wind_direction = page[graphics::wind_direction];
}

}

GameSessionStatus game_session_status(std::int32_t page_status) {
    switch (page_status) {
        case status_replay: return GameSessionStatus::Replay;
        case status_live: return GameSessionStatus::Active;
        case status_pause: return GameSessionStatus::Paused;
        default: return GameSessionStatus::MenuOrInactive;
    }
}

float SessionClock::time_left_ms(std::int32_t session_index, float reading) {
    constexpr float largest_fall = 120'000;
    constexpr int most_refusals = 20;
    if (session_index_ != session_index) *this = {};
    session_index_ = session_index;
    if (reading <= 0 || reading >= longest_day_ms) return reading;
    if (last_ && *last_ - reading > largest_fall) {
        if (refused_ == 0)
            target.info(
                "[FUEL] session_time_left transient detected: {}ms -> {}ms (drop {}ms), using previous value",
                *last_, reading, *last_ - reading);
        if (refused_ < most_refusals) {
            ++refused_;
            return *last_;
        }
        target.info(
            "[FUEL] session_time_left anchor {}ms refused {} readings in a row, treating {}ms as the real "
            "clock",
            *last_, refused_, reading);
    }
    refused_ = 0;
    last_ = reading;
    return reading;
}

Told<Wheels> ColdPressures::update(const Page& graphics, float speed) {
    const std::int32_t type = graphics[graphics::session_type], index = graphics[graphics::session_index];
    if (capture_ && (capture_->session_type != type || capture_->session_index != index)) capture_.reset();

    const Wheels shown = graphics[graphics::chosen_pressures];
    const bool plausible = std::ranges::all_of(shown, [](float psi) { return psi > 10; });
    const bool as_fitted = graphics[graphics::in_pit] || graphics[graphics::in_pit_lane] || speed < 1;
    if (plausible && (as_fitted || !capture_)) capture_ = Capture{type, index, shown};
    if (!capture_) return {};
    return capture_->psi;
}

void fill_from_broadcast(SessionContext& session, const broadcasting::RealtimeUpdate& update) {
    constexpr std::uint8_t last_known_type = 13;
    const auto tenths = [](std::uint8_t value) { return static_cast<float>(std::min<int>(value, 10)) / 10; };
    // The clock of a race over a day stands at all of it on the grid, and has run further at the flag.
    const auto is_time = [](float ms) { return ms > 0 && ms < 2 * longest_day_ms; };
    // A hotlap, a hotstint and a hotlap superpole come behind the races, and are none.
    const std::uint8_t type =
        update.session_type > session_type::race ? session_type::practice : update.session_type;
    if (update.session_type <= last_known_type)
        session.session_type = std::max(type, session.session_type.value_or(0));
    session.session_phase = update.session_phase;
    session.session_index = update.session_index;
    session.rain_level = tenths(update.rain_level);
    session.clouds = tenths(update.clouds);
    session.wetness = tenths(update.wetness);
    if (is_time(update.session_end_time)) session.time_remaining_ms = update.session_end_time;
    if (is_time(update.session_time)) session.session_elapsed_ms = update.session_time;
}

SessionContext SessionMemory::context(const Pages& pages, const broadcasting::Client* client) {
    const Page& page = pages.graphics;
    const std::int32_t index = page[graphics::session_index];
    const std::int32_t status = page[graphics::status], flag = page[graphics::flag];
    if (session_index_ != index) chequered_flag_seen_ = false;
    session_index_ = index;
    chequered_flag_seen_ |= flag == chequered_flag;

    SessionContext session;
    session.clocks_events = session.tells_results = true;
    session.race_start = RaceStart{.is_rolling = true, .green_from = 0.89F};
    session.session_type = session_type_of(page[graphics::session_type]);
    session.session_phase = phase_of(status, chequered_flag_seen_);
    session.session_index = index;
    session.flag_status = flag_of(flag);
    session.global_yellow = page[graphics::global_yellow];
    session.time_remaining_ms = clock_.time_left_ms(index, page[graphics::session_time_left]);
    fill_pit_rules(session, pages);
    fill_weather(session, pages);

    const auto* update = client && client->heard().session ? &*client->heard().session : nullptr;
    session.broadcasting_connected = client && client->is_registered();
    // The two number the sessions differently, so a silent broadcast must not change what it has said.
    const std::pair paged(page[graphics::session_type], index);
    if (!update && broadcast_ && broadcast_->paged == paged) {
        session.session_type = broadcast_->type;
        session.session_index = broadcast_->index;
    }
    if (update) {
        fill_from_broadcast(session, *update);
        chequered_flag_seen_ = update->session_phase >= session_phase::over;
        broadcast_ = {paged, session.session_type, session.session_index};
        if (update->track_temp != 0) session.track_temp = update->track_temp;
        if (update->ambient_temp != 0) session.ambient_temp = update->ambient_temp;
    }
    const float page_time = page[graphics::clock] * 1000;
    const float time = update && update->time_of_day < longest_day_ms ? update->time_of_day : page_time;
    if (time > 0 && time < longest_day_ms) session.time_of_day = time;
    session.session_ending = session.session_phase >= session_phase::over;
    return session;
}

}
