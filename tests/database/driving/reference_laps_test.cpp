/*
 * Checks which stored laps may serve as a reference and in which order. The helper times searches
 * under spellings of track and car that differ from the stored ones, and returns the lap times
 * alone, the fastest first.
 */
#include "database/driving/reference_laps.h"

#include "database/driving/driver.h"

#include <gmock/gmock.h>

#include <algorithm>

using namespace database;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class ReferenceLaps : public DrivingTest {
protected:
    std::vector<double> times(ReferenceSearch search) {
        search.track = {"Spa-Francorchamps"};
        search.car = {"BMW M4 GT3 #12"};
        const auto laps = find_reference_laps(db, search).value();
        std::vector<double> times(laps.size());
        std::ranges::transform(laps, times.begin(), &ReferenceLap::lap_time);
        return times;
    }
};

TEST_F(ReferenceLaps, are_clean_recorded_laps_of_the_same_kind) {
    const std::int64_t session = start({.track = "spa", .car = "BMW M4 GT3"});
    const std::int64_t other_spelling = start({.track = "Spa Francorchamps", .car = "bmw_m4_gt3"});
    drive({.session = session, .time = 100, .samples = 2});
    const std::int64_t best = drive({.session = session, .time = 103, .samples = 2});
    drive({.session = session, .time = 104, .samples = 10});
    // From here to the lap without a time, each lap breaks at least one rule of the default
    // search. Those from 90 to 96 would lead the list if a rule let them through.
    drive({.session = session, .time = 90});  // its samples are gone
    drive({.session = session, .time = 91, .pits = true, .samples = 1});
    drive({.session = session, .time = 92, .start_speed = 30, .samples = 1});
    drive({.session = session, .time = 93, .valid = false, .samples = 1});
    drive({.session = session, .time = 94, .excluded = "cruise", .samples = 1});
    drive({.session = session, .time = 95, .layout = "short", .samples = 1});
    drive({.session = session, .time = 96, .car = "Ferrari 296 GT3", .samples = 1});
    drive({.session = session, .time = 120, .rain = 3, .samples = 1});
    drive({.session = session, .time = 110, .rain = 3, .weather_turned = true, .samples = 1});
    drive({.session = session, .time = 0, .samples = 1});
    for (const double time : {101, 102, 105}) drive({.session = other_spelling, .time = time, .samples = 2});

    // 100 and 101 open their sessions and 105 closes one; the lap without a time closes the other.
    EXPECT_THAT(times({}), ElementsAre(102, 103, 104)) << "not the first and last laps of a session";
    // With the edges allowed six laps fit, and the limit of 4 keeps the fastest.
    EXPECT_THAT(times({.session_edges = true, .most_laps = 4}), ElementsAre(100, 101, 102, 103));
    EXPECT_THAT(times({.except_lap = best}), ElementsAre(102, 104));
    EXPECT_THAT(times({.least_samples = 10, .session_edges = true}), ElementsAre(104));
    EXPECT_THAT(times({.least_samples = 11, .session_edges = true}), IsEmpty());
    // The lap of 110 had rain too, but its weather turned, so it is no reference for the wet.
    EXPECT_THAT(times({.wet = true}), ElementsAre(120));
    EXPECT_THAT(times({.layout = "short"}), ElementsAre(95));
    db.session_game = "lmu";
    EXPECT_THAT(times({}), IsEmpty());
}

TEST_F(ReferenceLaps, the_latest_one_that_was_recorded) {
    start({});
    const std::int64_t traced = drive({.time = 101, .samples = 1});
    drive({.time = 100});
    drive({.time = 99, .excluded = "afk", .samples = 1});
    // The later laps lack samples or are excluded, so the oldest one is found.
    EXPECT_EQ(latest_traced_lap(db).value().value().lap_id, traced);
}

}
