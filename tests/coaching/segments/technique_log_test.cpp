#include "coaching/segments/technique_log.h"

#include <gtest/gtest.h>

using namespace coaching;
using enum LoopAction;

namespace {

TechniqueMoment moment(double time, std::int32_t lap = 2) {
    return {.time = time, .distance = 800, .lap = lap, .gear = 4, .corner = std::uint8_t{3}};
}

TEST(TechniqueLog, keeps_every_fault_with_its_cure_and_its_moment) {
    TechniqueLog log;
    log.begin_tick(moment(10));
    log.add_fault(upshift_sooner, Severity::severe, {"limiter", "s", 1.2});
    log.begin_tick(moment(11));
    log.add_fault(release_one_motion, {}, {"release_steps", "count", 4}, moment(10.5));
    log.add_fault(throttle_progressive, Severity::mild, {"throttle_rate", "fraction/s", 3});  // who knows?

    const auto faults = log.take_faults();
    ASSERT_EQ(faults.size(), 2U);
    EXPECT_EQ(faults[0].cure, upshift_sooner);
    EXPECT_EQ(faults[0].severity, Severity::severe);
    EXPECT_EQ(faults[0].at.corner, 3);
    ASSERT_EQ(faults[0].evidence.size(), 4U);
    EXPECT_EQ(faults[0].evidence[3].name, "event_gear");
    EXPECT_EQ(faults[1].cure, release_one_motion);
    EXPECT_FALSE(faults[1].severity);
    EXPECT_EQ(faults[1].at.time, 10.5);
    EXPECT_TRUE(log.take_faults().empty());

    TechniqueMoment with_tc = moment(12);
    with_tc.tc = 0.2F;
    log.begin_tick(with_tc);
    log.add_fault(throttle_progressive, Severity::mild, {"throttle_rate", "fraction/s", 3});
    EXPECT_EQ(log.take_faults().at(0).evidence.at(3).name, "tc_activity");
}

TEST(TechniqueLog, knows_when_a_fault_would_have_been_seen) {
    TechniqueLog log;
    for (int tick = 10; tick <= 14; ++tick) {
        log.begin_tick(moment(tick));
        if (tick != 13) log.watched_for(no_coast);
    }
    EXPECT_TRUE(log.was_watched_for(no_coast, 11.5, 11.6));
    EXPECT_FALSE(log.was_watched_for(no_coast, 12.5, 13.5));
    EXPECT_TRUE(log.was_watched_for(no_coast, 12.5, 14.5));
    EXPECT_FALSE(log.was_watched_for(pick_a_pedal, 0, 99));
    log.begin_tick(moment(700, 8));
    EXPECT_FALSE(log.was_watched_for(no_coast, 0, 99)) << "too many laps ago";
}

}
