/*
 * These tests write sessions and laps through the driving functions into the fixture's database
 * and read them back through the query functions or plain SQL. Most laps come from the drive
 * helper, where a time of 0 leaves the lap open and other times complete it. Between them the
 * cases fix which writes count only once, which laps a query leaves out, and how cars, layouts and
 * weather are compared. Several expectations depend on insertion order, because lap ids count up
 * from 1.
 */
#include "base/record/json.h"
#include "database/driving/driver.h"

#include <gmock/gmock.h>

#include <cmath>

using namespace database;
using testing::ElementsAre;
using testing::Optional;
using testing::SizeIs;

namespace {

class SessionsAndLaps : public DrivingTest {};

TEST_F(SessionsAndLaps, a_session_knows_who_recorded_it_and_learns_its_kind_once) {
    // The race number is cut off before the car is stored, so "Porsche 911 GT3 R #91" is read back
    // as "Porsche 911 GT3 R".
    const auto session =
        create_session(db, {{"Spa"}, {"Porsche 911 GT3 R #91"}, std::nullopt, "lmu"}).value();
    EXPECT_EQ(db.last_game(), "lmu");
    EXPECT_EQ((db.row<std::string, std::string, std::int64_t, std::string, float>(
                     "SELECT track_name, car_name, started_at, app_version, polling_rate_hz FROM sessions")
                   .value()),
              std::tuple("Spa", "Porsche 911 GT3 R", db.now(), "1.7.0", 30.30303F));

    // The first write wins: 10 stays and the later 4 is answered with false, which is a normal
    // answer and not an error.
    EXPECT_THAT(set_session_type_if_unset(db, session, 10), Optional(true));
    EXPECT_THAT(set_session_type_if_unset(db, session, 4), Optional(false));
    // Zero does not count as a number of laps. It is refused and leaves the field unset, so 30 is
    // still accepted after it, while 31 comes too late.
    EXPECT_THAT(set_total_race_laps_if_unset(db, session, 0), Optional(false));
    EXPECT_THAT(set_total_race_laps_if_unset(db, session, 30), Optional(true));
    EXPECT_THAT(set_total_race_laps_if_unset(db, session, 31), Optional(false));
    EXPECT_EQ((db.row<int, int>("SELECT session_type, total_race_laps FROM sessions").value()),
              std::tuple(10, 30));
}

TEST_F(SessionsAndLaps, a_lap_is_open_until_it_is_completed) {
    const std::int64_t lap = drive({.session = 7, .time = 0, .start_speed = 0});
    EXPECT_EQ(
        to_json(get_session_laps(db, 7).value()),
        R"([{"lap_id":1,"lap_number":2,"lap_time":0.0,"sector_1":0.0,"sector_2":0.0,"sector_3":0.0,)"
        R"("is_valid":true,"is_completed":false,"delta":0.0,"start_speed":0.0,"visited_pit_lane":false,)"
        R"("excluded_from_coaching":false,"exclusion_reason":null,"excluded_sector_mask":0,"is_wet":false}])");

    ASSERT_TRUE(complete_lap(db, lap, {.lap_time = 138.5, .visited_pit_lane = true}));
    // Exclusion from coaching and validity are separate: the lap gets a reason and a mask here,
    // yet is_valid stays true below.
    ASSERT_TRUE(exclude_lap_from_coaching(db, lap, "first_lap", 1));
    const LapData done = get_session_laps(db, 7).value().at(0);
    EXPECT_TRUE(done.is_completed);
    EXPECT_TRUE(done.is_valid);
    EXPECT_EQ(done.lap_time, 138.5);
    EXPECT_EQ(done.exclusion_reason, "first_lap");
    EXPECT_EQ(done.excluded_sector_mask, 1);
    EXPECT_TRUE(done.visited_pit_lane);
}

TEST_F(SessionsAndLaps, laps_left_open_by_an_earlier_run_are_abandoned_once) {
    drive({.session = 1, .time = 0, .number = 4});
    drive({.session = 1, .number = 3});
    drive({.session = 2, .time = 0});
    // The argument names the session whose open laps are spared. Session 1 has one open lap, which
    // is counted here; the next call has no such exception and takes the one of session 2, and the
    // third finds nothing left.
    EXPECT_EQ(sweep_open_laps(db, 2).value(), 1) << "the lap that is being driven stays open";
    EXPECT_EQ(sweep_open_laps(db).value(), 1);
    EXPECT_EQ(sweep_open_laps(db).value(), 0);

    const auto laps = get_session_laps(db, 1).value();
    ASSERT_EQ(laps.size(), 2);
    // Laps come back by lap number and not by insertion: number 3 was driven second but stands
    // first, and the abandoned number 4 follows it.
    EXPECT_TRUE(laps[0].is_valid);
    EXPECT_FALSE(laps[1].is_valid);
    EXPECT_EQ(laps[1].exclusion_reason, "abandoned");
}

// The first two sectors are kept and the third becomes the lap time minus both: 92.345 - 30.1 -
// 31.2 = 31.045, whatever small error the reported third had. In the third case the sectors add up
// to 94.3, which is 1.955 too much where 1.5 % allows about 1.385, so no sectors are given. The
// fourth adds up exactly and still fails on its short sectors. A lap time of 0 gives nothing to
// subtract from, so the reported values stand.
TEST_F(SessionsAndLaps, the_third_sector_is_what_the_others_leave) {
    const struct {
        std::vector<int> ms;
        double lap_time;
        std::optional<std::array<double, 3>> after;
    } cases[] = {
        {{30'100, 31'200, 31'000}, 92.345, {{30.1, 31.2, 31.045}}},
        {{30'100, 31'200, 31'045}, 92.345, {{30.1, 31.2, 31.045}}},
        {{30'100, 31'200, 33'000}, 92.345, {}},  // off by more than 1.5 %
        {{91'000, 500, 1'000}, 92.5, {}},        // no sector is that short
        {{30'100, 31'200}, 92.345, {}},
        {{30'100, 31'200, 31'000}, 0, {{30.1, 31.2, 31.0}}},
        {{30'100, 31'200, 31'000, 5'000}, 0, {{30.1, 31.2, 31.0}}},  // there is no fourth
    };
    for (const auto& [ms, lap_time, after] : cases) {
        const std::int64_t lap = drive({});
        // Sectors are numbered from 0. Index 3 in the last case is accepted without an error but
        // changes none of the three.
        for (std::size_t i = 0; i < ms.size(); ++i)
            ASSERT_TRUE(update_lap_sector(db, lap, {static_cast<std::int32_t>(i), ms[i]}));
        reconcile_lap_sectors(db, lap, lap_time);
        EXPECT_EQ(get_lap_sectors(db, lap).value(), after) << lap;
    }
    // A lap that does not exist is a failure, unlike an existing lap without usable sectors, which
    // gives an empty optional.
    EXPECT_FALSE(get_lap_sectors(db, 99));
    // Lap 5 is the case with only two sectors. What was reported stays in its row even though
    // get_lap_sectors gives nothing for it.
    EXPECT_EQ(db.row<double>("SELECT sector_1_time FROM laps WHERE lap_id = 5").value(), 30.1);
}

TEST_F(SessionsAndLaps, laps_of_a_layout_and_a_car_are_told_from_others) {
    const std::int64_t session = start({.car = "BMW M4 GT3 #7"});
    drive({.session = session, .layout = "", .car = "bmw_m4_gt3"});
    drive({.session = session, .layout = "", .car = " Unknown "});  // then the session's car counts
    drive({.session = session, .layout = "", .car = "Ferrari 296 GT3"});
    drive({.session = session, .layout = "short", .car = "BMW M4 GT3"});
    const auto count = [&](const std::optional<std::string>& layout, const char* car, bool wet = false) {
        return get_session_laps_for_combo(db, session, layout, {car}, wet).value().size();
    };
    // No layout means the same as an empty one, so the "short" lap is not counted. Numbers #7 and
    // #12 are ignored, which leaves two laps: the one spelled bmw_m4_gt3 and the unknown one that
    // takes the session's car.
    EXPECT_EQ(count(std::nullopt, "BMW M4 GT3 #12"), 2);
    EXPECT_EQ(count("", "Ferrari 296 GT3"), 1);
    EXPECT_EQ(count("short", "BMW M4 GT3"), 1);
    drive({.session = session, .layout = "wet", .car = "BMW M4 GT3", .rain = 2});
    drive({.session = session, .layout = "wet", .car = "BMW M4 GT3", .rain = 2, .weather_turned = true});
    drive({.session = session, .layout = "wet", .car = "BMW M4 GT3", .rain = 0});
    // Of the three laps on this layout the one whose weather turned counts as neither wet nor dry,
    // so both questions find one lap.
    EXPECT_EQ(count("wet", "BMW M4 GT3", true), 1);
    EXPECT_EQ(count("wet", "BMW M4 GT3", false), 1);

    const LogCapture logged;
    // The text is compared as a whole, so two accepted calls may leave only one line in the log.
    for (int i = 0; i < 2; ++i) EXPECT_TRUE(lap_car_matches(db, session, {"UNKNOWN"}, {"BMW M4 GT3"}));
    EXPECT_EQ(logged.text(), "INFO [SEGMENTS] session fallback accepted: session car identity unavailable\n");
}

TEST_F(SessionsAndLaps, lap_times_by_place_weather_and_time) {
    drive({.time = 101, .number = 1});
    drive({.time = 102, .number = 2, .rain = 0});
    drive({.time = 103, .number = 3, .rain = 2});
    const std::int64_t middle = db.now();
    clock.advance(std::chrono::minutes(2));
    drive({.time = 104, .number = 4, .rain = 0});
    drive({.time = 90, .number = 5, .pits = true});
    drive({.time = 91, .number = 6, .valid = false});
    drive({.time = 92, .number = 7, .excluded = "drift"});
    drive({.time = 0, .number = 8});
    drive({.time = 110, .number = 9, .rain = 2, .weather_turned = true});
    const auto times = [&](const LapRange& range) { return get_valid_lap_times(db, 1, range).value(); };
    // Laps 5 to 8 drop out for the pits, invalidity, exclusion and being open. The fast 90, 91 and
    // 92 would otherwise spoil the best time.
    EXPECT_THAT(times({}), ElementsAre(101, 102, 103, 104, 110));
    // The lower bound is exclusive and the upper one inclusive, so 1 to 3 gives laps 2 and 3.
    EXPECT_THAT(times({.after = 1, .up_to = 3}), ElementsAre(102, 103));
    // Lap 1 has no rain reading and therefore passes both the wet and the dry filter. Lap 9 began
    // wet but turned, so it passes neither.
    EXPECT_THAT(times({.wet = true}), ElementsAre(101, 103));
    EXPECT_THAT(times({.wet = false, .completed_by = middle}), ElementsAre(101, 102));

    const auto summary = get_session_lap_summary(db, 1).value();
    // The summary uses the same five laps: 520 / 5 = 104. The timeline below keeps all nine.
    EXPECT_EQ(std::tuple(summary.fastest, summary.average, summary.laps), std::tuple(101, 104, 5));
    EXPECT_EQ(get_session_lap_summary(db, 2)->fastest, std::nullopt);
    EXPECT_THAT(get_session_lap_timeline(db, 1).value(), SizeIs(9));
}

TEST_F(SessionsAndLaps, a_lap_has_neighbours_in_its_own_session) {
    const std::int64_t session = start({}), other = start({});
    const std::int64_t first = drive({.session = session});
    drive({.session = other});
    const std::int64_t last = drive({.session = session});
    const auto neighbours = [&](std::int64_t lap) {
        const auto found = get_neighbour_laps(db, lap).value();
        return std::pair(found.previous, found.next);
    };
    // The lap of the other session lies between the two by id and has to be skipped. At either end
    // of a session the neighbour is an empty optional.
    EXPECT_EQ(neighbours(first), std::pair(std::optional<std::int64_t>(), std::optional(last)));
    EXPECT_EQ(neighbours(last), std::pair(std::optional(first), std::optional<std::int64_t>()));
    EXPECT_THAT(session_exists(db, 77), Optional(false));
}

}
