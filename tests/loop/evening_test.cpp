/*
 * Drives simulated evenings through the coaching loop, one game at a time, and compares what was
 * spoken and stored with what the simulator knows of the drive. The fixture keeps both sides in
 * step: the game moves first, then the program ticks. Spoken lines gather in heard and laps in the
 * store, and both outlast a single session, so the order of drives, clears and checks matters.
 * Where a game cannot tell something, its Row bends the expectation. Two derived fixtures use the
 * same means for a shared car and for rain, each with its own short list of games.
 */
#include "base/log.h"
#include "coaching/trigger.h"
#include "loop/coached_drive.h"
#include "telemetry/frame/session_codes.h"
#include "telemetry/stand_in/lock_step.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

// What a driver does in an evening, in every game. The program hears, stores and says the same of it, but for
// what a game does not tell.
namespace {

using simulator::Kind, simulator::Plan, simulator::Screen;
using testing::DoubleNear, testing::Pointwise;

// The defaults describe a game that tells sectors and finish, so a row names only its exceptions.
// The flags steer both which parts are driven and what is expected of them.
struct Row {
    std::string_view game;
    bool has_practice = true;  // and qualifying, out of a garage
    bool tells_sectors = true;
    bool tells_finish = true;
    bool has_flashback = false;
};
constexpr std::array rows{
    Row{.game = "acc"},
    Row{.game = "ac"},
    Row{.game = "ac_evo"},
    Row{.game = "raceroom"},
    Row{.game = "lmu"},
    Row{.game = "iracing"},
    Row{.game = "f1", .has_flashback = true},
    Row{.game = "ams2"},
    Row{.game = "forza", .has_practice = false, .tells_sectors = false, .tells_finish = false},
};
// gtest finds this by argument type, and PrintToStringParamName() turns its output into the test's
// name. A game must therefore be unique within a list and hold only letters, digits and
// underscores.
void PrintTo(const Row& row, std::ostream* out) { *out << row.game; }

struct Evening : testing::TestWithParam<Row>, CoachedDrive {
    void SetUp() override {
        ASSERT_TRUE(played.connect());
        connect(std::move(*played.active));
    }

    // The game moves before the tick, so the program sees the new moment. Steps are whole: 0.25 s
    // takes three of 0.1 s and ends 0.05 s late. Zero or a negative time takes none.
    void go_on(double seconds) {
        constexpr std::chrono::milliseconds step(100);
        for (double passed = 0; passed < seconds; passed += Seconds(step).count()) {
            played.go_on(Seconds(step).count());
            tick(step);
        }
    }
    // A time that already lies behind gives go_on() a negative number and changes nothing; this
    // cannot turn the clock back.
    void drive_until(double time) { go_on(time - played.time); }
    void drive_to_the_end() { drive_until(played.drive.end()); }

    [[nodiscard]] std::ptrdiff_t heard_of(std::string_view category) const {
        return std::ranges::count(heard, category, &Heard::category);
    }
    [[nodiscard]] std::int64_t sessions() {
        return store.lock()->row<std::int64_t>("SELECT COUNT(*) FROM sessions").value();
    }

    // Those of the last session that count: each with its time, its sectors, and samples of its own alone. At
    // the line the games renew their figures one after the other, so there a few may be of the other lap.
    void expect_laps(const std::vector<double>& times) {
        // LAG() yields 0 before the first sample, so its step is its own distance. A step below
        // -50 is a jump backwards, which counts against the lap unless it falls on the first four
        // samples or the last. In SQLite MIN() of several values is NULL if one of them is, and
        // IFNULL() makes that 0, so a single missing sector counts as having none. The inner join
        // drops a lap without samples, which then shows up as a missing time.
        const auto laps = store.lock()
                              ->rows<double, bool, std::int32_t, std::int32_t, std::int32_t>(R"sql(
            WITH steps AS (
                SELECT lap_id, distance, distance - LAG(distance, 1, 0) OVER lap AS step,
                       ROW_NUMBER() OVER lap AS number, COUNT(*) OVER (PARTITION BY lap_id) AS samples
                FROM samples.telemetry_samples WINDOW lap AS (PARTITION BY lap_id ORDER BY sample_id))
            SELECT lap_time, IFNULL(MIN(sector_1_time, sector_2_time, sector_3_time), 0) > 0, MIN(distance),
                   MAX(distance), SUM(step < -50 AND number > 4 AND number < samples)
            FROM laps JOIN steps USING (lap_id)
            WHERE session_id = (SELECT MAX(session_id) FROM sessions)
                  AND lap_time > 0 AND is_valid AND NOT visited_pit_lane
            GROUP BY lap_id ORDER BY lap_id)sql")
                              .value();
        std::vector<double> stored;
        for (const auto& [time, has_sectors, from, to, falls] : laps) {
            stored.push_back(time);
            EXPECT_EQ(has_sectors, GetParam().tells_sectors) << time;
            // Together with the next check this asks for samples from near the start to near the
            // end: a lap whose first distance is 250 was picked up too late.
            EXPECT_LT(from, 100) << time;
            EXPECT_GT(to, 6900) << time;
            EXPECT_EQ(falls, 0) << time;
        }
        // Pointwise compares the lengths too, so a lap too many or too few also fails here. The
        // margin admits a time cut to whole milliseconds, such as 138.456 for 138.4564.
        EXPECT_THAT(stored, Pointwise(DoubleNear(0.0011), times));
    }

    LogCapture log;
    // GetParam() works in an initialiser because gtest sets the parameter before it builds the
    // fixture.
    LockStep played{GetParam().game, {.kind = Kind::practice, .cars = 4, .runs = {2, 1}}};
};

// The sessions share one store, and expect_laps() looks only at the latest, so it has to run after
// each drive and before the next begins.
TEST_P(Evening, is_a_practice_in_two_runs_a_qualifying_with_one_lap_and_a_race) {
    if (GetParam().has_practice) {
        drive_to_the_end();
        EXPECT_EQ(heard_of("session_intro"), 1) << "the garage begins no other session";
        expect_laps(played.lap_times());
        EXPECT_NEAR(store.lock()->row<double>("SELECT best_lap_time FROM personal_bests").value(),
                    std::ranges::min(played.lap_times()), 0.0011);

        played.begin({.kind = Kind::qualifying, .cars = 4, .runs = {1, 1}, .garage_before_line = true});
        drive_to_the_end();
        EXPECT_EQ(heard_of("session_intro"), 2);
        expect_laps(played.lap_times());
    }

    played.begin({.cars = 4, .laps = 4, .until_green = 40, .formation_lap = true});
    // Counting starts afresh, so the single intro expected here and at the end is that of the
    // race, whether or not two sessions came before.
    heard.clear();
    drive_until(played.drive.at(0).started_at);
    EXPECT_EQ(heard_of("session_intro"), 1) << "on the grid";
    drive_until(played.own_car().finish_time - 1);
    EXPECT_FALSE(queue.lock()->is_closed());
    EXPECT_EQ(heard_of("race_result"), 0);
    // A copy, taken a second before the finish, because the last frame is replaced as the drive
    // goes on while the place is needed at the very end.
    const telemetry::SessionOpponents standings = connection.last_frame.get()->frame->opponents;
    EXPECT_EQ(standings.player_position, played.own_car().position);
    drive_until(played.own_car().finish_time + 4);
    EXPECT_EQ(queue.lock()->is_closed(), GetParam().tells_finish);
    drive_to_the_end();
    expect_laps(played.lap_times());
    EXPECT_GT(store.lock()->row<std::int64_t>("SELECT COUNT(*) FROM personal_bests").value(), 0);
    EXPECT_EQ(heard_of("session_intro"), 1) << "the green light begins no other session";
    EXPECT_EQ(sessions(), GetParam().has_practice ? 3 : 1);
    if (!GetParam().tells_finish) return;
    // An ASSERT, as the result of find() below is dereferenced without a comparison with end().
    ASSERT_EQ(heard_of("race_result"), 1);
    const int place = standings.spoken_position_and_field().position;  // in his class
    const std::string said = std::ranges::find(heard, "race_result", &Heard::category)->text;
    // With four cars P1 cannot be the beginning of P10, so comparing the prefix is enough.
    EXPECT_TRUE(said.starts_with(fmt::format("P{}", place)) || (place == 1 && said.starts_with("You won")))
        << place << ": " << said;
}

TEST_P(Evening, begins_with_a_hello_also_where_a_setup_waits_in_the_garage) {
    if (!names::is_setup_export_game(played.kind)) return;
    // The drive is held at its fifth second while time runs on: asked for 43 s, it answers with
    // the moment at 5 s.
    played.moment_at = [&](double at) { return played.drive.at(std::min(at, 5.0)); };
    go_on(3);
    // Pushed as critical after three seconds, it must still come behind the hello and ahead of the
    // session's intro.
    queue.lock()->push({.key = "session.setup_ready_pits",
                        .priority = coaching::Priority::critical,
                        .expiry_s = 8,
                        .trigger = coaching::Trigger::setup_ready,
                        .category = "setup_export_notification"},
                       connection.session_seconds);
    go_on(40);
    std::vector<std::string> said;
    for (const Heard& line : heard) said.push_back(line.category);
    EXPECT_THAT(said, testing::ElementsAre("tev_intro", "setup_export_notification", "session_intro"));
}

// At a pace of 1.3 his laps take longer: five laps of the leader last about as long as 5 / 1.3 =
// 3.8 of his, so the race ends for him with the fourth.
TEST_P(Evening, may_end_a_lap_behind_the_leader) {
    played.begin({.cars = 4, .laps = 5, .players_pace = 1.3});
    drive_to_the_end();
    ASSERT_EQ(played.lap_times().size(), 4U);
    expect_laps(played.lap_times());
    EXPECT_EQ(heard_of("race_result"), GetParam().tells_finish);
}

TEST_P(Evening, goes_on_behind_a_pause_a_replay_and_a_flashback_and_begins_anew_with_a_restart) {
    constexpr double time_for_a_hello = 40;
    played.begin({.cars = 4, .laps = 3, .until_green = time_for_a_hello});
    const std::vector<double> times = played.lap_times();
    const double lap_s = times[1];
    drive_until(1.5 * lap_s);
    played.screen = Screen::pause;
    go_on(180);
    played.screen = Screen::driving;
    drive_until(1.7 * lap_s);
    played.screen = Screen::replay;
    go_on(30);
    played.screen = Screen::driving;
    drive_until(2.2 * lap_s);
    // Takes the clock from 2.2 back to 1.8 times lap_s, so part of the way is driven twice.
    if (GetParam().has_flashback) played.time -= 0.4 * lap_s;  // over the line
    drive_until(2.9 * lap_s);
    if (!GetParam().has_flashback) expect_laps({times[0], times[1]});
    EXPECT_EQ(sessions(), 1);
    EXPECT_EQ(heard_of("session_intro"), 1);

    played.restart();
    drive_to_the_end();
    expect_laps(played.lap_times());
    EXPECT_EQ(sessions(), 2);
    EXPECT_EQ(heard_of("session_intro"), 2);
    // heard was not cleared at the restart, so a count of one also shows that the race broken off
    // brought no result. The flag compares as 1 or 0.
    EXPECT_EQ(heard_of("race_result"), GetParam().tells_finish);
}

INSTANTIATE_TEST_SUITE_P(, Evening, testing::ValuesIn(rows), testing::PrintToStringParamName());

// A friend drives the second of three stints.
struct SharedEvening : Evening {};

TEST_P(SharedEvening, has_only_his_own_laps) {
    played.begin({.cars = 5, .laps = 11, .seed = 3, .players_pace = 1.03, .stint = 4, .team_mates_stint = 2});
    const auto friend_drives = [&] { return played.drive.at(played.time).team_mate_drives; };
    while (!friend_drives()) go_on(1);
    // Leaves time for lines begun before the change of drivers; only what is said after the clear
    // counts against the silence.
    go_on(20);
    heard.clear();
    while (friend_drives()) go_on(1);
    EXPECT_EQ(heard.size(), 0U);
    drive_to_the_end();
    EXPECT_EQ(sessions(), 1);
    const std::vector<double> all = played.lap_times();
    // Indexes count from 0 over the whole race. Those from 3 to 8 are left out, as the friend's
    // laps and those with stops lie there.
    expect_laps({all[0], all[1], all[2], all[9], all[10]});
    EXPECT_EQ(store.lock()->row<std::int64_t>("SELECT COUNT(*) FROM laps WHERE lap_time > 0").value(), 7)
        << "with those of his stops, but for the lap on which he handed over: its time is not known";
}

INSTANTIATE_TEST_SUITE_P(, SharedEvening, testing::Values(Row{.game = "lmu"}, Row{.game = "iracing"}),
                         testing::PrintToStringParamName());

// By the rain, by the puddles, or by the tyres alone
struct RainyEvening : Evening {};

TEST_P(RainyEvening, does_not_count_when_the_driver_gets_slower) {
    config->coaching.levels["5"].enabled = true;
    double rain = 0;
    // Changes a copy of the moment, not the drive itself. It reads rain at each call, so setting
    // it in the loop is enough to change the weather and the tyres.
    played.moment_at = [&](double at) {
        simulator::Moment moment = played.drive.at(at);
        moment.choices.rain = rain;
        moment.choices.wets = rain > 0;
        return moment;
    };
    // Each pass is a new connection a day later: two dry drives at the same pace, then two on
    // wets, slower by 10 and 15 percent.
    for (const double players_pace : {1.0, 1.0, 1.1, 1.15}) {  // Forza's track has no name on the first
        disconnect();
        clock.advance(std::chrono::hours(24));
        rain = players_pace > 1 ? 3 : 0;
        played.begin({.cars = 2, .laps = 2, .players_pace = players_pace});
        ASSERT_TRUE(played.connect());
        connect(std::move(*played.active));
        drive_to_the_end();
        disconnect();
    }
    EXPECT_EQ(heard_of("improvement"), 0);
    // Shows that the silence was earned: each of the four drives did leave a lap that counts.
    EXPECT_EQ(store.lock()
                  ->row<std::int64_t>("SELECT COUNT(DISTINCT session_id) FROM laps WHERE is_valid AND "
                                      "lap_time > 0 AND NOT visited_pit_lane")
                  .value(),
              4);
}

INSTANTIATE_TEST_SUITE_P(, RainyEvening,
                         testing::Values(Row{.game = "lmu"}, Row{.game = "forza"}, Row{.game = "ac_evo"}),
                         testing::PrintToStringParamName());

}
