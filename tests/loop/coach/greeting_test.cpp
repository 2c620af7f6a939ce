/*
 * Steps a Greeting through frames at chosen times and checks when the opening words are due and
 * whether they are queued. The Greeting remembers earlier steps, so the order of calls within a
 * test is part of what it checks. Time is a plain number handed in, and nothing waits.
 */
#include "loop/coach/greeting.h"

#include "coaching/queue/coach.h"
#include "driving/sessions/driver_history.h"
#include "settings/settings.h"
#include "telemetry/frame/session_codes.h"

#include <gtest/gtest.h>

using loop::Greeting;
using Due = Greeting::Due;

namespace {

struct Opening : testing::Test {
    Greeting greeting;
    Greeting::Driver driver =
        std::make_shared<const std::optional<driving::DriverSessionContext>>(driving::DriverSessionContext());
    // The pointer is set but the optional in it is empty, which stands for a driver not known yet.
    Greeting::Driver nobody = std::make_shared<const std::optional<driving::DriverSessionContext>>();
    telemetry::TelemetryData in_box{.is_in_pit = true}, on_road{.speed = 120};

    Opening() { set_type(telemetry::session_type::practice); }
    void set_type(std::uint8_t type) { in_box.session.session_type = on_road.session.session_type = type; }
    Due at(double now, const telemetry::TelemetryData& frame, const Greeting::Driver& who,
           bool sets_off = false, bool can_be_heard = true) {
        // A new frame is made for each step, so later changes to in_box or on_road do not reach
        // one already given.
        const telemetry::FrameTick tick{.frame = std::make_shared<const telemetry::TelemetryData>(frame),
                                        .settings = std::make_shared<const settings::Config>(),
                                        .now = now};
        return greeting.step({tick, who, sets_off, can_be_heard}, now);
    }
};

TEST_F(Opening, comes_as_the_driver_sets_off_and_before_anything_else_is_said) {
    EXPECT_EQ(at(0, in_box, nobody), Due::not_yet);
    EXPECT_EQ(at(1, in_box, driver), Due::before_other_lines);
    // He sets off while still unknown, so the greeting waits. The next step knows him and no
    // longer says that he sets off, yet it is due because the start is remembered.
    EXPECT_EQ(at(2, on_road, nobody, true), Due::not_yet);
    EXPECT_EQ(at(3, on_road, driver), Due::now) << "he has set off a moment ago";
}

TEST_F(Opening, comes_on_the_grid) {
    set_type(telemetry::session_type::race);
    EXPECT_EQ(at(0, in_box, driver), Due::before_other_lines);
    // In a race a car standing on the track is enough; nobody has to set off.
    on_road.speed = 0;
    EXPECT_EQ(at(1, on_road, driver), Due::now);
}

TEST_F(Opening, introduces_him_once_to_a_race_that_begins_again_and_again) {
    coaching::Coach coach;
    const auto says = [&](double now) {
        // Each call stands for a session that begins again, and the result is true only if an
        // introduction went into the queue.
        greeting.begin_anew(now);
        const telemetry::FrameTick tick{.frame = std::make_shared<const telemetry::TelemetryData>(on_road),
                                        .settings = std::make_shared<const settings::Config>(),
                                        .now = now};
        return greeting.say(coach.queue, {tick, nobody}, false, now)
               == coaching::SessionIntro::Outcome::queued;
    };
    set_type(telemetry::session_type::race);
    EXPECT_TRUE(says(10));
    // The same race started again, so he is not introduced a second time. A change to practice
    // below makes it a new occasion.
    EXPECT_FALSE(says(80));
    EXPECT_FALSE(says(500));
    set_type(telemetry::session_type::practice);
    EXPECT_TRUE(says(560));
    EXPECT_TRUE(says(5000)) << "later in the evening";
    // The reset forgets the earlier introductions and their times, so a clock that starts again at
    // 1 does no harm.
    greeting.reset(telemetry::SessionBreak::disconnected);
    EXPECT_TRUE(says(1));
    set_type(telemetry::session_type::race);
    on_road.lap_number = 4;
    EXPECT_FALSE(says(100)) << "the program was closed, and the race went on";
    on_road.lap_number = 1;
    // Lap 1 alone is not enough: 35 seconds into it the race is under way.
    on_road.current_lap_time_ms = 35'000;
    EXPECT_FALSE(says(1000)) << "the voice has come amid the first lap";
    // The lap time is still 35 seconds, but on the formation lap the race has not begun, so the
    // introduction fits.
    on_road.session.session_phase = telemetry::session_phase::formation_lap;
    EXPECT_TRUE(says(2000));
}

TEST_F(Opening, is_late_for_who_stays_unknown_and_waits_for_the_voice) {
    // The driver is known and sets off, so the voice that cannot be heard is all that holds the
    // greeting back.
    EXPECT_EQ(at(0, on_road, driver, true, false), Due::not_yet);
    EXPECT_EQ(at(5, on_road, nobody), Due::not_yet);
    EXPECT_EQ(at(14, on_road, nobody), Due::not_yet);
    // Still unknown at 15 seconds, he is greeted without his history rather than not at all.
    EXPECT_EQ(at(15, on_road, nobody), Due::now);
}

}
