/*
 * Drives laps into a test database and checks what the reports read back from them: the session
 * report, statistics, progression, consistency, delta traces and the gears used in a corner. A
 * test starts a session, drives laps in it, and changes rows by SQL where the stored state cannot
 * come from the ordinary inserts. Laps and corner passes are reached through `db`, the telemetry
 * of a lap through `samples`. Several reports answer the same question, such as which lap was
 * best, and the tests hold them to the same answer.
 */
#include "database/coaching/consistency.h"
#include "database/driving/driver.h"
#include "database/driving/gear_samples.h"
#include "database/driving/personal_bests.h"
#include "database/driving/session_history.h"
#include "database/reports/delta_trace.h"
#include "database/reports/progression.h"
#include "database/reports/session_report.h"

#include <cmath>
#include <map>

using namespace database;

namespace {

// Gives the report a level for each tip category. The two tips of the first test get 4 and 2, and
// only one of them is expected in the report.
int level(std::string_view category) { return category == "fuel" ? 4 : 2; }

struct Reports : DrivingTest {
    const TrackName spa{"spa"};
    const CarName porsche{"Porsche 911 GT3 R"};
    // Files a pass of corner 1 and tells whether a row was stored. It overwrites track, car,
    // corner, apex and exit speed and the time, so a test can only choose the other fields. A
    // database error is no `false` here: the first `value()` would throw.
    bool pass(CornerPerformance corner) {
        corner.track_name = spa.text;
        corner.car_name = porsche.text;
        corner.corner_number = 1;
        corner.apex_speed = corner.exit_speed = 80;
        corner.created_at = db.now();
        return insert_corner_performance(db, corner, {}).value().has_value();
    }
};

TEST_F(Reports, the_first_of_the_best_clean_laps_gives_the_map) {
    start({});
    const auto first = drive({.time = 100, .samples = 3});
    // Quicker than the others, but it visited the pits, so it is not the best. The next lap ties
    // with the first at 100, and the earlier one must win. Only that one has samples, hence a map
    // of 3 points.
    drive({.time = 99, .pits = true});
    drive({.time = 100});
    for (const char* category : {"fuel", "brake"})
        ASSERT_TRUE(insert_coaching_tip(db, {.session_id = 1, .category = category}));
    ASSERT_TRUE(insert_mistake(db, {.session_id = 1, .mistake_type = "Spin"}));
    // A speed that is not a number is turned down without an error, so no row is stored.
    EXPECT_FALSE(pass({.lap_id = first, .entry_speed = NAN}));
    EXPECT_TRUE(pass({.lap_id = first}) && pass({.lap_id = first}));
    // Spoils one of the two stored passes behind the insert's back; the report must skip it and
    // keep the other.
    ASSERT_TRUE(db.run("UPDATE corner_performance SET entry_speed = NULL WHERE id = 1"));
    const auto report = get_session_report(db, 1, level).value();
    EXPECT_EQ(report.best_lap_id, first);
    EXPECT_EQ(report.map_trace.size(), 3);
    EXPECT_EQ(report.coaching_tips.size(), 1);
    EXPECT_EQ(report.mistakes.size(), 1);
    EXPECT_EQ(report.corner_performance.size(), 1) << "without the row that an old version spoilt";
    EXPECT_EQ(get_session_report(db, 2, level).error().text, "This session has been deleted.");
}

TEST_F(Reports, a_race_s_first_lap_may_be_its_best_but_is_no_model) {
    start({.type = 10});
    // The race's first lap counts as its best time, though it is excluded, while the map comes
    // from the second lap. The two quicker laps below count for neither: one is invalid, the other
    // excluded for leaving the track.
    const auto first = drive({.time = 99, .excluded = "first_lap"}), second = drive({.time = 105});
    drive({.time = 98, .valid = false, .excluded = "first_lap"});
    drive({.time = 97, .excluded = "off_track"});
    const auto report = get_session_report(db, 1, level).value();
    EXPECT_EQ(report.best_lap_id, first);
    EXPECT_EQ(report.map_lap_id, second);
    const auto listed = list_sessions(db, {.without_tips = true}).value().at(0);
    // The average leaves the first lap out: it is 105, not (99 + 105) / 2 = 102. The session list
    // and the statistics must agree on both numbers.
    EXPECT_EQ(std::pair(listed.best_lap_time, listed.average_lap_time), std::pair(99.0, 105.0));
    const auto stats = get_session_stats(db, 1).value();
    EXPECT_EQ(std::pair(stats.best_lap_time, stats.average_lap_time), std::pair(99.0, 105.0));
}

TEST_F(Reports, consistency_and_progression) {
    // This session stays without laps, yet it is still a step of the progression: it has no sector
    // times, and the next one is number 2.
    start({});
    const auto session = start({});
    for (const int more : {0, 1, 2}) {
        const auto lap = drive({.session = session, .time = 100.0 + more});
        // Sectors count from 0 and are in milliseconds. Only the third one grows, by 1000 a lap,
        // so that the sectors add up to the lap time: 30 + 33 + 37 = 100 seconds for the first
        // lap.
        for (const SectorTime sector : {SectorTime{0, 30'000}, {1, 33'000}, {2, 37'000 + more * 1000}})
            ASSERT_TRUE(update_lap_sector(db, lap, sector));
    }
    const auto metrics = get_consistency_metrics(db, session).value().value();
    // In percent, with the deviation of the whole population: the laps 100, 101 and 102 have a
    // mean of 101 and a deviation of 0.8165, and 0.8165 / 101 is 0.8084 %. Dividing by n - 1 would
    // give 0.99.
    EXPECT_NEAR(metrics.lap_time_cv, 0.8084, 1e-4);
    std::vector<int> counts;
    for (const HistogramBin& bin : metrics.histogram_bins) counts.push_back(bin.count);
    // Ten bins from 100 to 102 are 0.2 wide. 101 falls into the sixth, and 102, the upper edge
    // itself, belongs to the last bin instead of one beyond it.
    EXPECT_EQ(counts, (std::vector{1, 0, 0, 0, 0, 1, 0, 0, 0, 1}));
    const auto steps = get_session_progression(db, spa, porsche, {}).value();
    ASSERT_EQ(steps.size(), 2);
    EXPECT_FALSE(steps[0].best_sector_1);
    EXPECT_EQ(steps[1].session_number, 2);
    EXPECT_EQ(steps[1].best_sector_3, 37);
}

TEST_F(Reports, a_session_is_wet_when_its_best_lap_was) {
    const auto dry = start({}), wet = start({}), drying = start({}), empty = start({});
    drive({.session = dry, .time = 100});
    drive({.session = wet, .time = 112, .rain = 2});
    // The quickest lap of the wet session is dry but invalid, so it must not make the session dry.
    // In the drying session the dry lap of 101 is valid and beats the wet one.
    drive({.session = wet, .time = 90, .valid = false});
    drive({.session = drying, .time = 112, .rain = 2});
    drive({.session = drying, .time = 101});
    const std::map<std::int64_t, bool> expected{{dry, false}, {wet, true}, {drying, false}, {empty, false}};
    // Keyed by session, so the order in which each query lists them does not matter, but a session
    // that is left out does: the empty one has to be there too.
    std::map<std::int64_t, bool> steps, listed, reports;
    const auto progression = get_session_progression(db, spa, porsche, {}).value();
    for (const SessionProgression& step : progression) steps[step.session_id] = step.is_wet;
    const auto sessions = list_sessions(db, {.without_tips = true}).value();
    for (const SessionInfo& session : sessions) {
        listed[session.session_id] = session.is_wet;
        reports[session.session_id] = get_session_report(db, session.session_id, level)->is_wet;
    }
    EXPECT_EQ(steps, expected);
    EXPECT_EQ(listed, expected);
    EXPECT_EQ(reports, expected);
}

TEST_F(Reports, a_lap_is_measured_against_the_best_other_one_with_samples) {
    start({});
    // Gives 0 when there are no traces, as the default `DeltaTraces` then stands in.
    const auto reference_of = [&](std::int64_t lap) {
        return get_delta_traces(db, lap, spa, porsche).value().value_or(DeltaTraces()).reference_lap_id;
    };
    const auto best = drive({.time = 99, .samples = 12});
    ASSERT_TRUE(update_personal_best(db, {spa, porsche, best, 99}));
    // The personal best is this very lap, and a lap is not compared with itself.
    EXPECT_EQ(reference_of(best), 0);
    const auto second = drive({.time = 100, .samples = 12}),
               wet = drive({.time = 99.5, .rain = 2, .samples = 12});
    start({.game = "lmu"});
    EXPECT_EQ(reference_of(best), second) << "whatever game is driven now";
    EXPECT_EQ(reference_of(second), best);
    const auto third = drive({.time = 101, .samples = 12});
    // The personal best still names this lap, but without samples it cannot serve, so the next
    // best lap takes over.
    ASSERT_TRUE(samples.run("DELETE FROM telemetry_samples WHERE lap_id = ?1", best));
    EXPECT_EQ(reference_of(third), second);
    EXPECT_EQ(reference_of(wet), 0) << "none in the rain";
    const auto wetter = drive({.time = 115, .rain = 2, .samples = 12});
    // A best time for the wet must not become the reference of a dry lap, even though its 90 is
    // lower than all dry times here.
    ASSERT_TRUE(update_personal_best(db, {spa, porsche, wet, 90, {}, {}, true}));
    EXPECT_EQ(reference_of(wetter), wet);
    EXPECT_EQ(reference_of(third), second);
    EXPECT_EQ(reference_of(999), 0);
    EXPECT_EQ(reference_of(drive({.time = 0, .samples = 12})), 0) << "not finished";
}

TEST_F(Reports, samples_from_the_other_side_of_the_line_are_left_out) {
    start({});
    ASSERT_TRUE(update_personal_best(db, {spa, porsche, drive({.time = 99, .samples = 20}), 99}));
    const auto lap = drive({.samples = 20});
    // Puts the first sample near the end of the lap and the last one near its start, as if both
    // belonged to the neighbouring laps. The samples at 1 to 18 remain, and their times are
    // counted from the first one kept, so they read 0 to 17.
    ASSERT_TRUE(
        samples.run("UPDATE telemetry_samples SET distance = CASE timestamp WHEN 0 THEN 195 ELSE 1 END "
                    "WHERE lap_id = ?1 AND timestamp IN (0, 19)",
                    lap));
    const auto trace = get_delta_traces(db, lap, spa, porsche).value().value().lap;
    ASSERT_EQ(trace.size(), 18);
    EXPECT_EQ(trace.front().timestamp, 0);
    EXPECT_EQ(trace.back().timestamp, 17);
}

TEST_F(Reports, one_stray_distance_does_not_cut_the_lap) {
    start({});
    ASSERT_TRUE(update_personal_best(db, {spa, porsche, drive({.time = 99, .samples = 20}), 99}));
    const auto lap = drive({.samples = 20});
    ASSERT_TRUE(samples.run(
        "UPDATE telemetry_samples SET distance = 90000 WHERE lap_id = ?1 AND timestamp = 8", lap));
    // Only the stray sample goes; the 11 after it must stay.
    EXPECT_EQ(get_delta_traces(db, lap, spa, porsche).value().value().lap.size(), 19);
}

TEST_F(Reports, gears_and_passes_of_a_corner) {
    start({});
    for (const int gear : {3, 4, 5, 4, 3}) {
        // Asked before each pass is stored: there is no preferred gear until three passes exist.
        EXPECT_EQ(get_preferred_apex_gear(db, {spa, {}, porsche, 1}).value().has_value(),
                  db.row<int>("SELECT COUNT(*) FROM corner_performance").value() >= 3);
        pass({.entry_speed = 150,
              .gear_at_apex = static_cast<std::uint8_t>(gear),
              .time_in_corner = static_cast<float>(10 - gear)});
    }
    // Gears 3 and 4 were both used twice and 5 once. The passes took 7, 6, 5, 6 and 7 seconds, so
    // the last one lost 7 - 5 = 2 to the quickest.
    EXPECT_EQ(get_preferred_apex_gear(db, {spa, {}, porsche, 1}).value(), 3);
    EXPECT_EQ(get_corner_comparison(db, {spa, {}, porsche, 1}, 10).value().value().time_lost, 2);
    EXPECT_FALSE(get_corner_comparison(db, {spa, {}, porsche, 1}, 1).value());

    // The laps have 2, 3 and 4 samples, so the number of rows alone tells which was chosen: the
    // newest dry lap, not the newer one in the rain.
    drive({.samples = 2});
    const auto newest_dry = drive({.samples = 3});
    drive({.rain = 1, .samples = 4});
    const auto rows = get_gear_learning_samples(db, porsche, 1).value();
    ASSERT_EQ(rows.size(), 3);
    EXPECT_EQ(rows[0].lap_id, newest_dry);
}

}
