/*
 * Simulates a driver's hands, feet and laps and checks which state of mind is read from them. Each
 * tick goes to the throttle and steering analyses and to the reader, which judges about every 0.2
 * s from what they hold and hears of a finished lap after each 90 s. The tests change habits or
 * flags, drive on and look at the state, so many of their durations are chosen against the lap
 * ends at 180, 270 and 360 s. The last test feeds Mistakes alone.
 */
#include "driving/state_of_mind/mind_reader.h"

#include "driving/analyses/steering/steering.h"
#include "driving/analyses/technique/throttle.h"
#include "driving/tick_maker.h"
#include "telemetry/frame/session_codes.h"

#include <cmath>
#include <numbers>

using namespace driving;

namespace {

// Somebody who drives a track of long bends, one way after the other, in laps of 90 s.
struct Driver : TickMaker {
    MindReader reader;
    int ticks = 0;

    // How the driver does it, beside what the track asks
    bool is_hectic = false;          // with hands and feet
    bool waits_on_throttle = false;  // half of it, for a second, on every straight
    double lap_time = 90;            // as the game tells it

    Driver() {
        frame.speed = 180;
        frame.session.session_type = telemetry::session_type::practice;
    }

    void drive(double seconds) {
        for (const double end = tick.now + seconds; tick.now < end; ++ticks) {
            wait(0.033);
            handle_car();
            analyses.get<Throttle>().observe(tick);
            analyses.get<Throttle>().watch(tick);
            analyses.get<Steering>().observe(tick);
            reader.observe(tick);
            if (ticks % 6 == 0) reader.judge(tick.now, analyses);
            // 2727 ticks of 0.033 s are 90 s. The count goes up after the body, so 2726 is the
            // last tick of a lap.
            if (ticks % 2727 == 2726)
                reader.lap_done(
                    {.notes = {.is_valid = frame.is_valid_lap}, .driven = {.lap_time = lap_time}});
        }
    }
    void handle_car() {
        const auto wave = [&](double period) {
            return static_cast<float>(std::sin(tick.now / period * 2 * std::numbers::pi));
        };
        const double in_corner = std::fmod(tick.now, 6);  // 5 to 6: the straight behind it
        // A sine of 12 s steers one way for 6 s and the other way for the next 6. Hectic hands add
        // a wobble of 20 every 0.7 s.
        frame.steer_angle = in_corner < 5 ? 60 * wave(12) + (is_hectic ? 20 * wave(0.7) : 0) : 0;
        frame.g_lat = in_corner < 5 ? 1.0F : 0.1F;
        // He brakes for the first of every 18 s, so for each third corner. Hectic feet also press
        // the brake to 0.3 for half of each 1.3 s, with the throttle still open.
        const bool brakes = std::fmod(tick.now, 18) < 1;
        frame.brake = brakes ? 0.8F : is_hectic && wave(1.3) > 0 ? 0.3F : 0;
        frame.throttle = brakes ? 0 : waits_on_throttle && in_corner >= 5 ? 0.5F : 1;
    }
    MentalState mind() { return reader.state_of_mind(); }
};

TEST(StateOfMind, begins_anew_in_the_garage_and_goes_on_after_a_stop) {
    for (const bool race : {false, true}) {
        Driver driver;
        driver.tick.race = race;
        driver.drive(400);
        ASSERT_EQ(driver.mind(), MentalState::flow);
        // The higher number begins a new run. That ends the mood in practice, while in a race it
        // has to last.
        ++driver.frame_tick.events.run;
        driver.reader.observe(driver.tick);
        EXPECT_EQ(driver.mind(), race ? MentalState::flow : MentalState::calm);
    }
}

TEST(StateOfMind, a_driver_in_his_rhythm_is_in_the_flow_after_three_calm_laps) {
    Driver driver;
    // Two laps are done by 265 s. The third ends at 270 s, within the next 30 s.
    driver.drive(265);
    EXPECT_EQ(driver.mind(), MentalState::calm);
    driver.drive(30);
    EXPECT_EQ(driver.mind(), MentalState::flow);

    driver.frame.is_valid_lap = false;
    // This leads to 385 s, so the invalid lap is reported at 360 s.
    driver.drive(90);
    EXPECT_EQ(driver.mind(), MentalState::calm) << "the rhythm is gone";
}

TEST(StateOfMind, who_lost_seconds_in_a_corner_is_not_in_the_flow) {
    Driver driver;
    driver.drive(185);
    // Two laps of 90 s are done by now; the third, reported at 270 s, is 2 s slower.
    driver.lap_time = 92;
    driver.drive(110);
    EXPECT_EQ(driver.mind(), MentalState::calm);
}

TEST(StateOfMind, who_loses_the_same_time_in_each_lap_is_not_in_the_flow) {
    Driver driver;
    // The same 295 s gave the flow two tests above; this flag makes the difference.
    driver.tick.is_coached = true;
    driver.drive(295);
    EXPECT_EQ(driver.mind(), MentalState::calm);
}

TEST(StateOfMind, hectic_hands_at_speed_press_and_after_a_contact_they_are_upset) {
    Driver driver;
    driver.drive(60);
    driver.is_hectic = true;
    driver.drive(10);
    EXPECT_EQ(driver.mind(), MentalState::calm) << "one wild corner is no mood";
    driver.drive(30);
    EXPECT_EQ(driver.mind(), MentalState::pressing);

    driver.frame.car_damage_front = 60;
    driver.drive(20);
    EXPECT_EQ(driver.mind(), MentalState::tilt);
    driver.is_hectic = false;
    driver.drive(60);
    EXPECT_EQ(driver.mind(), MentalState::calm);
}

TEST(StateOfMind, what_the_road_asks_on_every_lap_is_no_mood) {
    Driver driver;
    const auto presses_on_lap = [&](double hectic_s) {
        // The mood is read at the end of the hectic stretch, before the calm rest that fills the
        // lap up to 90 s can change it.
        driver.is_hectic = true;
        driver.drive(hectic_s);
        const bool presses = driver.mind() == MentalState::pressing;
        driver.is_hectic = false;
        driver.drive(90 - hectic_s);
        return presses;
    };
    EXPECT_TRUE(presses_on_lap(35));
    // The same wild 35 s no longer count once a lap has shown them. Four calm laps, 6 to 9, undo
    // the habit, so lap 10 presses again.
    for (int lap = 2; lap < 6; ++lap) EXPECT_FALSE(presses_on_lap(35)) << lap;
    for (int lap = 6; lap < 10; ++lap) presses_on_lap(0);
    EXPECT_TRUE(presses_on_lap(35)) << "he has driven calmly since";
    EXPECT_TRUE(presses_on_lap(35)) << "one wild lap is not his way";
}

TEST(StateOfMind, who_waits_with_the_throttle_on_every_straight_holds_back) {
    Driver driver;
    driver.waits_on_throttle = true;
    driver.drive(80);
    EXPECT_EQ(driver.mind(), MentalState::hesitant);
}

TEST(StateOfMind, who_takes_it_easy_or_is_held_up_does_not_hold_back) {
    // Pointers to members repeat the drive for each flag. Without either, 80 s of waiting read as
    // hesitant, as in the test above.
    for (bool OwnCar::*const reason : {&OwnCar::takes_it_easy, &OwnCar::held_up}) {
        Driver driver;
        driver.waits_on_throttle = driver.tick.*reason = true;
        driver.drive(80);
        EXPECT_EQ(driver.mind(), MentalState::calm);
    }
}

TEST(StateOfMind, a_key_is_always_hectic) {
    Driver driver;
    // Without the flag for the key, 40 s of such driving are enough for pressing.
    driver.is_hectic = driver.tick.brakes_by_key = true;
    driver.drive(100);
    EXPECT_EQ(driver.mind(), MentalState::calm);
}

TEST(StateOfMind, an_easy_lap_breaks_no_rhythm) {
    Driver driver;
    driver.drive(185);
    driver.tick.takes_it_easy = true;
    driver.lap_time = 112;
    // The easy lap is reported at 270 s, when the flag is already down again, so its easy part has
    // to be remembered. It neither counts nor breaks the row, and the lap that ends at 360 s is
    // the third calm one.
    driver.drive(80);
    driver.tick.takes_it_easy = false;
    driver.drive(10);
    driver.lap_time = 90;
    driver.drive(115);
    EXPECT_EQ(driver.mind(), MentalState::flow) << "with the third calm lap";
}

TEST(StateOfMind, while_the_game_is_paused_nothing_changes) {
    Driver driver;
    driver.is_hectic = true;
    driver.drive(50);
    ASSERT_EQ(driver.mind(), MentalState::pressing);
    // 600 s go by in which judge() is called but observe() is not. The clock alone must not let
    // the mood fade.
    for (int i = 0; i < 3000; ++i) {
        driver.wait(0.2);
        driver.reader.judge(driver.tick.now, driver.analyses);
    }
    EXPECT_EQ(driver.mind(), MentalState::pressing);
}

TEST(StateOfMind, a_trip_off_the_track_is_one_mistake) {
    TickMaker moment;
    Mistakes mistakes;
    const auto pass = [&](double seconds) {
        for (const double end = moment.tick.now + seconds; moment.tick.now < end; moment.wait(0.1))
            mistakes.observe(moment.tick);
        return mistakes.in_a_row(moment.tick.now);
    };
    moment.wait(100);
    EXPECT_EQ(pass(1), 0);
    moment.frame.is_off_track = true;
    EXPECT_EQ(pass(1.5), 0) << "two wheels in the grass";
    moment.frame.is_valid_lap = false;
    EXPECT_EQ(pass(20), 1) << "the lap was lost by it";
    moment.frame.is_off_track = false;
    moment.frame.is_valid_lap = true;
    EXPECT_EQ(pass(10), 1);
    // Losing the lap again is the second mistake. The flag then stays false, yet the count is 0
    // after 61 s: the change counts, not the state.
    moment.frame.is_valid_lap = false;
    EXPECT_EQ(pass(1), 2);
    EXPECT_EQ(pass(61), 0) << "a quiet minute";
}

}
