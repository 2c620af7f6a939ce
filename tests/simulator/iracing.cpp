/*
 * Publishes a drive as iRacing's shared memory: a header, descriptions of the variables, three
 * rows of values and a text about the session. A moment first goes through follow, which works out
 * laps, places and lap times as the game would tell them, late; the set functions then fill a row
 * from these standings and from the cars. publish_text renews the text when something has changed,
 * and publish_block copies the row out last. The standings are sized in begin, so it has to come
 * before anything else in a new session or after a restart.
 */
#include "circuit.h"
#include "floats.h"
#include "game.h"
#include "iracing_row.h"
#include "iracing_text.h"
#include "late.h"
#include "published_block.h"
#include "race_timing.h"

#include <cmath>
#include <numbers>
#include <numeric>
#include <utility>

namespace simulator {
namespace {

namespace iracing = telemetry::iracing;
using iracing::PerCar;

constexpr std::size_t block_size = 1'191'936;
constexpr std::size_t variables_at = 4096, most_variables = 400, row_size = 16'384, rows = 3;
// Descriptions, rows and text follow one another, the start of each reckoned from the end of the
// one before. A larger number of any moves what follows, and the whole has to fit into block_size.
constexpr std::size_t rows_at = variables_at + most_variables * iracing::descriptor::size;
constexpr std::size_t text_at = rows_at + rows * row_size, text_size = 524'288;

// The order counts: time_left asks whether a state comes before racing.
enum State : std::int32_t { getting_in = 1, warming_up, on_parade_lap, racing, chequered, cooling_down };
enum Surface : std::int32_t { not_in_the_world = -1, off_track, pit_stall, approaching_pits, on_track };

// What other programs read of the header
constexpr telemetry::Field<std::int32_t> version{0}, rate{8};

constexpr double usual_lap = 140;  // s

// What the game makes of a car's crossings of the line. Nothing else moves it in the standings of a race.
struct Standing {
    int laps = -1;          // done, where the way to the line is none
    double crossed_at = 0;  // s; on the grid its place there
    Late<int> laps_told{1.2}, place_told{1.5};
    Late<std::optional<double>> clock_from{0.8}, last_lap{1.5}, best_lap{1.5};
    // As the game shows them
    int laps_done = -1, place = 0;
    std::optional<double> lap_time, last, best;
};

class Iracing final : public Game {
public:
    explicit Iracing(const Outlets& outlets) : block_(outlets.folder, "IRSDKMemMapFileName", block_size) {}

    void publish(const Moment& moment, Screen screen) override {
        // A restart is not announced to this class; it shows in a time that runs backwards.
        if (is_another_session_ || moment.time < time_) begin(moment);
        time_ = moment.time;
        follow(moment);
        const CarState& own = moment.cars[static_cast<std::size_t>(moment.player)];
        // In a pause the car still counts as driven; in the menu, in a replay, in the garage, when
        // watching or while a team-mate drives it does not.
        const bool drives = (screen == Screen::driving || screen == Screen::pause)
                            && own.stage != Stage::garage && !moment.is_watched && !moment.team_mate_drives;
        text_is_old_ |= std::exchange(is_watched_, moment.is_watched) != moment.is_watched;
        text_is_old_ |= std::exchange(has_team_mate_, moment.team_mate_drives) != moment.team_mate_drives;
        set_session(moment, drives);
        set_car(moment, drives);
        set_cars(moment, drives);
        publish_text(moment);
        publish_block();
    }
    void announce(const Happening& happening) override {
        if (happening.what == Happening::What::lap) text_is_old_ = true;
    }
    void begin_session() override { is_another_session_ = true; }

private:
    // Another session, or the same one anew
    void begin(const Moment& moment) {
        // Another session adds to the list and so raises SessionNum; a restart keeps that number
        // and gets a new unique id alone.
        if (std::exchange(is_another_session_, false)) weekend_.sessions.push_back(moment.kind);
        ++unique_id_;
        standings_.assign(moment.cars.size(), {});
        over_since_.reset();
        weekend_.grid.clear();
        if (moment.kind == Kind::race) {
            weekend_.grid.resize(moment.cars.size());
            // From place to car: if car 4 starts first, grid[0] is 4. Positions must run from 1 to
            // the number of cars without a gap or a double, or an entry would be written outside
            // or twice.
            for (std::size_t i = 0; i < moment.cars.size(); ++i)
                weekend_.grid[static_cast<std::size_t>(moment.cars[i].position) - 1] = static_cast<int>(i);
        }
        text_at_.reset();
        text_is_old_ = true;
    }

    void follow(const Moment& moment) {
        for (std::size_t i = 0; i < moment.cars.size(); ++i) {
            const CarState& car = moment.cars[i];
            Standing& standing = standings_[i];
            const int laps = lap_of(moment, car) - 1;
            // lap_time has run since the line, so the crossing is dated between two moments: at
            // 300.010 s with 0.004 s on the clock it was at 300.006 s.
            if (laps > standing.laps) standing.crossed_at = moment.time - car.lap_time;
            // Among cars still before the line, the place on the grid takes the part of the
            // crossing time, so the sort in places_of keeps the grid's order.
            if (laps < 0) standing.crossed_at = car.position;
            standing.laps = laps;
        }
        // Needs the laps and crossings of all cars, hence the second loop.
        const std::vector<int> places = places_of(moment);
        for (std::size_t i = 0; i < moment.cars.size(); ++i) {
            const CarState& car = moment.cars[i];
            Standing& standing = standings_[i];
            const LapClock clock = clock_from_green(moment, car);
            const bool race = moment.kind == Kind::race;
            std::optional<double> began_at;
            // A race's first lap is timed from the start, not from the line: started at 95 s and
            // across the line at 98 s, its clock counts from 95. Other sessions have no clock
            // before the first crossing.
            if (moment.has_started && (race || standing.laps >= 0))
                began_at = race && standing.laps < 1 ? moment.started_at : standing.crossed_at;
            const auto begun = standing.clock_from.step(began_at, moment.time);
            // Counted from the start as told, not as it is, so the clock can run on past the line
            // until the new start is told.
            standing.lap_time = begun ? std::optional(moment.time - *begun) : std::nullopt;
            standing.laps_done = standing.laps_told.step(standing.laps, moment.time);
            standing.place = standing.place_told.step(places[i], moment.time);
            standing.last = standing.last_lap.step(clock.last_lap, moment.time);
            standing.best = standing.best_lap.step(clock.best_lap, moment.time);
        }
        if (moment.is_over && !over_since_) over_since_ = moment.time;
    }

    // The way to the line is lap 0, also behind the green light.
    static int lap_of(const Moment& moment, const CarState& car) {
        // In a race completed_laps is -1 before the line, which makes 0 here, and the first lap is
        // 1.
        return moment.kind == Kind::race ? car.completed_laps + 1 : car.lines_crossed;
    }

    [[nodiscard]] std::vector<int> places_of(const Moment& moment) const {
        const bool race = moment.kind == Kind::race;
        std::vector<std::size_t> order(moment.cars.size());
        std::iota(order.begin(), order.end(), std::size_t{0});
        // More laps come first, then the earlier crossing: 5 laps at 698 s, 5 at 700 s and 4 at
        // 690 s stand in that order. Outside races the best lap decides, a car without one goes to
        // the end, and equal times keep the order of the cars.
        std::ranges::sort(order, {}, [&](std::size_t car) {
            return race ? std::pair(static_cast<double>(-standings_[car].laps), standings_[car].crossed_at)
                        : std::pair(moment.cars[car].best_lap.value_or(1e9), static_cast<double>(car));
        });
        std::vector<int> places(order.size());
        for (std::size_t place = 0; place < order.size(); ++place) {
            // Cars without a place keep 0: all of them before the start of a race, and outside
            // races those without a best lap.
            const bool has_one = race ? moment.has_started : moment.cars[order[place]].best_lap.has_value();
            if (has_one) places[order[place]] = static_cast<int>(place) + 1;
        }
        return places;
    }

    // At most every two seconds, and only when something has changed
    void publish_text(const Moment& moment) {
        constexpr double pause = 2;
        // text_is_old_ stays set during the wait, so a change is put off and not lost: after a
        // text at 10.0 s, a change at 10.5 s goes out from 12.0 s on.
        if (!text_is_old_ || (text_at_ && moment.time - *text_at_ < pause)) return;
        text_is_old_ = false;
        text_at_ = moment.time;
        weekend_.places.clear();
        for (const Standing& standing : standings_) weekend_.places.push_back(standing.place);
        block_.set(iracing::header::text_update, ++text_update_);
        block_.set(telemetry::Utf8Text{text_at, text_size}, iracing_text(moment, weekend_));
    }

    void publish_block() {
        namespace h = iracing::header;
        // The rows are a ring: ticks 1, 2, 3 go to rows 1, 2, 0, so a row stays untouched for the
        // two publishes after its own.
        const std::size_t row = static_cast<std::size_t>(++tick_) % rows;
        publish_row(row);
        block_.publish();  // the row stands there before its tick says that it is the newest
        WrittenFields place = block_.row(h::row_places, row);
        place.set(h::row_tick, tick_);
        place.set(h::row_offset, static_cast<std::int32_t>(rows_at + row * row_size));
        block_.set(version, 2);
        block_.set(h::status, 1);
        block_.set(rate, 60);
        block_.set(h::text_length, text_size);
        block_.set(h::text_offset, text_at);
        block_.set(h::variables_offset, variables_at);
        block_.set(h::variables, publish_descriptions());
        block_.set(h::rows, rows);
        block_.set(h::row_length, row_size);
        block_.publish();
    }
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

    // The flag is out a moment before the leader crosses the line.
    [[nodiscard]] State state_of(const Moment& moment) const {
        // Any car on its last lap within 60 m of the line brings the flag out: in a race of 10
        // laps, one with 9 behind it.
        const auto comes_home = [&](const CarState& car) {
            constexpr double flag_is_seen_from = 60;  // m
            return car.completed_laps == moment.laps - 1
                   && car.metres > circuit().length() - flag_is_seen_from;
        };
        const bool all_home = std::ranges::all_of(
            moment.cars, [](const CarState& car) { return car.has_finished || car.has_left; });
        if (moment.is_over) return all_home ? cooling_down : chequered;
        if (moment.kind == Kind::race && std::ranges::any_of(moment.cars, comes_home)) return chequered;
        if (moment.kind != Kind::race || moment.has_started) return racing;
        // With all cars still standing it is getting_in, with some of them warming_up, with none
        // on_parade_lap.
        if (std::ranges::all_of(moment.cars, stands_on_grid)) return getting_in;
        return std::ranges::any_of(moment.cars, stands_on_grid) ? warming_up : on_parade_lap;
    }
    // To the start, of the session, and behind the leader's flag until the session closes
    [[nodiscard]] double time_left(const Moment& moment, State state) const {
        constexpr double until_it_closes = 160, not_told = -1;
        // Over since 5000 s, there are 60 s left at 5100 s, and from 5160 s on it stays at 0. This
        // goes before whatever the state would say.
        if (over_since_) return std::max(0.0, *over_since_ + until_it_closes - moment.time);
        if (state == on_parade_lap) return not_told;
        return state < racing ? moment.until_start : moment.time_left;
    }

    void set_session(const Moment& moment, bool drives) {
        constexpr std::int32_t chequered_flag = 0x1, yellow = 0x8, blue = 0x20, black = 0x10000,
                               disqualified = 0x20000, can_drive = 0x40000, repair = 0x100000,
                               one_lap_to_green = 0x200, caution = 0x4000;
        // An empty car, so that no penalty, damage or finish of the watched car is taken for one's
        // own.
        static const CarState none;  // of who only watches
        const CarState& own = moment.is_watched ? none : moment.cars[static_cast<std::size_t>(moment.player)];
        const State state = state_of(moment);
        const auto rain = as_float(moment.choices.rain);  // to 5
        row_.set("SessionTime", moment.time);
        row_.set("SessionTick", static_cast<std::int32_t>(moment.time * 60));
        row_.set("SessionNum", static_cast<std::int32_t>(weekend_.sessions.size()) - 1);
        row_.set("SessionUniqueID", unique_id_);
        row_.set("SessionState", static_cast<std::int32_t>(state));
        // The bits are independent and may stand together, as a yellow flag and a penalty that is
        // owed. The comparison with virtual_car rests on the order of Caution.
        row_.set("SessionFlags", can_drive | (moment.flag == TrackFlag::yellow ? yellow : 0)
                                     | (moment.caution > Caution::virtual_car ? caution : 0)
                                     | (moment.caution == Caution::last_lap ? one_lap_to_green : 0)
                                     | (!moment.is_watched && is_being_lapped(moment, own) ? blue : 0)
                                     | (own.penalty == Penalty::disqualified ? disqualified : 0)
                                     | (owes(own.penalty) ? black : 0) | (own.front_damage > 0.7 ? repair : 0)
                                     | (own.has_finished ? chequered_flag : 0));
        row_.set("SessionTimeRemain", time_left(moment, state));
        row_.set("PlayerCarIdx", iracing_own_entry(moment));
        row_.set("CamCarIdx", moment.player);
        row_.set("IsReplayPlaying", !drives);
        row_.set("PitsOpen", moment.caution != Caution::pits_closed);
        row_.set("AirTemp", as_float(moment.choices.air));
        row_.set("TrackTemp", 30.0F);
        row_.set("Skies", 1);
        row_.set("Precipitation", rain / 10);
        row_.set("WeatherDeclaredWet", rain > 0);
        row_.set("TrackWetness", 1 + static_cast<std::int32_t>(std::lround(moment.choices.on_road())));
        row_.set("PlayerTireCompound", moment.choices.wets > 0 ? 1 : 0);
        row_.set("WindVel", 3.0F);
    }

    static bool owes(Penalty penalty) {
        // Rests on the order of Penalty: whatever stands between the two ends counts as owed.
        return penalty >= Penalty::drive_through && penalty <= Penalty::seconds;
    }

    // Out of it, the game knows nothing of the car but its lap times, and how fast a team-mate drives.
    void set_car(const Moment& moment, bool drives) {
        const CarState& own = moment.cars[static_cast<std::size_t>(moment.player)];
        // Out of the car the fields are those of a fresh CarState with its gear set to 0; lap
        // times and tyres still come from the real car below.
        const CarState car = drives ? own : CarState{.gear = 0};
        const Standing& standing = standings_[static_cast<std::size_t>(moment.player)];
        // Gives the value or the zero of the same type, so a variable does not change its type
        // with the driver.
        const auto when_driving = [&](auto value) { return drives ? value : decltype(value){}; };
        row_.set("LapDistPct", as_float(car.lap_fraction));
        row_.set("LapDist", as_float(car.metres));
        row_.set("Lap", when_driving(lap_of(moment, own)));
        row_.set("LapCompleted", when_driving(standing.laps_done));
        row_.set("LapCurrentLapTime", as_float(standing.lap_time.value_or(0)));
        // A missing lap time is 0 until a first lap is complete and -1 after it, as when the lap
        // is done but its time is not told yet.
        const double no_time = own.completed_laps < 1 ? 0 : -1;
        row_.set("LapLastLapTime", as_float(standing.last.value_or(no_time)));
        row_.set("LapBestLapTime", as_float(standing.best.value_or(no_time)));
        row_.set("LapDeltaToBestLap", as_float(car.to_best.value_or(0)));
        row_.set("LapDeltaToBestLap_OK", car.to_best.has_value());
        row_.set("IsOnTrack", drives);
        row_.set("IsOnTrackCar", drives);
        row_.set("IsInGarage", false);
        row_.set("OnPitRoad", drives && own.place != Place::track);
        row_.set("PlayerTrackSurface",
                 static_cast<std::int32_t>(drives ? surface_of(own) : not_in_the_world));
        // While a team-mate drives, speed, gear and revs are real and the pedals stay at those of
        // the empty car.
        const CarState& driven = moment.team_mate_drives ? own : car;
        row_.set("Speed", as_float(driven.speed));
        row_.set("Gear", driven.gear);
        row_.set("RPM", as_float(driven.rpm));
        row_.set("Throttle", as_float(car.throttle));
        row_.set("Brake", as_float(car.brake));
        row_.set("SteeringWheelAngle", as_float(-car.wheel_angle * std::numbers::pi / 180));
        row_.set("Clutch", when_driving(1.0F));
        row_.set("LatAccel", as_float(-car.to_right));
        row_.set("LongAccel", as_float(car.forward));
        row_.set("VelocityX", as_float(car.speed));
        row_.set("Yaw", as_float(-car.direction));
        row_.set("FuelLevel", as_float(car.fuel));
        row_.set("FuelLevelPct", as_float(car.fuel / iracing_tank));
        constexpr std::int32_t too_hot = 0x1, can_be_repaired = 0x100;
        row_.set("EngineWarnings",
                 (car.water_temp > 115 ? too_hot : 0) | (car.front_damage > 0.1 ? can_be_repaired : 0));
        row_.set("WaterTemp", as_float(car.water_temp));
        row_.set("OilTemp", 102.0F);
        row_.set("dcBrakeBias", when_driving(57.0F));
        row_.set("dcABS", when_driving(5.0F));
        row_.set("dcTractionControl", when_driving(4.0F));
        row_.set("BrakeABSactive", car.abs_works);
        set_wheels(own);
    }

    static Surface surface_of(const CarState& car) {
        if (car.place == Place::track) return car.is_off_road ? off_track : on_track;
        return car.place == Place::box ? pit_stall : approaching_pits;
    }

    // Looked at in the pits only. The live memory has neither hot pressures nor a place in the world.
    void set_wheels(const CarState& car) {
        constexpr double kpa_of_psi = 6.89476, in_the_garage = 47;
        constexpr std::array<std::string_view, 4> wheels{"LF", "RF", "LR", "RR"};
        // Renewed while the car is in the box and kept after it leaves, so on the road the values
        // of the last stop are shown. Before a first stop they are 47 degrees and no wear.
        if (car.place == Place::box) tyres_ = {car.tyre_temp, car.tyre_wear};
        const auto [temps, wear] = tyres_.value_or(
            std::pair(Wheels{in_the_garage, in_the_garage, in_the_garage, in_the_garage}, 0.0));
        for (std::size_t i = 0; i < wheels.size(); ++i) {
            const std::string wheel(wheels[i]);
            for (const char* part : {"tempCL", "tempCM", "tempCR"})
                row_.set(wheel + part, as_float(temps[i]));
            // Told is what is left of the tyre: a wear of 0.2 becomes 0.8.
            for (const char* part : {"wearL", "wearM", "wearR"}) row_.set(wheel + part, as_float(1 - wear));
            row_.set(wheel + "coldPressure", as_float(24.4 * kpa_of_psi));
            row_.set(wheel + "shockDefl", 0.04F);
        }
    }

    void set_cars(const Moment& moment, bool drives) {
        PerCar<float> fraction{}, last{}, best{}, usual_time{}, behind_leader{};
        PerCar<std::int32_t> lap{}, laps_done{}, position{}, car_class{}, surface{};
        PerCar<bool> on_pit_road{};
        // The arrays may have room for more cars than there are. Empty places get -1 where 0 would
        // say something: at the line, on lap 0, off the track.
        for (PerCar<float>* none : {&fraction, &last, &best}) none->fill(-1);
        for (PerCar<std::int32_t>* none : {&lap, &laps_done, &car_class, &surface}) none->fill(-1);
        for (std::size_t i = 0; i < std::min(moment.cars.size(), iracing::most_cars); ++i) {
            const CarState& car = moment.cars[i];
            const Standing& standing = standings_[i];
            last[i] = as_float(standing.last.value_or(-1));
            best[i] = as_float(standing.best.value_or(-1));
            position[i] = standing.place;
            behind_leader[i] = as_float(time_told(moment, i));
            car_class[i] = 2708;
            const bool is_empty =
                !drives && !moment.team_mate_drives && static_cast<int>(i) == iracing_own_entry(moment);
            // Lap times, place and class are set above, so a car in the garage or one that has
            // left keeps them and loses its place on the road alone.
            if (is_empty || car.stage == Stage::garage || car.has_left) continue;
            fraction[i] = as_float(car.lap_fraction);
            usual_time[i] = as_float(car.lap_fraction * usual_lap);
            lap[i] = lap_of(moment, car);
            laps_done[i] = standing.laps_done;
            surface[i] = surface_of(car);
            on_pit_road[i] = car.place != Place::track;
        }
        row_.set("CarIdxLapDistPct", fraction);
        row_.set("CarIdxLastLapTime", last);
        row_.set("CarIdxBestLapTime", best);
        row_.set("CarIdxEstTime", usual_time);
        row_.set("CarIdxF2Time", behind_leader);
        row_.set("CarIdxLap", lap);
        row_.set("CarIdxLapCompleted", laps_done);
        row_.set("CarIdxPosition", position);
        row_.set("CarIdxClassPosition", position);
        row_.set("CarIdxClass", car_class);
        row_.set("CarIdxTrackSurface", surface);
        row_.set("CarIdxOnPitRoad", on_pit_road);
        set_neighbours(moment, drives);
    }

    // Behind the leader, without whole laps; outside races the best lap
    [[nodiscard]] double time_told(const Moment& moment, std::size_t index) const {
        const Standing& standing = standings_[index];
        if (moment.kind != Kind::race) return standing.best.value_or(0);
        // Before a first lap is told the gaps are no more than an order: place 4 gets 0.003 s, and
        // a car without a place gets 0.
        if (standing.laps_done < 1) return 0.001 * std::max(standing.place - 1, 0);
        const auto leader = std::ranges::find(standings_, 1, &Standing::place);
        const double laps =
            leader == standings_.end() ? 0 : (standing.crossed_at - leader->crossed_at) / usual_lap;
        // floor takes whole laps away, also below zero. With the leader across at 1000 s, a
        // crossing at 1010 s gives 10 s; once the leader has crossed again at 1140 s, -130 s are
        // -0.93 laps, which again gives 10 s.
        return (laps - std::floor(laps)) * usual_lap;
    }

    // The next cars on the road, of whatever lap
    void set_neighbours(const Moment& moment, bool drives) {
        constexpr double nobody = 500'000;
        double ahead = nobody, behind = nobody;
        const CarState& own = moment.cars[static_cast<std::size_t>(moment.player)];
        for (const CarState& car : moment.cars) {
            if (&car == &own || !drives) continue;
            const double laps = car.lap_fraction - own.lap_fraction;
            // A difference below zero wraps round the circuit: own 0.95 and another car's 0.05
            // give -0.9, which is 0.1 of a lap ahead. The same car is 0.9 behind, so it is weighed
            // for both.
            const double metres = (laps - std::floor(laps)) * circuit().length();
            ahead = std::min(ahead, metres);
            behind = std::min(behind, circuit().length() - metres);
        }
        row_.set("CarDistAhead", as_float(ahead));
        row_.set("CarDistBehind", as_float(behind));
    }

    PublishedBlock block_;
    IracingRow row_;
    IracingWeekend weekend_;
    std::vector<Standing> standings_;
    std::optional<std::pair<Wheels, double>> tyres_;  // their temperatures and wear at the last stop
    std::optional<double> over_since_, text_at_;
    double time_ = 0;
    std::int32_t tick_ = 0, text_update_ = 0, unique_id_ = 0;
    // As another session is assumed at first, the first publish begins session 0 even without a
    // call of begin_session.
    bool text_is_old_ = true, is_another_session_ = true, is_watched_ = false, has_team_mate_ = false;
};

}

std::unique_ptr<Game> iracing(const Outlets& outlets) { return std::make_unique<Iracing>(outlets); }

}
