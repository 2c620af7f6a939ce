#include "driving/step_in_store.h"
#include "overlays/builder_bench.h"
#include "overlays/catalogue.h"
#include "overlays/feeds/battles.h"
#include "overlays/feeds/standings.h"
#include "overlays/feeds/strategy.h"
#include "simulator/race_timing.h"
#include "telemetry/stand_in/lock_step.h"

#include <fmt/ranges.h>
#include <gtest/gtest.h>

#include <cmath>
#include <numeric>

// The stand-in's race, through each game's reader and the driving step, as the overlays show it.
namespace overlays {
namespace {

struct Row {
    std::string_view game;
    std::string_view stay_empty;       // of which that game tells too little
    double tick = 0.2;                 // s
    std::string_view fill_later = "";  // overlays that need more than this drive
};
constexpr std::array rows{
    Row{"acc", ""},
    // Its lap number turns a moment behind the line: at long ticks a lap lacks its last metres.
    Row{"ac", "driver_comparison proximity_radar", 0.1},
    Row{"ac_evo", "driver_comparison weather weather_conditions"},
    Row{"raceroom", "oversteer_trace weather weather_conditions"}, Row{"lmu", ""},
    Row{"iracing", "oversteer_trace proximity_radar tires track_map wheel_slip", 0.2, "tires"},
    Row{"f1", "pit_strategy", 0.2, "pit_strategy"}, Row{"ams2", ""},
    Row{"forza",
        "driver_comparison endurance_timer flag_status pit_strategy proximity_radar "
        "race_progress sector_comparison weather weather_conditions"}};
void PrintTo(const Row& row, std::ostream* out) { *out << row.game; }

struct Overlays : testing::TestWithParam<Row> {
    LogCapture log;
    LockStep game;
    StepInStore driving;
    BuilderBench bench;
    std::set<std::string> empty;

    explicit Overlays(const simulator::Plan& plan = {.cars = 4, .laps = 3}) : game(GetParam().game, plan) {}
    void SetUp() override {
        for (const Feed& feed : feed_table()) empty.emplace(feed.name);
        driving.config->coaching.enabled = false;
        driving.game = game.kind;
        ASSERT_TRUE(game.connect());
    }

    void tick(double seconds, bool looks) {
        game.go_on(seconds);
        driving.clock.advance(std::chrono::duration_cast<std::chrono::nanoseconds>(Seconds(seconds)));
        const auto frame = telemetry_read_frame(*game.active, game.clock.now());
        if (!frame) return;
        telemetry::FrameTick tick = driving.next_tick(*frame);
        driving.run(tick);
        bench.state.driving.set(*driving.coaching_state.driving.get());
        bench.state.live_track.set(*driving.coaching_state.live_track.get());
        bench.state.fuel.set(*driving.coaching_state.fuel.get());
        bench.state.corner_score.set(*driving.coaching_state.corner_score.get());
        bench.hooks.stream_listens = [looks] { return looks; };
        bench.builder.build_overlay_data(tick);
        if (!looks) return;
        const auto feeds = from_json<std::map<std::string, JsonText>>(bench.streamed).value();
        std::erase_if(empty, [&](const std::string& name) { return feeds.at(name).text != "null"; });
    }

    simulator::CarState own_car() const {
        const simulator::Moment now = game.drive.at(game.time);
        return now.cars[static_cast<std::size_t>(now.player)];
    }

    // Since the one in front came by where the car is now
    double seconds_behind(int position) const {
        const simulator::Moment now = game.moment_at(game.time);
        const auto progress = [](const simulator::CarState& car) {
            return car.completed_laps + car.lap_fraction;
        };
        const double here = progress(simulator::at_position(now, position));
        const auto front =
            static_cast<std::size_t>(&simulator::at_position(now, position - 1) - now.cars.data());
        double from = game.time - 60, to = game.time;
        for (int halved = 0; halved < 12; ++halved) {
            const double middle = (from + to) / 2;
            (progress(game.moment_at(middle).cars[front]) < here ? from : to) = middle;
        }
        return game.time - to;
    }

    void have_a_car_four_metres_to_the_right() {
        game.moment_at = [this](double at) {
            simulator::Moment moment = game.drive.at(at);
            const simulator::CarState& own = moment.cars[static_cast<std::size_t>(moment.player)];
            const auto [x, y, z] = own.coordinates;
            for (simulator::CarState& car : moment.cars)
                if (&car != &own)
                    car.coordinates = {x + 4 * std::cos(own.direction), y, z - 4 * std::sin(own.direction)};
            return moment;
        };
    }
};

TEST_P(Overlays, show_what_the_game_can_tell) {
    for (int i = 0; own_car().completed_laps < 2 || own_car().metres < 2000; ++i)
        tick(GetParam().tick, i % 20 == 0);

    have_a_car_four_metres_to_the_right();
    for (int i = 0; i < 20; ++i) tick(0.02, true);
    if (const auto radar = bench.feed<ProximityRadarData>("proximity_radar")) {
        EXPECT_NEAR(radar->cars.at(0).right_m, 4, 1);
    }
    if (GetParam().game != "forza") {  // its track has only a number yet
        EXPECT_EQ(bench.feed<TimingTowerData>("timing_tower")->lap_length, 7004);
    }
    // Some games tell only the driver's own place
    if (const auto standings = bench.feed<StandingsData>("standings");
        standings && standings->rows.size() > 1) {
        const StandingsRow& own = standings->rows.at(static_cast<std::size_t>(own_car().position - 1));
        EXPECT_EQ(own.id, own_car_id);
        EXPECT_NE(own.name, "");
    }

    // They need the coach, a broadcast, a new setup or an incident.
    for (const char* name :
         {"coaching", "corner_score", "steering_smoothness", "damage_indicator", "camera_state",
          "broadcast_events", "setup_engineer", "recent_events", "race_events"})
        empty.erase(name);
    EXPECT_EQ(fmt::to_string(fmt::join(empty, " ")), GetParam().stay_empty)
        << "These feeds have shown nothing on the whole drive.";

    if (bench.feed<StandingsData>("standings")->rows.size() < 2)
        empty.insert({"standings", "timing_tower"});  // the driver's own row alone is not drawn
    std::vector<std::string_view> invisible;
    for (const Overlay& overlay : catalogue())
        if (overlay.edition == names::Edition::coaching && overlay.is_offered_by(driving.game)
            && empty.contains(std::string(overlay.feeds.front())))
            invisible.push_back(overlay.key);
    EXPECT_EQ(fmt::to_string(fmt::join(invisible, " ")), GetParam().fill_later)
        << "The driver may switch these on, and sees nothing.";
}

TEST_P(Overlays, show_a_stream_the_car_in_the_picture_too) {
    driving.config->telemetry.spectator_mode = true;
    for (int i = 0; i < 50; ++i) tick(0.2, i % 20 == 0);
    const auto standings = bench.feed<StandingsData>("standings");
    if (!standings || standings->rows.size() < 2) return;  // the game tells only the driver's own place
    EXPECT_EQ(standings->rows.size(), 4U);
    EXPECT_EQ(std::ranges::count(standings->rows, true, &StandingsRow::focused), 1);
    EXPECT_TRUE(standings->rows.at(static_cast<std::size_t>(own_car().position - 1)).focused);
}

TEST_P(Overlays, have_the_leader_no_time_behind_himself) {
    game.moment_at = [this](double at) {
        simulator::Moment moment = game.drive.at(at);
        for (simulator::CarState& car : moment.cars)
            if (car.position == 4) --car.completed_laps;  // lapped
        return moment;
    };
    for (int i = 0; own_car().completed_laps < 1 || own_car().metres < 2000; ++i) tick(0.2, i % 20 == 0);
    const auto tower = bench.feed<TimingTowerData>("timing_tower");
    if (!tower || tower->entries.size() < 4) return;  // the game tells only the driver's own place
    EXPECT_EQ(tower->entries.front().delta_to_leader_ms, 0);
    for (const TimingTowerEntry& car : tower->entries) EXPECT_GE(car.gap_ms.value_or(0), 0);
}

// iRacing measures a car's time only when it crosses the line.
struct AfterAStop : Overlays {
    AfterAStop() : Overlays({.cars = 12, .laps = 6}) {}
};

TEST_P(AfterAStop, no_gap_is_that_from_before_it) {
    for (const bool is_stream : {false, true}) {
        driving.config->telemetry.spectator_mode = is_stream;
        game.begin({.cars = 12, .laps = 6});
        while (own_car().pit_stops == 0 || own_car().place != simulator::Place::track) tick(0.2, false);
        while (own_car().metres < 2500) tick(0.2, false);  // until the next ones have passed the pits, too
        int shown = 0;
        while (own_car().metres < 6500) {
            tick(0.2, true);
            const auto tower = bench.feed<TimingTowerData>("timing_tower");
            if (!tower) return;
            const simulator::Moment now = game.drive.at(game.time);
            for (const TimingTowerEntry& row : tower->entries) {
                if (row.position == 1 || !row.gap_ms) continue;
                const simulator::CarState& car = simulator::at_position(now, row.position);
                const simulator::CarState& front = simulator::at_position(now, row.position - 1);
                if (car.place != simulator::Place::track || front.place != simulator::Place::track) continue;
                EXPECT_NEAR(*row.gap_ms / 1000.0, seconds_behind(row.position), 3)
                    << row.position << " " << row.name << " at " << game.time;
                if (HasFailure()) return;
                shown += row.focused;
            }
        }
        EXPECT_TRUE(shown > 0 || is_stream) << "the driving step has measured it";
    }
}

// Its cars are lapped again and again.
struct SlowerClass : Overlays {
    SlowerClass() : Overlays({.cars = 8, .laps = 14, .has_stops = false}) {}
};

TEST_P(SlowerClass, has_its_own_gaps) {
    constexpr double pace = 0.8;
    driving.config->telemetry.spectator_mode = true;
    const auto is_slow = [](std::size_t car) { return car >= 5; };  // the driver's own is the fifth
    game.moment_at = [&](double at) {
        simulator::Moment moment = game.drive.at(at);
        const simulator::Moment earlier = game.drive.at(at * pace);
        for (std::size_t car = 0; car < moment.cars.size(); ++car)
            if (is_slow(car)) moment.cars[car] = earlier.cars[car];
        std::vector<simulator::CarState*> order;
        for (simulator::CarState& car : moment.cars) order.push_back(&car);
        std::ranges::sort(order, std::greater(), [](const simulator::CarState* car) {
            return car->completed_laps + car->lap_fraction;
        });
        for (int position = 0; simulator::CarState * car : order) car->position = ++position;
        return moment;
    };
    int shown = 0;
    for (int i = 0; own_car().completed_laps < 12; ++i) {
        tick(0.2, i % 50 == 0);
        if (i % 50 != 0 || own_car().completed_laps < 2) continue;
        const TimingTowerData tower = *bench.feed<TimingTowerData>("timing_tower");
        for (const TimingTowerEntry& row : tower.entries) {
            if (row.position <= 6) continue;
            ASSERT_NEAR(row.gap_ms.value_or(0) / 1000.0, seconds_behind(row.position), 1)
                << row.position << " at " << game.time;
            ++shown;
        }
    }
    EXPECT_GT(shown, 100);
}

struct AtTheFlag : Overlays {
    AtTheFlag() : Overlays({.cars = 20, .laps = 2, .brake_at_flag = {0, 1, 2, 3, 5}}) {}

    void expect_gaps_of_the_line() {
        const simulator::Moment end = game.drive.at(game.drive.end());
        const double winner_home = simulator::at_position(end, 1).finish_time;
        while (game.time < winner_home - 2) tick(0.2, false);
        for (int i = 0; game.time < game.drive.end() + 20; ++i) tick(1.0 / 30, i % 30 == 0);
        const auto tower = bench.feed<TimingTowerData>("timing_tower");
        if (!tower || tower->entries.size() < 2) return;  // the game tells only the driver's own place
        ASSERT_EQ(tower->entries.size(), 20U);
        for (const TimingTowerEntry& row : tower->entries) {
            const std::size_t car = static_cast<std::size_t>(
                std::ranges::find(end.cars, row.position, &simulator::CarState::position) - end.cars.begin());
            const simulator::Driver driver = simulator::driver_of(static_cast<int>(car));
            EXPECT_NE(row.name.find(driver.last_name), std::string::npos) << row.position << " " << row.name;
            const double behind = end.cars[car].finish_time - winner_home;
            EXPECT_NEAR(row.delta_to_leader_ms.value_or(-1), 1000 * behind, 700) << row.position;
        }
    }
};

TEST_P(AtTheFlag, the_gaps_are_those_of_the_line_however_the_cars_roll_out) { expect_gaps_of_the_line(); }

TEST_P(AtTheFlag, the_result_stays_whole_when_the_first_leave_at_once) {
    std::vector<std::size_t> home;  // the first three, but for the driver himself
    game.moment_at = [&](double at) {
        simulator::Moment moment = game.drive.at(at);
        for (std::size_t car = 0; car < moment.cars.size(); ++car)
            if (moment.cars[car].has_finished && moment.cars[car].position <= 3
                && static_cast<int>(car) != moment.player && std::ranges::count(home, car) == 0)
                home.push_back(car);
        for (const std::size_t car : home)
            if (at - moment.cars[car].finish_time > 2) moment.leave(car);
        return moment;
    };
    expect_gaps_of_the_line();
}

// F1 adds the penalties when everybody is home.
struct Classification : Overlays {
    Classification() : Overlays({.cars = 5, .laps = 1}) {}
};

TEST_P(Classification, takes_over_within_a_second) {
    const simulator::Moment end = game.drive.at(game.drive.end());
    const auto home_at = [&](int car) {
        const simulator::CarState& state = end.cars[static_cast<std::size_t>(car)];
        return state.finish_time + (state.position == 1 ? 5 : 0);
    };
    std::vector<int> order(end.cars.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::sort(order, {}, home_at);
    const auto winner = std::ranges::find(end.cars, 1, &simulator::CarState::position) - end.cars.begin();
    game.game->announce({.what = simulator::Happening::What::penalty, .car = static_cast<int>(winner)});

    const auto names = [&] {
        std::vector<std::string> names;
        const TimingTowerData tower = *bench.feed<TimingTowerData>("timing_tower");
        for (const TimingTowerEntry& row : tower.entries) names.push_back(row.name);
        return names;
    };
    while (game.time < own_car().finish_time) tick(0.1, true);
    const simulator::Driver first = simulator::driver_of(static_cast<int>(winner));
    EXPECT_EQ(names().front(), first.first_name + " " + first.last_name);
    for (int i = 0; i < 10; ++i) tick(0.1, true);
    const TimingTowerData tower = *bench.feed<TimingTowerData>("timing_tower");
    ASSERT_EQ(tower.entries.size(), order.size());
    for (std::size_t place = 0; place < order.size(); ++place) {
        const TimingTowerEntry& row = tower.entries[place];
        const simulator::Driver driver = simulator::driver_of(order[place]);
        EXPECT_EQ(row.name, driver.first_name + " " + driver.last_name);
        EXPECT_NEAR(*row.delta_to_leader_ms, 1000 * (home_at(order[place]) - home_at(order[0])), 1);
        EXPECT_EQ(row.laps_behind, 0);
    }
}

struct InPractice : Overlays {
    InPractice() : Overlays({.kind = simulator::Kind::practice, .cars = 4, .laps = 3}) {}
};

TEST_P(InPractice, nobody_is_laps_away) {
    game.moment_at = [this](double at) {
        simulator::Moment moment = game.drive.at(at);
        for (simulator::CarState& car : moment.cars)
            if (&car != &moment.cars[static_cast<std::size_t>(moment.player)]) car.completed_laps += 7;
        return moment;
    };
    const auto is_far = [](std::optional<float> gap) { return gap && std::fabs(*gap) > 20; };
    for (int i = 0; own_car().completed_laps < 2 || own_car().metres < 2000; ++i) {
        tick(0.2, i % 20 == 0);
        if (i % 20 != 0 || i == 0) continue;  // F1 names the session after half a second
        const DriverBarData bar = *bench.feed<DriverBarData>("driver_bar");
        ASSERT_FALSE(is_far(bar.gap_ahead) || is_far(bar.gap_behind));
        const auto standings = bench.feed<StandingsData>("standings").value_or(StandingsData{});
        for (const StandingsRow& row : standings.rows) ASSERT_FALSE(is_far(row.gap_to_player));
        const auto tower = bench.feed<TimingTowerData>("timing_tower").value_or(TimingTowerData{});
        for (const TimingTowerEntry& row : tower.entries) ASSERT_FALSE(row.delta_to_leader_ms > 20'000);
        if (tower.entries.size() == 1 && tower.entries[0].id == own_car_id) {
            ASSERT_EQ(tower.entries[0].position, bar.position);
        }
    }
}

struct InQualifying : Overlays {
    InQualifying() : Overlays({.kind = simulator::Kind::qualifying, .cars = 4, .laps = 3}) {}
};

TEST_P(InQualifying, who_is_back_in_his_garage_keeps_his_place) {
    game.moment_at = [this](double at) {
        simulator::Moment moment = game.drive.at(at);
        if (own_car().completed_laps < 1 || own_car().metres < 1000) return moment;
        const simulator::CarState& own = moment.cars[static_cast<std::size_t>(moment.player)];
        for (simulator::CarState& car : moment.cars) {
            if (&car == &own) continue;
            car.stage = simulator::Stage::garage;
            car.place = simulator::Place::box;
            car.coordinates = own.coordinates;
            car.velocity = {};
            car.speed = 0;
        }
        return moment;
    };
    for (int i = 0; own_car().completed_laps < 2 || own_car().metres < 1000; ++i) tick(0.2, i % 20 == 0);
    for (int i = 0; i < 20; ++i) tick(0.2, true);
    if (GetParam().game == "lmu") {  // others do not say where in the pits a car stands
        EXPECT_FALSE(bench.feed<ProximityRadarData>("proximity_radar"));
    }
    const auto standings = bench.feed<StandingsData>("standings");
    if (!standings || standings->rows.size() < 2) return;  // the game tells only the driver's own place
    ASSERT_EQ(standings->rows.size(), 4U);
    EXPECT_EQ(standings->rows.at(static_cast<std::size_t>(own_car().position - 1)).id, own_car_id);
}

// Others send no frames then, and all overlays go.
struct OutOfTheCar : Overlays {
    OutOfTheCar() : Overlays({.kind = simulator::Kind::practice, .cars = 4, .laps = 3}) {}
};

TEST_P(OutOfTheCar, nothing_stays_of_it_over_the_garage_but_the_standings_do) {
    const auto has = [&](const std::string& name) { return bench.feed<JsonText>(name).has_value(); };
    have_a_car_four_metres_to_the_right();
    while (own_car().completed_laps < 1 || own_car().metres < 1000) tick(0.2, false);
    tick(0.02, true);
    for (const char* at_the_wheel : {"speedometer", "input_trace", "gforce_meter"})
        EXPECT_TRUE(has(at_the_wheel)) << at_the_wheel;
    EXPECT_EQ(has("proximity_radar"), names::game(game.kind).can.cars_around);

    game.moment_at = [on_track = game.moment_at](double at) {
        simulator::Moment moment = on_track(at);
        simulator::CarState& own = moment.cars[static_cast<std::size_t>(moment.player)];
        own.stage = simulator::Stage::garage;
        own.place = simulator::Place::box;
        return moment;
    };
    for (int i = 0; i < 60; ++i) tick(0.1, true);
    for (const char* at_the_wheel :
         {"speedometer", "input_trace", "gforce_meter", "wheel_slip", "oversteer_trace", "proximity_radar"})
        EXPECT_FALSE(has(at_the_wheel)) << at_the_wheel;
    EXPECT_TRUE(has("standings"));
    EXPECT_EQ(has("weather"), names::game(game.kind).can.weather);
}

// A friend drives the second stint, and he looks on.
struct SharedCar : Overlays {
    SharedCar() : Overlays({.cars = 4, .laps = 12, .stint = 4, .team_mates_stint = 2}) {}
};

TEST_P(SharedCar, drives_on_while_he_rests) {
    while (own_car().completed_laps < 3 || own_car().metres < 2000) tick(0.2, false);
    ASSERT_TRUE(game.drive.at(game.time).team_mate_drives);
    tick(0.2, true);
    const auto tower = bench.feed<TimingTowerData>("timing_tower");
    const auto own = std::ranges::find(tower->entries, true, &TimingTowerEntry::focused);
    ASSERT_NE(own, tower->entries.end());
    EXPECT_EQ(own->pit, 0);
    const auto bar = bench.feed<DriverBarData>("driver_bar");
    EXPECT_EQ(bar->lap_number, 4);
    const auto standings = bench.feed<StandingsData>("standings");
    for (const StandingsRow& row : standings->rows) EXPECT_TRUE(row.gap_to_player) << row.position;
    EXPECT_EQ(bench.feed<StintData>("stint")->laps, 2);
}

INSTANTIATE_TEST_SUITE_P(, SharedCar, testing::Values(Row{"iracing", ""}, Row{"lmu", ""}),
                         testing::PrintToStringParamName());

INSTANTIATE_TEST_SUITE_P(, OutOfTheCar,
                         testing::Values(Row{"acc", ""}, Row{"iracing", ""}, Row{"lmu", ""},
                                         Row{"raceroom", ""}, Row{"ams2", ""}, Row{"f1", ""}),
                         testing::PrintToStringParamName());
INSTANTIATE_TEST_SUITE_P(, InQualifying, testing::ValuesIn(rows), testing::PrintToStringParamName());
INSTANTIATE_TEST_SUITE_P(, AfterAStop, testing::Values(Row{"iracing", ""}),
                         testing::PrintToStringParamName());
INSTANTIATE_TEST_SUITE_P(, SlowerClass, testing::Values(Row{"acc", ""}, Row{"ams2", ""}, Row{"iracing", ""}),
                         testing::PrintToStringParamName());
INSTANTIATE_TEST_SUITE_P(, AtTheFlag, testing::ValuesIn(rows), testing::PrintToStringParamName());
INSTANTIATE_TEST_SUITE_P(, Classification, testing::Values(Row{"f1", ""}), testing::PrintToStringParamName());
INSTANTIATE_TEST_SUITE_P(, InPractice, testing::ValuesIn(rows), testing::PrintToStringParamName());
INSTANTIATE_TEST_SUITE_P(, Overlays, testing::ValuesIn(rows), testing::PrintToStringParamName());

}
}
