/*
 * Checks how two analyses judge grip from the loads on the car: WeightTransfer by how braking and
 * turning follow each other, GripUse by comparing the load in a corner with what was reached
 * before. For GripUse a test leans the car through the corner with observe(), sets tick.corner to
 * the finished pass, asks, and clears it again before the next lap.
 */
#include "driving/analyses/car/grip_use.h"
#include "driving/analyses/car/weight_transfer.h"
#include "driving/corners/corner_scores.h"
#include "driving/tick_maker.h"
#include "telemetry/frame/session_codes.h"

using namespace driving;
using Keys = std::vector<std::string>;

namespace {

struct Grip : testing::Test, TickMaker {
    names::CornerDefinition corner{.corner_number = 4, .corner_name = "Pouhon"};

    Grip() {
        frame.speed = 150;
        frame.lap_number = 2;
        frame.session.session_type = telemetry::session_type::practice;
        tick.in_corner = &corner;
    }
    void lean(GripUse& analysis, float load, double seconds = 0.4) {
        frame.g_lat = load;
        // The end is fixed before the loop because wait() moves tick.now; 0.4 seconds make about
        // 14 ticks.
        for (const double end = tick.now + seconds; tick.now < end; wait(0.03)) analysis.observe(tick);
    }
};

TEST_F(Grip, is_shared_between_braking_and_turning) {
    WeightTransfer analysis;
    // 0.3 and 0.4 come three times: silent after hard braking, a fault after no load, and silent
    // while it lasts. What went before decides, not the pair of loads alone.
    const auto at = [&](float braking, float turning) {
        wait(50);
        frame.g_lon = -braking;
        frame.g_lat = -turning;
        ask(analysis);
        return faults();
    };
    EXPECT_EQ(at(0, 0), Keys{});
    EXPECT_EQ(at(1.2F, 0.1F), Keys{});
    EXPECT_EQ(at(0.3F, 0.4F), Keys{}) << "trail braking";
    EXPECT_EQ(at(0, 0), Keys{});
    EXPECT_EQ(at(0.3F, 0.4F), Keys{"brake_then_turn"});
    EXPECT_EQ(at(0.3F, 0.4F), Keys{}) << "the same corner still";
}

TEST_F(Grip, that_was_found_in_a_corner_is_there_on_the_next_lap) {
    GripUse analysis;
    CornerPass pass{.corner = corner};
    // The 1.5 of the first lap is the measure, as 2.5 on an invalid lap does not count. 1.2 is 80
    // % of it and 1.0 is 67 %, each reported the second time. 0.6 is just 40 % and taken for slow
    // driving.
    const auto drive = [&](float turning, bool is_valid = true) {
        for (const float load : {0.5F, turning, 0.3F}) lean(analysis, load);
        pass.lap_valid = is_valid;
        tick.corner = &pass;
        const Keys keys = ask(analysis);
        tick.corner = nullptr;
        ++frame.lap_number;
        wait(90);
        return keys;
    };
    EXPECT_EQ(drive(1.5F), Keys{});
    EXPECT_EQ(drive(2.5F, false), Keys{}) << "off the track";
    EXPECT_EQ(drive(1.2F), Keys{}) << "he may only be on his way home";
    EXPECT_EQ(drive(1.2F), Keys{"grip.medium"});
    EXPECT_EQ(drive(1.0F), Keys{}) << "not on every lap";
    EXPECT_EQ(drive(1.0F), Keys{"grip.high"});
    EXPECT_EQ(lines.waiting()[0].line.values[1].value, "67");
    wait(90);
    tick.held_up = true;
    EXPECT_EQ(drive(1.0F), Keys{}) << "the car ahead takes it no faster";
    tick.held_up = false;
    frame.session.session_type.reset();
    EXPECT_EQ(drive(1.0F), Keys{}) << "in what may be a race, a car may have been in the way";
    EXPECT_EQ(drive(0.6F), Keys{}) << "the driver drove slowly there";
}

TEST_F(Grip, is_nothing_to_tell_of_after_a_spin) {
    // The run without a spin is the control: it shows that 1.2 twice after 1.5 would be reported.
    for (const bool spins : {false, true}) {
        GripUse analysis;
        CornerPass pass{.corner = corner, .lap_valid = true};
        Keys heard;
        for (const float turning : {1.5F, 1.2F, 1.2F}) {
            for (const float load : {turning, spins ? -turning : turning}) {
                frame.speed = spins && load < 0 ? 30 : 150;
                lean(analysis, load);
            }
            lean(analysis, turning);
            tick.corner = &pass;
            heard = ask(analysis);
            tick.corner = nullptr;
            ++frame.lap_number;
            wait(90);
        }
        EXPECT_EQ(heard, spins ? Keys{} : Keys{"grip.medium"});
    }
}

TEST_F(Grip, is_not_measured_by_a_blow) {
    GripUse analysis;
    const CornerPass pass{.corner = corner, .lap_valid = true};
    for (int lap = 0; lap < 5; ++lap) {
        lean(analysis, 1.5F);
        // Were these 0.15 seconds at 2.5 taken as the measure, 1.5 would be 60 % of it and be
        // reported on later laps.
        if (lap == 1) lean(analysis, 2.5F, 0.15);
        lean(analysis, 1.5F);
        tick.corner = &pass;
        EXPECT_EQ(ask(analysis), Keys{}) << lap;
        tick.corner = nullptr;
        ++frame.lap_number;
        wait(90);
    }
}

TEST_F(Grip, that_the_tires_do_not_have_is_left_in_no_corner) {
    GripUse analysis;
    const auto drive_lap = [&](float grip, float in_first_corner) {
        Keys heard;
        for (std::uint8_t number = 1; number <= 6; ++number) {
            corner.corner_number = number;
            tick.in_corner = nullptr;
            // Seen once outside a corner, so that the next number begins a new one.
            analysis.observe(tick);
            tick.in_corner = &corner;
            // The load drops from 2 to 1.5 in all six corners, which is put down to the tires.
            // Then the first corner has 1.2 while the others keep 1.5: that is 80 %, reported on
            // the second such lap.
            lean(analysis, 2 * grip * (number == 1 ? in_first_corner : 1));
            const CornerPass pass{.corner = corner, .lap_valid = true};
            tick.corner = &pass;
            // fmt prints a std::uint8_t as a number and not as a character.
            for (const std::string& key : ask(analysis)) heard.push_back(fmt::format("{} {}", number, key));
            // pass ends with this round of the loop, so the pointer to it must go first.
            tick.corner = nullptr;
            wait(25);
        }
        ++frame.lap_number;
        return heard;
    };
    for (int lap = 0; lap < 2; ++lap) EXPECT_EQ(drive_lap(1, 1), Keys{});
    for (int lap = 0; lap < 4; ++lap) EXPECT_EQ(drive_lap(0.75F, 1), Keys{}) << "on hard tires";
    EXPECT_EQ(drive_lap(0.75F, 0.8F), Keys{});
    EXPECT_EQ(drive_lap(0.75F, 0.8F), Keys{"1 grip.medium"});
}

}
