/*
 * Plays short scripts of brake, throttle, steering and gear to one pedal analysis at a time and
 * checks which fault keys come out. A script sets fields of the shared frame and calls drive(),
 * which moves the clock on, tells technique about the tick and then asks the analysis. The
 * expectations count on faults() giving just the keys that are new since it was last read. Fields
 * stay as the last script left them, so the order of the scripts within a test matters.
 */
#include "driving/analyses/technique/coasting.h"
#include "driving/analyses/technique/lift_off.h"
#include "driving/analyses/technique/throttle.h"
#include "driving/analyses/technique/trail_braking.h"
#include "driving/tick_maker.h"
#include "telemetry/frame/session_codes.h"

using namespace driving;
using Keys = std::vector<std::string>;

namespace {

constexpr double frame_s = 0.033;

// Lets time pass frame by frame with the pedals where they are.
template <class Analysis>
struct Pedals : testing::Test, TickMaker {
    Analysis analysis;

    Pedals() {
        frame.speed = 150;
        // The corner has the number that drive() reports on every tick, so all scripts take place
        // in one known corner.
        tick.corners = std::make_shared<CornerList>(
            CornerList{"spa", {{.corner_number = 5, .corner_name = "Les Combes", .distance_exit = 900}}});
    }
    // The end is set half a frame early, which rounds the length to the nearest whole frame.
    // drive(0.1) aims at 0.0835 and runs three frames, 0.099 s, and drive(frame_s) runs exactly
    // one.
    void drive(double seconds) {
        for (double end = tick.now + seconds - frame_s / 2; tick.now < end;) {
            wait(frame_s);
            frame.timestamp += frame_s;
            const float* tc = frame.tc.if_told();
            // technique has to hear of the tick before the analysis is asked, with the timestamp
            // already moved on. A frame that tells no tc counts as 0.
            technique.begin_tick({.time = frame.timestamp,
                                  .lap = 2,
                                  .gear = frame.gear,
                                  .tc = tc ? *tc : 0,
                                  .corner = std::uint8_t{5}});
            ask(analysis);
        }
    }
    // The released pedals and the straight wheel are shown for one frame first, because the minute
    // after it is a single jump of the clock and not a run of frames.
    void rest() {
        frame.brake = frame.throttle = frame.steer_angle = 0;
        drive(frame_s);
        wait(60);
    }
};

struct Braking : Pedals<TrailBraking> {
    void brake_and_turn_in(double gap) {
        frame.brake = 0.4F;
        drive(0.5);
        frame.brake = 0;
        drive(gap);
        frame.steer_angle = 30;
        drive(0.5);
        rest();
    }
    // The brake falls in a straight line from 0.9, one step per frame. For 0.1 s the steps are
    // 0.9, 0.603, 0.306 and 0.009; for 0.5 s there are sixteen of them.
    void release_in(double seconds) {
        frame.brake = 0.9F;
        drive(0.5);
        for (double left = seconds; left > 0; left -= frame_s) {
            frame.brake = static_cast<float>(0.9 * left / seconds);
            drive(frame_s);
        }
        // The wheel turns on the very frame in which the brake reaches 0, so there is no gap and
        // only the release itself can be at fault.
        frame.steer_angle = 10;
        frame.brake = 0;
        drive(frame_s);
        rest();
    }
};

TEST_F(Braking, is_too_hard_with_the_wheel_turned) {
    frame.brake = 0.8F;
    frame.steer_angle = -30;
    // The type of the list comes from its first entry, so that one has to spell out std::pair and
    // the others convert to it.
    for (const auto& [seconds, key] : {std::pair(0.1, ""),
                                       {0.2, "brake_before_lock mild"},
                                       {0.27, "brake_before_lock moderate"},
                                       {0.5, "brake_before_lock severe"}}) {
        frame.brake = 0.8F;
        frame.steer_angle = -30;
        drive(seconds);
        // Easing to 0.6 ends the spell of hard braking before the faults are read. Its whole
        // length decides the grade: 0.27 s gives one moderate fault and no mild one before it.
        frame.brake = 0.6F;
        drive(frame_s);
        EXPECT_EQ(faults(), key[0] ? Keys{key} : Keys{}) << seconds;
        wait(60);
    }
}

TEST_F(Braking, leaves_a_gap_before_the_turn) {
    brake_and_turn_in(0.15);
    EXPECT_EQ(faults(), Keys{});
    brake_and_turn_in(0.33);
    EXPECT_EQ(faults(), Keys{"brake_into_turn_in moderate"});
    brake_and_turn_in(0.6);
    EXPECT_EQ(faults(), Keys{"brake_into_turn_in severe"});
    brake_and_turn_in(3);
    EXPECT_EQ(faults(), Keys{}) << "that was a straight";
    // The gaps of 0.33 s and 0.6 s have been counted, those of 0.15 s and 3 s have not.
    EXPECT_EQ(analysis.faults()[1], 2);

    tick.race = true;
    brake_and_turn_in(0.2);
    EXPECT_EQ(faults(), Keys{}) << "somebody may be in the way";
}

TEST_F(Braking, goes_on_under_a_light_foot) {
    // A foot resting at 0.12 still counts as braking up to the turn. At 0.03 the brake counts as
    // released, and the 0.6 s until the wheel turns are graded like the same gap with no brake at
    // all.
    for (const auto& [kept, key] : {std::pair(0.12F, ""), {0.03F, "brake_into_turn_in severe"}}) {
        frame.brake = 0.33F;  // more would lock the wheels, as on ice
        drive(0.5);
        frame.brake = kept;
        drive(0.6);
        frame.steer_angle = 30;
        drive(0.5);
        EXPECT_EQ(faults(), key[0] ? Keys{key} : Keys{}) << kept;
        rest();
    }
}

TEST_F(Braking, ends_in_one_slow_motion) {
    release_in(0.5);
    EXPECT_EQ(faults(), Keys{});
    release_in(0.1);
    EXPECT_EQ(faults(), Keys{"release_slower severe"});

    frame.brake = 1;
    drive(0.5);
    // Each step is held for four frames, so the release takes about half a second and is slow
    // enough. What is wrong is that it comes in four separate drops.
    for (const float step : {0.79F, 0.58F, 0.37F, 0.14F}) {
        frame.brake = step;
        drive(0.132);
    }
    EXPECT_EQ(faults(), Keys{"release_one_motion"});
}

struct Accelerating : Pedals<Throttle> {
    // Leaving out tc sets it back to 0, so traction control from an earlier press does not linger.
    void press(float to, float tc = 0) {
        frame.throttle = to;
        frame.tc = tc;
        drive(frame_s);
    }
};

TEST_F(Accelerating, stabs_and_spins) {
    press(0.2F);
    // The pedal jumps by 0.4 and then twice by 0.2 while tc is at work, and all of that has to
    // come out as a single fault.
    press(0.6F, 0.4F);
    press(0.6F, 0.4F);
    press(0.8F, 0.4F);
    press(1, 0.4F);
    EXPECT_EQ(faults(), Keys{"throttle_progressive severe"}) << "one stab";
    // The pedal stays down and tc stays on. After 1.3 s nothing is said yet, 0.2 s later the fault
    // is there, so the limit lies between the two.
    frame.tc = 0.2F;
    drive(1.3);
    EXPECT_EQ(faults(), Keys{});
    drive(0.2);
    EXPECT_EQ(faults(), Keys{"part_throttle_till_straight mild"});
}

TEST_F(Accelerating, hesitates) {
    // The fault is read only after the pedal has gone down fully, when the length of the wait at
    // half throttle is known.
    const auto hesitate = [&](double seconds) {
        press(0.5F);
        drive(seconds);
        press(1);
        wait(60);
        return faults();
    };
    frame.session.session_type = telemetry::session_type::practice;
    EXPECT_EQ(hesitate(0.4), Keys{});
    EXPECT_EQ(hesitate(1.5), Keys{"full_throttle_sooner moderate"});
    EXPECT_EQ(hesitate(2.5), Keys{"full_throttle_sooner severe"});
    EXPECT_EQ(hesitate(0.6), Keys{"full_throttle_sooner mild"});
    tick.held_up = true;
    EXPECT_EQ(hesitate(2.5), Keys{}) << "he would hit the car ahead";
    tick.held_up = false;
    // The 1.5, 2.5 and 0.6 s waits count. The one of 0.4 s and the one behind another car do not.
    EXPECT_EQ(analysis.spells().hesitations, 3);

    frame.normalized_position = 0.999F;
    const auto hesitate_beside = [&](float metres_ahead, telemetry::CarLocation where) {
        // From 0.999 a car slightly ahead is already past the line, so only the fraction is kept.
        // On a 5000 m track 30 m ahead gives 1.005, which becomes 0.005.
        const float place = *frame.normalized_position + metres_ahead / track.length_m;
        tick.standings.opponents = {{.lap_number = 7,
                                     .lap_distance = place - std::floor(place),
                                     .is_active = true,
                                     .pit_status = where}};
        return hesitate(2.5);
    };
    using enum telemetry::CarLocation;
    EXPECT_EQ(hesitate_beside(-30, OnTrack), Keys{}) << "he lets it by";
    EXPECT_EQ(hesitate_beside(30, OnTrack), Keys{}) << "he waits for his chance";
    EXPECT_EQ(hesitate_beside(30, InPitLane), Keys{"full_throttle_sooner severe"});
    EXPECT_EQ(hesitate_beside(-80, OnTrack), Keys{"full_throttle_sooner severe"});
    EXPECT_EQ(hesitate_beside(0, OnTrack), Keys{"full_throttle_sooner severe"}) << "the game lists his own";

    // Runs sixty frames, nearly two seconds, with part going from 0 to just under 1. A pedal held
    // still for 1.5 s was already a moderate fault above.
    const auto half_throttle_with = [&](auto foot_and_wheel) {
        for (int i = 0; i < 60; ++i) {
            foot_and_wheel(static_cast<float>(i) / 60);
            drive(frame_s);
        }
        frame.steer_angle = 0;
        press(1);
        return faults();
    };
    EXPECT_EQ(half_throttle_with([&](float part) { frame.throttle = 0.2F + 0.6F * part; }), Keys{})
        << "a strong car takes no more";
    // The script before ended at full throttle, so the pedal has to be set back. The wheel then
    // swings from 25 through 0 to about -24.
    frame.throttle = 0.3F;
    EXPECT_EQ(half_throttle_with([&](float part) { frame.steer_angle = 25 - 50 * part; }), Keys{})
        << "from one corner into the next";
    // The only listed car is still the one at 0 m, which excused nothing above, so it is the
    // unknown session type that silences this wait.
    frame.session.session_type.reset();
    EXPECT_EQ(hesitate(2.5), Keys{}) << "it may be a race, with somebody close ahead";
}

TEST_F(Accelerating, wants_an_open_wheel) {
    for (const auto& [to, key] : {std::pair(10, ""), {40, "unwind_on_throttle"}, {60, "no_steer_on_power"}}) {
        frame.throttle = 0;
        frame.steer_angle = 40;
        drive(1);
        for (int i = 0; i < 25; ++i) {
            // The cast keeps the division out of whole numbers, where (60 - 40) / 25 would be 0
            // and the wheel would stand still. The steps are -1.2, 0 and 0.8 per frame.
            frame.steer_angle += static_cast<float>(to - 40) / 25;
            press(std::min(1.0F, frame.throttle + 0.05F));
        }
        EXPECT_EQ(faults(), key[0] ? Keys{key} : Keys{}) << to;
        rest();
    }
}

TEST_F(Accelerating, keeps_the_turbo_awake) {
    frame.turbo_pressure = 1.8F;
    frame.throttle = 1;
    drive(1);
    frame.turbo_pressure = 1.6F;
    drive(1);
    EXPECT_EQ(faults(), Keys{}) << "so little is nothing";
    frame.turbo_pressure = 1.8F;
    drive(1);
    frame.turbo_pressure = 1.1F;
    drive(0.1);
    EXPECT_EQ(faults(), Keys{}) << "it may be a gear change";
    drive(0.2);
    EXPECT_EQ(faults(), Keys{"keep_boost mild"});
    frame.turbo_pressure = 1.8F;
    drive(60);
    frame.turbo_pressure = 1.1F;
    // The pressure is low for 0.4 s, longer than the 0.3 s that gave a fault above, so the changed
    // gear has to be the excuse.
    ++frame.gear;
    drive(0.4);
    EXPECT_EQ(faults(), Keys{}) << "he has shifted by hand";
}

struct Rolling : Pedals<Coasting> {
    // Also puts the frame itself into third gear, so that no shift is seen until a test changes
    // next_gear.
    std::int32_t next_gear = frame.gear = 3;

    // Rolls with both pedals up, then lets the speed loss, the gear and the next pedal arrive
    // together in one last frame. That pedal is the brake if one is given, otherwise half
    // throttle.
    Keys roll(double seconds, float lost, float brake = 0) {
        wait(60);
        frame.throttle = frame.brake = 0;
        frame.speed = 150;
        drive(seconds);
        frame.gear = next_gear;
        frame.speed -= lost;
        (brake > 0 ? frame.brake : frame.throttle) = std::max(brake, 0.5F);
        drive(frame_s);
        return faults();
    }
};

TEST_F(Rolling, costs_speed) {
    EXPECT_EQ(roll(0.2, 5), Keys{});
    EXPECT_EQ(roll(0.4, 5), Keys{"no_coast mild"});
    EXPECT_EQ(roll(0.6, 5), Keys{"no_coast moderate"});
    EXPECT_EQ(roll(0.6, 5, 0.7F), Keys{"throttle_to_brake"});
    EXPECT_EQ(roll(0.6, 0.5F), Keys{});
    EXPECT_EQ(roll(0.6, 35), Keys{}) << "that was no rolling";
    ++next_gear;
    EXPECT_EQ(roll(0.6, 5), Keys{}) << "he shifted up by hand";
    // The car is in fourth already, so no shift excuses this roll and the request to save has to
    // do it.
    tick.asked_to_save = true;
    EXPECT_EQ(roll(2, 5), Keys{});
}

TEST_F(Rolling, is_as_bad_on_a_tenth_of_throttle) {
    const auto feather = [&](float lost) {
        wait(60);
        frame.throttle = 0.1F;
        frame.speed = 150;
        drive(0.6);
        // The loss shows while the foot is still at 0.1, one frame before full throttle ends the
        // spell.
        frame.speed -= lost;
        drive(frame_s);
        frame.throttle = 1;
        drive(frame_s);
        return faults();
    };
    EXPECT_EQ(feather(3), Keys{"pick_a_pedal"});
    EXPECT_EQ(feather(1.5F), Keys{});
    frame.g_lat = 0.5F;
    EXPECT_EQ(feather(3), Keys{}) << "a corner needs it";
}

struct Lifting : Pedals<LiftOff> {
    Lifting() {
        frame.g_lat = 0.5F;
        frame.speed = 120;
    }
    std::int32_t next_gear = frame.gear = 3;

    // The pedal passes halfway for one frame, so a full lift goes 1, 0.5, 0. Gear and brake follow
    // 0.2 s later, and the analysis has to wait for them because either can excuse the lift.
    Keys lift(float to, float brake_behind = 0) {
        wait(60);
        frame.throttle = 1;
        frame.brake = 0;
        drive(0.5);
        frame.throttle = (1 + to) / 2;
        drive(frame_s);
        frame.throttle = to;
        drive(0.2);
        frame.gear = next_gear;
        frame.brake = brake_behind;
        drive(0.4);
        return faults();
    }
};

TEST_F(Lifting, unsettles_the_rear) {
    EXPECT_EQ(lift(0.7F), Keys{});
    EXPECT_EQ(lift(0.3F), Keys{"no_lift_mid_corner"});
    EXPECT_EQ(lift(0), Keys{"lift_gently severe"});
    EXPECT_EQ(lift(0, 0.5F), Keys{}) << "the driver was on the way to the brake";
    for (const std::int32_t gear : {4, 0}) {
        next_gear = gear;
        EXPECT_EQ(lift(0), Keys{}) << "he shifts up by hand";
        frame.gear = next_gear;
    }
    frame.slip_angle = telemetry::Wheels{0, 0, 0.65F, 0.65F};
    EXPECT_EQ(lift(0), Keys{}) << "he catches a slide";
    frame.slip_angle = telemetry::Wheels{};
    frame.speed = 70;
    EXPECT_EQ(lift(0), Keys{});
}

}
