#include "floats.h"
#include "game.h"
#include "iracing_row.h"
#include "published_block.h"

#include <fmt/format.h>

#include <cmath>
#include <numbers>
#include <utility>

namespace simulator {
namespace {

namespace iracing = telemetry::iracing;
using iracing::PerCar;

constexpr std::size_t variables_at = 4096, most_variables = 256, row_size = 16'384, rows = 3;
constexpr std::size_t rows_at = variables_at + most_variables * iracing::descriptor::size;
constexpr std::size_t text_at = rows_at + rows * row_size, text_size = 262'144;
constexpr float red_line = 9250;

std::string_view session_name(Kind kind) {
    constexpr std::array<std::string_view, 3> names{"Practice", "Lone Qualify", "Race"};
    return names[static_cast<std::size_t>(kind)];
}

std::string results_text(const Moment& moment) {
    std::string text;
    for (std::size_t i = 0; i < moment.cars.size(); ++i) {
        const CarState& car = moment.cars[i];
        if (!car.last_lap) continue;
        text += fmt::format(
            "   - Position: {0}\n     ClassPosition: {1}\n     CarIdx: {2}\n     Lap: {3}\n     Time: "
            "{4:.4f}\n"
            "     FastestLap: 1\n     FastestTime: {4:.4f}\n     LastTime: {5:.4f}\n     LapsLed: 0\n"
            "     LapsComplete: {3}\n     Incidents: 0\n     ReasonOutId: 0\n     ReasonOutStr: Running\n",
            car.position, car.position - 1, i, car.completed_laps, *car.best_lap, *car.last_lap);
    }
    return text;
}

std::string drivers_text(const Moment& moment) {
    std::string text;
    for (int i = 0; i < static_cast<int>(moment.cars.size()); ++i) {
        const Driver driver = driver_of(i);
        text += fmt::format(
            " - CarIdx: {0}\n   UserName: {1} {2}\n   AbbrevName: {2}, {1:.1}\n   UserID: {3}\n   TeamID: 0\n"
            "   TeamName: {2} Racing\n   CarNumber: \"{4}\"\n   CarNumberRaw: {4}\n   CarPath: "
            "porsche992rgt3\n"
            "   CarClassID: 2708\n   CarIsPaceCar: 0\n   CarScreenName: Porsche 911 GT3 R (992)\n"
            "   CarScreenNameShort: Porsche 992 GT3 R\n   CarClassShortName: GT3 Class\n"
            "   CarClassColor: 0xff5888\n   IRating: 2345\n   LicString: B 3.45\n   IsSpectator: 0\n"
            "   CarDesignStr: 4,ff0000,00ff00,0000ff\n   HelmetDesignStr: 2,ff0000,00ff00,0000ff\n"
            "   SuitDesignStr: 2,ff0000,00ff00,0000ff\n   ClubName: Ardennes\n   CurDriverIncidentCount: 0\n",
            i, driver.first_name, driver.last_name, 100'000 + i, driver.number);
    }
    return text;
}

std::string session_text(const Moment& moment) {
    const std::string results = results_text(moment);
    return fmt::format(
        "---\nWeekendInfo:\n TrackName: spa up\n TrackID: 163\n TrackLength: 7.00 km\n"
        " TrackDisplayName: Circuit de Spa-Francorchamps\n TrackConfigName: Grand Prix Pits\n"
        " WeekendOptions:\n  NumStarters: {0}\n  TimeOfDay: 2:10 pm\n\n"
        "SessionInfo:\n Sessions:\n - SessionNum: 0\n   SessionLaps: {1}\n   SessionType: {2}\n"
        "   ResultsPositions:\n{3}\n"
        "DriverInfo:\n DriverCarIdx: {4}\n DriverCarRedLine: {5:.3f}\n DriverCarSLShiftRPM: 8600.000\n "
        "Drivers:\n"
        "{6}\n"
        "SplitTimeInfo:\n Sectors:\n - SectorNum: 0\n   SectorStartPct: 0.000000\n"
        " - SectorNum: 1\n   SectorStartPct: 0.333333\n - SectorNum: 2\n   SectorStartPct: 0.666667\n...\n",
        moment.cars.size(), moment.kind == Kind::race ? std::to_string(moment.laps) : "unlimited",
        session_name(moment.kind), results, moment.player, red_line, drivers_text(moment));
}

class Iracing final : public Game {
public:
    explicit Iracing(const Outlets& outlets)
        : block_(outlets.folder, "IRSDKMemMapFileName", text_at + text_size) {}

    void publish(const Moment& moment, Screen screen) override {
        set_session(moment, screen);
        set_car(moment.cars[static_cast<std::size_t>(moment.player)], screen);
        set_cars(moment);
        if (std::exchange(text_is_old_, false)) {
            block_.set(iracing::header::text_update, ++text_update_);
            block_.set(telemetry::Utf8Text{text_at, text_size}, session_text(moment));
        }
        namespace h = iracing::header;
        const std::size_t row = static_cast<std::size_t>(++tick_) % rows;
        publish_row(row);
        WrittenFields place = block_.row(h::row_places, row);
        place.set(h::row_tick, tick_);
        place.set(h::row_offset, static_cast<std::int32_t>(rows_at + row * row_size));
        block_.set(h::status, 1);
        block_.set(h::text_length, text_size);
        block_.set(h::text_offset, text_at);
        block_.set(h::variables_offset, variables_at);
        block_.set(h::variables, publish_descriptions());
        block_.set(h::rows, rows);
        block_.set(h::row_length, row_size);
        block_.publish();
    }
    void announce(const Happening& happening) override {
        if (happening.what == Happening::What::lap) text_is_old_ = true;
    }
    void begin_session() override { text_is_old_ = true; }

private:
    void publish_row(std::size_t row) {
        const telemetry::Rows places{rows_at, row_size, rows};
        for (std::size_t i = 0; i < row_.bytes.size(); ++i)
            block_.row(places, row).set(telemetry::Field<std::byte>{i}, row_.bytes[i]);
    }
    std::int32_t publish_descriptions() {
        namespace d = iracing::descriptor;
        std::size_t i = 0;
        for (const auto& [name, variable] : row_.variables) {
            WrittenFields descriptor = block_.row({variables_at, d::size, most_variables}, i++);
            descriptor.set(d::type, variable.type);
            descriptor.set(d::offset, variable.offset);
            descriptor.set(d::count, variable.count);
            descriptor.set(d::name, name);
        }
        return static_cast<std::int32_t>(i);
    }

    void set_session(const Moment& moment, Screen screen) {
        constexpr std::int32_t getting_in = 1, parade = 3, racing = 4, chequered = 5;
        constexpr std::int32_t yellow = 0x8;
        const std::int32_t state = screen == Screen::menu ? getting_in
                                   : moment.is_over       ? chequered
                                   : moment.has_started   ? racing
                                                          : parade;
        row_.set("SessionTime", moment.time);
        row_.set("SessionNum", 0);
        row_.set("SessionState", state);
        row_.set("SessionFlags", moment.flag == TrackFlag::yellow ? yellow : 0);
        row_.set("SessionTimeRemain", moment.time_left);
        row_.set("PlayerCarIdx", moment.player);
        row_.set("CamCarIdx", moment.player);
        row_.set("AirTemp", 22.0F);
        row_.set("TrackTemp", 30.0F);
        row_.set("Skies", 1);
        row_.set("Precipitation", 0.0F);
        row_.set("TrackWetness", 1);
        row_.set("WindVel", 3.0F);
    }

    void set_car(const CarState& car, Screen screen) {
        row_.set("LapDistPct", as_float(car.lap_fraction));
        row_.set("LapDist", as_float(car.metres));
        row_.set("Lap", std::max(car.completed_laps, 0) + 1);
        row_.set("LapCurrentLapTime", as_float(car.completed_laps < 0 ? 0 : car.lap_time));
        row_.set("LapLastLapTime", as_float(car.last_lap.value_or(-1)));
        row_.set("LapBestLapTime", as_float(car.best_lap.value_or(-1)));
        row_.set("IsOnTrack", screen == Screen::driving);
        row_.set("OnPitRoad", car.place != Place::track);
        constexpr std::int32_t pit_stall = 1, on_track = 3;
        row_.set("PlayerTrackSurface", car.place == Place::box ? pit_stall : on_track);
        row_.set("Speed", as_float(car.speed));
        row_.set("Gear", car.gear);
        row_.set("RPM", as_float(car.rpm));
        row_.set("Throttle", as_float(car.throttle));
        row_.set("Brake", as_float(car.brake));
        row_.set("SteeringWheelAngle", as_float(-car.wheel_angle * std::numbers::pi / 180));
        row_.set("Clutch", 1.0F);
        row_.set("LatAccel", as_float(-car.to_right));
        row_.set("LongAccel", as_float(car.forward));
        row_.set("VelocityX", as_float(car.speed));
        row_.set("Yaw", as_float(-car.direction));
        row_.set("FuelLevel", as_float(car.fuel));
        row_.set("WaterTemp", 88.0F);
        row_.set("dcBrakeBias", 57.0F);
        set_wheels(car);
    }

    // The live memory has neither hot pressures nor a place in the world.
    void set_wheels(const CarState& car) {
        constexpr double kpa_of_psi = 6.89476;
        constexpr std::array<std::string_view, 4> wheels{"LF", "RF", "LR", "RR"};
        for (std::size_t i = 0; i < wheels.size(); ++i) {
            const std::string wheel(wheels[i]);
            for (const char* part : {"tempCL", "tempCM", "tempCR"})
                row_.set(wheel + part, as_float(car.tyre_temp[i]));
            for (const char* part : {"wearL", "wearM", "wearR"})
                row_.set(wheel + part, as_float(1 - car.tyre_wear));
            row_.set(wheel + "coldPressure", as_float(24.4 * kpa_of_psi));
            row_.set(wheel + "shockDefl", 0.04F);
        }
    }

    void set_cars(const Moment& moment) {
        PerCar<float> fraction{}, last{}, best{}, time{};
        PerCar<std::int32_t> lap{}, position{}, surface{};
        PerCar<bool> in_pit_lane{};
        surface.fill(-1);
        for (std::size_t i = 0; i < std::min(moment.cars.size(), iracing::most_cars); ++i) {
            const CarState& car = moment.cars[i];
            fraction[i] = as_float(car.lap_fraction);
            last[i] = as_float(car.last_lap.value_or(-1));
            best[i] = as_float(car.best_lap.value_or(-1));
            time[i] = as_float(car.lap_time);
            lap[i] = std::max(car.completed_laps, 0) + 1;
            position[i] = car.position;
            surface[i] = 3;
            in_pit_lane[i] = car.place != Place::track;
        }
        row_.set("CarIdxLapDistPct", fraction);
        row_.set("CarIdxLastLapTime", last);
        row_.set("CarIdxBestLapTime", best);
        row_.set("CarIdxEstTime", time);
        row_.set("CarIdxLap", lap);
        row_.set("CarIdxPosition", position);
        row_.set("CarIdxClassPosition", position);
        row_.set("CarIdxTrackSurface", surface);
        row_.set("CarIdxOnPitRoad", in_pit_lane);
    }

    PublishedBlock block_;
    IracingRow row_;
    std::int32_t tick_ = 0, text_update_ = 0;
    bool text_is_old_ = true;
};

}

std::unique_ptr<Game> iracing(const Outlets& outlets) { return std::make_unique<Iracing>(outlets); }

}
