#include "base/log.h"
#include "simulator/published_block.h"
#include "telemetry/ac/frame.h"
#include "telemetry/frame/session_codes.h"
#include "telemetry/stand_in/lock_step.h"
#include "telemetry/told.h"

#include <gtest/gtest.h>

using namespace telemetry;
using namespace telemetry::ac;
using namespace std::chrono_literals;
using Kind = TelemetryError::Kind;
using simulator::Screen;

namespace {

struct AcFrame : testing::Test {
    std::string folder = (std::filesystem::temp_directory_path() / "ac").string();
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
    physics.set(Number{364}, 1);
    physics.set(Field<std::array<float, 5>>{224}, {1, 2, 3, 4, 5});
    graphics.set(Number{248}, 0.5F);
    graphics.set(Number{280}, 0.969F);
    graphics.set(Count{268}, 3);
    graphics.set(Count{8}, 1);
    graphics.set(Count{164}, 7);
    statics.set(Count{400}, 9);
    graphics.set(Number{288}, 36);
    graphics.set(Number{292}, 180);
    statics.set(Count{412}, 9000);
    statics.set(Count{64}, 20);
    statics.set(Number{520}, 7004);
    TelemetryData read = frame();
    EXPECT_EQ(read.gear, -1);
    EXPECT_EQ(read.player_heading, 1.5F);
    EXPECT_EQ(read.session.track_temp, 255);
    EXPECT_FALSE(read.session.ambient_temp);
    EXPECT_EQ(read.clutch, 0);
    EXPECT_EQ(read.session.wind_speed, 10);
    EXPECT_NEAR(*read.session.wind_direction, 3.14159, 1e-5);
    EXPECT_EQ(read.damage_total, 15);
    EXPECT_EQ(read.session.track_grip, 1);
    EXPECT_EQ(read.session.flag_status, flag_status::black);
    EXPECT_EQ(read.session.session_type, session_type::qualifying);
    // A static page that is not filled yet
    EXPECT_EQ(read.distance, 2500);
    EXPECT_EQ(read.sector_index, 7);
    EXPECT_EQ(read.max_rpms, 0);

    statics.set(Number{416}, 120);
    graphics.set(Count{268}, -1);
    graphics.set(Count{8}, 7);
    graphics.set(Number{280}, 0.79F);
    read = frame();
    EXPECT_EQ(read.distance, 3502);
    EXPECT_EQ(read.sector_index, 2);
    EXPECT_EQ(read.max_rpms, 9000);
    EXPECT_EQ(told(read.opponents.total_cars), 20);
    EXPECT_EQ(read.session.flag_status, flag_status::none);
    EXPECT_FALSE(read.session.session_type || read.session.track_grip);

    statics.set(Number{520}, 0);  // a track that somebody has made
    read = frame();
    EXPECT_EQ(read.distance, 2500);
    EXPECT_EQ(read.max_rpms, 9000);
}

TEST_F(AcFrame, tells_the_end_of_a_race_by_time) {
    struct Row {
        int type, laps;
        float left;
        std::optional<float> told;
        std::optional<std::int32_t> pit_window;
    };
    statics.set(Number{416}, 120);
    statics.set(Count{600}, 1);
    statics.set(Count{676}, 20);
    for (const Row& row :
         {Row{2, 0, 60'000, 60'000, 1200}, Row{2, 0, -500, 0, 1200}, Row{2, 5, -10'724, {}, {}},
          Row{0, 0, 60'000, 60'000, {}}, Row{0, 0, -1, {}, {}}}) {
        graphics.set(Count{8}, row.type);
        graphics.set(Count{172}, row.laps);
        graphics.set(Number{152}, row.left);
        const SessionContext session = frame().session;
        EXPECT_EQ(session.time_remaining_ms, row.told) << row.type << " " << row.left;
        EXPECT_EQ(session.pit_window_start_seconds, row.pit_window);
        EXPECT_EQ(session.laps_after_zero, row.pit_window ? 1 : 0);
    }
    graphics.set(Count{8}, 2);
    graphics.set(Count{172}, 0);
    EXPECT_FALSE(frame().session.ends_for_each);
    statics.set(Count{600}, 0);
    EXPECT_TRUE(frame().session.ends_for_each);
}

TEST_F(AcFrame, knows_the_grid_by_the_clock_that_stands) {
    graphics.set(Count{8}, 2);
    EXPECT_EQ(frame().session.session_phase, session_phase::starting);
    graphics.set(Count{140}, 20);
    EXPECT_EQ(frame().session.session_phase, session_phase::running);
    graphics.set(Count{132}, 1);
    graphics.set(Count{140}, 0);
    EXPECT_EQ(frame().session.session_phase, session_phase::running) << "at the line";
}

// Over the line, and only there: the patch of the game that shows the flag early changes nothing.
TEST(AcReader, knows_the_drivers_own_finish) {
    LockStep game("ac", {.cars = 6, .laps = 1, .by_time = true});
    ASSERT_TRUE(game.connect());
    const double finish = game.drive.at(0).cars[4].finish_time;
    std::optional<double> told_at;
    while (game.time < game.drive.end()) {
        const auto frame = game.step(0.033);
        ASSERT_TRUE(frame);
        EXPECT_EQ(frame->signs.session, 1U);
        if (frame->signs.has_finished == true && !told_at) told_at = game.time;
        EXPECT_EQ(frame->signs.has_finished, told_at.has_value());
    }
    ASSERT_TRUE(told_at);
    EXPECT_NEAR(*told_at, finish, 0.15);

    const std::string folder = (std::filesystem::temp_directory_path() / "ac").string();
    simulator::PublishedBlock graphics(folder, "acpmf_graphics", 296);
    Page page("acpmf_graphics", folder, 296);
    ManualClock clock;
    OwnFinish early;
    const auto has_finished = [&](int laps, int flag) {
        graphics.set(Count{8}, 2);
        graphics.set(Count{132}, laps);
        graphics.set(Count{268}, flag);
        graphics.publish();
        page.copy();
        clock.advance(5s);
        return early.step(page, 1, clock.now());
    };
    EXPECT_FALSE(has_finished(4, 0) || has_finished(4, 5));
    EXPECT_TRUE(has_finished(5, 5) && has_finished(5, 0));
}

TEST(AcStartGate, is_where_a_lap_clock_has_waited_for_the_car) {
    struct Row {
        const char* where;
        int frames_at_0;
        float speed;
        std::int32_t session;
        std::uint32_t passed;
    };
    for (const auto& [where, frames_at_0, speed, session, passed] :
         {Row{"a hill climb", 200, 24, session_type::practice, 1},
          Row{"a line", 2, 240, session_type::practice, 0}, Row{"a box", 200, 0, session_type::practice, 0},
          Row{"a grid", 200, 24, session_type::race, 0}}) {
        StartGate gate;
        TelemetryData frame;
        frame.speed = speed;
        frame.session.session_type = session;
        for (int tick = 0; tick < frames_at_0; ++tick) EXPECT_EQ(gate.passed(frame), 0U) << where;
        for (const std::int32_t clock_ms : {33, 66, 99}) {
            frame.current_lap_time_ms = clock_ms;
            EXPECT_EQ(gate.passed(frame), passed) << where;
        }
    }
}

TEST(AcReader, counts_a_session_begun_anew) {
    LockStep game("ac", {.kind = simulator::Kind::practice, .cars = 1, .runs = {2}});
    ASSERT_TRUE(game.connect());
    game.after(400);
    const auto session = game.step()->signs.session;
    game.time = 30;
    EXPECT_EQ(*game.step()->signs.session, *session + 1);
    EXPECT_EQ(*game.after(300).signs.session, *session + 1);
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
    EXPECT_TRUE(game.active->reader->is_paused());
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
