/*
 * Translates moments of a drive into the program's own telemetry frames, with no shared memory or
 * socket between. frame_of builds one frame from a single moment: the player's car, the session,
 * then the other cars. frames samples a stretch of time through it, and lap_as_frames finds the
 * stretch of one lap from the drive's happenings. Nothing is kept between calls.
 */
#include "frames.h"

#include "floats.h"
#include "telemetry/frame/session_codes.h"

#include <algorithm>
#include <cmath>

namespace simulator {
namespace {

using telemetry::OpponentData, telemetry::TelemetryData, telemetry::Vec3;

constexpr double tick = 0.033;

int milliseconds(double seconds) { return static_cast<int>(std::lround(seconds * 1000)); }
// A time that is missing stays missing here, while frame_of tells the player's missing times as 0.
std::optional<int> milliseconds(std::optional<double> seconds) {
    return seconds ? std::optional(milliseconds(*seconds)) : std::nullopt;
}

std::uint8_t flag_code(TrackFlag flag) {
    using namespace telemetry::flag_status;
    // Indexed by the flag's number, so the codes must stand in the order of TrackFlag, and a new
    // flag needs its entry here.
    constexpr std::array codes{none, green, yellow, chequered};
    return codes[static_cast<std::size_t>(flag)];
}

telemetry::SessionContext session_of(const Moment& moment) {
    using namespace telemetry;
    // In the order of Kind, as the number of the kind picks the entry.
    constexpr std::array types{session_type::practice, session_type::qualifying, session_type::race};
    SessionContext session{.track_temp = 30, .ambient_temp = 22};
    session.session_type = types[static_cast<std::size_t>(moment.kind)];
    session.session_phase = moment.is_over       ? session_phase::over
                            : moment.has_started ? session_phase::running
                                                 : session_phase::formation_lap;
    session.time_remaining_ms = as_float(moment.time_left * 1000);
    session.session_elapsed_ms = as_float(moment.time * 1000);
    if (moment.kind == Kind::race) session.total_race_laps = moment.laps;
    session.flag_status = flag_code(moment.flag);
    session.global_yellow = moment.flag == TrackFlag::yellow;
    return session;
}

telemetry::CarLocation location_of(Place place) {
    using enum telemetry::CarLocation;
    constexpr std::array locations{OnTrack, PitEntry, InPitLane, InPitBox, PitExit};
    return locations[static_cast<std::size_t>(place)];
}

// The id is the car's index in the moment and does not depend on its place. Before the line
// completed_laps is below 0 and the lap number is 1, as on the first lap itself. The distance is a
// share of the lap, not metres.
OpponentData opponent(const CarState& car, int index) {
    return {.id = index,
            .name = driver_of(index).name(),
            .lap_number = std::max(car.completed_laps, 0) + 1,
            .lap_distance = as_float(car.lap_fraction),
            .is_active = true,
            .race_position = car.position,
            .world_position = floats(car.coordinates),
            .heading = as_float(-car.direction),
            .speed = as_float(car.speed * 3.6),
            .last_lap_time_ms = milliseconds(car.last_lap),
            .best_lap_time_ms = milliseconds(car.best_lap),
            .current_lap_time_ms = milliseconds(car.lap_time),
            .pit_status = location_of(car.place),
            .pit_stops = static_cast<std::uint8_t>(car.pit_stops),
            .car_number = std::to_string(driver_of(index).number)};
}

void fill_car(TelemetryData& frame, const CarState& car) {
    constexpr double g = 9.81;
    frame.speed = as_float(car.speed * 3.6);
    frame.gear = car.gear;
    // The higher of the two, so that a blip shows although the driver's own throttle is closed.
    frame.throttle = as_float(std::max(car.throttle, car.blip));
    frame.brake = as_float(car.brake);
    frame.rpms = as_float(car.rpm);
    frame.max_rpms = 9250;
    frame.steer_angle = as_float(car.wheel_angle);
    frame.g_lat = as_float(-car.to_right / g);  // signed as Assetto Corsa Competizione has it
    frame.g_lon = as_float(car.forward / g);
    frame.player_world_position = floats(car.coordinates);
    frame.player_heading = as_float(-car.direction);
    frame.fuel = as_float(car.fuel);
    frame.fuel_capacity = 120;
    frame.tc = car.tc_works ? 1.0F : 0.0F;
    frame.abs = car.abs_works ? 1.0F : 0.0F;
    frame.tyre_core_temp = frame.tyre_surface_temp = floats(car.tyre_temp);
    frame.tyre_pressure = floats(car.tyre_pressure);
    frame.brake_temp = floats(car.brake_temp);
    frame.brake_bias = 57;
    frame.tyre_compound_name = "DRY";
    frame.is_engine_running = true;
}

}

TelemetryData frame_of(const Moment& moment) {
    const CarState& car = moment.cars[static_cast<std::size_t>(moment.player)];
    TelemetryData frame{.timestamp = moment.time,
                        .distance = as_float(car.metres),
                        .lap_number = std::max(car.completed_laps, 0) + 1,
                        .sector_index = car.sector,
                        .last_sector_time = milliseconds(car.last_sector.value_or(0)),
                        .is_valid_lap = true,
                        .normalized_position = as_float(car.lap_fraction),
                        .last_lap_time_ms = milliseconds(car.last_lap.value_or(0)),
                        .current_lap_time_ms = car.completed_laps < 0 ? 0 : milliseconds(car.lap_time),
                        .track = "Spa",
                        .car = "porsche_992_gt3_r"};
    fill_car(frame, car);
    // The box counts as both pit and pit lane; the entry, the lane and the exit count as pit lane
    // alone.
    frame.is_in_pit = car.place == Place::box;
    frame.is_in_pit_lane = car.place != Place::track;
    frame.game_session_status = telemetry::GameSessionStatus::Active;
    frame.session = session_of(moment);
    // The way to the line shares its number with the lap behind it.
    frame.signs.laps_from_line = moment.kind != Kind::race && car.completed_laps >= 0 ? 1 : 0;
    frame.opponents.player_position = car.position;
    frame.opponents.player_name = driver_of(moment.player).name();
    const auto cars = static_cast<int>(moment.cars.size());
    frame.opponents.total_cars = cars;
    // The player is left out of the list but counted in total_cars, and the ids are not closed up:
    // with player 1 they run 0, 2, 3.
    for (int index = 0; index < cars; ++index)
        if (index != moment.player)
            frame.opponents.opponents.push_back(
                opponent(moment.cars[static_cast<std::size_t>(index)], index));
    return frame;
}

std::vector<TelemetryData> frames(const Drive& drive, double from, double to) {
    std::vector<TelemetryData> result;
    // Each time is reckoned from the start, so rounding does not add up. The end is left out: from
    // 0 to 0.1 gives 0, 0.033, 0.066 and 0.099.
    for (int i = 0; from + i * tick < to; ++i) result.push_back(frame_of(drive.at(from + i * tick)));
    return result;
}

std::vector<TelemetryData> lap_as_frames(const Drive& drive, int lap) {
    const int player = drive.at(0).player;
    const auto& happenings = drive.happenings();
    const auto end = std::ranges::find_if(happenings, [&](const Happening& happening) {
        return happening.what == Happening::What::lap && happening.car == player && happening.lap == lap;
    });
    if (end == happenings.end()) return {};
    // The happening stands at the crossing that ends the lap and must carry its time: at 300 s
    // with 140000 ms, the frames run from 160 s up to, but not including, 300 s.
    return frames(drive, end->at - *end->time_ms / 1000.0, end->at);
}

}
