/*
 * Checks what is said at the end of a sector and of a lap, and what the display shows of sectors.
 * SectorComparison gets the end of a sector through the tick. It speaks at once for the first two
 * sectors and keeps the last one until lap_done, so that the lap time comes first. LapSummary
 * speaks of the whole lap and looks at what the sector comparison has already told, so that the
 * driver doesn't hear the same twice. Other tests cover the detection of traffic and the wording
 * of times.
 */
#include "base/log.h"
#include "coaching/trigger.h"
#include "driving/analyses/laps/lap_summary.h"
#include "driving/analyses/laps/sector_comparison.h"
#include "driving/analyses/phrases.h"
#include "driving/driving_snapshot.h"
#include "driving/readings/traffic_hold.h"
#include "driving/tick_maker.h"
#include "telemetry/frame/session_codes.h"

using namespace driving;
using Keys = std::vector<std::string>;

namespace {

struct SectorLines : testing::Test, TickMaker {
    SectorComparison comparison;

    // The best in this car and the best of its type are set alike, so these tests don't depend on
    // which of the two is read.
    SectorLines() { references.best = references.best_of_type = database::PersonalBest{.best_lap_time = 90}; }
    void set_best(double sector_2) {
        references.best->best_sector_2 = references.best_of_type->best_sector_2 = sector_2;
    }
    // A lap's worth of time passes before each sector, which keeps lines with a short rest from
    // silencing each other.
    Keys drive(std::int32_t ms, std::int32_t index = 1) {
        wait(90);
        const SectorEnd end{.index = index, .time_ms = ms};
        tick.sector = &end;
        return ask(comparison);
    }
};

TEST_F(SectorLines, say_how_a_sector_compares) {
    EXPECT_EQ(drive(30'000), Keys{"sector.first_baseline"});
    // The sector is measured against the best of the session, here 30.000: 4 ms count as equal,
    // 0.1 s is not worth a word, 0.35 is a medium loss and a full second a big one.
    EXPECT_EQ(drive(30'004), Keys{"sector.matched_pb"});
    EXPECT_EQ(drive(30'100), Keys{}) << "within what varies";
    EXPECT_EQ(drive(30'350), Keys{"sector.slower_med"});
    EXPECT_EQ(drive(31'000), Keys{"sector.slower_big"});
    EXPECT_EQ(drive(61'000), Keys{}) << "an out lap";
    EXPECT_EQ(drive(36'000), Keys{}) << "an accident";
    EXPECT_EQ(drive(29'500), Keys{"sector.faster"});
    set_best(29);
    // 29.4 beats the session's 29.5 but is 0.4 behind the stored 29.
    EXPECT_EQ(drive(29'400), Keys{"sector.slower_med"}) << "the driver's best counts, not only the session's";
    tick.takes_it_easy = true;
    EXPECT_EQ(drive(31'000), Keys{}) << "on the way home";
}

TEST_F(SectorLines, show_the_first_lap_of_a_race_but_compare_none_with_it) {
    const auto shown = [&] {
        DrivingSnapshot snapshot;
        comparison.publish(tick, snapshot);
        return snapshot.sectors[1].time;
    };
    tick.phase = telemetry::LapPhase::OutLap;
    EXPECT_EQ(drive(33'000), Keys{});
    EXPECT_FALSE(shown());
    frame.session.session_type = telemetry::session_type::race;
    EXPECT_EQ(drive(33'000), Keys{});
    // The first lap of a race is shown, unlike an out lap in other sessions. It isn't kept for
    // comparison, so the 34.0 that follows is still the first baseline.
    EXPECT_EQ(shown(), 33);
    tick.phase = telemetry::LapPhase::HotLap;
    EXPECT_EQ(drive(34'000), Keys{"sector.first_baseline"});
}

TEST_F(SectorLines, tell_of_smaller_losses_to_who_wants_to_hear_more) {
    drive(30'000);
    for (const auto& [tier, heard] : std::map<coaching::Tier, Keys>{
             {coaching::Tier::conservative, {}}, {coaching::Tier::aggressive, {"sector.slower_small"}}}) {
        tick.tier = tier;
        // The loss is 0.25 s in both rounds, so only the tier decides whether it is told.
        EXPECT_EQ(drive(30'250), heard);
    }
}

TEST_F(SectorLines, compare_with_none_behind_the_safety_car) {
    frame.session.safety_car_status = telemetry::safety_car::full;
    drive(34'000);
    frame.session.safety_car_status = telemetry::safety_car::none;
    // If the 34.0 had been kept, this would be told as a faster sector.
    EXPECT_EQ(drive(30'000), Keys{"sector.first_baseline"});
}

TEST_F(SectorLines, compare_with_none_of_a_lap_that_was_cut) {
    for (const std::int32_t index : {0, 1, 2}) {
        (void)drive(30'000, index);
        frame.is_valid_lap = false;
        tick.sector = nullptr;
        // The cut has to be seen before the sector ends. For the last sector the game already
        // reports the next lap as valid when its time arrives, so the analysis must remember that
        // the lap it belongs to was cut.
        comparison.observe(tick);
        frame.is_valid_lap = index == 2;  // the next lap has begun
        EXPECT_EQ(drive(29'000, index), Keys{});
        Lines lines;
        comparison.lap_done(tick, lines);
        EXPECT_TRUE(lines.waiting().empty());
        frame.is_valid_lap = true;
        (void)drive(30'100, index);
        DrivingSnapshot shown;
        comparison.publish(tick, shown);
        // The 29.0 of the cut lap was not kept. The best is still the 30.0 before it.
        EXPECT_EQ(shown.sectors.at(static_cast<std::size_t>(index)).best, 30);
    }
}

TEST_F(SectorLines, show_the_best_of_the_same_weather) {
    // Returns the best as shown right after the sector, which is the time it had to beat and not
    // its own. A first sector in some weather therefore shows none.
    const auto to_beat = [&](std::int32_t ms) {
        (void)drive(ms);
        DrivingSnapshot shown;
        comparison.publish(tick, shown);
        return shown.sectors[1].best;
    };
    const auto end_lap = [&] { (void)drive(32'000, 2); };
    EXPECT_EQ(to_beat(30'000), std::nullopt);
    end_lap();
    tick.wet = true;
    EXPECT_EQ(to_beat(30'500), std::nullopt) << "it has just begun to rain";
    end_lap();
    EXPECT_EQ(to_beat(34'000), std::nullopt) << "the road was still dry";
    end_lap();
    // The first lap in the rain, 30.5, was left out, so the 34.0 of the second is the wet time to
    // beat. From here on each weather has its own best: 30 is back when it dries and 33.5 when it
    // rains again.
    EXPECT_EQ(to_beat(33'500), 34);
    end_lap();
    tick.wet = false;
    EXPECT_EQ(to_beat(31'000), 30);
    end_lap();
    tick.wet = true;
    EXPECT_EQ(to_beat(35'000), 33.5) << "the next shower";
}

TEST_F(SectorLines, begin_with_the_flying_lap_although_the_out_laps_last_one_comes_late) {
    tick.phase = telemetry::LapPhase::OutLap;
    comparison.observe(tick);
    tick.phase = telemetry::LapPhase::HotLap;
    // The flying lap has been under way for thirty ticks when the last sector of the out lap
    // arrives. It must not be taken for the first sector of the new lap's comparison.
    for (int i = 0; i < 30; ++i) comparison.observe(tick);
    EXPECT_EQ(drive(45'000, 2), Keys{});
    EXPECT_EQ(drive(30'000, 0), Keys{"sector.first_baseline"});
    EXPECT_EQ(drive(40'000, 2), Keys{}) << "the time of the lap says it";
}

TEST_F(SectorLines, let_the_time_of_the_lap_go_first) {
    references.best->best_sector_3 = references.best_of_type->best_sector_3 = 30;
    EXPECT_EQ(drive(30'500, 2), Keys{});
    Lines lines;
    comparison.lap_done(tick, lines);
    ASSERT_EQ(lines.waiting().size(), 1U);
    // The line waits for the end of the lap and has low priority, so the lap time can go ahead of
    // it.
    EXPECT_EQ(lines.waiting().front().line.priority, coaching::Priority::low);
}

TEST_F(SectorLines, a_best_lap_s_last_sector_is_the_best_one) {
    (void)drive(29'980, 2);
    // The sector was timed at 29.98, but the lap is stored with 30.0. The display has to take over
    // the stored value, or a best lap would seem to be quicker than itself.
    LapResult lap{.sectors = std::array{30.0, 30.0, 30.0}};  // as stored
    tick.lap = &lap;
    Lines lines;
    comparison.lap_done(tick, lines);
    references.best->best_sector_3 = 30;
    DrivingSnapshot shown;
    comparison.publish(tick, shown);
    EXPECT_EQ(shown.sectors[2].time, 30);
    EXPECT_EQ(shown.sectors[2].best, 30);
}

TEST_F(SectorLines, a_better_lap_s_sectors_go_on_showing_what_they_have_gained) {
    references.best->best_sector_3 = 30;
    (void)drive(29'500, 2);
    // The better sector is stored as the new best before the display is drawn. The one shown must
    // stay the 30 it was measured against, or the gain of half a second would vanish at once.
    references.best->best_sector_3 = 29.5;  // stored
    DrivingSnapshot shown;
    comparison.publish(tick, shown);
    EXPECT_EQ(shown.sectors[2].time, 29.5);
    EXPECT_EQ(shown.sectors[2].best, 30);
}

TEST_F(SectorLines, name_a_loss_that_repeats_itself) {
    set_best(30);
    EXPECT_EQ(drive(31'200), Keys{"sector.slower_big"});
    EXPECT_EQ(drive(31'400), Keys{"sector.slower_big"});
    // Three losses of about the same size in a row, 1.2, 1.4 and 1.1, are a habit. The count then
    // starts anew, and losses of around 4 seconds need three laps of their own.
    EXPECT_EQ(drive(31'100), Keys{"sector.recurring_loss"});
    EXPECT_EQ(drive(31'200), Keys{"sector.slower_big"});
    EXPECT_EQ(drive(34'000), Keys{"sector.slower_big"}) << "another kind of loss";
    EXPECT_EQ(drive(34'100), Keys{"sector.slower_big"});
    EXPECT_EQ(drive(34'200), Keys{"sector.recurring_loss"});
}

TEST_F(SectorLines, say_the_same_three_times) {
    set_best(30);
    const auto hear_of = [&](std::int32_t ms) {
        wait(90);
        const SectorEnd end{.index = 1, .time_ms = ms};
        tick.sector = &end;
        return hear(comparison);
    };
    // The lap of 30.1 between the losses keeps them from being told as a recurring one, so the
    // same line repeats. After three times it is worn out, but a bigger loss still gets through.
    for (int lap = 0; lap < 3; ++lap) {
        EXPECT_EQ(hear_of(30'600), Keys{"sector.slower_med"});
        EXPECT_EQ(hear_of(30'100), Keys{});
    }
    EXPECT_EQ(hear_of(30'600), Keys{});
    EXPECT_EQ(hear_of(31'600), Keys{"sector.slower_big"}) << "that is news";
}

TEST_F(SectorLines, are_few_in_qualifying) {
    tick.qualifying = true;
    EXPECT_EQ(drive(30'000), Keys{});
    EXPECT_EQ(drive(29'500), Keys{});
    // The 29.5 was kept although nothing was said of it. Against it 30.6 is 1.1 behind, a big
    // loss, while against the 30.0 before it would be a medium one.
    EXPECT_EQ(drive(30'600), Keys{"sector.slower_big"});
}

TEST_F(SectorLines, blame_the_traffic) {
    set_best(30);
    frame.session.session_type = telemetry::session_type::race;
    frame.opponents.gap_to_ahead = 0.5F;
    tick.held_up = TrafficHold().step(frame, 5000, tick.at);
    // The traffic has to be observed during the sector, before its end arrives.
    comparison.observe(tick);
    EXPECT_EQ(drive(36'000), Keys{}) << "so slow are those on their way home";
    EXPECT_EQ(drive(31'200), Keys{"traffic.reframe"});
    // The next sector adds 90 seconds, so turning the clock back by 60 leaves 30 since the last
    // time, which is within the minute.
    tick.now -= 60;
    EXPECT_EQ(drive(31'200), Keys{}) << "once a minute";
}

TEST(TrafficHold, a_car_within_a_metre_is_a_ghost_and_is_logged) {
    const LogCapture log;
    telemetry::TelemetryData frame;
    frame.normalized_position = 0.5F;
    frame.opponents.player_best_lap_time_ms = 100'000;
    // On a track of 5000 m, 0.0001 of a lap is half a metre, where no real car can be. The 0.503
    // further down is 15 m ahead, and that one does hold the driver up.
    frame.opponents.opponents = {{.lap_distance = 0.5001F, .is_active = true}};
    TrafficHold hold;
    EXPECT_FALSE(hold.step(frame, 5000, ManualClock().now()));
    EXPECT_EQ(log.count("[TRAFFIC] CVX-4173 ghost band suppressed a car"), 1U);
    frame.opponents.opponents[0].lap_distance = 0.503F;
    EXPECT_TRUE(hold.step(frame, 5000, ManualClock().now()));
}

struct LapLines : testing::Test, TickMaker {
    LapSummary summary;
    LapResult lap{.notes = {.is_valid = true},
                  .driven = {.lap_time = 90, .start_speed = 180, .lap_number = 4},
                  .best_before =
                      database::PersonalBest{
                          .best_lap_time = 90, .best_sector_1 = 30, .best_sector_2 = 30, .best_sector_3 = 30},
                  .sectors = std::array{30.0, 30.0, 30.0}};

    // Only asks, so nothing counts as heard unless a test calls hear on the summary.
    Keys drive(std::array<double, 3> sectors) {
        lap.sectors = sectors;
        lap.driven.lap_time = sectors[0] + sectors[1] + sectors[2];
        tick.lap = &lap;
        return ask(summary);
    }
};

// One lucky lap stays the best for months.
TEST_F(LapLines, name_a_sector_once_an_evening) {
    drive({30.1, 30.6, 30.2});
    EXPECT_EQ(hear(summary), Keys{"lap.weakest_sector"});
    // A new session doesn't forget which sector was named. Only another sector is worth naming
    // afterwards.
    summary.new_session();
    EXPECT_EQ(drive({30.1, 30.6, 30.2}), Keys{"lap.pace_summary"});
    EXPECT_EQ(drive({30.6, 30.1, 30.2}), Keys{"lap.weakest_sector"}) << "another one";
}

TEST_F(LapLines, name_no_sector_when_time_is_lost_everywhere) {
    // Each sector lost about a second, so none stands out. In the next lap the third lost 1.4
    // against 0.6 in the others.
    EXPECT_EQ(drive({30.9, 31, 31.1}), Keys{"lap.pace_summary"}) << "on worn tires";
    EXPECT_EQ(drive({30.6, 30.6, 31.4}), Keys{"lap.weakest_sector"});
}

TEST_F(LapLines, say_what_a_lap_was_worth) {
    EXPECT_EQ(drive({30.1, 30, 30}), Keys{"lap.good_other"});
    EXPECT_EQ(drive({29.5, 30, 30}), Keys{"lap.pb_other"});
    EXPECT_EQ(drive({30.1, 30.6, 30.2}), Keys{"lap.weakest_sector"});
    EXPECT_EQ(drive({30.1, 36, 30.2}), Keys{}) << "an accident";
    // This is the comparison that the summary looks at, so hearing its line about sector 2 keeps
    // the summary from naming that sector again. Another sector can still be named.
    auto& sectors = analyses.get<SectorComparison>();
    references.best = references.best_of_type = lap.best_before;
    const SectorEnd end{.index = 1, .time_ms = 30'600};
    tick.sector = &end;
    EXPECT_EQ(hear(sectors), Keys{"sector.slower_med"});
    tick.sector = nullptr;
    EXPECT_EQ(drive({30.1, 30.6, 30.2}), Keys{"lap.pace_summary"})
        << "he has heard of the sector at its end, and not how quick the lap was";
    EXPECT_EQ(drive({30.6, 30.1, 30.2}), Keys{"lap.weakest_sector"});
    // Forgets that sector 2 was told, so that the next line depends on qualifying and not on what
    // was heard before.
    sectors = {};
    tick.qualifying = tick.held_up = true;
    EXPECT_EQ(drive({30.1, 30.6, 30.2}), Keys{"lap.pace_summary"}) << "he waits for his time";
    tick.held_up = false;
    EXPECT_EQ(lines.waiting()[0].line.trigger, coaching::Trigger::lap_time)
        << "or the next lap would hush it";
    tick.qualifying = false;
    frame.session.session_type = telemetry::session_type::race;
    tick.race = true;
    EXPECT_EQ(drive({30.3, 30.6, 30.3}), Keys{"lap.weakest_sector"});
    EXPECT_EQ(drive({30.4, 30.4, 30.4}), Keys{"lap.pace_summary"});
    lap.driven.was_out_lap = true;
    EXPECT_EQ(drive({35, 30, 30}), Keys{});
    tick.race = false;
    frame.session.session_type = telemetry::session_type::practice;
    EXPECT_EQ(drive({35, 30, 30}), Keys{"lap.outlap_done"});
    const std::string out_lap = lines.waiting()[0].line.category;
    lap.driven.was_out_lap = false;
    lap.celebrated = true;
    // The lap is a best by half a second, but it is already marked as celebrated, so the summary
    // stays silent.
    EXPECT_EQ(drive({29.5, 30, 30}), Keys{});
    lap.best_before.reset();
    EXPECT_EQ(drive({0, 0, 64.6}), Keys{"lap.first_lap_baseline"});
    EXPECT_EQ(lines.waiting()[0].line.values[0].value, "1:04.600") << "as the game shows it";
    EXPECT_NE(lines.waiting()[0].line.category, out_lap) << "or the queue would let it rest a minute";
    // Without a best to compare with, a lap in the wet is not offered as a baseline.
    tick.wet = true;
    EXPECT_EQ(drive({30, 30, 30}), Keys{});
}

TEST_F(LapLines, do_without_sectors_where_the_game_has_none) {
    telemetry::TelemetryData at_line{.sectors = telemetry::Sectors::none};
    const auto drive_in = [&](double seconds) {
        // A new copy of at_line for each lap, so a change to it between two calls reaches the next
        // lap.
        lap.frame = std::make_shared<telemetry::TelemetryData>(at_line);
        lap.sectors.reset();
        lap.driven.lap_time = seconds;
        tick.lap = &lap;
        return ask(summary);
    };
    EXPECT_EQ(drive_in(89), Keys{"lap.pb_other"});
    EXPECT_EQ(drive_in(91), Keys{"lap.pace_summary"});
    EXPECT_EQ(drive_in(115), Keys{}) << "a stop";
    // Now the game is said to have sectors and yet the lap has none. That makes the lap
    // incomplete, and its 89 seconds are no personal best.
    at_line.sectors = telemetry::Sectors::the_games;
    EXPECT_EQ(drive_in(89), Keys{}) << "not seen from line to line";
}

TEST(Phrases, say_times_as_people_do) {
    const Texts texts(1);
    EXPECT_EQ(delta_phrase(texts, -0.3), "a few tenths");
    EXPECT_EQ(delta_phrase(texts, 2.4), "2 seconds");
    // Tenths are cut off and not rounded, as 88.95 would otherwise become 1:29.0.
    EXPECT_EQ(lap_time_phrase(88'950), "1:28.9");
    EXPECT_EQ(lap_time_phrase(58'950), "58.9s");
    // The gap is taken between the times as they are said, 28.8 and 28.3. The exact 0.58 would
    // round to 0.6 and contradict them. Two times that sound the same still get a gap of 0.1, as
    // in the next line.
    EXPECT_EQ(lap_gap_phrase(88'890, 88'310), "0.5") << "1:28.8 and 1:28.3";
    EXPECT_EQ(lap_gap_phrase(88'890, 88'830), "0.1");
    EXPECT_EQ(seconds_phrase(420), "0.42s");
}

}
