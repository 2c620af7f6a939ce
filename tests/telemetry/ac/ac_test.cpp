#include "base/log.h"
#include "simulator/published_block.h"
#include "telemetry/ac/frame.h"
#include "telemetry/frame/session_codes.h"
#include "telemetry/stand_in/lock_step.h"

#include <gtest/gtest.h>

using namespace telemetry;
using namespace telemetry::ac;
using namespace std::chrono_literals;
using Kind = TelemetryError::Kind;
using simulator::Screen;

namespace {

struct AcFrame : testing::Test {
    std::string folder = std::filesystem::temp_directory_path() / "ac";
    simulator::PublishedBlock graphics{folder, "acpmf_graphics", 296}, physics{folder, "acpmf_physics", 800},
        statics{folder, "acpmf_static", 688};

    TelemetryData frame() {
        for (auto* block : {&graphics, &physics, &statics}) block->publish();
        Pages pages(folder);
        for (auto* page : {&pages.graphics, &pages.physics, &pages.statics}) page->copy();
        return car_frame(pages);
    }
};
using Number = Field<float>;
using Count = Field<std::int32_t>;

TEST_F(AcFrame, is_converted_exactly) {
    physics.set(Count{16}, 0);
    physics.set(Number{208}, 1.5F);  // stands, so its own heading counts
    physics.set(Number{292}, 300);
    physics.set(Number{288}, -5);
    physics.set(Field<std::array<float, 5>>{224}, {1, 2, 3, 4, 5});
    graphics.set(Number{248}, 0.5F);
    graphics.set(Number{280}, 0.969F);
    graphics.set(Count{268}, 3);
    graphics.set(Count{8}, 1);
    graphics.set(Count{164}, 7);
    statics.set(Count{400}, 9);
    statics.set(Count{412}, 9000);
    statics.set(Number{520}, 100);
    TelemetryData read = frame();
    EXPECT_EQ(read.gear, -1);
    EXPECT_EQ(read.player_heading, 1.5F);
    EXPECT_EQ(read.session.track_temp, 255);
    EXPECT_FALSE(read.session.ambient_temp);
    EXPECT_EQ(read.damage_total, 15);
    EXPECT_EQ(read.session.track_grip, 1);
    EXPECT_EQ(read.session.flag_status, flag_status::black);
    EXPECT_EQ(read.session.session_type, session_type::qualifying);
    // A static page that is not filled yet
    EXPECT_EQ(read.distance, 2500);
    EXPECT_EQ(read.sector_index, 7);
    EXPECT_EQ(read.max_rpms, 0);

    statics.set(Number{520}, 7004);
    graphics.set(Count{268}, -1);
    graphics.set(Count{8}, 7);
    graphics.set(Number{280}, 0.79F);
    read = frame();
    EXPECT_EQ(read.distance, 3502);
    EXPECT_EQ(read.sector_index, 2);
    EXPECT_EQ(read.max_rpms, 9000);
    EXPECT_EQ(read.session.flag_status, flag_status::none);
    EXPECT_FALSE(read.session.session_type || read.session.track_grip);
}

TEST(AcTimeLeft, is_read_in_either_unit) {
    TimeLeft in_ms, in_s;
    EXPECT_EQ(in_ms.ms(1'800'000), 1'800'000);
    EXPECT_EQ(in_ms.ms(60'000), 60'000);  // the last minute
    EXPECT_EQ(in_s.ms(1800), 1'800'000);
    EXPECT_EQ(in_s.ms(60), 60'000);
    EXPECT_FALSE(in_ms.ms(0) || in_s.ms(-1));
}

TEST(AcLapValidity, ends_a_quarter_second_after_all_wheels_have_left_the_track) {
    LapValidity validity;
    ManualClock clock;
    const auto after = [&](std::chrono::milliseconds time, int wheels, int lap = 0) {
        clock.advance(time);
        return validity.check(lap, wheels, clock.now());
    };
    EXPECT_TRUE(after(0ms, 4));
    EXPECT_TRUE(after(249ms, 4));
    EXPECT_TRUE(after(1ms, 3));
    EXPECT_TRUE(after(1s, 4));
    EXPECT_FALSE(after(250ms, 4));
    EXPECT_FALSE(after(10s, 0));
    EXPECT_TRUE(after(1ms, 0, 1));
}

TEST(AcReader, tells_a_menu_from_a_game_that_has_gone) {
    LockStep game("ac", {.cars = 2, .laps = 1});
    ASSERT_TRUE(game.connect());
    ASSERT_TRUE(game.step());
    game.screen = Screen::replay;
    EXPECT_EQ(game.step(60).error().kind, Kind::GameInMenus);
    game.screen = Screen::driving;
    EXPECT_TRUE(game.step());
    game.screen = Screen::pause;
    EXPECT_EQ(game.step()->game_session_status, GameSessionStatus::Paused);
    EXPECT_TRUE(game.step(2.9));
    EXPECT_EQ(game.step().error().kind, Kind::ConnectionStale);
}

TEST(AcReader, refuses_the_pages_of_the_sister_game) {
    LockStep game("acc", {.cars = 2, .laps = 1});
    game.kind = names::GameKind::AC;
    const LogCapture log;
    for (int attempt = 0; attempt < 2; ++attempt)
        EXPECT_EQ(game.connect().error().kind, Kind::GameNotRunning);
    EXPECT_EQ(log.count("[AC] Refusing connection: shared memory belongs to Assetto Corsa Competizione"), 1U);
}

}
