#include "names/track_identity.h"
#include "simulator/acc_track.h"
#include "simulator/circuit.h"
#include "telemetry/frame/session_codes.h"
#include "telemetry/stand_in/lock_step.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <limits>
#include <set>

// The same two laps of Spa in every game: whatever the simulator, the program sees the same drive.
using simulator::Happening;
using telemetry::TelemetryData;

namespace {

struct Row {
    std::string_view game, track = "spa";
    int timed_sectors = 3;
    // ms. A game that times none itself, or not in the frame in which it turns, leaves it to the reader,
    // which sees a frame every 100 ms here.
    int sector_error = 200;
    bool has_standings = true;
    // m into the lap. A game that counts the metres of the whole drive leaves it to the reader to see where
    // laps begin, and it sees a frame every 100 ms here.
    float distance_error = 1;
    bool counts_from_grid = false;      // the metres of the first lap
    double shown_behind_finish = 1000;  // s: so long is the driver still seen on the track
    double line = 0;                    // its place on the lap, as the game measures that
    int first_car = 0;                  // whose id that is
};
constexpr std::array rows{
    Row{.game = "acc", .line = simulator::acc_spa.line, .first_car = simulator::acc_car_id(0)},
    Row{.game = "ac", .sector_error = 1, .has_standings = false, .shown_behind_finish = 4},
    Row{.game = "ac_evo", .timed_sectors = 0, .has_standings = false},
    Row{.game = "raceroom", .sector_error = 1},
    Row{.game = "lmu", .distance_error = 2},
    Row{.game = "iracing"},
    Row{.game = "f1", .timed_sectors = 2, .sector_error = 1, .shown_behind_finish = 0},
    Row{.game = "ams2"},
    Row{.game = "forza",
        .track = "forza_530",
        .timed_sectors = 0,
        .has_standings = false,
        .distance_error = 8,
        .counts_from_grid = true,
        .shown_behind_finish = 0},
};

std::int32_t distance(const std::set<std::int32_t>& times, std::int32_t from) {
    std::int32_t nearest = std::numeric_limits<std::int32_t>::max();
    for (const std::int32_t time : times) nearest = std::min(nearest, std::abs(time - from));
    return nearest;
}

void expect_standings(const Row& row, const TelemetryData& frame, const simulator::Moment& truth) {
    EXPECT_EQ(frame.opponents.player_position, truth.cars[static_cast<std::size_t>(truth.player)].position);
    ASSERT_EQ(frame.opponents.opponents.size(), truth.cars.size() - 1);
    for (const telemetry::OpponentData& car : frame.opponents.opponents) {
        const int index = car.id - row.first_car;
        const simulator::CarState& there = truth.cars[static_cast<std::size_t>(index)];
        const simulator::Driver driver = simulator::driver_of(index);
        EXPECT_TRUE(car.is_active);
        EXPECT_EQ(car.name, driver.first_name + " " + driver.last_name);
        EXPECT_EQ(car.race_position, there.position);
        EXPECT_EQ(car.lap_number, there.completed_laps + 1);
        EXPECT_NEAR(car.last_lap_time_ms.value_or(0), *there.last_lap * 1000, 1);
    }
}

void expect_conventions(const TelemetryData& frame, const simulator::CarState& truth) {
    if (std::abs(truth.wheel_angle) > 10) {
        EXPECT_GT(frame.steer_angle * truth.wheel_angle, 0);
    }
    EXPECT_EQ(frame.clutch, 0);
    EXPECT_EQ(frame.gear, truth.gear);
    EXPECT_GE(frame.lap_number, 1);
}

struct InEveryGame : testing::TestWithParam<Row> {};

TEST_P(InEveryGame, two_laps_of_spa_look_the_same) {
    LockStep game(GetParam().game, {.cars = 12, .laps = 2});
    const auto connected = game.connect();
    ASSERT_TRUE(connected) << connected.error().text();

    const auto player = static_cast<std::size_t>(game.drive.at(0).player);
    std::set<std::int32_t> lap_times, sector_times;
    float fastest = 0, slowest = 1000;
    double place_before = 0;
    TelemetryData before;
    int lap = -2;
    const double own_finish = game.drive.at(0).cars[player].finish_time,
                 grid = game.drive.at(0).cars[player].run_up;  // m
    while (game.time < std::min(own_finish + GetParam().shown_behind_finish, game.drive.end())) {
        const auto read = game.step();
        ASSERT_TRUE(read) << read.error().text() << " at " << game.time;
        lap_times.insert(read->last_lap_time_ms);
        const bool is_exact = read->times_sectors && read->sector_index != before.sector_index;
        if (is_exact || GetParam().sector_error > 1) sector_times.insert(read->last_sector_time);
        const simulator::CarState truth = game.drive.at(game.time).cars[player];
        const double lap_length = simulator::spa().length();
        const double place = std::fmod(truth.metres + GetParam().line * lap_length, lap_length);
        if (truth.completed_laps >= 0) {
            const bool from_grid = GetParam().counts_from_grid && truth.completed_laps == 0;
            const double metres = place + (from_grid ? grid : 0);
            const double error = std::remainder(read->distance - metres, lap_length);
            ASSERT_NEAR(error, 0, GetParam().distance_error) << game.time;
        }
        ASSERT_NEAR(read->speed, truth.speed * 3.6, 1) << game.time;
        if (truth.forward < -5) {  // m/s²: the driver brakes
            ASSERT_LT(read->g_lon, -0.3) << game.time;
        }
        expect_conventions(*read, truth);
        if (lap > -2) {
            ASSERT_NEAR(read->timestamp - before.timestamp, 0.1, 0.005) << game.time;
        }
        ASSERT_FALSE(HasFailure()) << game.time;
        fastest = std::max(fastest, read->speed);
        if (truth.completed_laps > 0) slowest = std::min(slowest, read->speed);  // some races start standing
        constexpr double clear_of_line = 15;  // m: some distances begin anew a little behind it
        if (truth.completed_laps == lap && lap >= 0 && truth.metres > clear_of_line && place > place_before) {
            ASSERT_GT(read->distance, before.distance) << game.time;
        }
        place_before = place;
        lap = truth.completed_laps;
        before = *read;
    }
    EXPECT_GT(fastest, 250);
    EXPECT_NEAR(slowest, 62, 1.5);
    EXPECT_EQ(names::resolve_track_alias(before.track, before.track_layout).key, GetParam().track);

    for (const double time : game.lap_times())
        EXPECT_LE(distance(lap_times, static_cast<std::int32_t>(std::lround(time * 1000))), 1);
    for (const Happening& happening : game.drive.happenings()) {
        if (happening.car != static_cast<int>(player)) continue;
        if (happening.what == Happening::What::sector && *happening.sector <= GetParam().timed_sectors) {
            EXPECT_LE(distance(sector_times, *happening.time_ms), GetParam().sector_error)
                << *happening.sector;
        }
    }
    if (GetParam().has_standings) expect_standings(GetParam(), before, game.drive.at(game.time));
}

INSTANTIATE_TEST_SUITE_P(Game, InEveryGame, testing::ValuesIn(rows),
                         [](const auto& row) { return std::string(row.param.game); });

}
