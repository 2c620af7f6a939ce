#include "telemetry/iracing/frame.h"

#include "base/numbers.h"
#include "base/text.h"
#include "telemetry/shared/tread.h"
#include "telemetry/shared/units.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace telemetry::iracing {
namespace {

enum EngineWarning : std::int32_t { water_too_hot = 0x01, stalled = 0x08, pit_limiter = 0x10 };

// "LF" and "pressure" make "LFpressure", for each wheel.
Wheels of_wheels(const Row& row, std::string_view variable) {
    Wheels values{};
    constexpr std::array<std::string_view, 4> wheels{"LF", "RF", "LR", "RR"};
    for (std::size_t i = 0; i < wheels.size(); ++i)
        values[i] = row.real(std::string(wheels[i]).append(variable));
    return values;
}

void fill_controls(TelemetryData& frame, const Row& row) {
    constexpr auto degrees_of_rad = static_cast<float>(180 / std::numbers::pi);
    frame.speed = row.real("Speed") * kmh_of_ms;
    frame.gear = row.whole("Gear");
    frame.rpms = row.real("RPM");
    frame.throttle = row.real("Throttle");
    frame.brake = row.real("Brake");
    // The game tells how far the clutch is engaged, and steers left with a positive angle.
    frame.clutch = 1 - row.real("Clutch");
    frame.steer_angle = -row.real("SteeringWheelAngle") * degrees_of_rad;
    frame.local_acceleration = {row.real("LatAccel"), row.real("VertAccel"), row.real("LongAccel")};
    frame.g_lat = frame.local_acceleration[0] / standard_gravity;
    frame.g_lon = frame.local_acceleration[2] / standard_gravity;
    frame.local_velocity = {row.real("VelocityX"), row.real("VelocityY"), row.real("VelocityZ")};
    frame.player_heading = row.real("Yaw");
    frame.water_temp = row.real("WaterTemp");
    frame.oil_temp = row.real("OilTemp");
    const std::int32_t warnings = row.whole("EngineWarnings");
    frame.engine_overheating = (warnings & water_too_hot) != 0;
    frame.speed_limiter = (warnings & pit_limiter) != 0;
    frame.is_engine_running = (warnings & stalled) == 0 && frame.rpms > 0;
    frame.brake_bias = row.real("dcBrakeBias");
    frame.tc_level = saturated<std::int32_t>(row.real("dcTractionControl"));
    frame.abs_level = saturated<std::int32_t>(row.real("dcABS"));
    frame.p2p_active = row.flag("PushToPass");
}

// The game looks at the tyres only in the pits. On the track it goes on showing what it saw there.
void fill_tyres(TelemetryData& frame, const Row& row) {
    const Wheels centre = of_wheels(row, "tempCM");
    frame.tyre_core_temp = frame.tyre_surface_temp = centre;
    frame.tyre_inner_temp = treads_from_inside(of_wheels(row, "tempCL"), centre, of_wheels(row, "tempCR"));
    frame.tyre_wear = wear_of(
        means(treads_from_inside(of_wheels(row, "wearL"), of_wheels(row, "wearM"), of_wheels(row, "wearR"))));
}

void fill_chassis(TelemetryData& frame, const Row& row) {
    frame.cold_tyre_pressure = times(of_wheels(row, "coldPressure"), psi_of_kpa);
    frame.suspension_travel = times(of_wheels(row, "shockDefl"), mm_of_m);
}

void fill_lap(TelemetryData& frame, const Row& row) {
    frame.timestamp = only_finite(row.wide_real("SessionTime"));
    frame.normalized_position = std::clamp(row.real("LapDistPct"), 0.0F, 1.0F);
    frame.distance = row.real("LapDist");
    frame.lap_number = row.whole("Lap");
    frame.last_lap_time_ms = whole_milliseconds(row.real("LapLastLapTime"));
    const float lap_time = row.real("LapCurrentLapTime"), delta = row.real("LapDeltaToBestLap");
    frame.current_lap_time_ms = whole_milliseconds(lap_time);
    frame.is_valid_lap = lap_time >= 0;
    frame.delta_to_best_ms = whole_milliseconds(delta);
    frame.delta_to_best_positive = delta > 0;

    constexpr std::int32_t off_track = 0, pit_stall = 1;
    const bool drives = row.flag("IsOnTrack"), on_pit_road = row.flag("OnPitRoad");  // both during a stop
    frame.track_surface = row.whole("PlayerTrackSurface", -1);
    frame.is_in_pit = on_pit_road && (!drives || frame.track_surface == pit_stall);
    frame.is_in_pit_lane = on_pit_road;
    frame.is_off_track = frame.track_surface == off_track || (!drives && !on_pit_road);
    frame.surface_grip = 1;
}

void fill_names(TelemetryData& frame, const SessionText& text, std::int32_t player) {
    frame.track = text.track();
    if (text.weekend && text.weekend->track_config_name)
        if (const auto layout = trim(*text.weekend->track_config_name); !layout.empty())
            frame.track_layout = std::string(layout);
    if (const DriverEntry* driver = text.driver(player)) {
        frame.car = driver->car.value_or("Unknown");
        frame.vehicle_class = driver->known_class().value_or(driver->short_car.value_or(""));
    }
    if (!text.driver_info) return;
    frame.max_rpms = static_cast<float>(text.driver_info->red_line.value_or(0));
    const auto shift_rpm = static_cast<float>(text.driver_info->shift_rpm.value_or(0));
    if (shift_rpm > 0) frame.shift_rpm = only_finite(shift_rpm);
}

}

float FuelUse::laps_left(std::int32_t lap, float fuel) {
    if (start_ && lap > start_->lap && start_->fuel > fuel) per_lap_ = start_->fuel - fuel;
    if (start_ && lap < start_->lap) per_lap_ = 0;  // another session
    if (!start_ || lap != start_->lap) start_ = {lap, fuel};
    return per_lap_ > 0 && fuel > 0 ? fuel / per_lap_ : 0;
}

std::int32_t SectorClock::last_sector(std::int32_t sector, std::int32_t lap_time) {
    constexpr std::int32_t day = 86'400'000;
    lap_time = std::clamp(lap_time, -day, day);  // so that a difference fits
    const std::int32_t lap_time_before = std::exchange(lap_time_, lap_time);
    const std::int32_t sector_before = std::exchange(sector_, sector);
    if (sector == sector_before) return last_;
    if (sector == 0) {
        last_ = started_at_ ? lap_time_before - *started_at_ : 0;
        started_at_ = 0;
    } else {
        last_ = started_at_ ? lap_time - *started_at_ : 0;
        if (sector_before >= 0) started_at_ = lap_time;
    }
    return last_;
}

std::int32_t sector_at(float lap_fraction, const std::optional<SectorStarts>& starts) {
    const SectorStarts known = starts.value_or(SectorStarts{0, 0.33F, 0.66F});
    if (lap_fraction >= known[2]) return 2;
    return lap_fraction >= known[1] ? 1 : 0;
}

std::optional<Vec3> Ground::position(const Row& row) {
    constexpr double earth_radius = 6'371'000, radian = std::numbers::pi / 180;
    const double latitude = row.wide_real("Lat"), longitude = row.wide_real("Lon");
    if (!std::isfinite(latitude) || !std::isfinite(longitude) || (latitude == 0 && longitude == 0))
        return std::nullopt;
    if (!origin_) origin_ = {std::round(latitude * 10) / 10, std::round(longitude * 10) / 10};
    const double east =
        (longitude - origin_->longitude) * radian * earth_radius * std::cos(origin_->latitude * radian);
    const double north = (latitude - origin_->latitude) * radian * earth_radius;
    return Vec3{static_cast<float>(east), static_cast<float>(row.wide_real("Alt")),
                static_cast<float>(north)};
}

TelemetryData car_frame(const Row& row, const SessionText* text, const std::optional<SectorStarts>& sectors,
                        CarMemory& memory) {
    TelemetryData frame;
    frame.track = frame.car = "Unknown";
    if (text) fill_names(frame, *text, row.whole("PlayerCarIdx"));
    fill_controls(frame, row);
    fill_lap(frame, row);
    if (frame.is_in_pit) fill_tyres(frame, row);
    fill_chassis(frame, row);
    const float fuel = row.real("FuelLevel");
    frame.fuel = fuel;
    frame.fuel_estimated_laps = memory.fuel.laps_left(frame.lap_number, fuel);
    frame.sector_index = sector_at(row.real("LapDistPct"), sectors);
    frame.last_sector_time = memory.sectors.last_sector(frame.sector_index, frame.current_lap_time_ms);
    return frame;
}

}
