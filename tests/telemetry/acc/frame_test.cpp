/*
 * Checks how the raw pages of the game become a frame, and the small trackers that need several
 * frames: sector times, the session clock and cold tyre pressures. Values are written at their
 * byte offsets into published blocks, then published, copied and converted, in that order. What a
 * test does not set keeps the content the block began with. The tests of the broadcast and of the
 * trackers that take plain numbers work without pages.
 */
#include "telemetry/acc/frame.h"

#include "simulator/published_block.h"
#include "telemetry/acc/session.h"
#include "telemetry/told.h"

#include <gtest/gtest.h>

#include <limits>

using namespace telemetry;
using namespace telemetry::acc;

namespace {

// Pages as the game leaves them in memory, written by byte.
struct AccFrame : testing::Test {
    std::string folder = testing::TempDir() + "pages";
    simulator::PublishedBlock graphics{folder, "acpmf_graphics", 1588}, physics{folder, "acpmf_physics", 800};
    // Optional because one test takes this page away to see what is left without it.
    std::optional<simulator::PublishedBlock> statics{std::in_place, folder, "acpmf_static", 820U};

    void read(Pages& pages) {
        // Publishing comes first, as the copies below would otherwise miss what the test has just
        // set.
        graphics.publish();
        physics.publish();
        if (statics) statics->publish();
        pages.graphics.copy_frame();
        pages.physics.copy_frame();
        pages.statics.copy();
    }
    TelemetryData frame(float last_heading = 0) {
        // The pages are opened anew for each frame, so nothing carries over from an earlier one
        // but the heading handed in.
        Pages pages(folder);
        read(pages);
        return car_frame(pages, 5000, last_heading);
    }
};
using Number = Field<float>;
using Count = Field<std::int32_t>;

TEST_F(AccFrame, is_converted_exactly) {
    physics.set(Count{16}, 0);
    physics.set(Number{24}, 0.5F);
    // Pressures are held between 0 and 50, and a NaN becomes 0: 75 gives 50, -3 gives 0, and 27
    // stays.
    physics.set(Field<Wheels>{88}, {75, -3, 27, std::numeric_limits<float>::quiet_NaN()});
    physics.set(Number{564}, 0.655F);
    physics.set(Field<Vec3>{32}, {-3, 0, 4});
    physics.set(Number{252}, 0.4F);
    graphics.set(Count{164}, 4);
    statics->set(Count{400}, 9);
    TelemetryData read = frame();
    // The page counts gears one higher: 0 there is -1 here.
    EXPECT_EQ(read.gear, -1);
    EXPECT_EQ(read.steer_angle, 120);
    EXPECT_EQ(told(read.tyre_pressure), (Wheels{50, 0, 27, 0}));
    EXPECT_TRUE(read.abs_in_action.is(true));
    EXPECT_TRUE(read.tc_in_action.is(false));
    // Sector 4 on a track the static page gives nine comes out as 1, the middle one of 0 to 2.
    EXPECT_EQ(read.sector_index, 1);
    EXPECT_EQ(told(read.brake_bias), 65.5F);
    // The heading comes from the direction of travel: the arc tangent of 3 / 4 is 0.6435.
    EXPECT_NEAR(*read.player_heading, 0.6435, 1e-4);

    // Over the ground this is only 1.41, however large the 9 upwards is. That is too slow to give
    // a direction, so the last heading is kept.
    physics.set(Field<Vec3>{32}, {1, 9, 1});
    read = frame(0.25F);
    EXPECT_EQ(read.player_heading, 0.25F);
}

TEST(AccSectorTimes, are_told_apart_though_the_game_adds_them_up) {
    SectorTimes whole, joined_late;
    // The game tells the time since the lap began, so a sector is the difference: 70'000 - 30'000
    // = 40'000, and 100'500 - 70'000 = 30'500 at the line. After it the sum starts afresh, and
    // 29'000 is taken as it is.
    const std::array<std::pair<std::int32_t, std::int32_t>, 5> told{
        {{0, 0}, {1, 30'000}, {2, 70'000}, {0, 100'500}, {1, 29'000}}};
    std::vector<std::int32_t> times, times_of_late;
    for (const auto& [sector, time] : told) times.push_back(whole.step(sector, time));
    for (const auto& [sector, time] : std::span(told).subspan(2))
        times_of_late.push_back(joined_late.step(sector, time));
    EXPECT_EQ(times, (std::vector{0, 30'000, 40'000, 30'500, 29'000}));
    // Who joins in sector 2 cannot know when it began, so the first result is 0 and the next is
    // already right.
    EXPECT_EQ(times_of_late, (std::vector{0, 30'500, 29'000}));
}

TEST(AccSession, a_hotlap_is_no_race) {
    // Codes 11 to 13 must all end as 0 and not as 10, the race.
    for (const auto& [code, type] : {std::pair(0, 0), std::pair(4, 4), std::pair(10, 10), std::pair(11, 0),
                                     std::pair(12, 0), std::pair(13, 0)}) {
        broadcasting::RealtimeUpdate update;
        update.session_type = static_cast<std::uint8_t>(code);
        SessionContext session{.session_type = 0};
        fill_from_broadcast(session, update);
        EXPECT_EQ(session.session_type, type) << code;
    }
}

TEST(AccSession, a_race_over_a_whole_day_has_a_clock_from_the_grid_to_behind_the_flag) {
    constexpr float day_ms = 86'400'000;
    // A float of this size moves in steps of 8. All the large values here are multiples of 8, so
    // they can be compared exactly.
    for (const auto& [elapsed, left] : {std::pair(1.0F, day_ms), {day_ms, 1.0F}, {day_ms + 90'000, 1.0F}}) {
        SessionContext session;
        fill_from_broadcast(session, {.session_time = elapsed, .session_end_time = left});
        EXPECT_EQ(session.session_elapsed_ms, elapsed);
        EXPECT_EQ(session.time_remaining_ms, left);
    }
}

TEST_F(AccFrame, the_pit_window_is_told_in_seconds_whatever_the_page_counts) {
    // The page may hold seconds or milliseconds: 1500 and 1'500'000 must both give 1500.
    for (const std::int32_t second : {1, 1000}) {
        statics->set(Count{676}, 1500 * second);
        statics->set(Count{680}, 2100 * second);
        Pages pages(folder);
        read(pages);
        const SessionContext session = SessionMemory().context(pages, nullptr);
        EXPECT_EQ(session.pit_window_start_seconds, 1500);
        EXPECT_EQ(session.pit_window_end_seconds, 2100);
    }
}

TEST_F(AccFrame, has_its_defaults_without_the_static_page) {
    statics.reset();
    const TelemetryData read = frame();
    EXPECT_EQ(read.track, "Unknown");
    EXPECT_EQ(read.car, "Unknown");
    EXPECT_EQ(read.max_rpms, 0);
    EXPECT_FALSE(read.fuel_capacity.is_told());
}

TEST_F(AccFrame, survives_anything_in_memory) {
    for (std::size_t at = 0; at < 800; at += 4)
        physics.set(Count{at}, std::numeric_limits<std::int32_t>::min());
    for (std::size_t at = 0; at < 1588; at += 4)
        graphics.set(Count{at}, at % 8 ? -1 : std::numeric_limits<int>::min());
    // Half of a surrogate pair, as when a name is cut off, becomes U+FFFD.
    statics->set(Utf16Text{134, 33}, u"Sp\xD83D");
    EXPECT_EQ(frame().track, "Sp\xEF\xBF\xBD");
}

TEST(AccSessionClock, believes_a_fall_only_when_it_lasts) {
    SessionClock clock;
    EXPECT_EQ(clock.time_left_ms(1, 1'200'000), 1'200'000);
    // A fall within the same session is held back for 20 frames and believed on the 21st. A new
    // session is believed at once, and so is the -1 below.
    for (int frame = 0; frame < 20; ++frame) EXPECT_EQ(clock.time_left_ms(1, 1'000'000), 1'200'000);
    EXPECT_EQ(clock.time_left_ms(1, 1'000'000), 1'000'000);
    EXPECT_EQ(clock.time_left_ms(2, 60'000), 60'000);
    EXPECT_EQ(clock.time_left_ms(2, -1), -1);
}

TEST_F(AccFrame, cold_pressures_are_what_the_display_showed_before_driving_off) {
    ColdPressures cold;
    // The page is opened anew for each call, while cold lives on, so all memory between the steps
    // lies there.
    const auto update = [&](float shown, bool in_pit, float speed, int session) {
        graphics.set(Field<Wheels>{1540}, {shown, shown, shown, shown});
        graphics.set(Flag{160}, in_pit);
        graphics.set(Count{1320}, session);
        graphics.publish();
        Page page("acpmf_graphics", folder, 1588);
        page.copy();
        return cold.update(page, speed);
    };
    EXPECT_FALSE(update(0, true, 0, 1).is_told());
    EXPECT_EQ(told(update(24.5F, true, 0, 1))[0], 24.5F);
    // On the move the pressure rises to 26, but the value from standing still is kept. At 0.5 the
    // car counts as standing again, even outside the pits, and 26 is taken.
    EXPECT_EQ(told(update(26, false, 200, 1))[0], 24.5F);
    EXPECT_EQ(told(update(26, false, 0.5F, 1))[0], 26);
    // A new session forgets the old value, and nothing has been shown yet to replace it.
    EXPECT_FALSE(update(0, false, 200, 2).is_told());
}

}
