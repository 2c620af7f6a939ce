/*
 * Checks how sessions are summed up, listed and compared. The figures of get_session_stats leave
 * out slow starts and pit laps, whereas those of list_sessions include them. Track, car, game,
 * weather and tips then narrow down what is found. Lists come with the newest session first, the
 * history of improvement with the oldest first. The clock of the fixture is moved where the time
 * of a tip decides which session it belongs to.
 */
#include "database/driving/session_history.h"

#include "database/coaching/tips.h"
#include "database/driving/driver.h"

#include <gmock/gmock.h>

#include <algorithm>

using namespace database;
using testing::ElementsAre;
using testing::Field;
using testing::IsEmpty;

namespace {

class SessionHistory : public DrivingTest {
protected:
    void tip(std::int64_t session, const char* status = "played") {
        ASSERT_TRUE(
            insert_coaching_tip(db, {.session_id = session, .text = "Brake later", .status = status}));
    }
    std::vector<std::int64_t> listed(const SessionFilter& filter) {
        const auto sessions = list_sessions(db, filter).value();
        std::vector<std::int64_t> ids(sessions.size());
        std::ranges::transform(sessions, ids.begin(), &SessionInfo::session_id);
        return ids;
    }
};

TEST_F(SessionHistory, figures_come_from_clean_laps_alone) {
    start({});
    // The laps of 95 and 97 are clean and average 96 with a deviation of 1. The slow start and the
    // pit lap count as invalid, and the lap without a time does not count at all.
    drive({.time = 95});
    drive({.time = 97, .start_speed = 0});  // nobody knows how it began
    drive({.time = 80, .start_speed = 49.9});
    drive({.time = 81, .pits = true});
    drive({.time = 0});
    const SessionStats stats = get_session_stats(db, 1).value();
    EXPECT_EQ(std::tuple(stats.total_laps, stats.valid_laps, stats.invalid_laps), std::tuple(4, 2, 2));
    EXPECT_EQ(std::tuple(stats.best_lap_time, stats.average_lap_time, stats.consistency_std_dev),
              std::tuple(95, 96, 1));

    // A session that does not exist gives a placeholder and not an error.
    EXPECT_EQ(get_session_stats(db, 99)->track_name, "Unknown");
    // Imported references are left out of the statistics, the lists and the history, though their
    // laps are still stored.
    ASSERT_TRUE(db.run("UPDATE sessions SET imported_reference = 1"));
    EXPECT_EQ(get_session_stats(db, 1)->total_laps, 0);
    EXPECT_EQ(get_session_stats(db, 1)->best_lap_time, 0);
    EXPECT_THAT(get_sessions_for_track(db, {"spa"}, {"Porsche 911 GT3 R"}, "acc").value(), IsEmpty());
    EXPECT_THAT(listed({.without_tips = true}), IsEmpty());
    EXPECT_THAT(get_improvement_history(db, 1).value(), IsEmpty());
}

TEST_F(SessionHistory, an_average_is_that_of_the_best_lap_s_weather) {
    start({});
    drive({.time = 91, .rain = 0});
    drive({.time = 90, .rain = 0});
    // The best lap is dry, so only 91 and 90 make the average of 90.5, while valid_laps counts all
    // six. A lap whose weather turned is left out of the average too.
    drive({.time = 95, .rain = 2, .weather_turned = true});
    for (int lap = 0; lap < 3; ++lap) drive({.time = 100, .rain = 2});
    const SessionStats stats = get_session_stats(db, 1).value();
    EXPECT_EQ(std::tuple(stats.valid_laps, stats.best_lap_time, stats.average_lap_time),
              std::tuple(6, 90, 90.5));

    // If the weather turned in each lap there is nothing else to average, so these laps are used:
    // (90 + 92) / 2 = 91.
    const std::int64_t showery = start({});
    for (const double time : {90, 92})
        drive({.session = showery, .time = time, .rain = 2, .weather_turned = true});
    EXPECT_EQ(get_session_stats(db, showery)->average_lap_time, 91) << "there are no others";
}

TEST_F(SessionHistory, the_list_knows_a_race_that_went_on_without_the_program) {
    const std::int64_t race = start({.type = 10});
    for (const int number : {1, 2}) drive({.session = race, .time = 100, .number = number});
    // This session begins on lap 36, so the earlier race went on in between; the one after it
    // begins on lap 1 and is a new race.
    const std::int64_t an_hour_later = start({.type = 10});
    drive({.session = an_hour_later, .time = 100, .number = 36});
    drive({.session = start({.type = 10}), .time = 100, .number = 1});
    EXPECT_THAT(list_sessions(db, {.without_tips = true}).value(),
                ElementsAre(Field(&SessionInfo::is_continued, false), Field(&SessionInfo::is_continued, true),
                            Field(&SessionInfo::is_continued, false)));
}

TEST_F(SessionHistory, only_a_clean_lap_with_telemetry_can_be_practised) {
    const std::int64_t cleaned_up = start({}), best_lap_kept = start({}), dirty = start({});
    drive({.session = cleaned_up});
    for (const int samples : {0, 2, 0}) drive({.session = best_lap_kept, .samples = samples});
    // The clean lap here has no samples, and each lap with samples is invalid, touched the pits or
    // began slowly, so the session offers nothing to practise.
    drive({.session = dirty});
    drive({.session = dirty, .valid = false, .samples = 2});
    drive({.session = dirty, .pits = true, .samples = 2});
    drive({.session = dirty, .start_speed = 20, .samples = 2});
    start({});
    EXPECT_THAT(listed({.without_tips = true, .to_practise = true}), ElementsAre(best_lap_kept));
}

TEST_F(SessionHistory, the_list_counts_slow_starts_and_pit_laps_too) {
    start({.game = "lmu", .type = 10});
    drive({.time = 95});
    drive({.time = 97, .start_speed = 20});
    drive({.time = 99, .pits = true});
    // Counts towards the 4 laps but not towards the times: 95, 97 and 99 average 97, and the
    // deviation is the root of 8 / 3, about 1.633.
    drive({.time = 60, .valid = false});
    start({.game = std::nullopt});
    const auto sessions = list_sessions(db, {.without_tips = true}).value();
    ASSERT_EQ(sessions.size(), 2);
    EXPECT_EQ(sessions[0].game, std::nullopt);
    EXPECT_EQ(std::tuple(sessions[0].total_laps, sessions[0].best_lap_time), std::tuple(0, 0));
    const SessionInfo& race = sessions[1];
    EXPECT_EQ(std::tuple(race.total_laps, race.best_lap_time, race.average_lap_time, race.session_type),
              std::tuple(4, 95, 97, 10));
    EXPECT_NEAR(race.consistency_std_dev, 1.633, 0.001);
}

TEST_F(SessionHistory, the_list_is_chosen_by_game_and_by_what_the_coach_said) {
    const std::int64_t acc = start({.game = "acc"}), lmu = start({.game = "lmu"}),
                       silent = start({.game = "acc"}), refused = start({.game = "f1"}),
                       late = start({.game = "ams2"});
    // A rejected tip counts as none, so this session is listed only when sessions without tips are
    // asked for.
    tip(refused, "rejected");
    tip(lmu);  // it was written when later sessions had begun: that is no tip of this one
    // Dated four hours back, the tip lies before the later sessions began and so belongs to the
    // first one.
    clock.advance(-std::chrono::hours(4));
    tip(acc);
    clock.advance(std::chrono::hours(5));
    tip(late);
    EXPECT_THAT(listed({}), ElementsAre(late, acc));
    EXPECT_THAT(listed({.without_tips = true}), ElementsAre(late, refused, silent, lmu, acc));
    EXPECT_THAT(listed({.games = {"", "acc", "lmu"}, .without_tips = true}), ElementsAre(silent, lmu, acc));
    EXPECT_THAT(listed({.games = {""}}), ElementsAre(late, acc));
    EXPECT_THAT(get_user_games(db).value(), ElementsAre("acc", "ams2", "f1", "lmu"));
}

TEST_F(SessionHistory, sessions_of_a_track_and_their_laps) {
    const std::int64_t first = start({}), elsewhere = start({.track = "monza"}),
                       unknown = start({.game = {}});
    drive({.session = first, .time = 101, .number = 2});
    // Counts in the average of 100.5 although it was driven in another car; the cruise lap does
    // not.
    drive({.session = first, .time = 100, .number = 1, .car = "Ferrari 296 GT3"});
    drive({.session = first, .time = 99, .number = 3, .excluded = "cruise"});
    drive({.session = elsewhere, .time = 110});
    // Without a game the session matches the searches for both acc and lmu, but its only lap has
    // no time, so get_sessions_with_laps leaves it out.
    drive({.session = unknown, .time = 0});
    EXPECT_THAT(
        get_sessions_for_track(db, {"spa"}, {"Porsche 911 GT3 R"}, "acc").value(),
        ElementsAre(Field(&SessionInfo::session_id, unknown), Field(&SessionInfo::average_lap_time, 100.5)));
    EXPECT_THAT(get_sessions_for_track(db, {"spa"}, {"Porsche 911 GT3 R"}, "lmu").value(),
                testing::SizeIs(1));
    const auto with_laps = [&](std::optional<bool> wet) {
        return get_sessions_with_laps(db, {"Spa-Francorchamps"}, {"Porsche 911 GT3 R #91"}, wet).value();
    };
    for (const std::optional<bool> wet : {std::optional<bool>(), {true}, {false}})
        EXPECT_THAT(with_laps(wet), ElementsAre(first)) << "nobody knows its weather";
    // Until now the weather was unknown and matched any wish; once all laps are wet, a search for
    // dry ones finds none.
    ASSERT_TRUE(db.run("UPDATE laps SET is_wet = 1"));
    EXPECT_THAT(with_laps(true), ElementsAre(first));
    EXPECT_THAT(with_laps(false), testing::IsEmpty());
}

TEST_F(SessionHistory, progress_is_seen_in_sessions_that_can_be_compared) {
    const std::int64_t first = start({});
    drive({.session = first, .time = 101, .number = 2});
    drive({.session = first, .time = 100, .number = 3});
    // From here to the lap of 120 each one differs from the last session in car, layout, track,
    // game or weather, and none of them shows in the history.
    drive({.session = first, .time = 90, .number = 4, .car = "Ferrari 296 GT3"});
    drive({.session = first, .time = 91, .number = 5, .layout = "short"});
    drive({.session = start({.track = "monza"}), .time = 92});
    drive({.session = start({.car = "Ferrari 296 GT3"}), .time = 93});
    drive({.session = start({.game = "lmu"}), .time = 94});
    drive({.session = start({}), .time = 120, .rain = 3});
    const std::int64_t race = start({});
    drive({.session = race, .time = 103});
    // A race stays in the history and is only marked as one, so three sessions remain: first, race
    // and last.
    ASSERT_TRUE(db.run("UPDATE sessions SET session_type = 10 WHERE session_id = ?1", race));
    const std::int64_t last = start({});
    drive({.session = last, .time = 99});
    const auto history = get_improvement_history(db, last).value();
    ASSERT_EQ(history.size(), 3);
    EXPECT_THAT(history[0].lap_times, ElementsAre(101, 100));
    EXPECT_THAT(history,
                ElementsAre(Field(&SessionLapTimes::is_race, false), Field(&SessionLapTimes::is_race, true),
                            Field(&SessionLapTimes::session_id, last)));
}

}
