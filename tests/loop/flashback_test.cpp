/*
 * Plays a race with a crash, lets the driver look on for a while, then turns the clock back and
 * swaps in the drive without mishaps. The switch has_gone_back ties the callbacks together: it
 * chooses the source of moments, stops a second flashback and starts the collecting of lines.
 */
#include "base/log.h"
#include "loop/cockpit.h"
#include "simulator/mishaps.h"

#include <gmock/gmock.h>

namespace {

using namespace simulator;

// He spins into a wall, is last with a broken wing and a penalty, brings out the safety car, and takes it all
// back.
TEST(Flashback, takes_back_what_was_still_to_be_said) {
    constexpr double crash = 255, seconds = 15, looks_on = 6;  // s
    const LogCapture log;
    LockStep game("f1", {.cars = 12,
                         .laps = 2,
                         .has_stops = false,
                         .safety_car = SafetyCar{.from = crash + 2, .until = crash + 200}});
    const Mishaps crashed(game.drive, {{crash, 8, "spin"},
                                       {crash + 1, 0.5, "damage"},
                                       {crash + 1, static_cast<double>(Penalty::drive_through), "penalty"}});
    bool has_gone_back = false;
    double until = 0;
    game.moment_at = [&](double at) { return has_gone_back ? game.drive.at(at) : crashed.at(at); };
    Cockpit cockpit(6);
    cockpit.closes_at = crash + 60;
    // The pause begins at 260 s and lasts until its ticks add up to 6 s. Going back 15 s from
    // there lands ahead of the crash at 255.
    cockpit.before_tick = [&](LockStep& now) {
        if (has_gone_back || now.time < crash + 5) return;
        now.screen = Screen::pause;
        until += Cockpit::tick_s;
        if (until < looks_on) return;
        now.screen = Screen::driving;
        now.time -= seconds;
        has_gone_back = true;
    };
    std::vector<std::string> told;
    cockpit.on_line = [&](const Cockpit::Line& line) {
        if (has_gone_back
            && (line.is("post_incident") || line.is("mistake_recovery") || line.is("level6_comms")
                || line.is("race_awareness:position") || line.text.starts_with("Green flag")))
            told.push_back(line.text);
    };
    cockpit.replay(game);
    // Without the flashback told would stay empty as well, and the next check would prove nothing.
    EXPECT_TRUE(has_gone_back);
    EXPECT_THAT(told, testing::IsEmpty()) << log.text();
}

}
