/*
 * Drives laps through the driving step, tick by tick, and checks what arrives in the database, in
 * the shared coaching state and among the spoken tips. A test changes the frame and then drives,
 * because the step takes notice of the frame on a tick; the short drive after a lap gives it the
 * ticks to finish the row. The fixtures build on each other: one reads tips and rows, one makes
 * the store refuse writes, and one starts with a personal best. Where a test holds the store's
 * lock, it drives on a second thread and joins it, which returns only if the step does not wait
 * for the store.
 */
#include "coaching/queue/core_access.h"
#include "database/corners/corner_lists.h"
#include "database/setups/history.h"
#include "database/upkeep/delete_session.h"
#include "driving/driven_step.h"
#include "driving/tick/analysis.h"
#include "has_pattern.h"
#include "simulator/floats.h"
#include "telemetry/reader/possible.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <atomic>
#include <thread>

using namespace driving;

namespace {

using LapRow = std::tuple<int, std::optional<double>, bool, std::optional<std::string>>;

struct LapsInStore : DrivenStep {
    // Empties the channel and drops the events that are not queued tips. Some tests therefore call
    // it just to throw away what was said before. A line reads like "pb 1 1:28.900! ...", with
    // category, priority and text.
    std::vector<std::string> spoken() {
        std::vector<std::string> texts;
        while (auto event = tips.second.try_receive())
            if (const auto* queued = std::get_if<coaching::TipQueued>(&*event))
                texts.push_back(
                    fmt::format("{} {} {}", queued->tip.category, queued->tip.priority, queued->tip.text));
        return texts;
    }
    // Sorted by row id and not by lap number, since one number can have two rows when a lap is
    // abandoned and begun again.
    std::vector<LapRow> laps() {
        return all<int, std::optional<double>, bool, std::optional<std::string>>(
            "SELECT lap_number, lap_time, is_valid, exclusion_reason FROM laps ORDER BY lap_id");
    }
};

TEST_F(LapsInStore, every_lap_gets_its_row) {
    drive_lap({31'000, 29'500, 30'500});
    frame.session.track_temp = 36;
    drive_lap({31'200, 29'500, 30'500});
    tick();
    tick();
    // The first lap is 31.0 + 29.5 + 30.5 = 91.0 s. The last row is the lap now being driven,
    // which has a row from its start but no time yet.
    const std::vector<LapRow> expected{
        {2, 91.0, true, std::nullopt}, {3, 91.2, true, std::nullopt}, {4, std::nullopt, true, std::nullopt}};
    EXPECT_EQ(laps(), expected);
    EXPECT_EQ(all<std::optional<int>>("SELECT track_temp FROM laps WHERE lap_time > 0"),
              (std::vector<std::optional<int>>{std::nullopt, 36}));
}

TEST_F(LapsInStore, an_oval_of_850_m_has_laps_of_21_s) {
    frame.track = "Local Oval";
    frame.distance = 550;  // in the last sector
    for (const std::int32_t last_sector_ms : {7'000, 6'900, 6'950}) {
        drive_sector(0, 7'000);
        drive_sector(1, 7'000);
        // The fuel goes down before the last sector is driven, so the 0.6 l fall inside this lap
        // and not into the next.
        frame.fuel = *frame.fuel.if_told() - 0.6F;
        drive_sector(2, last_sector_ms);
        cross_finish_line();
        drive(0.1);
    }
    const std::vector<LapRow> expected{{2, 21.0, true, std::nullopt},
                                       {3, 20.9, true, std::nullopt},
                                       {4, 20.95, true, std::nullopt},
                                       {5, std::nullopt, true, std::nullopt}};
    EXPECT_EQ(laps(), expected);
    EXPECT_NEAR(coaching_state.fuel.get()->shown_per_lap().value(), 0.6, 0.01);
    EXPECT_EQ(all<double>("SELECT best_lap_time FROM personal_bests"), std::vector{20.9});
}

// Three laps of 2.6 l each, then the driver fills up in the garage, and his way out ends with 7.4 l.
TEST_F(LapsInStore, a_stop_for_fuel_says_nothing_of_the_cars_thirst) {
    // Takes the fuel off before the line is crossed, so that the lap's end already shows what it
    // used.
    const auto drive_lap_using = [&](float litres) {
        drive_sector(0, 30'000);
        drive_sector(1, 30'000);
        frame.fuel = *frame.fuel.if_told() - litres;
        drive_sector(2, 30'000);
        cross_finish_line();
        drive(0.1);
    };
    frame.fuel = 18.4F;
    // Four laps leave 18.4 - 4 * 2.6 = 8.0 l. After the stop the next lap ends with 10 - 2.6 = 7.4
    // l, which from line to line looks like 0.6 l. Counted as it stands, that lap would pull the
    // average well below 2.6.
    for (int lap = 0; lap < 4; ++lap) drive_lap_using(2.6F);
    frame.is_in_pit = frame.is_in_pit_lane = true;
    drive(1);
    frame.fuel = 10;
    drive(1);
    frame.is_in_pit = frame.is_in_pit_lane = false;
    drive_lap_using(2.6F);
    drive_lap_using(2.6F);
    EXPECT_NEAR(coaching_state.fuel.get()->per_lap(), 2.6, 0.01);
}

struct RefusingStore : LapsInStore {
    // With query_only SQLite refuses writes on this connection but still answers queries, so the
    // tests can go on reading while nothing can be recorded.
    void refuse(bool all) {
        ASSERT_TRUE(store.lock()->run_script(all ? database::Sql("PRAGMA query_only = ON")
                                                 : database::Sql("PRAGMA query_only = OFF")));
    }
    void three_laps_and_then_it_works_again() {
        // The laps take 91.3, 91.1 and 91.2 s. The best one is in the middle, so neither the first
        // nor the last to be written can pass for it by chance.
        for (const int ms : {300, 100, 200}) drive_lap({31'000 + ms, 29'500, 30'500});
        drive(0.2);
        // Three laps fail to be written, yet the driver gets one notice and the log one line.
        EXPECT_EQ(notices.all().size(), 1U);
        EXPECT_EQ(log.count("Nothing can be recorded"), 1U);
        EXPECT_FALSE(log.has("Completed lap"));
        refuse(false);
        // Ticks until the notice is gone, at most 100 times so that a failure ends the loop. The
        // laps have to be in the store by then, because the missing notice tells the driver that
        // nothing is pending.
        for (int ticks = 0; ticks < 100 && !notices.all().empty(); ++ticks) tick();
        EXPECT_EQ(all<int>("SELECT COUNT(*) FROM laps WHERE lap_time > 0"), std::vector{3});  // he may close
        drive(4);
        EXPECT_TRUE(notices.all().empty());
        EXPECT_EQ(
            all<double>(
                "SELECT lap_time FROM laps WHERE lap_time > 0 AND sector_3_time > 0 ORDER BY lap_number"),
            (std::vector{91.3, 91.1, 91.2}));
        EXPECT_EQ(all<double>("SELECT best_lap_time FROM personal_bests"), std::vector{91.1});
        EXPECT_EQ(all<int>("SELECT COUNT(*) FROM laps WHERE lap_time > 0 AND lap_id IN (SELECT lap_id FROM "
                           "telemetry_samples)"),
                  std::vector{3});
        // The retries must not create the session twice or count a lap twice.
        EXPECT_EQ(all<int>("SELECT session_id FROM sessions").size(), 1U);
        EXPECT_EQ(all<int>("SELECT lap_count FROM driver_track_stats"), std::vector{3});
    }
};

TEST_F(RefusingStore, gets_the_laps_later) {
    // This tick lets the session and the open lap be stored before the refusal. The next test
    // leaves it out, so there the session has to wait along with its laps.
    tick();
    refuse(true);
    three_laps_and_then_it_works_again();
}

TEST_F(RefusingStore, gets_their_session_later_too) {
    refuse(true);
    three_laps_and_then_it_works_again();
}

TEST_F(RefusingStore, a_best_is_celebrated_at_once_and_holds_against_the_next_lap) {
    drive_lap({31'000, 30'000, 30'000});
    drive(0.2);
    refuse(true);
    const auto bests_in_a_lap_of = [&](int last_sector_ms) {
        // Clearing the queue, moving the clock on and emptying the channel keep the tips of
        // earlier laps out of the count.
        queue.lock()->clear();
        clock.advance(std::chrono::minutes(5));
        spoken();
        drive_lap({30'000, 30'000, last_sector_ms});
        drive(0.2);
        return std::ranges::count_if(spoken(), [](const std::string& line) {
            return line.starts_with("pb ") || line.starts_with("lap_personal_best ");
        });
    };
    // 89.0 s beats the stored 91.0 and is celebrated while it cannot be written. The 90.0 s after
    // it also beats the stored lap but not the 89.0, so the pending best has to be remembered
    // outside the store.
    EXPECT_EQ(bests_in_a_lap_of(29'000), 1);
    EXPECT_EQ(bests_in_a_lap_of(30'000), 0);
}

TEST_F(RefusingStore, a_lap_that_it_never_takes_does_not_keep_the_others_out) {
    tick();
    // The trigger makes every attempt to give lap 2 its time fail, even after the store takes
    // writes again. Its 91.3 s stay out, and the two laps queued behind it must still get in.
    ASSERT_TRUE(store.lock()->run_script(R"sql(
        CREATE TRIGGER never BEFORE UPDATE OF lap_time ON laps WHEN NEW.lap_number = 2
        BEGIN SELECT RAISE(ABORT, 'not this one'); END)sql"));
    refuse(true);
    for (const int ms : {300, 100, 200}) drive_lap({31'000 + ms, 29'500, 30'500});
    drive(0.2);
    refuse(false);
    drive(4);
    EXPECT_EQ(all<double>("SELECT lap_time FROM laps WHERE lap_time > 0 ORDER BY lap_number"),
              (std::vector{91.1, 91.2}));
}

TEST_F(RefusingStore, a_late_lap_is_a_best_of_its_own_game) {
    refuse(true);
    drive_lap({31'000, 30'000, 30'000});
    drive(0.2);
    // The lap was driven in the first game and is still waiting when the connection ends and
    // another game starts. It must be filed under the game it was driven in, while the store's
    // last game is already the new one.
    step.reset(telemetry::SessionBreak::disconnected);
    refuse(false);
    game = names::GameKind::AMS2;
    drive(3);
    EXPECT_EQ(all<std::string>("SELECT game FROM personal_bests"), std::vector<std::string>{"raceroom"});
    EXPECT_EQ(store.lock()->last_game(), "ams2");
}

TEST_F(RefusingStore, a_row_that_comes_late_has_the_speed_of_the_start) {
    refuse(true);
    drive(0.2);
    // The speed changes before the row can be written. The row must hold the 180 from the lap's
    // beginning and not the speed at the time of writing.
    frame.speed = 40;
    refuse(false);
    drive(0.2);
    EXPECT_EQ(all<double>("SELECT start_speed FROM laps"), std::vector{180.0});
}

TEST_F(LapsInStore, a_deleted_session_leaves_no_samples_behind) {
    drive(1.5);
    ASSERT_TRUE(database::delete_session(*store.lock(), 1));
    // Deleting the rows is not enough: the step still holds their ids and has to be told. It then
    // opens a new lap row, and samples may exist for that one alone.
    rows.deleted_sessions.lock()->push_back(1);
    drive(2);
    EXPECT_EQ(all<int>("SELECT DISTINCT lap_id FROM telemetry_samples"), std::vector{2});
}

TEST_F(LapsInStore, a_lap_counter_that_is_two_ticks_late_still_ends_the_lap) {
    game = names::GameKind::ACC;
    for (const int sector : {0, 1, 2}) drive_sector(sector, 31'000);
    // The sector goes back to 0 two ticks before the lap number changes. The lap must still be
    // closed with all three sectors, 3 * 31.0 = 93.0 s.
    frame.sector_index = 0;
    tick();
    tick();
    cross_finish_line();
    drive(0.2);
    EXPECT_EQ(laps(),
              (std::vector<LapRow>{{2, 93.0, true, std::nullopt}, {3, std::nullopt, true, std::nullopt}}));
}

TEST_F(LapsInStore, what_is_said_of_a_lap_carries_its_number) {
    drive_lap({31'000, 31'000, 31'000});
    drive_lap({30'000, 31'000, 31'000});
    // Drops what has been said up to the second lap's end. What follows is about lap 3, which has
    // just ended, and must not carry the 4 of the lap in progress. The set also fails if no tip
    // comes at all.
    spoken();
    drive(0.2);
    std::set<std::uint32_t> numbers;
    while (auto event = tips.second.try_receive())
        if (const auto* queued = std::get_if<coaching::TipQueued>(&*event))
            numbers.insert(queued->tip.lap_number.value());
    EXPECT_EQ(numbers, std::set{3U});
}

TEST_F(LapsInStore, a_distance_beyond_any_track_does_not_become_the_reference) {
    for (const int sector : {0, 1, 2}) {
        for (int i = 0; i < 300; ++i, tick())
            frame.distance = i / 3 == 50 ? 3e8F : static_cast<float>(sector * 300 + i) * 7;
        drive_sector(sector, 31'000);
    }
    cross_finish_line();
    drive(0.3);
    const auto reference_length = [&] {
        const auto trace = coaching_state.live_track.get()->references.trace;
        return trace ? trace->length() : 0;
    };
    EXPECT_NEAR(reference_length(), 6300, 30);

    for (const char* track : {"Monza", "Spa"}) {  // now it is all read from the file, as after a new start
        // On the first pass the track is still Spa and has its reference. On the second it is
        // Monza, where that reference must be gone. The check after the loop wants it back at Spa.
        EXPECT_EQ(reference_length() > 0, frame.track == "Spa");
        frame.track = track;
        drive(3);
    }
    EXPECT_NEAR(reference_length(), 6300, 30);
}

TEST_F(LapsInStore, no_absurd_number_is_ever_said) {
    for (auto& [number, level] : config->coaching.levels = settings::first_coaching_levels())
        level.enabled = true;
    // The queue works with the settings handed to it, so the levels switched on above have to be
    // applied.
    queue.lock()->apply_settings(config->coaching);
    frame.session.session_type = telemetry::session_type::race;
    frame.session.total_race_laps = 20;
    drive_lap({31'000, 30'000, 30'000});
    std::size_t lines = 0;
    constexpr std::int32_t most = std::numeric_limits<std::int32_t>::max();
    // The values reach past what a 64-bit integer can hold (1e19 against about 9.2e18) and up to
    // the edge of float, and end with infinity and NaN. A conversion to an integer or to text has
    // to cope with whatever gets through.
    for (const float wild : {180.0F, 1e7F, -1e7F, 1e19F, 3.4e38F, -3.4e38F, INFINITY, NAN}) {
        const telemetry::TelemetryData sound = frame;
        frame.tyre_core_temp = frame.tyre_pressure = frame.tyre_wear = frame.suspension_travel =
            simulator::all_wheels(wild);
        frame.oil_temp = frame.water_temp = wild;
        frame.fuel = frame.fuel_capacity = frame.mfd_fuel_to_add = wild;
        frame.opponents = {.opponents = {{.lap_number = -most, .is_active = true, .race_position = most}},
                           .player_position = most,
                           .total_cars = 8};
        frame.opponents.gap_to_ahead = frame.opponents.gap_to_behind = wild;
        // The frame is changed by hand here, so the filter for impossible values is called by hand
        // too. The test is about what the coach makes of the frame after it.
        telemetry::drop_impossible(frame);
        // Forty rounds with an extra second each give tips that depend on time a chance to come
        // up.
        for (int second = 0; second < 40; ++second) {
            drive(0.2);
            clock.advance(std::chrono::seconds(1));
        }
        drive_lap({31'000, 30'000, 30'000});
        drive(0.2);
        for (const std::string& line : spoken()) {
            // Catches "inf" and "nan" as whole words and any run of seven digits.
            EXPECT_THAT(line, testing::Not(HasPattern("\\b(inf|nan)\\b|[0-9]{7}"))) << wild;
            ++lines;
        }
        queue.lock()->clear();
        frame.opponents = sound.opponents;
    }
    EXPECT_GT(lines, 2U) << "the coach has to be talking";
}

TEST_F(LapsInStore, a_car_with_another_number_knows_what_stops_cost_here) {
    // Laps of 100 s are the normal pace. The two laps with a visit to the pit lane take 130 and
    // 120 s, so a stop costs 30 + 20 = 50 s. The first lap also takes 130 s but has no visit, and
    // must not count as part of a stop.
    ASSERT_TRUE(store.lock()->run_script(R"sql(
        INSERT INTO sessions (session_id, track_name, car_name, started_at, session_type)
            VALUES (50, 'spa', 'Porsche 911 GT3 R', 0, 10);
        INSERT INTO laps (session_id, lap_number, lap_time, is_valid, visited_pit_lane, start_speed) VALUES
            (50, 1, 130, 1, 0, 180), (50, 2, 100, 1, 0, 180), (50, 3, 100, 1, 0, 180),
            (50, 4, 130, 1, 1, 180), (50, 5, 120, 1, 1, 180), (50, 6, 100, 1, 0, 180);)sql"));
    // The stored car has no "#91", so the history is found only if the number is left out of the
    // comparison.
    frame.car = "Porsche 911 GT3 R #91";
    drive(0.2);
    EXPECT_EQ(coaching_state.live_track.get()->references.pit_loss, 50);
}

TEST_F(LapsInStore, a_car_starts_with_what_it_has_used_here_or_else_anywhere) {
    const auto thirst_of = [&](const std::string& car, std::uint32_t laps_here,
                               std::uint32_t laps_elsewhere) {
        for (const auto& [track, litres, laps] :
             {std::tuple{"spa", 4.0F, laps_here}, {"monza", 2.0F, laps_elsewhere}})
            EXPECT_TRUE(database::save_setup_history(*store.lock(), {.car = car,
                                                                     .track = track,
                                                                     .condition_key = "race_dry_dry",
                                                                     .avg_fuel_per_lap = litres,
                                                                     .fuel_consumption_samples = laps}));
        frame.car = car;
        drive(0.2);
        const auto fuel = coaching_state.fuel.get();
        return fmt::format("{} {:.1f}", fuel->source(), fuel->shown_per_lap().value_or(0));
    };
    // Two laps here are enough to use this track's own 4.0 l, however many there are elsewhere.
    // With one lap here the laps of both tracks have to help out, and with one on each there is
    // too little to say anything.
    EXPECT_EQ(thirst_of("First GT3", 2, 9), "historical_track 4.0");
    EXPECT_EQ(thirst_of("Second GT3", 1, 3), "historical_fallback 2.8") << "a lap of Monza is shorter";
    EXPECT_EQ(thirst_of("Third GT3", 1, 1), "none 0.0");
}

TEST_F(LapsInStore, who_pauses_right_at_the_line_keeps_his_lap) {
    drive_lap({31'000, 29'500, 30'500});
    // The pause comes before the step has had a tick after the line. The finished lap must get its
    // time, and the minute of pause must not make the new lap an abandoned one.
    frame.game_session_status = telemetry::GameSessionStatus::Paused;
    drive(0.2);
    clock.advance(std::chrono::minutes(1));
    frame.game_session_status = telemetry::GameSessionStatus::Active;
    drive(0.2);
    const std::vector<LapRow> expected{{2, 91.0, true, std::nullopt}, {3, std::nullopt, true, std::nullopt}};
    EXPECT_EQ(laps(), expected);
}

TEST_F(LapsInStore, a_practice_of_three_laps) {
    const simulator::Drive practice({.kind = simulator::Kind::practice, .cars = 1, .laps = 3});
    drive(practice);
    std::vector<LapRow> expected{{1, std::nullopt, false, "abandoned"}};  // the way to the line
    // The expected rows come from what the simulated drive reports about itself, so they follow
    // the simulator if its lap times change.
    for (const simulator::Happening& happening : practice.happenings())
        if (happening.what == simulator::Happening::What::lap)
            expected.emplace_back(*happening.lap, *happening.time_ms / 1000.0, true, std::nullopt);
    expected.emplace_back(4, std::nullopt, true, std::nullopt);
    EXPECT_EQ(laps(), expected);
    EXPECT_EQ(all<int>("SELECT session_id FROM sessions").size(), 1U);
    EXPECT_EQ(story.hang().phase.to, telemetry::LapPhase::HotLap);
    EXPECT_EQ(coaching_state.fuel.get()->samples().size(), 3U) << "also of the first";
}

TEST_F(LapsInStore, the_game_knows_the_time_of_a_lap_later) {
    drive_lap({31'000, 31'000, 31'000});
    tick();
    drive_lap({30'000, 31'000, 31'345});
    // The lap number has moved on, but the game still shows 93.000. Taking that would give lap 3
    // the time of lap 2, so the row stays without a time until the value changes to 30.0 + 31.0 +
    // 31.345 = 92.345.
    frame.last_lap_time_ms = 93'000;  // still that of the lap before
    drive(0.06);
    EXPECT_FALSE(std::get<1>(laps()[1]));
    frame.last_lap_time_ms = 92'345;
    drive(0.06);
    EXPECT_EQ(std::get<1>(laps()[1]), 92.345);
}

TEST_F(LapsInStore, a_lap_whose_time_never_comes_was_measured) {
    drive_lap({31'000, 31'000, 31'000});
    tick();
    drive_lap({30'000, 30'000, 30'000});
    frame.last_lap_time_ms = 93'000;
    // Goes just past the 2.5 s that the step waits for a new time. After that its own measurement
    // of about 90 s is used, and the 93.000 still on show is not.
    drive(2.6);
    EXPECT_NEAR(std::get<1>(laps()[1]).value(), 90, 0.1);
    EXPECT_TRUE(log.has("Lap 3 did not resolve within 2.5s"));
}

TEST_F(LapsInStore, a_game_that_measures_sectors_itself) {
    frame.times_sectors = true;
    drive(0.1);
    for (const auto& [next_sector, time] : {std::pair(1, 31'000), {2, 29'500}, {0, 30'500}}) {
        // The clock moves 30 s for each sector, while the game reports 31.0, 29.5 and 30.5. Only
        // the game's own times can give the expected row. They arrive together with the index of
        // the sector that begins next.
        clock.advance(std::chrono::seconds(30));
        frame.sector_index = next_sector;
        frame.last_sector_time = time;
        if (next_sector == 0) frame.lap_number = 3;
        if (next_sector == 0) frame.last_lap_time_ms = 91'000;
        tick();
    }
    tick();
    using Sectors = std::tuple<double, double, double>;
    EXPECT_EQ((all<double, double, double>(
                  "SELECT sector_1_time, sector_2_time, sector_3_time FROM laps ORDER BY lap_id LIMIT 1")),
              std::vector{Sectors(31.0, 29.5, 30.5)});
}

TEST_F(LapsInStore, a_busy_store_loses_nothing_of_a_lap) {
    frame.lap_number = 1;
    frame.session.session_type = telemetry::session_type::race;
    frame.session.track_grip = 2;
    drive_lap({34'000, 31'000, 31'000});
    {
        // The lap has ended but not been written when the lock is taken. Its time, grip and
        // exclusion must be kept and reach the row after the release.
        const auto held = store.lock();
        std::thread([&] { drive(1); }).join();
    }
    drive(0.1);
    using Row = std::tuple<double, int, std::string, int>;
    EXPECT_EQ((all<double, int, std::string, int>("SELECT lap_time, track_grip_max, exclusion_reason, "
                                                  "excluded_sector_mask FROM laps ORDER BY lap_id LIMIT 1")),
              std::vector{Row(96.0, 2, "first_lap", 1)});
}

// Somebody else is at work in the store, while the driver drives on.
TEST_F(LapsInStore, a_busy_store_loses_no_sector) {
    core_of(*queue.lock()).module_mask = ~0U;  // every analysis may speak
    drive(0.1);
    {
        const auto held = store.lock();
        std::thread([&] {
            drive_sector(0, 31'000);
            frame.sector_index = 1;
            drive(0.1);
        }).join();
        // The lock is still held here, so the sector is spoken about before it is stored. Its time
        // follows into the row after the release.
        EXPECT_EQ(spoken(), std::vector<std::string>{"sector_feedback:S1 3 Sector one, 31.0s."});
    }
    drive(0.1);
    EXPECT_EQ(all<double>("SELECT sector_1_time FROM laps"), std::vector{31.0});
}

TEST_F(LapsInStore, a_lap_that_began_while_the_store_was_busy_is_whole) {
    drive(0.1);
    {
        // One lap ends and the next one begins and completes a sector before the lock is free.
        // Both have to be caught up on, and lap 3 must show the sector from that time next to the
        // two driven later.
        const auto held = store.lock();
        std::thread([&] {
            drive_lap({31'000, 31'000, 31'000});
            drive_sector(0, 30'000);
            frame.sector_index = 1;
            drive(1);
        }).join();
    }
    drive_sector(1, 30'100);
    drive_sector(2, 30'200);
    cross_finish_line();
    drive(0.1);
    // Samples are written apart from the lap rows, so they are flushed and the other threads
    // waited for before the file is queried.
    step.flush_samples();
    wait_for_other_threads();
    EXPECT_EQ((all<double, double, double>(
                  "SELECT sector_1_time, sector_2_time, sector_3_time FROM laps WHERE lap_number = 3")),
              std::vector{std::tuple(30.0, 30.1, 30.2)});
    EXPECT_GE(all<int>("SELECT 1 FROM samples.telemetry_samples WHERE lap_id = 2").size(), 10U);
}

TEST_F(LapsInStore, a_session_begins_as_soon_as_the_store_is_free) {
    {
        const auto held = store.lock();
        std::thread([&] { drive(0.3); }).join();
        // Without a row there is no session id yet. One tick after the release is enough to create
        // it and to count it in the statistics.
        EXPECT_FALSE(rows.session.get());
    }
    tick();
    EXPECT_EQ(rows.session.get(), 1);
    EXPECT_EQ(coaching_state.session_context.get()->value().track_sessions, 1);
    EXPECT_EQ(all<int>("SELECT total_sessions FROM driver_stats"), std::vector{1});
}

TEST_F(LapsInStore, the_loop_does_not_wait_for_another_program) {
    waits_for_samples = false;  // it holds their file, too
    auto other = database::Database::open_for_maintenance(folder.files, folder.program).value();
    drive(0.1);
    {
        // A write transaction on a second connection blocks the file itself, not the lock inside
        // this program. It lasts to the end of the scope.
        const auto writing = other.begin_writing().value();
        drive_lap({31'000, 31'000, 31'000});
        // Real time is measured here, not the clock of the test: a second of driving must take
        // less than a second although the file is blocked.
        const auto start = std::chrono::steady_clock::now();
        drive(1);
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(1));
    }
    waits_for_samples = true;
    drive(0.1);
    EXPECT_EQ(std::get<1>(laps()[0]), 93);
    EXPECT_TRUE(all<double>("SELECT sector_3_time FROM laps WHERE lap_time > 0").front() > 0);
}

TEST_F(LapsInStore, only_a_stay_in_the_pit_lane_makes_an_in_lap) {
    // 0.6 s in the pit lane is too short to count as a visit, 1.2 s is enough.
    for (const auto& [seconds, last_sector] : {std::pair(0.6, 31'000), {1.2, 33'000}}) {
        frame.is_in_pit_lane = true;
        drive(seconds);
        frame.is_in_pit_lane = false;
        drive_lap({31'000, 31'000, last_sector});
        tick();
    }
    tick();
    EXPECT_EQ(all<int>("SELECT visited_pit_lane FROM laps WHERE lap_time > 0"), (std::vector{0, 1}));
}

TEST_F(LapsInStore, a_torn_frame_changes_nothing) {
    drive(0.1);
    const telemetry::TelemetryData good = frame;
    frame.distance = std::numeric_limits<float>::quiet_NaN();
    tick();
    frame = good;
    // Neither the NaN nor the negative lap number may end the lap, so the good frame carries on
    // with lap 2.
    frame.lap_number = -7;
    tick();
    frame = good;
    drive_lap({31'000, 31'000, 31'000});
    drive(0.1);
    // A jump of 500 laps is a real change, unlike the single bad ticks. Lap 3 is given up and a
    // row for the new number is opened, which makes three rows.
    frame.lap_number += 500;
    drive(0.1);
    EXPECT_EQ(laps().size(), 3U);
    EXPECT_EQ(laps()[1], LapRow(3, std::nullopt, false, "abandoned"));
}

TEST_F(LapsInStore, a_spectator_records_nothing) {
    config->telemetry.spectator_mode = true;
    for (int lap = 0; lap < 10; ++lap) drive_lap({31'000, 31'000, 31'000});
    tick();
    EXPECT_TRUE(laps().empty());
    EXPECT_TRUE(all<int>("SELECT 1 FROM sessions UNION ALL SELECT 1 FROM driver_stats").empty());
}

TEST_F(LapsInStore, a_new_session_of_the_game_is_one_in_the_store) {
    drive(0.1);
    frame.session.session_type = telemetry::session_type::qualifying;
    frame.lap_number = 1;
    // The new session type has to hold for about two seconds before it counts: after 1.9 s it is
    // still session 1, after 2.1 s it is session 2.
    drive(1.9);
    EXPECT_EQ(rows.session.get(), 1);
    drive(0.2);
    EXPECT_EQ(rows.session.get(), 2);
    EXPECT_EQ(laps()[0], LapRow(2, std::nullopt, false, "abandoned"));
    // A session that is deleted while it runs is replaced by a new one on the next tick.
    rows.deleted_sessions.lock()->push_back(2);
    tick();
    EXPECT_EQ(rows.session.get(), 3);
}

TEST_F(LapsInStore, every_session_counts_its_laps_from_the_first_on) {
    for (const int ms : {1, 2, 3, 4, 5}) drive_lap({31'000, 31'000, 31'000 + ms});
    drive(0.1);
    step.reset(telemetry::SessionBreak::new_session);
    frame.lap_number = 1;
    // Drives past the time a new session needs to be accepted. The track's total must then be 5 +
    // 2 = 7, though the laps are counted afresh in each session.
    drive(2.2);
    for (const int ms : {6, 7}) drive_lap({31'000, 31'000, 31'000 + ms});
    drive(0.1);
    EXPECT_EQ(all<int>("SELECT lap_count FROM driver_track_stats"), std::vector{7});
    EXPECT_EQ(all<int>("SELECT session_count FROM driver_track_stats"), std::vector{2});
}

// What was fast there says nothing here.
TEST_F(LapsInStore, best_sectors_belong_to_track_car_and_session) {
    // Looks for the sector time in a log that keeps all earlier lines, so each call needs a time
    // of its own. They get slower from call to call, so a later one can be a best only because the
    // old best no longer applies.
    const auto with = [&](const std::function<void()>& change, std::int32_t sector) {
        change();
        drive_lap({sector, 31'000, 31'000});
        return log.has(fmt::format("Session best S1: {:.3f}s", sector / 1000.0));
    };
    EXPECT_TRUE(with([] {}, 30'000));
    EXPECT_FALSE(with([] {}, 30'100));
    EXPECT_TRUE(with([&] { frame.car = "ferrari_296_gt3"; }, 30'200));
    EXPECT_TRUE(with([&] { frame.track = "Monza"; }, 30'300));
    EXPECT_TRUE(with([&] { step.reset(telemetry::SessionBreak::new_session); }, 30'400));
}

TEST_F(LapsInStore, a_sector_that_began_in_another_car_has_no_time) {
    drive_sector(0, 31'000);
    drive_sector(1, 9'000);
    // The change comes at the end of the second sector. Its 9 s were driven in the other car and
    // must not be stored for either of them.
    frame.car = "ferrari_296_gt3";
    frame.sector_index = 2;
    drive(0.1);
    EXPECT_EQ(laps().size(), 2U);
    EXPECT_TRUE(all<int>("SELECT 1 FROM laps WHERE sector_2_time > 0").empty());
}

TEST_F(LapsInStore, a_race_that_is_joined_on_the_move_has_no_sector_of_the_session_before) {
    drive_sector(0, 31'830);
    step.reset(telemetry::SessionBreak::new_session);
    // The first sector of 31.83 s belongs to the session before the reset. A lap taken up in its
    // second sector must not inherit it.
    drive_sector(1, 20'000);
    EXPECT_TRUE(all<int>("SELECT 1 FROM laps WHERE sector_1_time > 0").empty());
}

TEST_F(LapsInStore, nobody_sees_the_laps_of_one_track_and_the_corners_of_another) {
    for (const char* track : {"spa", "monza"})
        ASSERT_TRUE(save_learned_corners(
            *store.lock(), {{track}, std::nullopt, "raceroom"},
            std::array{names::CornerDefinition{.corner_number = 1, .distance_apex = 400}}, 5000));
    std::atomic<bool> is_over = false;
    // Only the reader changes these counts, and they are read after the join, so they need no
    // lock.
    int compared = 0, mixed = 0;
    std::thread reader([&] {
        while (!is_over) {
            // Takes one snapshot and compares the two parts inside it. They agree only if the best
            // lap and the corners of a track are published together; replacing one after the other
            // would show up as mixed.
            const auto live = coaching_state.live_track.get();
            if (!live->references.best) continue;
            ++compared;
            mixed += live->references.best->track_name != live->corners->track;
        }
    });
    for (int visit = 0; visit < 10; ++visit) {
        frame.track = visit % 2 == 0 ? "Spa" : "Monza";
        drive_lap({31'000, 31'000, 31'000});
        drive(0.5);
        EXPECT_EQ(coaching_state.live_track.get()->corners->corners.size(), 1U);
    }
    is_over = true;
    reader.join();
    // Without a single comparison the check for mixed ones would prove nothing.
    EXPECT_GT(compared, 0);
    EXPECT_EQ(mixed, 0);
}

TEST_F(LapsInStore, another_car_has_its_own_lap_and_references_once_the_store_is_free) {
    drive_lap({31'000, 31'000, 31'000});
    drive(0.1);
    EXPECT_TRUE(coaching_state.live_track.get()->references.best);
    const auto reader = coaching_state.live_track.get();  // a reader keeps its version
    frame.car = "ferrari_296_gt3";
    {
        const auto held = store.lock();
        std::thread([&] { drive(0.5); }).join();
    }
    // While the store is busy there is no row for the new car yet. It comes after the release, and
    // with it the references of the old car go.
    EXPECT_EQ(laps().size(), 2U);
    drive(0.1);
    EXPECT_EQ(laps().size(), 3U);
    EXPECT_FALSE(coaching_state.live_track.get()->references.best);
    drive_lap({32'000, 32'000, 32'000});
    drive(0.1);
    EXPECT_EQ(coaching_state.live_track.get()->references.best->car_name, "ferrari_296_gt3");
    // The snapshot taken before the change still shows 93 s, because new references are published
    // as a new version and the old one is left alone.
    EXPECT_EQ(reader->references.best->best_lap_time, 93);
}

TEST_F(LapsInStore, a_car_that_is_carried_off_ends_its_lap) {
    drive(0.1);
    // The car is nearly standing, with 12 s on the lap, and appears far round the track in the
    // next sector. The lap is given up and another row with the same number 2 is opened; the
    // sector it skipped gets no time.
    frame.speed = 3;
    frame.current_lap_time_ms = 12'000;
    frame.normalized_position = 0.6F;
    frame.sector_index = 1;
    drive(0.1);
    frame.speed = 60;
    drive(0.1);
    EXPECT_TRUE(all<int>("SELECT 1 FROM laps WHERE sector_1_time > 0").empty());
    EXPECT_EQ(laps(), (std::vector<LapRow>{{2, std::nullopt, false, "abandoned"},
                                           {2, std::nullopt, true, std::nullopt}}));
}

TEST_F(LapsInStore, a_game_that_is_gone_ends_its_session) {
    drive(0.1);
    // The session is finished before the reset, while the step still knows its rows. keep_rows
    // then writes what is left, after which there is no current session or lap, only the last
    // session's id.
    EXPECT_TRUE(step.finish_session());
    step.reset(telemetry::SessionBreak::disconnected);
    step.keep_rows(clock.now());
    EXPECT_EQ(laps()[0], LapRow(2, std::nullopt, false, "abandoned"));
    EXPECT_FALSE(rows.session.get() || rows.lap.get());
    EXPECT_EQ(rows.last_session.get(), 1);
    EXPECT_EQ(all<std::string>("SELECT analyzer FROM analyzer_resets WHERE reset_count > 0").size(),
              driving::analysis_table().size());
}

TEST_F(LapsInStore, in_other_rain_the_session_is_the_reference) {
    frame.session.track_grip = 5;
    frame.session.track_grip_is_surface = true;
    // The laps take 90, 102 and 93 s. 102 / 90 is about 1.13 and beyond the gate of 1.10, so the
    // session's best serves as the reference; 93 / 90 is about 1.03 and brings the matched best
    // back. In the expected text "lap 1" is a row id, since the 90 s lap has the number 2.
    for (const std::int32_t sector : {30'000, 34'000, 31'000}) {
        drive_lap({sector, sector, sector});
        drive(0.1);
    }
    EXPECT_TRUE(
        log.has("Weather-matched PB lap 1 (90.000s) is over the 1.10x pace gate for lap 3 (102.000s); "
                "reference line from session best lap 1"));
    EXPECT_TRUE(log.has("Pace back within 1.10x of weather-matched PB lap 1 (90.000s) on lap 4 (93.000s)"));
}

TEST_F(LapsInStore, a_lap_behind_the_safety_car_is_no_best_one) {
    const auto bests_after_lap_of = [&](int last_sector_ms) {
        drive_lap({35'000, 35'000, last_sector_ms});
        drive(0.1);
        return all<double>("SELECT best_lap_time FROM personal_bests");
    };
    frame.session.safety_car_status = telemetry::safety_car::full;
    EXPECT_EQ(bests_after_lap_of(33'000), std::vector<double>());
    frame.session.safety_car_status = telemetry::safety_car::none;
    EXPECT_EQ(bests_after_lap_of(34'000), std::vector<double>()) << "it was still out when the lap began";
    // 105 s is slower than both laps before it, but it is the first one driven without the safety
    // car from start to end, and so the first that may be a best.
    EXPECT_EQ(bests_after_lap_of(35'000), std::vector{105.0});
}

TEST_F(LapsInStore, a_hill_climb_has_a_best_though_its_runs_begin_slowly) {
    drive(0.1);
    for (const std::int32_t sector : {32'000, 31'000}) {
        frame.player_world_position = telemetry::Vec3{};
        frame.speed = 24;
        // The run starts with the car back at the origin and this count going up, not with a
        // crossing of the line. The low speed of such a start must not shut the run out of the
        // bests, so the faster one, 3 * 31 = 93 s, is stored.
        ++frame.signs.laps_from_line;
        tick();
        frame.player_world_position = telemetry::Vec3{3000, 400, 0};
        frame.speed = 100;
        drive_lap({sector, sector, sector});
        drive(0.1);
    }
    EXPECT_EQ(all<double>("SELECT best_lap_time FROM personal_bests"), std::vector{93.0});
    EXPECT_EQ(all<double>("SELECT start_speed FROM laps WHERE excluded_from_coaching = 0 AND lap_time > 0"),
              (std::vector{0.0, 0.0}));
}

// Starts each test with a personal best of 90.0 s: a lap of 90.5 and then one of 30.1 + 30.0 +
// 29.9.
struct BestLaps : LapsInStore {
    // One that is known from before
    void SetUp() override {
        drive_lap({30'000, 30'000, 30'500});
        drive(0.1);
        queue.lock()->clear();
        drive_lap({30'100, 30'000, 29'900});
        drive(0.1);
    }
};

TEST_F(BestLaps, is_celebrated_once) {
    EXPECT_EQ(all<double>("SELECT best_lap_time FROM personal_bests"), std::vector{90.0});
    while (tips.second.try_receive()) {}
    clock.advance(std::chrono::minutes(5));
    // 29.0 + 30.0 + 29.9 = 88.9 s is 1.1 s below the best of 90.0, hence "more than a second". The
    // same time driven again only equals the best and is passed over in silence.
    drive_lap({29'000, 30'000, 29'900});
    drive(0.1);
    EXPECT_EQ(all<double>("SELECT best_lap_time FROM personal_bests"), std::vector{88.9});
    EXPECT_EQ(spoken(), std::vector<std::string>{
                            "pb 1 1:28.900! More than a second faster than your best in this car."});
    clock.advance(std::chrono::minutes(5));
    drive_lap({29'000, 30'000, 29'900});
    drive(0.1);
    EXPECT_EQ(spoken(), std::vector<std::string>());
}

// It is none itself, but the game shows its time as the driver's best.
TEST_F(BestLaps, are_held_against_the_races_first_lap_too) {
    step.reset(telemetry::SessionBreak::new_session);
    frame.session.session_type = telemetry::session_type::race;
    frame.lap_number = 1;
    drive(2.2);
    const auto best_in_a_lap_of = [&](int last_sector_ms) {
        queue.lock()->clear();
        clock.advance(std::chrono::minutes(5));
        spoken();
        drive_lap({30'000, 29'500, last_sector_ms});
        drive(0.1);
        const auto lines = spoken();
        const auto line =
            std::ranges::find_if(lines, [](const std::string& text) { return text.starts_with("pb "); });
        // Cuts the time out of a line such as "pb 1 1:28.700...": five characters of category and
        // priority, then eight of time.
        return line == lines.end() ? "" : line->substr(5, 8);
    };
    EXPECT_EQ(best_in_a_lap_of(29'500), "") << "1:29.0 from the grid, a second faster than before";
    // 89.2 s beats the stored 90.0 but not the 89.0 of the first lap, so nothing is said. 88.7 s
    // beats both.
    EXPECT_EQ(best_in_a_lap_of(29'700), "");
    EXPECT_EQ(best_in_a_lap_of(29'200), "1:28.700");
}

// It is quicker than any lap on a wet road will be.
TEST_F(BestLaps, are_none_on_which_the_rain_began) {
    frame.session.track_grip_is_surface = true;
    const auto drive_lap_on = [&](int grip, std::array<std::int32_t, 3> sectors) {
        drive_sector(0, sectors[0]);
        drive_sector(1, sectors[1]);
        // The grip changes before the last sector, so a new value applies to only a part of this
        // lap.
        frame.session.track_grip = grip;
        drive_sector(2, sectors[2]);
        cross_finish_line();
        drive(0.1);
        return all<double, bool>("SELECT best_lap_time, is_wet FROM personal_bests ORDER BY is_wet");
    };
    using Bests = std::vector<std::tuple<double, bool>>;
    frame.session.track_grip = 2;
    drive_lap_on(2, {30'000, 30'000, 30'000});
    // 91.0 s with the wet road in its last sector counts neither as a dry lap nor as a wet one.
    // The 99.0 s driven wet throughout become the wet best, and the 94.0 s that end on a dry road
    // must not replace them.
    EXPECT_EQ(drive_lap_on(5, {30'000, 30'000, 31'000}), (Bests{{90.0, false}}));
    EXPECT_EQ(drive_lap_on(5, {33'000, 33'000, 33'000}), (Bests{{90.0, false}, {99.0, true}}));
    EXPECT_EQ(drive_lap_on(2, {32'000, 32'000, 30'000}), (Bests{{90.0, false}, {99.0, true}}));
}

// Some games tell of the rain alone, and not of the road.
TEST_F(BestLaps, are_not_celebrated_in_the_rain) {
    frame.session.rain_level = 0.6F;
    // The laps take 108, 105 and 99 s. None is celebrated, but the quickest is stored as the wet
    // best beside the dry 90.0, with nothing but the rain level to tell them apart.
    for (const int sector_ms : {36'000, 35'000, 33'000}) {
        spoken();
        clock.advance(std::chrono::minutes(5));
        drive_lap({sector_ms, sector_ms, sector_ms});
        drive(0.1);
        for (const std::string& line : spoken()) EXPECT_FALSE(line.starts_with("pb ")) << line;
    }
    EXPECT_EQ(all<double>("SELECT best_lap_time FROM personal_bests ORDER BY is_wet"),
              (std::vector{90.0, 99.0}));
}

TEST_F(BestLaps, are_compared_again_once_it_is_dry) {
    const auto drive_on = [&](int grip) {
        frame.session.track_grip = grip;
        frame.session.track_grip_is_surface = true;
        drive(10.2);
    };
    while (tips.second.try_receive()) {}
    drive_on(5);
    EXPECT_EQ(spoken(), std::vector<std::string>{
                            "conditions_mode 1 The track is wet now. Forget your dry references, and be "
                            "smooth."});
    drive_on(2);
    EXPECT_EQ(spoken(), std::vector<std::string>());
    // Drives 90.6 s, close to the dry best, and tells whether the hold after the wet has been
    // lifted. On wet tyres that pace does not lift it; it takes a lap that was begun on the dry
    // ones.
    const auto drive_well_on = [&](const char* tyres) {
        frame.tyre_compound_name = tyres;
        clock.advance(std::chrono::minutes(5));
        drive_lap({30'100, 30'000, 30'500});
        drive(0.1);
        return log.has("post-wet hold off");
    };
    EXPECT_FALSE(drive_well_on("Wet"));
    drive_well_on("Soft");  // it began on the others
    EXPECT_TRUE(drive_well_on("Soft"));
}

}
