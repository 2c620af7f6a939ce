/*
 * Plays made-up races tick by tick and checks what the booth says, when, and from which pool of
 * lines. A test changes the frame, reports events or publishes decisions of the stewards, and then
 * moves the clock with run_until(); what is spoken gathers in `said`, which called(), count() and
 * lead_line() read for the lead speaker. start_race() brings the race under way and empties
 * `said`, and many tests empty it once more, so that their counts begin at the moment they are
 * about. As the wording varies, lines are judged by variant, pool or pattern.
 */
#include "base/log.h"
#include "broadcast/commentary/made_up_race.h"
#include "has_pattern.h"

#include <gmock/gmock.h>

namespace commentary {
namespace {

using Type = telemetry::BroadcastEventType;
using testing::HasSubstr;
using testing::Not;
namespace phases = telemetry::session_phase;

struct Calls : MadeUpRace {
    // For a call that is left out there is no line to look at, so some tests read the reason in
    // the log.
    LogCapture log;

    Calls() { banter = settings::BanterLevel::low; }  // nobody adds to a call

    // Up to the tick before that time, and what happens then is in the tick at that time.
    void run_up_to(std::int32_t ms) {
        // The clock is then set by hand, so that the next tick of 33 ms falls on the very
        // millisecond. For 10'000 the run ends at 9.934 seconds, the clock is put to 9967, and
        // tick() makes it 10'000.
        run_until((ms - 66) / 1000.0);
        clock_ms = ms - 33;
    }
    // One step of 33 ms. It takes the place of the tick() that the base class has, also for
    // run_up_to() and report_at().
    void tick() { run_until((clock_ms + 33) / 1000.0); }
    void report_at(std::int32_t ms, Type type, std::int32_t id) {
        // The event gets the time of the tick that will be the first to see it. That tick isn't
        // run here: the caller does it, after adding places or names to the event if needed.
        run_up_to(ms);
        report(type, id);
        race.frame.broadcast_events.back().time_ms = ms;
    }
    void enter_cars(std::int32_t count) {
        // The whole list is replaced by cars 0 to count - 1 in this order, so gaps, speeds,
        // classes and numbers set before are lost. Call it before changing single cars.
        std::vector<std::int32_t> cars(static_cast<std::size_t>(count));
        std::iota(cars.begin(), cars.end(), 0);
        race.frame.opponents.opponents = cars_in_order(cars).cars;
    }
    // One more, of six cars whose numbers are their ids
    void start_numbered_race() {
        // Going back to the phase before the session and staying there for five seconds lets the
        // booth see a new race begin, even if a test has just ended one. Unlike start_race() this
        // doesn't empty `said`.
        race.frame.session.session_phase = phases::pre_session;
        set_order({0, 1, 2, 3, 4, 5});
        for (std::int32_t id = 0; id < 6; ++id) car(id).car_number = std::to_string(id);
        run_until(now() + 5);
        race.frame.session.session_phase = phases::running;
    }
    // ... and its end, a minute later: they come home every two seconds, and a line lasts as when it is
    // spoken.
    double flag_numbered_race() {
        start_numbered_race();
        run_until(now() + 60);
        said.clear();
        // This stays set behind the return. A test that goes on with another race sets line_lasts
        // back itself.
        line_lasts = std::chrono::seconds(4);
        race.frame.session.session_phase = phases::over;
        const double flag = now();
        // The id is copied into the lambda, as it runs long after the loop is over. Car 5, the
        // last one, is home ten seconds behind the flag.
        for (std::int32_t id = 0; id < 6; ++id) at(flag + 2 * id, [&, id] { car(id).has_finished = true; });
        return flag;
    }
    // What the lead calls, in tenths of a second since `from`
    [[nodiscard]] std::vector<std::string> called(std::int32_t from = 0) const {
        std::vector<std::string> calls;
        // Times are rounded to whole milliseconds first, since a time of 10.4 seconds may be
        // stored as a little less and would be cut to 10.3. Then they are cut to tenths: a line at
        // 109'033 with `from` at 100'000 gives 90 tenths, "9.0".
        for (const Line& line : said)
            if (line.speaker == Speaker::lead)
                calls.push_back(fmt::format(
                    "{:.1f} {}", std::trunc((std::round(line.at * 1000) - from) / 100) / 10, line.variant));
        return calls;
    }
    // The analyst's lines don't count, even if they have the same variant.
    [[nodiscard]] std::size_t count(std::string_view variant) const {
        return static_cast<std::size_t>(std::ranges::count_if(said, [&](const Line& line) {
            return line.speaker == Speaker::lead && line.variant == variant;
        }));
    }
    [[nodiscard]] const Line& lead_line(std::size_t number) const {
        // A number beyond the last line gives this empty one, so that the check fails with a
        // message and nothing is read out of range. It is static because a reference to it is
        // returned.
        static const Line none;
        // Counts down at the lines of the lead alone: 0 is the first of them.
        for (const Line& line : said)
            if (line.speaker == Speaker::lead && number-- == 0) return line;
        return none;
    }
};

TEST_F(Calls, open_a_qualifying_session) {
    telemetry::SessionContext& session = race.frame.session;
    session.session_type = telemetry::session_type::qualifying;
    session.track_temp = std::uint8_t{31};
    session.ambient_temp = std::uint8_t{22};
    session.rain_intensity = 0;
    session.clouds = 0.8F;
    enter_cars(3);
    // The booth has to see the session before it runs, or there is no beginning to tell;
    // open_a_session_only_when_it_begins covers the other case.
    run_until(0.2);
    session.session_phase = phases::running;
    run_until(0.4);
    ASSERT_FALSE(said.empty());
    EXPECT_TRUE(is_from("session_start_quali_track", said[0])) << said[0].text;
    EXPECT_THAT(said[0].text, HasSubstr("Spa-Francorchamps"));
    EXPECT_THAT(said[0].text, HasSubstr("track 31 degrees, air 22 degrees, dry, leaden skies"));
}

TEST_F(Calls, tell_the_weather_at_the_start_without_a_formation_lap) {
    // The rain says dry and the track says wet. The line has to go by the track.
    race.frame.session.rain_intensity = 0;  // but it has rained
    race.frame.session.wetness = 0.8F;
    set_order({0, 1, 2});
    run_until(0.2);
    race.frame.session.session_phase = phases::running;
    run_until(10);
    ASSERT_EQ(count("race_start"), 1);
    const Line& start = *std::ranges::find(said, "race_start", &Line::variant);
    EXPECT_THAT(start.text, HasSubstr("wet conditions"));
    EXPECT_THAT(start.text, testing::Not(HasSubstr("dry")));
}

TEST_F(Calls, tell_a_pass_and_sometimes_the_next_gap) {
    // The two rounds differ by one second of race time, and that alone decides whether the line
    // tells the pass or adds the next gap.
    for (const auto& [time, pool] :
         {std::pair(31'500, "overtake_pass"), std::pair(32'500, "overtake_fact_ahead")}) {
        said.clear();
        start_race();
        enter_cars(10);
        run_until(20);
        car(7).gap_to_front_ms = 800;
        // The clock jumps over the seconds between 20 and the pass without a tick, so that nothing
        // can be said in them. run_up_to() then has next to nothing left to run.
        clock_ms = time - 66;  // before a quiet spell is filled
        report_at(time, Type::Overtake, 7);
        // Car 7 starts as eighth, so the pass is told as ninth to eighth past car 8, which fits
        // the order in the frame.
        race.frame.broadcast_events.back().places = {9, 8};
        race.frame.broadcast_events.back().driver2_name = driver_of(8);
        said.clear();
        tick();
        ASSERT_FALSE(said.empty()) << pool;
        EXPECT_TRUE(is_from(pool, said[0])) << said[0].text;
        clock_ms = 0;  // the race starts again
        race.frame.session.session_phase = phases::pre_session;
    }
    // `said` still holds the lines of the second round, the one with the gap: the 800 ms that car
    // 7 is behind.
    EXPECT_THAT(said.front().text, HasSubstr("0.8 seconds"));
}

TEST_F(Calls, cheer_nobody_who_comes_back_through_a_slower_class) {
    struct Pass {
        std::int32_t by, passed, to;
        bool is_told;
    };
    start_race();
    // Even ids are Hypercars and odd ones LMP2. So 4 past 3 is a pass between classes and stays
    // untold, 4 past 2 is one within a class, and 2 past 1 is again between classes but for first
    // place.
    for (std::int32_t id = 0; id < 6; ++id) car(id).car_class = id % 2 == 0 ? "Hypercar" : "LMP2";
    for (const Pass& pass :
         {Pass{4, 3, 4, false}, {4, 2, 3, true}, {2, 1, 1, true}}) {  // the lead is everybody's
        run_until(now() + 20);
        said.clear();
        report_pass(pass.by, pass.to + 1, pass.to);
        race.frame.broadcast_events.back().driver2_name = driver_of(pass.passed);
        // Five seconds leave room for the call, and the twenty before the next pass keep the
        // rounds apart.
        run_until(now() + 5);
        EXPECT_EQ(count("overtake"), pass.is_told) << pass.passed;
    }
}

TEST_F(Calls, cheer_a_pass_for_the_lead_but_nobody_who_inherits_it) {
    start_race();
    // The pass is reported the same way both times. Only the speed of the car that loses the lead
    // differs: at 40 against 180 it was no fight, so the line is that of a new leader and the
    // analyst adds nothing.
    for (const bool has_spun : {false, true}) {
        run_until(now() + 20);
        said.clear();
        car(0).speed = has_spun ? 40 : 170;
        car(1).speed = 180;
        report_pass(1, 2, 1);
        race.frame.broadcast_events.back().driver2_name = driver_of(0);
        run_until(now() + 5);
        EXPECT_TRUE(is_from(has_spun ? "new_leader" : "overtake_lead_pass", lead_line(0)))
            << lead_line(0).text;
        EXPECT_EQ(said.size(), has_spun ? 1 : 2) << "the analyst applauds";
    }
}

TEST_F(Calls, no_pass_that_was_answered_before_they_could_tell_it) {
    start_race();
    run_until(20);
    // The penalty keeps the booth busy from 20 to 26. The pass comes at 22 and is undone at 24, so
    // it is out of date before anyone is free to tell it.
    line_lasts = std::chrono::seconds(6);
    report(Type::Penalty, 5);
    at(22, [&] {
        report_pass(4, 5, 4);
        race.frame.broadcast_events.back().driver2_name = driver_of(3);
    });
    at(24, [&] { set_order({0, 1, 2, 3, 4, 5}); });
    run_until(50);
    EXPECT_EQ(count("penalty"), 1);
    EXPECT_EQ(count("overtake"), 0);
}

TEST_F(Calls, no_new_leader_who_has_won) {
    start_race();
    run_until(20);
    said.clear();
    line_lasts = std::chrono::seconds(4);
    // Pass, flag and finish are all there in the same tick. Of the two things to say about car 1
    // the win is the one that is told.
    report_pass(1, 2, 1);
    race.frame.session.session_phase = phases::over;
    car(1).has_finished = true;
    run_until(40);
    EXPECT_EQ(count("finisher"), 1);
    EXPECT_EQ(count("overtake"), 0);
}

TEST_F(Calls, join_two_reports_of_one_contact) {
    start_race();
    enter_cars(10);
    run_until(9.9);
    said.clear();
    car(3).lap_distance = 0.5F;
    car(4).lap_distance = 0.504F;  // 30 m on
    car(9).lap_distance = 0.508F;
    // The first report waits for a second one, which comes 0.4 seconds later from close by, and
    // the call then goes out at once with both names. The third comes when the contact has already
    // been told, and is dropped.
    for (const auto& [time, id] : {std::pair(10'000, 3), std::pair(10'400, 4), std::pair(10'900, 9)}) {
        report_at(time, Type::Accident, id);
        tick();
    }
    run_until(14);
    EXPECT_THAT(called(), testing::ElementsAre("10.4 accident"));
    EXPECT_THAT(said[0].text, testing::AllOf(HasSubstr(driver_of(3)), HasSubstr(driver_of(4))));
    EXPECT_TRUE(log.has("[COMMENTARY] accident report for car 9 dropped, its contact was already called"));

    run_until(20);
    // Alone, the report is held back for a full second before it is called: reported at 20, told
    // at 21.
    report(Type::Accident, 8);
    run_until(24);
    EXPECT_EQ(called().back(), "21.0 accident");  // nobody else was in it
}

TEST_F(Calls, tell_the_best_placed_of_the_stops_at_the_back) {
    start_race();
    enter_cars(16);
    run_until(30);
    said.clear();
    // Cars 11, 14 and 10 are in places 12, 15 and 11, all outside the top ten. One call is made
    // for the three, for car 10, though it was reported last.
    for (const std::int32_t id : {11, 14, 10}) report(Type::PitEntry, id);
    run_until(60);
    EXPECT_EQ(count("pit_entry"), 1);
    EXPECT_THAT(said[0].text, HasSubstr(driver_of(10)));
    EXPECT_TRUE(log.has("[COMMENTARY] 2 routine call(s) outside the top 10 dropped, best placed kept"));
}

TEST_F(Calls, follow_the_finish) {
    start_race();
    enter_cars(12);
    // A car is home when its distance falls from near the end of the lap to near its beginning, so
    // they all need a place before the line first.
    for (std::int32_t id = 0; id < 12; ++id) car(id).lap_distance = 0.9F;
    run_until(100);
    said.clear();
    race.frame.session.session_phase = phases::over;
    const std::vector<std::int32_t> at_the_line{1000, 3000, 4000, 5400, 5500, 5600,
                                                5700, 5800, 5900, 6000, 6100, 6200};
    for (std::size_t place = 0; place < at_the_line.size(); ++place) {
        // Every crossing gets a tick of its own, so the booth sees one after the other, even those
        // 100 ms apart.
        run_up_to(100'000 + at_the_line[place]);
        car(static_cast<std::int32_t>(place)).lap_distance = 0.01F;
        tick();
    }
    // From here on the places in the frame are wrong for the result, and car 1 is missing. The
    // booth has to keep the order that it saw at the line, with the names.
    for (std::int32_t id = 0; id < 12; ++id) car(id).race_position = 12 - id;  // on the way to the pits
    std::erase_if(race.frame.opponents.opponents, [](const auto& each) { return each.id == 1; });
    run_up_to(120'000);
    race.frame.session.session_phase = phases::after_session;
    run_until(150);
    // The calls are eight seconds apart, though the first three cars cross within three seconds:
    // what happens meanwhile waits and is not lost.
    EXPECT_THAT(called(100'000),
                testing::ElementsAre("1.0 finisher", "9.0 finisher", "17.0 finisher", "25.0 race_finish",
                                     "33.0 finishing_order", "41.0 finishing_order"));
    EXPECT_TRUE(is_from("race_finish_unknown", lead_line(3))) << lead_line(3).text;
    EXPECT_THAT(lead_line(3).text, HasPattern("DriverB.*DriverC"));  // he has left since
    EXPECT_THAT(lead_line(4).text, HasPattern("DriverD.*DriverE.*DriverF.*DriverG"));
}

TEST_F(Calls, those_behind_the_podium_a_few_at_a_time) {
    report_like_acc(false);
    start_race();
    enter_cars(13);
    run_until(100);
    said.clear();
    race.frame.session.session_phase = phases::over;
    // Twelve of thirteen come home two seconds apart, the twelfth at 22 seconds. When the podium
    // has been told, at 24, all of them can be read out.
    for (std::int32_t id = 0; id < 12; ++id) {  // the last one is a lap away
        car(id).has_finished = true;
        run_until(now() + 2);
    }
    run_until(now() + 60);
    EXPECT_THAT(called(100'000), testing::ElementsAre("0.0 finisher", "8.0 finisher", "16.0 finisher",
                                                      "24.1 finishing_order", "39.1 finishing_order"));
    // One line takes five names at most here: the nine behind the podium are split into five and
    // four, and the second line comes 15 seconds later.
    EXPECT_THAT(lead_line(3).text, HasPattern("DriverD.*DriverE.*DriverF.*DriverG.*DriverH"));
    EXPECT_THAT(lead_line(4).text, HasPattern("DriverI.*DriverJ.*DriverK.*DriverL"));
}

// With him the race is over.
TEST_F(Calls, the_last_one_home_like_all_before_him) {
    report_like_acc(false);
    start_race();
    enter_cars(13);
    run_until(100);
    said.clear();
    race.frame.session.session_phase = phases::over;
    // Eleven are home at the flag and are told in the 70 seconds that follow. The last two come
    // half a second apart, so the thirteenth arrives while the line for the twelfth is spoken.
    for (std::int32_t id = 0; id < 11; ++id) car(id).has_finished = true;
    run_until(170);
    car(11).has_finished = true;
    run_until(170.5);  // he is on air
    car(12).has_finished = true;
    run_until(230);
    EXPECT_EQ(count("race_finish"), 1);
    const auto result = std::ranges::find(said, "race_finish", &Line::variant);
    // Only the lines in front of the result are searched: car 12 has to be named before it, not in
    // it or after it.
    EXPECT_TRUE(std::any_of(said.begin(), result, [&](const Line& line) {
        return line.text.find(driver_of(12)) != std::string::npos;
    })) << "the result closes the race";
    // Each of the two is named by the lead once. A second time would mean that he was told both as
    // he came home and in a list.
    for (const std::int32_t id : {11, 12})
        EXPECT_EQ(std::ranges::count_if(said,
                                        [&](const Line& line) {
                                            return line.speaker == Speaker::lead
                                                   && line.text.find(driver_of(id)) != std::string::npos;
                                        }),
                  1);
}

TEST_F(Calls, the_result_also_behind_a_replay) {
    start_race();
    run_until(100);
    race.frame.session.session_phase = phases::over;
    for (overlays::Car& each : race.frame.opponents.opponents) each.has_finished = true;
    run_until(101);
    said.clear();
    race.frame.session.session_phase = phases::after_session;
    tick();
    // The session ends just before the replay starts. In the 30 seconds of the replay the result
    // is held back, in the next 30 it is given, and the count shows that it comes once.
    for (const bool plays : {true, false}) {
        race.spectator.set(telemetry::SpectatorState{.is_replay_playing = plays});
        run_until(now() + 30);
    }
    EXPECT_EQ(count("race_finish"), 1);
}

TEST_F(Calls, what_the_stewards_decide_before_and_during_a_replay) {
    start_race();
    for (const std::int32_t id : {2, 3}) car(id).car_number = std::to_string(id);
    run_until(20);
    calls.penalty_published({.id = "a", .race_number = "2", .command = "drive_through"});
    run_until(22);
    // Published one second before the replay, this decision has no time to be told. It has to wait
    // until the pictures are live again.
    calls.penalty_published({.id = "b", .race_number = "3", .command = "drive_through"});
    run_until(23);
    race.spectator.set(telemetry::SpectatorState{.is_replay_playing = true});
    run_until(35);
    // An id of "withdrawn-" and another id takes back that decision, whatever the command says. It
    // is told with a variant of its own and not as a penalty.
    calls.penalty_published({.id = "withdrawn-a", .race_number = "2", .command = "warning"});
    run_until(50);
    EXPECT_EQ(count("penalty"), 1);
    race.spectator.set(telemetry::SpectatorState{.is_replay_playing = false});
    run_until(80);
    EXPECT_EQ(count("penalty"), 2);
    EXPECT_EQ(count("penalty_withdrawn"), 1);
}

TEST_F(Calls, the_podium_also_behind_a_replay_of_the_finish) {
    start_race();
    run_until(100);
    race.frame.session.session_phase = phases::over;
    run_until(110);
    said.clear();
    for (const std::int32_t id : {0, 1, 2}) car(id).has_finished = true;
    run_until(112);
    // The replay starts two seconds behind the finish, when there is no time for three calls yet.
    // Those that are left have to follow in the twenty seconds after it, in the order of the
    // places.
    for (const bool plays : {true, false}) {
        race.spectator.set(telemetry::SpectatorState{.is_replay_playing = plays});
        run_until(now() + 10);
    }
    run_until(now() + 10);
    ASSERT_EQ(count("finisher"), 3);
    for (const std::int32_t id : {0, 1, 2})
        EXPECT_THAT(lead_line(static_cast<std::size_t>(id)).text, HasSubstr(driver_of(id)));
}

// The leader's lap is counted a tick late: meanwhile he seems to be last.
TEST_F(Calls, name_one_winner_of_a_close_finish) {
    start_race();
    set_order({0, 1, 2});
    for (std::int32_t id = 0; id < 3; ++id) car(id).lap_distance = 0.99F;
    run_until(20);
    said.clear();
    race.frame.session.session_phase = phases::over;
    // One row for each crossing, one column for each car. In the tick in which car 0 crosses the
    // line as the winner, the game shows it third and car 1 first; with the next row the places
    // are right.
    const std::vector<std::vector<std::int32_t>> places{{3, 1, 2}, {1, 2, 3}, {1, 2, 3}};
    for (std::int32_t id = 0; id < 3; ++id) {
        car(id).lap_distance = 0.001F;
        for (std::int32_t each = 0; each < 3; ++each)
            car(each).race_position = places[static_cast<std::size_t>(id)][static_cast<std::size_t>(each)];
        tick();
    }
    run_until(60);
    // Car 1 was shown first for a tick but finished as second. The comma in the pattern below
    // keeps P1 from matching P10 and the like.
    EXPECT_TRUE(log.has("car 1 finished in P2"));
    EXPECT_TRUE(log.has("car 2 finished in P3"));
    EXPECT_EQ(log.count("finished in P1,"), 1);
}

TEST_F(Calls, begin_again_with_a_restarted_race) {
    enter_cars(6);
    // Runs a phase before the start, in which the game shows no clock.
    const auto on_the_grid = [&](std::uint8_t phase, double for_s) {
        shows_clock = false;
        race.frame.session.session_phase = phase;
        run_until(now() + for_s);
    };
    // The clock comes up a moment behind the phase and begins at zero, so times given to
    // run_until() after this count from the start of the race.
    const auto green = [&] {
        race.frame.session.session_phase = phases::running;
        run_until(now() + 0.1);  // the clock comes a moment later
        shows_clock = true;
        clock_ms = 0;
    };
    on_the_grid(phases::pre_formation, 10);
    on_the_grid(phases::formation_lap, 20);
    green();
    EXPECT_THAT(called(), testing::ElementsAre(HasSubstr("starting_grid"), HasSubstr("formation_lap")));
    run_until(20);
    EXPECT_EQ(count("race_start"), 1);
    // This event stays in the frame through the restart. The second race must not take it for a
    // new accident.
    report(Type::Accident, 3);
    run_until(26);
    EXPECT_EQ(count("accident"), 1);

    // A race that runs goes back to the formation lap, which makes it a new one: grid and start
    // are told again.
    on_the_grid(phases::formation_lap, 4);
    EXPECT_EQ(count("starting_grid"), 2);
    green();
    run_until(30);
    EXPECT_EQ(count("race_start"), 2);
    EXPECT_EQ(count("accident"), 1);  // the game still lists it
}

TEST_F(Calls, say_which_stop_serves_the_stewards_penalty) {
    start_race();
    run_until(20);
    // The number may come with a # in front. No car has the number 12 yet: car 2 gets it seven
    // seconds of race time later at the earliest, and the decision has to wait for it.
    calls.penalty_published({.id = "a", .race_number = "#12", .command = "drive_through"});
    calls.penalty_published({.id = "b", .race_number = "12", .command = "time_5"});  // he has one to serve
    calls.penalty_published({.id = "c", .race_number = "99", .command = "disqualified"});
    // The answer repeats "a" and adds "d", which is 20 seconds old by the server's own clock.
    // Neither makes a call, so out of five entries a single penalty is told.
    calls.penalties_polled(
        {.penalties = {{.id = "a", .ts_ms = 50'000, .race_number = "12", .command = "stop_go_10"},
                       {.id = "d", .ts_ms = 30'000, .race_number = "12", .command = "stop_go_10"}},
         .server_ts_ms = 50'000},
        race.clock.now());  // one is known, one is old
    // One stop: thirty seconds from pit entry to pit exit and then thirty on the track, so the
    // lines of two stops can't mix.
    const auto stop = [&](double at) {
        run_until(at);
        car(2).pit_status = telemetry::CarLocation::PitEntry;
        report(Type::PitEntry, 2);
        run_until(at + 30);
        car(2).pit_status = telemetry::CarLocation::OnTrack;
        report(Type::PitExit, 2);
        run_until(at + 60);
    };
    car(2).car_number = "12";
    run_until(40);
    ASSERT_EQ(count("penalty"), 1);
    said.clear();
    stop(50);
    // The penalty was served at the first stop. The second is an ordinary one, and nobody may
    // speak of the drive-through again.
    stop(150);
    EXPECT_TRUE(is_from("pit_entry_penalty", lead_line(0))) << lead_line(0).text;
    EXPECT_TRUE(is_from("pit_exit_penalty", lead_line(1))) << lead_line(1).text;
    EXPECT_EQ(count("pit_exit"), 2);
    const auto speaks_of_it = [](const Line& line) {
        return line.at > 150 && line.text.find("drive-through") != line.text.npos;
    };
    EXPECT_TRUE(std::ranges::none_of(said, speaks_of_it));
}

TEST_F(Calls, a_time_penalty_once_that_two_stewards_give) {
    start_race();
    car(2).car_number = "12";
    run_until(20);
    // Two decisions with different ids but the same car and penalty, three seconds apart, count as
    // one. The third, more than half a minute later, is a new one.
    for (const char* id : {"a", "b"}) {
        calls.penalty_published({.id = id, .race_number = "12", .command = "time_5"});
        run_until(now() + 3);
    }
    run_until(60);
    EXPECT_EQ(count("penalty"), 1);
    calls.penalty_published({.id = "c", .race_number = "12", .command = "time_5"});
    run_until(80);
    EXPECT_EQ(count("penalty"), 2);
}

TEST_F(Calls, no_penalty_for_a_number_that_several_cars_have) {
    start_race();
    run_until(20);
    // With two cars of this number nobody can tell whom the decision is for, so none is called.
    // Once car 3 has its own number, the new decision is told; a count of one shows that the old
    // one isn't brought up again.
    car(2).car_number = car(3).car_number = "2";
    calls.penalty_published({.id = "a", .race_number = "2", .command = "drive_through"});
    run_until(40);
    EXPECT_EQ(count("penalty"), 0);
    car(3).car_number = "3";
    calls.penalty_published({.id = "b", .race_number = "2", .command = "drive_through"});
    run_until(60);
    EXPECT_EQ(count("penalty"), 1);
}

TEST_F(Calls, tell_of_a_safety_car_and_praise_nobody_behind_it) {
    // The same story is played with the safety car of the game and with the virtual one of the
    // stewards; these two switch them on and off.
    const auto stewards_car = [&](bool is_out) {
        race.safety_car.with(
            [&](overlays::VirtualSafetyCar& car) { is_out ? car.start_vsc({}, 1) : void(car.stop_vsc(2)); });
    };
    const auto games_car = [&](bool is_out) {
        race.frame.session.safety_car_status =
            is_out ? telemetry::safety_car::full : telemetry::safety_car::none;
    };
    for (const bool is_virtual : {false, true}) {
        SCOPED_TRACE(is_virtual);
        const auto send_out = [&](bool is_out) { is_virtual ? stewards_car(is_out) : games_car(is_out); };
        start_race();
        run_until(20);
        // Gaps of four seconds are no fight, and the leader has been in the picture long enough to
        // be told before `said` is emptied.
        for (const std::int32_t id : {2, 3, 4}) car(id).gap_to_front_ms = 4000;
        race.frame.opponents.focused_car_id = 0;
        run_until(40);
        said.clear();
        send_out(true);
        run_until(41);  // nobody stops for the blink of an eye
        send_out(false);
        run_until(45);
        EXPECT_EQ(count("safety_car"), 0);
        send_out(true);
        // Half a second would be a battle in a free race. Here it comes from the safety car, so
        // neither these gaps nor the pass at 60 may be told as a fight.
        for (const std::int32_t id : {2, 3, 4}) car(id).gap_to_front_ms = 500;  // they close up
        run_until(60);
        report_pass(3, 4, 3);
        run_until(200);
        ASSERT_EQ(count("safety_car"), 1);
        EXPECT_TRUE(is_from("safety_car", lead_line(0))) << lead_line(0).text;
        EXPECT_EQ(lead_line(0).text.find("virtual") != std::string::npos, is_virtual) << lead_line(0).text;
        EXPECT_EQ(count("overtake"), 0);
        EXPECT_EQ(count("leader_on_camera"), 0);
        // 155 seconds of driving behind it are not to be filled with talk.
        EXPECT_LE(called().size(), 5U) << "now and then a word is enough";
        for (const Line& line : said)
            EXPECT_FALSE(is_from("battle", line) || is_from("fight", line)) << line.text;

        said.clear();
        send_out(false);
        run_until(215);
        ASSERT_EQ(count("safety_car"), 1);
        EXPECT_TRUE(is_from("safety_car_over", lead_line(0))) << lead_line(0).text;
        // Racing again, the pass is worth a call, but the gaps are still small because of the
        // safety car and not because anybody has caught up.
        report_pass(3, 4, 3);
        run_until(260);
        EXPECT_EQ(count("overtake"), 1);
        for (const Line& line : said)
            EXPECT_FALSE(is_from("battle", line)) << "nobody had to fight for that: " << line.text;
        // The events are cleared as well, so that the passes of the first round are not in the
        // frame when the second one starts.
        clock_ms = 0;  // the race starts again
        race.frame.session.session_phase = phases::pre_session;
        race.frame.broadcast_events.clear();
        said.clear();
    }
}

TEST_F(Calls, tell_now_and_then_where_a_climber_came_from) {
    // The fixture sets the banter to low, at which the analyst wouldn't reply.
    banter = settings::BanterLevel::high;
    start_race();
    enter_cars(12);
    run_until(60);
    // Ten passes, from twelfth to second, twenty seconds apart. In these 200 seconds the analyst
    // tells the climb twice, with about two minutes in between.
    for (std::int32_t place = 12; place > 2; --place) {
        report_pass(11, place, place - 1);
        run_until(now() + 20);
    }
    std::vector<double> told;
    for (const Line& line : said)
        if (line.speaker == Speaker::analyst && is_from("comeback_reply", line)) told.push_back(line.at);
    ASSERT_EQ(told.size(), 2U);
    EXPECT_GE(told[1] - told[0], 119);
}

TEST_F(Calls, tell_when_the_safety_car_comes_in) {
    telemetry::SessionContext& session = race.frame.session;
    start_race();
    run_until(20);
    session.safety_car_status = telemetry::safety_car::full;
    run_until(60);
    EXPECT_EQ(count("safety_car"), 1) << "this game has no rule for the pit lane";
    // The safety car stays out in the frame all the time. That it comes in is read from the rule
    // for the pit lane, which is there and then gone again.
    session.pit_lane = telemetry::PitLaneRule::Open;
    run_until(100);
    said.clear();
    session.pit_lane.reset();
    run_until(140);
    ASSERT_EQ(count("safety_car"), 1);
    EXPECT_TRUE(is_from("safety_car_comes_in", lead_line(0))) << lead_line(0).text;
}

TEST_F(Calls, tell_of_no_safety_car_where_yellow_flags_look_like_one) {
    // In RaceRoom the safety car of the frame isn't believed, neither for a call nor for a topic
    // in a quiet spell. One that the stewards send out counts all the same.
    race.tick.game = names::GameKind::RaceRoom;
    start_race();
    run_until(20);
    race.frame.session.safety_car_status = telemetry::safety_car::full;
    run_until(200);
    EXPECT_EQ(count("safety_car"), 0);
    for (const Line& line : said) EXPECT_FALSE(is_from("evergreen_safety_car", line)) << line.text;
    race.safety_car.with([&](overlays::VirtualSafetyCar& car) { car.start_vsc({}, 1); });
    run_until(210);
    EXPECT_EQ(count("safety_car"), 1) << "the stewards' own";
}

TEST_F(Calls, tell_of_rain_that_begins_grows_and_ends) {
    auto& rain = race.frame.session.rain_intensity;
    start_race();
    // Sets the rain, lets it last, and gives the pool of the first rain line since. Empty means
    // that nothing was said, and a line from another pool comes back as its text, so that the
    // failed check shows it.
    const auto told_of = [&](std::int32_t level, double seconds) {
        said.clear();
        rain = level;
        run_until(now() + seconds);
        const auto line = std::ranges::find(said, "rain", &Line::variant);
        if (line == said.end()) return std::string();
        for (const char* pool : {"rain_begins", "rain_gets_heavier", "rain_ends"})
            if (is_from(pool, *line)) return std::string(pool);
        return line->text;
    };
    EXPECT_EQ(told_of(0, 30), "") << "it has been dry";
    // The same level needs to last: 15 seconds are too short, 40 below are enough.
    EXPECT_EQ(told_of(2, 15), "") << "a few drops";
    EXPECT_EQ(told_of(0, 30), "");
    EXPECT_EQ(told_of(2, 40), "rain_begins");
    EXPECT_EQ(told_of(3, 40), "");
    EXPECT_EQ(told_of(4, 40), "rain_gets_heavier");
    // Two steps in one check: the rain eases off for 40 seconds and comes back, and neither may
    // give a line, so both strings have to be empty.
    EXPECT_EQ(told_of(2, 40) + told_of(4, 40), "") << "in one shower, once is enough";
    // 200 seconds at the lower level are long enough for the next rise to be news.
    EXPECT_EQ(told_of(2, 200), "");
    EXPECT_EQ(told_of(4, 40), "rain_gets_heavier") << "it had eased off for long";
    EXPECT_EQ(told_of(0, 40), "rain_ends");
    rain.reset();
    run_until(now() + 40);
    // told_of() hasn't run since the rain ended, so the one line is still that of the end. An
    // empty value is not taken as dry weather.
    EXPECT_EQ(count("rain"), 1) << "the game tells nothing any more";
}

TEST_F(Calls, tell_of_showers_now_and_then_and_of_rain_at_once_however_it_swings) {
    auto& rain = race.frame.session.rain_intensity;
    rain = 0;
    start_race();
    run_until(20);
    const auto calls_of = [&](std::array<std::int32_t, 2> levels, double seconds) {
        said.clear();
        // The time is looked at once per pair of levels, so the last pair may run a little past
        // the four minutes.
        for (const double end = now() + 240; now() < end;)
            for (const std::int32_t level : levels) {
                rain = level;
                run_until(now() + seconds);
            }
        return count("rain");
    };
    // Dry and wet in turns, 25 seconds each, would give a call at every change; two in four
    // minutes are left.
    EXPECT_EQ(calls_of({2, 0}, 25), 2);
    rain = 0;
    run_until(now() + 240);
    // Between 2 and 4 it rains without a break, so the swinging must not keep the one call from
    // coming.
    EXPECT_EQ(calls_of({2, 4}, 10), 1);
}

TEST_F(Calls, praise_nobody_who_is_disqualified) {
    start_race();
    run_until(20);
    car(4).car_number = "12";
    calls.penalty_published({.id = "a", .race_number = "12", .command = "disqualified"});
    run_until(40);
    ASSERT_EQ(count("penalty"), 1);
    said.clear();
    // Four things that would each be told of another driver: he passes, he is passed, he sets the
    // best lap, he comes in to stop. The accident below is told even of him.
    report_pass(4, 5, 4);
    run_until(60);
    report_pass(3, 5, 4);
    race.frame.broadcast_events.back().driver2_name = driver_of(4);
    run_until(70);
    report_best_lap(4, 40'000);
    run_until(72);
    report(Type::PitEntry, 4);
    run_until(75);
    EXPECT_EQ(count("overtake") + count("fastest_lap") + count("pit_entry"), 0);
    report(Type::Accident, 4);
    run_until(80);
    EXPECT_EQ(count("accident"), 1);
    EXPECT_THAT(calls.disqualified(), testing::Optional(testing::ElementsAre(4)));
}

TEST_F(Calls, know_who_is_disqualified_by_his_name_where_numbers_do_not_tell) {
    start_race();
    run_until(20);
    car(3).car_number = car(4).car_number = "12";
    // The number of a decision may hold a name instead. Car 3 is found by its name although it
    // shares its number, while "12" fits two cars and the empty one none.
    for (const std::string& race_number : {driver_of(2), driver_of(3), std::string("12"), std::string()})
        calls.penalty_published(
            {.id = "of " + race_number, .race_number = race_number, .command = "disqualified"});
    run_until(30);
    EXPECT_THAT(calls.disqualified(), testing::Optional(testing::ElementsAre(2, 3)));
}

// The program starts anew, or the game comes back: the room remembers the whole evening.
TEST_F(Calls, remember_who_is_disqualified_behind_a_gap) {
    start_race();
    for (const std::int32_t id : {2, 3, 4}) car(id).car_number = std::to_string(id);
    run_until(200);
    // The race has run for 200 seconds. By the server's clock "a" is 100 seconds old and falls
    // into it, "b" is 300 seconds old and was before its start.
    calls.penalties_polled(
        {.penalties = {{.id = "a", .ts_ms = 900'000, .race_number = "2", .command = "disqualified"},
                       {.id = "b", .ts_ms = 700'000, .race_number = "3", .command = "disqualified"}},
         .server_ts_ms = 1'000'000},
        race.clock.now());
    // This one comes in live and is news. "a" is learned from the list: the car is out, but nobody
    // calls it.
    calls.penalty_published({.id = "c", .race_number = "4", .command = "disqualified"});
    run_until(230);
    EXPECT_THAT(calls.disqualified(), testing::Optional(testing::ElementsAre(2, 4)))
        << "the other was in a session before";
    EXPECT_EQ(count("penalty"), 1) << "only one is news";

    // Time begins anew for the booth, but the session is the same, so the verdicts are kept and
    // not told a second time.
    race.tick.now = 0;
    run_until(260);
    EXPECT_THAT(calls.disqualified(), testing::Optional(testing::ElementsAre(2, 4)));
    EXPECT_EQ(count("penalty"), 1);

    // The number has to be seen before it can change, hence the tick. A new one means another
    // session, and the verdicts end with the old.
    race.frame.signs.session = 1;
    tick();
    race.frame.signs.session = 2;
    run_until(280);
    EXPECT_THAT(calls.disqualified(), testing::Optional(testing::IsEmpty()));
}

TEST_F(Calls, forget_a_disqualification_that_is_withdrawn) {
    start_race();
    for (const std::int32_t id : {2, 3}) car(id).car_number = std::to_string(id);
    run_until(200);
    // Publishes for car 2 and gives who is out five seconds later. {-1} stands for no answer, so
    // that it can't be mistaken for an empty set.
    const auto publish = [&](const char* id, const char* command) {
        calls.penalty_published({.id = id, .race_number = "2", .command = command});
        run_until(now() + 5);
        return calls.disqualified().value_or(std::set<std::int32_t>{-1});
    };
    using testing::ElementsAre, testing::IsEmpty;
    EXPECT_THAT(publish("a", "disqualified"), ElementsAre(2));
    EXPECT_THAT(publish("b", "disqualified"), ElementsAre(2));
    // Two stewards have disqualified him. Taking back one decision changes nothing and is not
    // told; with the second he is back in the race, and that is told.
    EXPECT_THAT(publish("withdrawn-a", "warning"), ElementsAre(2)) << "the other steward's stands";
    EXPECT_EQ(count("penalty_withdrawn"), 0);
    EXPECT_THAT(publish("withdrawn-b", "warning"), IsEmpty());
    EXPECT_EQ(count("penalty_withdrawn"), 1);

    // A page that is loaded anew asks for the whole evening, as does a program that has just started.
    const auto polled = [](std::string id, std::int64_t ts_ms, std::string race_number, std::string command) {
        return broadcast::PenaltyEvent{.id = std::move(id),
                                       .ts_ms = ts_ms,
                                       .race_number = std::move(race_number),
                                       .command = std::move(command)};
    };
    run_until(240);
    // The list holds decisions together with their withdrawals, all from within this race. Read as
    // a whole it leaves nobody out, neither car 2 nor car 3.
    calls.penalties_polled(
        {.penalties = {polled("a", 960'000, "2", "disqualified"), polled("c", 960'000, "3", "disqualified"),
                       polled("withdrawn-a", 970'000, "2", "warning"),
                       polled("withdrawn-c", 970'000, "3", "warning")},
         .server_ts_ms = 1'000'000},
        race.clock.now());
    run_until(250);
    EXPECT_THAT(calls.disqualified(), testing::Optional(IsEmpty()));
    // The withdrawal belongs to an id, not to the car: a decision with a new id counts again.
    EXPECT_THAT(publish("d", "disqualified"), ElementsAre(2)) << "given again";
}

TEST_F(Calls, know_who_had_a_penalty_to_serve_before_the_program_started) {
    start_race();
    for (const std::int32_t id : {2, 3}) car(id).car_number = std::to_string(id);
    run_until(400);
    // The race is 400 seconds old. "a" was given 60 seconds ago and is taken as still to be
    // served; "b", 300 seconds ago, also falls into this race but is too long past for that.
    const broadcast::PollResponse answer{
        .penalties = {{.id = "a", .ts_ms = 940'000, .race_number = "2", .command = "drive_through"},
                      {.id = "b", .ts_ms = 700'000, .race_number = "3", .command = "drive_through"}},
        .server_ts_ms = 1'000'000};
    calls.penalties_polled(answer, race.clock.now());
    run_until(410);
    EXPECT_EQ(count("penalty"), 0) << "it is no news";
    said.clear();
    // The second value is the plan for when to go on: each stop begins when the one before is
    // over, the first at 410.
    for (const auto& [id, at] : {std::pair(2, 420.0), std::pair(2, 500.0), std::pair(3, 580.0)}) {
        car(id).pit_status = telemetry::CarLocation::PitEntry;
        report(Type::PitEntry, id);
        run_until(at + 10);
        // The same list comes again behind every stop, as it does when it is polled. It must not
        // bring back the penalty that car 2 has just served, so its second stop is an ordinary
        // one.
        calls.penalties_polled(answer, race.clock.now());
        car(id).pit_status = telemetry::CarLocation::OnTrack;
        run_until(at + 60);
    }
    ASSERT_EQ(count("pit_entry"), 3);
    EXPECT_TRUE(is_from("pit_entry_penalty", lead_line(0))) << lead_line(0).text;
    EXPECT_FALSE(is_from("pit_entry_penalty", lead_line(1))) << lead_line(1).text;
    EXPECT_FALSE(is_from("pit_entry_penalty", lead_line(2))) << lead_line(2).text;
}

// Race control decides when it has seen the pictures: often with the next race on its grid.
TEST_F(Calls, forget_a_verdict_in_the_next_race_and_in_another_game) {
    start_race();
    car(2).car_number = "2";
    run_until(200);
    calls.penalty_published({.id = "a", .race_number = "2", .command = "disqualified"});
    run_until(210);
    EXPECT_THAT(calls.disqualified(), testing::Optional(testing::ElementsAre(2)));
    // Another game and a clock from zero: unlike the clock alone, this ends the verdicts.
    race.tick.game = names::GameKind::LMU;
    race.tick.now = 0;
    run_until(215);
    EXPECT_THAT(calls.disqualified(), testing::Optional(testing::IsEmpty()));

    race.frame.signs.session = 2;
    clock_ms = -33;
    // The decision arrives before the first tick of the new session, so it belongs to the one
    // before and is dropped when the change is seen.
    calls.penalty_published({.id = "b", .race_number = "2", .command = "disqualified"});
    run_until(1);
    EXPECT_THAT(calls.disqualified(), testing::Optional(testing::IsEmpty()));

    // In some games the clock already runs on the grid.
    race.frame.signs.session = 3;
    race.frame.session.session_phase = phases::starting;
    clock_ms = -33;
    run_until(20);
    said.clear();
    // On the grid the race hasn't begun, though its clock shows 20 seconds. The decision is for
    // the race before.
    calls.penalty_published({.id = "c", .race_number = "2", .command = "disqualified"});
    run_until(40);
    race.frame.session.session_phase = phases::running;
    run_until(60);
    // The list brings "c" once more, now that the race runs. It is 30 seconds old at 60 on the
    // clock, so it was given at 30, ten seconds before the start, and still doesn't count.
    calls.penalties_polled(
        {.penalties = {{.id = "c", .ts_ms = 970'000, .race_number = "2", .command = "disqualified"}},
         .server_ts_ms = 1'000'000},
        race.clock.now());
    run_until(65);
    EXPECT_THAT(calls.disqualified(), testing::Optional(testing::IsEmpty()));
    EXPECT_EQ(count("penalty"), 0) << "nobody is out of a race that has not begun";
    calls.penalty_published({.id = "d", .race_number = "2", .command = "disqualified"});
    run_until(70);
    EXPECT_THAT(calls.disqualified(), testing::Optional(testing::ElementsAre(2)));
}

TEST_F(Calls, the_podium_before_a_lapped_car) {
    start_race();
    enter_cars(30);
    run_until(100);
    said.clear();
    race.frame.session.session_phase = phases::over;
    // Car 28 is a lap down and crosses second. With nine seconds between them each could have a
    // call, yet the line behind the winner's is for car 1.
    for (const std::int32_t id : {0, 28, 1, 2}) {
        car(id).has_finished = true;
        run_until(now() + 9);
    }
    for (std::int32_t id = 3; id < 28; ++id) {
        car(id).has_finished = true;
        run_until(now() + 2);
    }
    run_until(now() + 60);
    EXPECT_THAT(lead_line(1).text, HasSubstr(driver_of(1)));
    // Car 28 is DriverAC, a lapped car that isn't worth a word. Car 22, DriverW, shows that not
    // everybody in a big field is read out; no other name of these thirty contains his.
    for (const std::int32_t id : {22, 28})
        EXPECT_TRUE(std::ranges::none_of(said, [&](const Line& line) {
            return line.text.find(driver_of(id)) != std::string::npos;
        })) << id;
}

TEST_F(Calls, follow_the_picture) {
    auto& shown = race.frame.opponents.focused_car_id;
    race.frame.session.session_phase = phases::pre_formation;
    set_order({0, 1, 2});
    run_until(20);
    // In the phase before the formation lap a car that is shown gets a word about its place on the
    // grid, at 24 seconds here, four after the picture changed.
    shown = 1;
    run_until(40);
    EXPECT_THAT(called(), testing::ElementsAre("0.0 starting_grid", "24.0 grid_walk"));
    EXPECT_THAT(said.back().text, testing::AllOf(HasSubstr(driver_of(1)), HasSubstr("second")));

    race.frame.session.session_phase = phases::running;
    run_until(60);
    // The leader comes into the picture at 60, at 110 and at 245 seconds. The second time is too
    // soon after the first, the third isn't, which makes two calls.
    shown = 0;
    run_until(100);
    shown = 1;
    run_until(110);
    shown = 0;  // again, but too early for another call
    run_until(230);
    shown = 1;
    run_until(245);
    shown = 0;
    run_until(260);
    EXPECT_EQ(count("leader_on_camera"), 2);
}

TEST_F(Calls, begin_with_the_start_even_if_the_leader_is_shown) {
    set_order({0, 1, 2});
    race.frame.opponents.focused_car_id = 0;
    // Before the start there is no clock. With the green light it begins at zero, and the leader
    // has been in the picture all along, so both calls would be possible at once.
    shows_clock = false;
    run_until(20);
    said.clear();
    race.frame.session.session_phase = phases::running;
    shows_clock = true;
    clock_ms = 0;
    run_until(10);
    ASSERT_FALSE(said.empty());
    EXPECT_EQ(said.front().variant, "race_start");
}

TEST_F(Calls, a_disqualification_by_the_game) {
    start_race();
    run_until(20);
    report(Type::Penalty, 3);
    // report() has just added the event, and the flag is put on it before a tick has seen it.
    race.frame.broadcast_events.back().is_disqualification = true;
    run_until(25);
    EXPECT_TRUE(is_from("penalty_dq", lead_line(0)) || is_from("penalty_dq_race", lead_line(0)))
        << lead_line(0).text;
}

TEST_F(Calls, are_few_in_practice) {
    race.frame.session.session_type = telemetry::session_type::practice;
    start_race();
    run_until(20);
    // A pass, a penalty and a stop are passed over in practice. The accident is told after its
    // second of waiting, and the best lap, 107'203 ms, as 1:47.2.
    report_pass(2, 3, 2);
    for (const Type type : {Type::Penalty, Type::PitEntry, Type::Accident}) report(type, 2);
    run_until(30);
    report_best_lap(2, 107'203);
    run_until(60);
    EXPECT_THAT(called(), testing::ElementsAre("21.0 accident", "30.0 fastest_lap"));
    EXPECT_THAT(lead_line(1).text, HasSubstr("1:47.2"));
}

TEST_F(Calls, the_fastest_lap_from_the_second_one_on) {
    start_race();
    run_until(110);
    // The first best lap of the race is beaten by nearly everybody and isn't told. The one at 210
    // seconds is.
    report_best_lap(0, 108'000);
    run_until(210);
    report_best_lap(0, 100'000);
    run_until(215);
    EXPECT_EQ(count("fastest_lap"), 1);
}

TEST_F(Calls, who_is_faster_still_a_moment_later) {
    banter = settings::BanterLevel::high;
    race.frame.session.session_type = telemetry::session_type::qualifying;
    start_race();
    run_until(150);
    report_best_lap(0, 100'000);
    run_until(152);
    report_best_lap(1, 99'990);
    run_until(153);
    report_best_lap(2, 99'980);
    // Whatever was said of the first lap is thrown away here, so only what follows the third is
    // judged.
    said.clear();
    run_until(180);
    // Car 1 was the fastest for one second, too short for a call. When the lead gets to it, car 2
    // holds the time, and car 1 is left for the analyst to mention.
    ASSERT_EQ(count("fastest_lap"), 1) << "the last name that the viewers hear is that of the fastest";
    EXPECT_THAT(said.front().text, HasSubstr(driver_of(2)));
    ASSERT_GT(said.size(), 1);
    EXPECT_THAT(said[1].text, HasSubstr(driver_of(1))) << "he has lost it, though nobody had called his lap";
}

TEST_F(Calls, a_faster_lap_never_with_the_time_that_it_has_beaten) {
    race.frame.session.session_type = telemetry::session_type::qualifying;
    start_race();
    // To a tenth both laps are 2:20.0, and the second would be told with the time that it has
    // beaten. So it gets its thousandths.
    for (const auto& [car, lap_ms, told] : {std::tuple(0, 140'029, "2:20.0"), {1, 140'017, "2:20.017"}}) {
        run_until(now() + 250);
        said.clear();
        report_best_lap(car, lap_ms);
        run_until(now() + 5);
        // Without the word boundary 2:20.0 would also match 2:20.029.
        EXPECT_THAT(lead_line(0).text, HasPattern(fmt::format("{}\\b", told)));
    }
}

TEST_F(Calls, the_last_lap_once_and_no_fastest_lap_at_the_flag) {
    race.frame.session.total_race_laps = 5;
    start_race();
    run_until(200);
    EXPECT_EQ(count("last_lap"), 0);
    // The race has five laps, so the last one begins when the lap number is 5. The best lap set on
    // it is not told any more, as the finish is near.
    for (overlays::Car& each : race.frame.opponents.opponents) each.lap_number = 5;
    run_until(260);
    report_best_lap(0, 100'000);
    run_until(300);
    EXPECT_EQ(count("last_lap"), 1);
    EXPECT_EQ(count("fastest_lap"), 0);
}

TEST_F(Calls, the_last_lap_also_for_who_goes_live_in_mid_race) {
    race.frame.session.total_race_laps = 5;
    start_race();
    run_until(100);
    // The booth forgets what it knew in the middle of the race, as when it goes live then. The
    // last lap still begins in front of its eyes.
    calls.reset();
    run_until(150);
    for (overlays::Car& each : race.frame.opponents.opponents) each.lap_number = 5;
    run_until(200);
    EXPECT_EQ(count("last_lap"), 1);
    race.frame.session.session_phase = phases::over;
    // Now it starts afresh with the phase already over and the lap number still 5. It can't know
    // whether the flag has fallen, so it says nothing, and the count stays at one.
    calls.reset();
    run_until(250);
    EXPECT_EQ(count("last_lap"), 1) << "it may be the lap behind the flag";
}

TEST_F(Calls, the_last_lap_behind_a_safety_car) {
    race.frame.session.total_race_laps = 5;
    start_race();
    race.frame.session.safety_car_status = telemetry::safety_car::full;
    run_until(30);
    said.clear();
    for (overlays::Car& each : race.frame.opponents.opponents) each.lap_number = 5;
    run_until(60);
    ASSERT_EQ(count("last_lap"), 1);
    // Nobody can attack on this last lap, so it has its own pool of lines.
    EXPECT_TRUE(is_from("last_lap_neutralized", lead_line(0))) << lead_line(0).text;
    // Otherwise these are the signs that the safety car comes in. Behind the last lap that makes
    // no call.
    race.frame.session.pit_lane = telemetry::PitLaneRule::Open;
    run_until(70);
    race.frame.session.pit_lane.reset();
    run_until(90);
    EXPECT_EQ(count("safety_car"), 0) << "nobody races again";
}

TEST_F(Calls, who_has_pole_once_the_last_one_is_home) {
    report_like_acc(false);
    race.frame.session.session_type = telemetry::session_type::qualifying;
    enter_cars(4);
    start_race();
    // One millisecond apart, which is enough for the order of the result.
    for (const std::int32_t id : {0, 1, 2}) car(id).best_lap_time_ms = 100'000 + id;
    // He stands and has no time, so the result doesn't have to wait for him.
    car(3).speed = 0;  // he has set no time
    run_until(60);
    race.frame.session.session_phase = phases::over;
    run_until(70);
    EXPECT_EQ(count("qualifying_result"), 0) << "they are still on their last laps";
    // A car in the pit lane is done with its last lap. Once the three who have a time are there,
    // the result can be given.
    for (const std::int32_t id : {0, 1, 2}) car(id).pit_status = telemetry::CarLocation::InPitLane;
    run_until(100);
    ASSERT_EQ(count("qualifying_result"), 1);
    const auto result = std::ranges::find(said, "qualifying_result", &Line::variant);
    EXPECT_THAT(result->text, HasPattern("DriverA.*DriverB in second and DriverC in third"));
}

TEST_F(Calls, a_new_leader_where_the_game_reports_none) {
    report_like_acc(false);
    set_order({0, 1, 2, 3});
    start_race();
    run_until(15);
    EXPECT_TRUE(said.empty());
    // No event tells of it: the change is seen in the order alone. The old leader is 1.5 seconds
    // behind, so he was beaten on the track and the analyst applauds.
    set_order({1, 0, 2, 3});
    car(0).gap_to_front_ms = 1500;
    run_until(29);
    EXPECT_TRUE(is_from("new_leader", lead_line(0))) << lead_line(0).text;
    EXPECT_EQ(said.size(), 2U) << "the analyst applauds";

    said.clear();
    set_order({0, 2, 1, 3});
    // The old leader is third now, three seconds behind a car that is itself three seconds back.
    // Six seconds are no pass, and there is no applause.
    car(2).gap_to_front_ms = car(1).gap_to_front_ms = 3000;  // he has spun
    run_until(49);
    EXPECT_TRUE(is_from("new_leader", lead_line(0))) << lead_line(0).text;
    EXPECT_EQ(said.size(), 1U);
}

TEST_F(Calls, who_leads_when_the_leader_has_stopped) {
    start_race();
    run_until(20);
    report(Type::PitEntry, 0);
    car(0).pit_status = telemetry::CarLocation::InPitLane;
    // In the pits he still leads for a while. The lead is lost at 25 seconds, and the line has to
    // name the stop as the reason and both drivers.
    run_until(25);
    EXPECT_EQ(count("pit_entry"), 1);
    set_order({1, 2, 0, 3, 4, 5});
    car(0).pit_status = telemetry::CarLocation::InPitLane;
    run_until(40);
    ASSERT_TRUE(is_from("stop_costs_lead", said.back())) << "he came in long ago: " << said.back().text;
    EXPECT_THAT(said.back().text, HasPattern("DriverA.*DriverB|DriverB.*DriverA"));

    said.clear();
    // The event and the changed order tell of the same thing. The call from the event comes at
    // once, and the order must not lead to a second one for a new leader.
    report_pass(2, 2, 1);
    set_order({2, 1, 3, 0, 4, 5});
    run_until(55);
    EXPECT_THAT(called(), testing::ElementsAre("40.0 overtake")) << "the call has named him";
}

TEST_F(Calls, gather_what_happens_while_the_booth_speaks) {
    start_race();
    run_until(20);
    line_lasts = std::chrono::seconds(6);
    // This line is on air from 20 to 26. The two passes and the stop come meanwhile, and the
    // passes are told in one line when it is over.
    report(Type::Penalty, 5);
    at(22, [&] { report_pass(4, 5, 4); });
    at(25, [&] { report_pass(3, 4, 3); });
    at(25.5, [&] { report(Type::PitEntry, 5); });
    run_until(50);
    EXPECT_THAT(said.at(1).variant, "batched_overtakes") << "and the analyst, while they wait, is silent";
    EXPECT_EQ(count("overtake"), 0);
}

TEST_F(Calls, a_pass_for_the_lead_before_those_behind) {
    start_race();
    run_until(20);
    line_lasts = std::chrono::seconds(6);
    report(Type::Penalty, 5);
    // This pass is older by a second, but the one for the lead is told first when the booth is
    // free.
    at(22, [&] { report_pass(4, 5, 4); });
    at(23, [&] { report_pass(1, 2, 1); });
    run_until(50);
    EXPECT_EQ(said.at(1).variant, "overtake");
    EXPECT_THAT(said.at(1).text, HasSubstr(driver_of(1)));
}

TEST_F(Calls, tell_what_happened_right_behind_the_last_one) {
    start_race();
    run_until(210);
    line_lasts = std::chrono::seconds(3);
    report(Type::Penalty, 5);
    run_until(214);  // it was said, and the next call may come eight seconds later
    report_best_lap(0, 100'000);
    run_until(230);
    EXPECT_EQ(count("fastest_lap"), 1);
}

// Beside a game the model thinks for long, and the race goes on meanwhile.
TEST_F(Calls, are_not_lost_while_the_analyst_thinks) {
    start_race();
    line_lasts = std::chrono::seconds(3);
    // Each answer takes nine seconds. In the quiet behind the start the model is asked, and the
    // penalty falls into its thinking.
    model_takes = std::chrono::seconds(9);
    models_line = "What a fine race this is.";
    at(36, [&] { report(Type::Penalty, 2); });
    run_until(119);
    EXPECT_EQ(count("penalty"), 1);

    // The second time the model comes up with nothing. The penalty that waits behind it is told
    // all the same.
    models_line = fail("nothing comes to mind");
    at(130, [&] { report(Type::Penalty, 3); });
    run_until(145);
    EXPECT_EQ(model_asked.size(), 2U);
    EXPECT_EQ(count("penalty"), 2);
}

// It gives way to a crash, and on a busy machine needs seconds to stop.
TEST_F(Calls, of_a_crash_are_not_lost_while_the_model_stops) {
    start_race();
    model_takes = std::chrono::seconds(20);
    at(36, [&] { report(Type::Accident, 2); });
    run_until(60);
    // Asked once and not again: the crash has to be told first, and then the short time that is
    // left is no quiet spell.
    ASSERT_EQ(model_asked.size(), 1U);
    EXPECT_EQ(count("accident"), 1);
}

TEST_F(Calls, tell_a_stopped_car_unless_it_has_crashed) {
    start_race();
    run_until(20);
    report(Type::Accident, 2);
    // Both stand from the same moment on. Of car 2 everything has been said with its accident, so
    // the second call is for car 3, six seconds after the first.
    car(2).speed = car(3).speed = 0;
    run_until(55);
    EXPECT_THAT(called(), testing::ElementsAre("21.0 accident", "27.0 accident"));
    EXPECT_TRUE(is_from("accident_stopped", lead_line(1))) << lead_line(1).text;
    EXPECT_TRUE(log.has("[COMMENTARY] stop for car 2 skipped, its accident was just called"));
}

TEST_F(Calls, tell_who_stops_again_half_a_lap_further_on) {
    start_race();
    // Lets him drive for 40 seconds, stops him at that place and gives the number of accident
    // calls that this adds.
    const auto calls_when_he_stops_at = [&](std::int32_t lap, float place) {
        run_until(now() + 40);
        const auto before = count("accident");
        car(2).lap_number = lap;
        car(2).lap_distance = place;
        car(2).speed = 0;
        run_until(now() + 20);
        car(2).speed = 200;
        return count("accident") - before;
    };
    EXPECT_EQ(calls_when_he_stops_at(2, 0.2F), 1);
    EXPECT_EQ(calls_when_he_stops_at(2, 0.5F), 0) << "he crawls home";
    // At 0.9 he is 0.7 laps on from the stop that was told, but 0.4 from the last one. That it
    // stays untold shows that each stop counts, not only those that were called. From there to lap
    // 3 at 0.5 it is 0.6, and he is told again.
    EXPECT_EQ(calls_when_he_stops_at(2, 0.9F), 0);
    EXPECT_EQ(calls_when_he_stops_at(3, 0.5F), 1);
}

TEST_F(Calls, nobody_stopped_who_drives_again) {
    start_race();
    run_until(20);
    line_lasts = std::chrono::seconds(4);
    car(2).speed = 0;
    // The stop at the pits goes on air just before the standing car would be told. Its four
    // seconds last until he drives again.
    run_up_to(24'000);
    report(Type::PitEntry, 3);  // the booth is busy with it
    run_until(26);
    car(2).speed = 120;
    run_until(60);
    ASSERT_EQ(count("accident"), 1);
    const auto call = std::ranges::find(said, "accident", &Line::variant);
    // The call comes later than his going on, so it may speak of an incident but not of a car that
    // has stopped.
    EXPECT_GT(call->at, 26);
    EXPECT_TRUE(is_from("accident", *call)) << call->text;
}

// At zero on the clock the session counts as over, and they drive on to the line.
TEST_F(Calls, who_stops_on_the_last_lap_of_a_race_by_time) {
    start_race();
    run_until(20);
    race.frame.session.session_phase = phases::over;
    // Nobody is home yet, so a car that stops now still loses its race and is worth a call,
    // although the phase says that it is over.
    car(2).speed = 0;
    run_until(45);
    EXPECT_EQ(count("accident"), 1);
}

TEST_F(Calls, in_the_result_who_has_stopped_for_good) {
    report_like_acc(false);
    start_race();
    run_until(20);
    // Both stand for forty seconds and drive on. Car 3 then finishes, while car 2 stops again a
    // lap later and is still there at the end.
    car(2).speed = car(3).speed = 0;
    run_until(60);
    car(2).speed = car(3).speed = 200;
    run_until(70);
    car(2).speed = 0;  // once more, on the next lap
    car(2).lap_number += 1;
    run_until(100);
    race.frame.session.session_phase = phases::over;
    for (const std::int32_t id : {0, 1, 3, 4, 5}) car(id).has_finished = true;
    run_until(200);
    const auto result = std::ranges::find(said, "race_finish", &Line::variant);
    ASSERT_NE(result, said.end());
    // The result closes with the name of car 2 alone. Car 3 stood once as well, but it has come
    // home.
    EXPECT_THAT(result->text,
                HasPattern("(DriverC didn't make it to the flag|No finish today for DriverC)[.]$"));
}

TEST_F(Calls, nobody_home_who_has_stayed_in_his_box) {
    report_like_acc(false);
    // With three cars the one in his box would make up the podium, with six he would be the last
    // of the list. He may be named in neither.
    for (const std::int32_t cars : {3, 6}) {
        race.frame.session.session_phase = phases::pre_session;
        enter_cars(cars);
        run_until(now() + 5);
        race.frame.session.session_phase = phases::running;
        run_until(now() + 20);
        const std::int32_t last = cars - 1;
        // He goes to his box early and stays. He never crosses the line, and the result has to
        // come without waiting for him.
        car(last).pit_status = telemetry::CarLocation::InPitBox;
        car(last).speed = 0;
        run_until(now() + 60);
        said.clear();
        race.frame.session.session_phase = phases::over;
        for (std::int32_t id = 0; id < last; ++id) car(id).has_finished = true;
        run_until(now() + 60);
        EXPECT_EQ(count("race_finish"), 1);
        for (const Line& line : said) EXPECT_THAT(line.text, Not(HasSubstr(driver_of(last))));
    }
}

TEST_F(Calls, the_fastest_lap_of_who_has_driven_it) {
    for (const bool has_left : {true, false}) {
        report_like_acc(false);
        start_race();
        run_until(now() + 20);
        // Each car is a millisecond faster than the one before, so the best lap is that of car 5,
        // DriverF: 99'995 ms.
        for (std::int32_t id = 0; id < 6; ++id) car(id).best_lap_time_ms = 100'000 - id;
        run_until(now() + 5);
        // Before the result is given either the car is gone or somebody else sits in it. The lap
        // stays with the name that the car had when the time was set.
        if (has_left)
            race.frame.opponents.opponents.pop_back();
        else
            car(5).name = "Team Mate";
        run_until(now() + 70);
        race.frame.session.session_phase = phases::over;
        for (overlays::Car& each : race.frame.opponents.opponents) each.has_finished = true;
        run_until(now() + 60);
        const auto result = std::ranges::find(said, "race_finish", &Line::variant);
        ASSERT_NE(result, said.end());
        EXPECT_THAT(result->text, HasPattern("DriverF had the fastest lap|fastest lap went to DriverF"));
        // start_race() makes six new cars only if there are none, so without this the changed
        // field would go into the second round.
        race.frame.opponents.opponents.clear();
        said.clear();
        clock_ms = 0;
        race.frame.session.session_phase = phases::pre_session;
    }
}

// The last phase begins before the leader is home, and the game renews places a lap late.
TEST_F(Calls, the_finish_as_it_happens_at_the_line) {
    report_like_acc(false);
    for (const bool all_come_home : {true, false}) {
        race.frame.session.session_phase = phases::pre_session;
        set_order({0, 1, 2, 3});
        run_until(now() + 20);
        race.frame.session.session_phase = phases::running;
        for (std::int32_t id = 0; id < 4; ++id) {
            // The flags of the first round are taken back here, or everybody would be home from
            // the start.
            car(id).best_lap_time_ms = 20'000;
            car(id).has_finished = false;
        }
        run_until(now() + 20);
        said.clear();
        race.frame.session.session_phase = phases::over;
        run_until(now() + 3);
        EXPECT_EQ(count("finisher") + count("race_finish"), 0) << "nobody is home";
        // Places in the frame stay 0, 1, 2, 3 throughout. The finishers have to be called in the
        // order in which they get home.
        for (const std::int32_t id : {0, 2, 1, 3}) {  // car 2 has passed car 1 in the last corner
            // In the second round car 3 stays out, and the result must come nevertheless within
            // the next hundred seconds.
            car(id).has_finished = id != 3 || all_come_home;
            run_until(now() + 0.5);
        }
        run_until(now() + 100);
        EXPECT_EQ(count("race_finish"), 1);
        std::vector<std::string> called_home;
        for (const Line& line : said)
            if (line.speaker == Speaker::lead && line.variant == "finisher") called_home.push_back(line.text);
        ASSERT_GE(called_home.size(), 3U);
        EXPECT_THAT(called_home[0], HasSubstr(driver_of(0)));
        EXPECT_THAT(called_home[1], HasSubstr(driver_of(2)));
        EXPECT_THAT(called_home[2], HasSubstr(driver_of(1)));
    }
}

TEST_F(Calls, no_winner_who_has_a_lap_to_go) {
    start_race();
    enter_cars(3);
    const auto are_at = [&](std::int32_t lap, float place, double until) {
        for (std::int32_t id = 0; id < 3; ++id) {
            car(id).lap_number = lap;
            car(id).lap_distance = place;
        }
        run_until(until);
    };
    are_at(4, 0.99F, 20);
    said.clear();
    // The leader begins lap 5 half a second before the time is up. That crossing isn't the finish:
    // he has to drive this lap to its end.
    car(0).lap_number = 5;
    car(0).lap_distance = 0.001F;
    run_until(20.5);
    race.frame.session.session_phase = phases::over;  // the time is up
    run_until(21);
    // The others begin the same lap behind the end of the time. They are behind a leader who still
    // drives, so they aren't home either.
    are_at(5, 0.002F, 60);
    EXPECT_EQ(count("finisher"), 0);
    // Now all are near the end of lap 5. The distance of car 0 falls back to the beginning, and
    // with the time up this crossing is the win.
    are_at(5, 0.9F, 61);
    car(0).lap_distance = 0.001F;
    run_until(70);
    EXPECT_EQ(count("finisher"), 1);
}

TEST_F(Calls, know_that_a_pause_is_no_new_start) {
    report_like_acc(false);
    start_race();
    const auto phase_until = [&](std::uint8_t phase, double time) {
        race.frame.session.session_phase = phase;
        run_until(time);
    };
    phase_until(phases::running, 20);
    // The phase falls back to zero for ten seconds, and then the race goes on. Neither a start nor
    // a finish may be made out of that.
    phase_until(0, 30);
    phase_until(phases::running, 80);
    EXPECT_EQ(count("race_start") + count("race_finish"), 0);
    phase_until(phases::over, 100);
    EXPECT_EQ(count("race_finish"), 0) << "nobody has crossed the line";
    for (std::int32_t id = 0; id < 6; ++id) car(id).has_finished = true;
    run_until(120);
    EXPECT_EQ(count("race_finish"), 1);
}

TEST_F(Calls, need_no_clock_of_the_session) {
    shows_clock = false;
    report_like_acc(false);
    for (int connection = 0; connection < 2; ++connection) {  // the second one may be to another game
        // Zero here stands for a new connection. All that follows, the start and the stopped car,
        // has to work by the time that passes, as the frame has no clock.
        race.tick.now = 0;
        race.frame.session.session_phase = phases::pre_session;
        set_order({0, 1, 2, 3});
        run_until(now() + 20);
        race.frame.session.session_phase = phases::running;
        run_until(now() + 20);
        EXPECT_EQ(count("race_start"), 1);
        car(2).speed = 0;
        run_until(now() + 20);
        EXPECT_EQ(count("accident"), 1);
        // The counts are for one connection, so the lines are thrown away before the next.
        said.clear();
    }
}

// Some games are gone while they show their menus or a replay.
TEST_F(Calls, the_result_once_even_if_the_game_is_lost_behind_it) {
    report_like_acc(false);
    start_race();
    for (std::int32_t id = 0; id < 6; ++id) car(id).has_finished = true;
    run_until(now() + 30);
    ASSERT_EQ(count("race_finish"), 1);
    // The connection breaks behind the result and the time begins anew, while the cars are still
    // there with their flags. What was told must not be told again.
    race.builder.step().reset(telemetry::SessionBreak::disconnected);
    race.tick.now = 0;
    run_until(now() + 30);
    EXPECT_EQ(count("race_finish"), 1);
}

// F1 adds the penalties when everybody is home.
TEST_F(Calls, the_winner_whom_the_games_own_result_names) {
    start_race();
    run_until(20);
    said.clear();
    race.frame.session.session_phase = phases::over;
    car(0).has_finished = true;
    run_until(30);
    EXPECT_THAT(lead_line(0).text, HasSubstr(driver_of(0)));
    for (std::int32_t id = 0; id < 6; ++id) car(id).has_finished = true;
    // At the line car 0 was first. The game's own result turns the two round, and it is marked as
    // such, so it goes before what the booth has seen.
    std::swap(car(0).race_position, car(1).race_position);
    race.frame.opponents.is_result = true;
    race.frame.session.session_phase = phases::results;
    run_until(50);
    ASSERT_EQ(count("race_finish"), 1);
    EXPECT_TRUE(is_from("race_finish", lead_line(1))) << lead_line(1).text;
    // The new winner is named first and the one who was called at the line behind him.
    EXPECT_THAT(lead_line(1).text, HasPattern(driver_of(1) + ".*" + driver_of(0)));
}

// ... and tells them all along.
TEST_F(Calls, no_winner_whom_the_games_own_seconds_may_cost_the_win) {
    struct Case {
        std::uint8_t his_seconds, seconds_of_next;
        std::int32_t gap_ms;
        bool is_open;
    };
    // Five seconds against a gap of half a second may cost the win, against eight they don't, and
    // if the next car has the same five they cancel out.
    for (const Case& given : {Case{5, 0, 500, true}, Case{5, 0, 8000, false}, Case{5, 5, 500, false}}) {
        SCOPED_TRACE(
            fmt::format("{} s, {} s, {} ms", given.his_seconds, given.seconds_of_next, given.gap_ms));
        start_numbered_race();
        // The round before has left the game's result in place.
        race.frame.opponents.is_result = false;
        car(0).penalties_seconds = given.his_seconds;
        car(1).penalties_seconds = given.seconds_of_next;
        car(1).gap_to_front_ms = given.gap_ms;
        run_until(now() + 20);
        said.clear();
        race.frame.session.session_phase = phases::over;
        for (std::int32_t id = 0; id < 6; ++id) {
            car(id).has_finished = true;
            // The second car crosses as far behind the winner as the gap says, and the others take
            // nine seconds each, which leaves time to tell each one.
            run_until(now() + (id == 0 ? given.gap_ms / 1000.0 : 9));
        }
        run_until(now() + 20);
        EXPECT_TRUE(is_from(given.is_open ? "finisher_provisional" : "finisher_win", lead_line(0)))
            << lead_line(0).text;
        // With his five seconds the first one home drops to fourth, behind cars 1, 2 and 3. Only
        // then does the result differ from what was said at the line.
        if (given.is_open)
            for (const auto& [id, place] :
                 {std::pair(1, 1), std::pair(2, 2), std::pair(3, 3), std::pair(0, 4)})
                car(id).race_position = place;
        race.frame.opponents.is_result = true;
        race.frame.session.session_phase = phases::results;
        said.clear();
        run_until(now() + 30);
        ASSERT_EQ(count("race_finish"), 1);
        EXPECT_THAT(lead_line(0).text, HasSubstr(driver_of(1)));
        ASSERT_EQ(count("finishing_order"), given.is_open ? 1 : 0) << "all others were told at the line";
        if (given.is_open) {
            // A D would be the beginning of another driver's name, so nobody may be named behind
            // him: he is the only one whose place is still to be told.
            EXPECT_THAT(lead_line(1).text, HasPattern(driver_of(0) + "[^D]*$"));
        }
    }
}

TEST_F(Calls, know_the_seconds_of_the_car_in_the_picture) {
    set_order({0, 1, 2});
    car(1).gap_to_front_ms = 500;
    telemetry::SessionOpponents& cars = race.frame.opponents;
    // The car in the picture is missing from the list of the others. Its place, name and penalty
    // come from fields of their own, and so does the sign that it is home.
    cars.opponents.erase(cars.opponents.begin());
    cars.total_cars = 3;
    cars.focused_car_id = 0;
    cars.player_position = 1;
    cars.player_name = driver_of(0);
    race.frame.penalty = telemetry::Penalty::added_time;
    // Five seconds on a car that leads by half a second: the win is open, just as it is for a car
    // in the list.
    race.frame.penalty_time_seconds = 5;
    start_race();
    run_until(20);
    said.clear();
    race.frame.session.session_phase = phases::over;
    race.frame.signs.has_finished = true;
    run_until(25);
    EXPECT_TRUE(is_from("finisher_provisional", lead_line(0))) << lead_line(0).text;
}

// A disqualified driver may stay on the track, and time penalties are added when all are home.
TEST_F(Calls, no_winner_against_the_stewards) {
    struct Case {
        const char *command, *first_call, *result;
        std::vector<std::int32_t> cars;
        std::size_t wins;
    };
    const std::string a = driver_of(0), b = driver_of(1), c = driver_of(2), d = driver_of(3);
    // No D in the whole text means that no driver is named. These strings have to outlive the
    // loop, since the cases keep pointers into them.
    const std::string podium = fmt::format("{}.*{}.*{}", b, c, d), nobody = "^[^D]*$",
                      second = b + ".*second";
    // A disqualified car is left out, and the next one wins. Penalties of seconds or a
    // drive-through that isn't served leave the win open, and the result then names nobody. Five
    // seconds on the third don't touch the winner.
    for (const Case& given : {Case{"disqualified", "race_finish", podium.c_str(), {0}, 1},
                              Case{"time_10", "finisher_provisional", nobody.c_str(), {0, 1}, 0},
                              Case{"drive_through", "finisher_provisional", nobody.c_str(), {0}, 0},
                              Case{"time_5", "finisher_win", second.c_str(), {2}, 1}}) {
        start_numbered_race();
        run_until(now() + 20);
        for (const std::int32_t id : given.cars)
            calls.penalty_published({.id = fmt::format("{} {}", given.command, id),
                                     .race_number = std::to_string(id),
                                     .command = given.command});
        run_until(now() + 60);
        said.clear();
        race.frame.session.session_phase = phases::over;
        for (std::int32_t id = 0; id < 6; ++id) {
            car(id).has_finished = true;
            run_until(now() + 9);
            // A car that goes to its box before the flag may serve a penalty there; behind it this
            // changes nothing.
            car(id).pit_status = telemetry::CarLocation::InPitBox;  // which serves nothing any more
        }
        race.frame.session.session_phase = phases::after_session;
        run_until(now() + 30);
        SCOPED_TRACE(given.command);
        EXPECT_TRUE(is_from(given.first_call, lead_line(0))) << lead_line(0).text;
        const auto result = std::ranges::find(said, "race_finish", &Line::variant);
        ASSERT_NE(result, said.end());
        EXPECT_THAT(result->text, HasPattern(given.result));
        // A win may be told from either of two pools, so it is known by its variant together with
        // the pool, and the provisional lines are taken out.
        const auto called_winner = [&](const Line& line) {
            return line.variant == "finisher" && !is_from("finisher_provisional", line)
                   && (is_from("finisher_win", line) || is_from("race_finish", line));
        };
        EXPECT_EQ(std::ranges::count_if(said, called_winner), given.wins);
        const bool is_disqualified = given.command == std::string_view("disqualified");
        const auto names_him = [&](const Line& line) { return line.text.find(a) != line.text.npos; };
        // For the disqualified car the check covers all lines since `said` was emptied, the
        // analyst's too.
        EXPECT_FALSE(is_disqualified && std::ranges::any_of(said, names_him));
    }
}

TEST_F(Calls, no_winner_whom_the_game_disqualifies_behind_the_flag) {
    // After two seconds the second car is just coming home; after forty all are, and the podium
    // has been told. The result has to be the same both times.
    for (const double verdict_after : {2.0, 40.0}) {
        const double flag = flag_numbered_race();
        at(flag + verdict_after, [&] {
            report(Type::Penalty, 0);
            race.frame.broadcast_events.back().is_disqualification = true;
            // The car vanishes from the list together with the verdict, so the booth has to know
            // it from before.
            std::erase_if(race.frame.opponents.opponents, [](const auto& each) { return each.id == 0; });
        });
        run_until(flag + 60);
        EXPECT_EQ(count("penalty"), 1);
        race.frame.session.session_phase = phases::after_session;
        run_until(now() + 40);
        // flag_numbered_race() has made the lines four seconds long. The next round starts without
        // that.
        line_lasts = {};
        const auto result = std::ranges::find(said, "race_finish", &Line::variant);
        ASSERT_NE(result, said.end());
        EXPECT_THAT(result->text,
                    HasPattern(fmt::format("{}.*{}.*{}", driver_of(1), driver_of(2), driver_of(3))));
        EXPECT_THAT(calls.disqualified(), testing::Optional(testing::ElementsAre(0)));
    }
    // The session needs a first number and then another one. The event is still in the frame, and
    // the new session must not read it as a verdict of its own.
    for (const std::int32_t session : {1, 2}) {  // the game still lists it
        race.frame.signs.session = session;
        run_until(now() + 5);
    }
    EXPECT_THAT(calls.disqualified(), testing::Optional(testing::IsEmpty()));
}

// The steward decides while they come home. A line lasts as when it is spoken.
TEST_F(Calls, why_there_is_another_winner) {
    // The line for the winner lasts until four seconds behind the flag, so both decisions fall
    // into it. The first comes before car 1 is home at two seconds, the second after it.
    for (const double decided_after : {1.0, 3.5}) {
        const double flag = flag_numbered_race();
        const auto disqualify = [&](const char* number) {
            calls.penalty_published(
                {.id = std::to_string(now()), .race_number = number, .command = "disqualified"});
        };
        at(flag + decided_after, [&] { disqualify("0"); });
        run_until(flag + 60);
        SCOPED_TRACE(decided_after);
        const auto tells = [&](std::int32_t id, const char* what) {
            return testing::AllOf(HasSubstr(driver_of(id)), HasPattern(what));
        };
        // The order of the lines matters: first the winner as he came home, then why he is out,
        // then the new winner, and then the next car as second.
        EXPECT_THAT(lead_line(0).text, HasSubstr(driver_of(0)));
        EXPECT_THAT(lead_line(1).text, tells(0, "disqualif"));
        EXPECT_TRUE(is_from("race_finish", lead_line(2))) << lead_line(2).text;
        EXPECT_THAT(lead_line(2).text, HasSubstr(driver_of(1)));
        EXPECT_THAT(lead_line(3).text, tells(2, "[Ss]econd"));
        line_lasts = {};
        // Who goes on air behind the flag has seen nobody come home.
        calls.reset();
        run_until(now() + 10);
        said.clear();
        disqualify("1");
        run_until(now() + 20);
        EXPECT_EQ(count("penalty"), 1);
        EXPECT_EQ(count("finisher") + count("finishing_order"), 0);
        race.frame.session.session_phase = phases::after_session;
        run_until(now() + 30);
    }
}

TEST_F(Calls, no_winner_who_may_have_been_the_second) {
    report_like_acc(false);
    set_order({0, 1, 2});
    // All three are home in the first tick. The booth hasn't seen who crossed first, and places of
    // that moment may be wrong, so the race is closed without a name.
    for (std::int32_t id = 0; id < 3; ++id) car(id).has_finished = true;
    race.frame.session.session_phase = phases::over;
    run_until(30);
    ASSERT_EQ(count("race_finish"), 1);
    for (std::int32_t id = 0; id < 3; ++id) EXPECT_THAT(said[0].text, Not(HasSubstr(driver_of(id))));
}

TEST_F(Calls, open_a_session_only_when_it_begins) {
    report_like_acc(false);
    race.frame.session.session_type = telemetry::session_type::qualifying;
    // The first frame already shows a session that runs. There was no change to see, so there is
    // no beginning to tell.
    race.frame.session.session_phase = phases::running;
    shows_clock = false;
    enter_cars(3);
    run_until(20);
    EXPECT_EQ(count("session_start"), 0) << "the program has just found the game";
}

TEST_F(Calls, survive_what_games_may_send) {
    start_race();
    run_until(10);
    said.clear();
    // Ids that no car has, a report without a name, a pass without places and one from place zero:
    // none of them gives a line.
    report(Type::Accident, -1);
    report(Type::Accident, 70'000);
    report(Type::Accident, 3);
    race.frame.broadcast_events.back().driver_name.reset();
    report(Type::Overtake, 2);
    report_pass(2, 0, 3);
    run_until(30);
    EXPECT_THAT(called(), testing::IsEmpty());
    // This one has no time with it, but car and name are known, which is enough for a call.
    report(Type::BestSessionLap, 2);
    run_until(32);
    ASSERT_FALSE(said.empty());
    EXPECT_TRUE(is_from("fastest_lap", said[0])) << said[0].text;

    said.clear();
    // Places 70'000 and 0 are no places, and cars 2 and 3 share one, so the look keeps two of six:
    // neither of the pair is left in.
    car(0).race_position = 70'000;
    car(1).race_position = 0;
    car(2).race_position = car(3).race_position;
    run_until(40);
    EXPECT_EQ(calls.looks().latest()->cars.size(), 2);
    // A clock that is no number must not stop the ticks. Behind it the field is emptied, and the
    // look has to follow with no cars.
    race.frame.session.session_elapsed_ms = NAN;
    race.run(30);
    race.frame.opponents.opponents.clear();
    run_until(50);
    EXPECT_EQ(calls.looks().latest()->cars.size(), 0);
}

// ACC's frames go on for six seconds when the game does not: with its cars, but without a session.
TEST_F(Calls, wait_while_the_game_is_silent) {
    start_race();
    run_until(60);
    report(Type::Penalty, 2);
    run_until(70);
    const std::size_t before = said.size();
    // The session is taken out whole and put back later, while the cars stay in the frame.
    const telemetry::SessionContext session = std::exchange(race.frame.session, {});
    // 180 ticks of 33 ms are the six seconds. Neither in them nor after the session is back may a
    // line be added, such as a new start.
    race.run(180);
    race.frame.session = session;
    run_until(80);
    EXPECT_EQ(said.size(), before);
}

}
}
