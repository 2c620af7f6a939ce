/*
 * Plays whole drives of simulated games into a store and compares the laps found there with those
 * the simulator says were driven. GameInStore keeps the two clocks in step and passes on the
 * frames. get_in() has to come before drive(), as it connects the game and tells the step which
 * one it is. A test may set the time of the game back or forward between two calls of drive(),
 * which gives a flashback or a late start.
 */
#include "base/log.h"
#include "driving/step_in_store.h"
#include "telemetry/stand_in/lock_step.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

// As many laps in the store as were driven, each with its time, from the first one behind the garage to the
// last one at the flag.
namespace {

struct Drive {
    std::string_view game, name;
    simulator::Plan plan;
};
// GoogleTest finds this by its name and makes the test names from it, such as f1_race, so each
// pair of game and name may occur just once.
void PrintTo(const Drive& drive, std::ostream* out) { *out << drive.game << "_" << drive.name; }

struct GameInStore : StepInStore {
    void get_in(LockStep& driven) {
        ASSERT_TRUE(driven.connect());
        game = driven.kind;
        phase.reset();
    }
    // Goes on from wherever the game stands, so that calls can follow one another. The clock of
    // the step moves forward even after the time of the game was set back.
    void drive(LockStep& driven, double until) {
        while (driven.time < until) {
            driven.go_on(0.1);
            clock.advance(std::chrono::milliseconds(100));
            if (const auto frame = telemetry_read_frame(*driven.active, driven.clock.now()))
                run(next_tick(*frame));
        }
    }
    LogCapture log;
};
struct DrivenLaps : testing::TestWithParam<Drive>, GameInStore {};

TEST_P(DrivenLaps, are_in_the_store) {
    LockStep driven(GetParam().game, GetParam().plan);
    get_in(driven);
    drive(driven, driven.drive.end());

    std::vector<double> expected;  // s
    // The happenings include laps of other cars, and in the race there are two, so they are
    // filtered by the player.
    for (const simulator::Happening& happening : driven.drive.happenings())
        if (happening.what == simulator::Happening::What::lap && happening.car == driven.drive.at(0).player)
            expected.push_back(*happening.time_ms / 1000.0);
    const auto db = store.lock();
    const auto laps =
        db->rows<double>("SELECT lap_time FROM laps WHERE lap_time > 0 ORDER BY lap_id").value();
    // Times are told in whole milliseconds; the tolerance is just above one of them. Pointwise
    // also demands equal numbers of laps.
    EXPECT_THAT(laps, testing::Pointwise(testing::DoubleNear(0.0011), expected));
    // Runs of one and two laps add up to three, as many as the race has. Laps through the pits
    // have a time and are stored, but are not among these.
    constexpr std::size_t on_the_track = 3;  // and all of them count
    const auto counting = db->rows<double>(
        "SELECT lap_time FROM laps WHERE lap_time > 0 AND is_valid AND NOT visited_pit_lane");
    EXPECT_EQ(counting.value().size(), on_the_track);
    EXPECT_EQ(db->rows<std::int64_t>("SELECT session_id FROM sessions").value().size(), 1U);
    EXPECT_NE(db->row<std::string>("SELECT car_name FROM sessions").value(), "Unknown")
        << "F1 tells it every five seconds";
    EXPECT_EQ(db->rows<double>("SELECT best_lap_time FROM personal_bests").value().size(), 1U);
}

constexpr auto qualifying = [](bool garage_before_line) {
    return simulator::Plan{.kind = simulator::Kind::qualifying,
                           .cars = 1,
                           .runs = {1, 2},
                           .garage_before_line = garage_before_line};
};
const simulator::Plan race{.cars = 2, .laps = 3};

INSTANTIATE_TEST_SUITE_P(, DrivenLaps,
                         testing::Values(Drive{"f1", "qualifying", qualifying(false)},
                                         Drive{"f1", "garage_before_line", qualifying(true)},
                                         Drive{"f1", "race", race},
                                         Drive{"ams2", "qualifying", qualifying(false)},
                                         Drive{"ams2", "garage_before_line", qualifying(true)},
                                         Drive{"ams2", "race", race}, Drive{"forza", "race", race}),
                         testing::PrintToStringParamName());

// The driver goes back amid the second lap, and from the fourth one into the third.
struct Flashback : testing::TestWithParam<const char*>, GameInStore {};

TEST_P(Flashback, leaves_every_lap_once_and_those_that_it_has_cut_are_no_reference) {
    LockStep driven(GetParam(), {.cars = 2, .laps = 5});
    get_in(driven);
    std::vector<double> lines;  // s
    for (const simulator::Happening& happening : driven.drive.happenings())
        if (happening.what == simulator::Happening::What::lap && happening.car == driven.drive.at(0).player)
            lines.push_back(happening.at);
    // The first jump goes from 70 s to 50 s into lap 2 and stays within it. The second goes from 5
    // s into lap 4 to 15 s before the end of lap 3, so a line is crossed twice and lap 3 is
    // finished again.
    for (const double from : {lines[0] + 70, lines[2] + 5}) {
        drive(driven, from);
        driven.time = from - 20;
    }
    drive(driven, driven.drive.end());

    const auto db = store.lock();
    using Row = std::pair<int, std::string>;
    const auto laps = db->rows<int, std::string>(
        "SELECT lap_number, IFNULL(exclusion_reason, '') FROM laps WHERE lap_time > 0 ORDER BY lap_id");
    EXPECT_THAT(laps.value(), testing::ElementsAre(Row{1, "first_lap"}, Row{2, "flashback"},
                                                   Row{3, "flashback"}, Row{4, ""}, Row{5, ""}));
    EXPECT_EQ(db->row<int>("SELECT SUM(lap_count) FROM driver_track_stats").value(), 5)
        << "Forza names the track once a lap was as long as it should be";
    // Laps 2 and 3 were cut and lap 1 is excluded as well, which leaves laps 4 and 5 as possible
    // bests.
    EXPECT_THAT(db->rows<int>("SELECT lap_number FROM personal_bests JOIN laps USING (lap_id)").value(),
                testing::Each(testing::Gt(3)));
}

struct JoinedLate : testing::Test, GameInStore {};

TEST_F(JoinedLate, half_a_lap_is_no_best_one_though_the_game_tells_its_time) {
    LockStep driven("forza", {.cars = 1, .laps = 5});
    std::vector<double> lines;  // s
    for (const simulator::Happening& happening : driven.drive.happenings())
        if (happening.what == simulator::Happening::What::lap) lines.push_back(happening.at);
    // The driver joins 70 s into the third lap. This has to be set before get_in(), or the step
    // would see the drive from its start.
    driven.time = lines[1] + 70;
    get_in(driven);
    for (const int bests : {0, 1}) {
        // The first round ends 5 s behind the line that closes the half lap, and no best may
        // exist. The second ends one line later, after a whole lap, which is the first best.
        drive(driven, lines[static_cast<std::size_t>(2 + bests)] + 5);
        EXPECT_EQ(store.lock()->row<int>("SELECT COUNT(*) FROM personal_bests").value(), bests);
    }
}

struct FirstTimedLap : testing::TestWithParam<const char*>, GameInStore {};

TEST_P(FirstTimedLap, shows_what_the_car_burns) {
    LockStep driven(GetParam(), {.kind = simulator::Kind::practice, .cars = 1});
    get_in(driven);
    for (const simulator::Happening& happening : driven.drive.happenings())
        if (happening.what == simulator::Happening::What::lap) {
            // Stops 5 s into the lap after the first timed one, so a single lap has to be enough
            // for the fuel figure to come from the session.
            drive(driven, happening.at + 5);
            break;
        }
    EXPECT_EQ(coaching_state.fuel.get()->source(), "session");
}

INSTANTIATE_TEST_SUITE_P(, FirstTimedLap, testing::Values("raceroom", "lmu", "acc"));
INSTANTIATE_TEST_SUITE_P(, Flashback, testing::Values("f1", "forza"));

}
