#include "base/log.h"
#include "simulator/published_block.h"
#include "telemetry/ac_evo/diagnostics.h"
#include "telemetry/ac_evo/frame.h"
#include "telemetry/ac_evo/gates.h"
#include "telemetry/ac_evo/lap_count.h"
#include "telemetry/ac_evo/session_phase.h"
#include "telemetry/frame/session_codes.h"
#include "telemetry/stand_in/lock_step.h"
#include "telemetry/told.h"

#include <gtest/gtest.h>

#include <map>
#include <set>

using namespace telemetry;
using namespace telemetry::ac_evo;
using namespace std::chrono_literals;
using Kind = TelemetryError::Kind;

namespace {

using Number = Field<float>;
using Whole = Field<std::int32_t>;
using Byte = Field<std::uint8_t>;

struct AcEvoPages : testing::Test {
    std::string folder = (std::filesystem::temp_directory_path() / "evo").string();
    simulator::PublishedBlock graphics{folder, "acevo_pmf_graphics", 4000},
        physics{folder, "acevo_pmf_physics", 800}, statics{folder, "acevo_pmf_static", 208};

    Pages pages() {
        for (auto* block : {&graphics, &physics, &statics}) block->publish();
        Pages read(folder);
        for (auto* page : {&read.graphics, &read.physics, &read.statics})
            EXPECT_TRUE(page->copy_what_is_there());
        return read;
    }
    void set_phase(const std::string& phase, bool is_waiting) {
        graphics.set(Utf8Text{2476, 33}, phase);
        graphics.set(Byte{2588}, is_waiting);
    }
};

TEST_F(AcEvoPages, are_converted_exactly) {
    CarMemory memory;
    graphics.set(Number{1244}, 0.999F);
    graphics.set(Whole{2404}, 4);
    graphics.set(Whole{2392}, 6);
    graphics.set(Byte{117}, 21);
    graphics.set(Field<Vec3>{3124 + 12}, {1, 2, 3});
    graphics.set(Field<Vec3>{220 + 24}, {80, 85, 99});
    physics.set(Field<Wheels>{120}, {0.25F, 0, 0, 0});
    statics.set(Number{80}, 31.5F);
    Pages read = pages();
    TelemetryData frame = car_frame(read, memory);
    EXPECT_EQ(frame.distance, 5000 * 0.999F);
    EXPECT_EQ(frame.sector_index, 2);
    EXPECT_EQ(told(frame.tyre_inner_temp)[0], (Vec3{99, 85, 80}));
    EXPECT_EQ(told(frame.tyre_surface_temp)[0], 88);
    EXPECT_EQ(told(frame.tyre_wear)[0], 25);
    ASSERT_EQ(frame.opponents.opponents.size(), 5U);
    EXPECT_EQ(frame.opponents.opponents[0].id, 1);
    EXPECT_EQ(frame.opponents.opponents[0].world_position, (Vec3{1, 2, 3}));
    EXPECT_FALSE(frame.opponents.opponents[0].is_active);
    const SessionContext session = session_context(read);
    EXPECT_EQ(session.flag_status, flag_status::blue);
    EXPECT_EQ(session.ambient_temp, 21);
    EXPECT_EQ(session.track_temp, 31);
}

TEST_F(AcEvoPages, tell_flags_frost_and_whose_each_place_is) {
    using namespace flag_status;
    CarMemory memory;
    for (const auto& [code, flag] : {std::pair(3, none), std::pair(6, black), std::pair(8, chequered)}) {
        graphics.set(Whole{2404}, code);
        EXPECT_EQ(session_context(pages()).flag_status, flag) << code;
    }
    graphics.set(Byte{117}, 253);
    EXPECT_FALSE(session_context(pages()).ambient_temp);

    const std::string newer = folder + "/newer";  // a version with a longer page
    simulator::PublishedBlock whole(newer, "acevo_pmf_graphics", 4904);
    whole.set(Whole{2392}, 3);
    whole.set(Field<CarId>{24}, {7, 1});
    for (std::size_t car = 0; car < 3; ++car)
        whole.set(Field<Vec3>{3124 + 12 * car}, {static_cast<float>(car), 0, 0});
    for (const std::size_t ids : {3940, 3944}) {
        whole.set(Field<std::array<CarId, 3>>{ids}, {{{5, 1}, {6, 1}, {7, 1}}});
        whole.publish();
        Pages read(newer);
        read.graphics.copy_what_is_there();
        const TelemetryData frame = car_frame(read, memory);
        EXPECT_EQ(frame.player_world_position, (Vec3{2, 0, 0}));
        EXPECT_EQ(frame.opponents.opponents[1].id, 1);
        whole.set(Field<std::array<CarId, 3>>{ids}, {});
    }
}

TEST_F(AcEvoPages, tell_that_the_time_is_up_only_in_a_race_by_time) {
    statics.set(Utf8Text{136, 33}, "Spa");
    statics.set(Utf8Text{36, 33}, "Race 1");
    EXPECT_FALSE(session_context(pages()).time_remaining_ms);
    statics.set(Byte{85}, 1);
    EXPECT_EQ(session_context(pages()).time_remaining_ms, 0);
    statics.set(Utf8Text{36, 33}, "Practice");
    EXPECT_FALSE(session_context(pages()).time_remaining_ms);
}

// The number follows the line by seconds, stays behind an out lap, and comes again after the garage.
TEST(AcEvoReader, counts_each_lap_at_the_line) {
    LockStep game("ac_evo", {.kind = simulator::Kind::practice, .cars = 1, .runs = {3, 1}});
    ASSERT_TRUE(game.connect());
    std::map<std::int32_t, std::int32_t> times;  // by the lap's number
    std::vector<double> from_line;               // s: laps that began although the number stayed
    TelemetryData before = game.step().value();
    while (game.time < game.drive.end()) {
        const TelemetryData frame = game.step(0.033).value();
        EXPECT_EQ(frame.signs.session, 1U);
        if (frame.lap_number != before.lap_number) times[before.lap_number] = frame.last_lap_time_ms;
        if (frame.signs.laps_from_line != before.signs.laps_from_line) from_line.push_back(game.time);
        before = frame;
    }
    std::vector<std::int32_t> told, driven;
    for (const auto& [lap, time] : times) told.push_back(time);
    for (const simulator::Happening& happening : game.drive.happenings())
        if (happening.what == simulator::Happening::What::lap) driven.push_back(*happening.time_ms);
    EXPECT_EQ(told, driven);
    EXPECT_EQ(from_line.size(), 2U);
}

TEST_F(AcEvoPages, count_a_lap_once_whatever_turns_first) {
    LapCount laps;
    Instant now = Instant() + 1h;
    const auto number_after = [&](std::chrono::seconds time, std::int32_t clock, std::int32_t counted,
                                  std::int32_t last_lap) {
        graphics.set(Whole{188}, clock);
        graphics.set(Whole{2384}, counted);
        graphics.set(Whole{2396}, last_lap);
        laps.step(pages().graphics, 1, now += time);
        return laps.number();
    };
    EXPECT_EQ(number_after(1s, 90'000, 0, 0), 1);
    EXPECT_EQ(number_after(1s, 91'000, 1, 0), 2);
    EXPECT_EQ(number_after(0s, 20, 1, 91'010), 2);
    EXPECT_EQ(laps.published(), 1);
    EXPECT_EQ(number_after(90s, 90'020, 1, 91'010), 2);
    EXPECT_EQ(number_after(1s, 10, 1, 91'020), 3);
    EXPECT_EQ(number_after(63s, 3'010, 2, 91'020), 3) << "a minute of it was a pause";
    EXPECT_EQ(laps.laps_from_line(), 0U);
}

// The game keeps the time until a lap of the new session is done.
TEST(AcEvoReader, tells_no_last_lap_of_the_session_before) {
    LockStep game("ac_evo", {.kind = simulator::Kind::practice, .cars = 1, .runs = {2}});
    ASSERT_TRUE(game.connect());
    while (game.time < game.drive.end()) (void)game.step();
    EXPECT_GT(game.step()->last_lap_time_ms, 0);

    game.begin({.cars = 1, .laps = 2});
    (void)game.after(5);  // the page that tells the session is read every two seconds
    std::set<std::int32_t> told;
    while (game.own_car().completed_laps < 1) told.insert(game.step(0.033)->last_lap_time_ms);
    told.erase(game.step()->last_lap_time_ms);  // the frame at the line
    EXPECT_EQ(told, std::set<std::int32_t>{0});
    EXPECT_NEAR(game.after(1).last_lap_time_ms / 1000.0, game.lap_times().at(0), 0.01);
}

TEST(AcEvoReader, knows_the_drivers_own_finish) {
    for (const bool by_time : {false, true}) {
        LockStep game("ac_evo", {.cars = 6, .laps = 2, .by_time = by_time});
        ASSERT_TRUE(game.connect());
        double told_at = 0;
        while (told_at == 0 && game.time < game.drive.end())
            if (game.step(0.033)->signs.has_finished == true) told_at = game.time;
        EXPECT_NEAR(told_at, game.drive.at(0).cars[4].finish_time, 0.1);
    }
}

TEST_F(AcEvoPages, tell_the_session_by_its_names) {
    const auto type = [&](const char* phase, const char* session, std::int32_t index) {
        set_phase(phase, false);
        statics.set(Utf8Text{136, 33}, "Spa");
        statics.set(Utf8Text{36, 33}, session);
        statics.set(Whole{32}, index);
        return type_of_session(pages());
    };
    EXPECT_EQ(type("", "Race 2", 0), session_type::race);
    EXPECT_EQ(type("", "Free Practice", 1), session_type::practice);
    EXPECT_EQ(type("", "Qualifying", 1), session_type::qualifying);
    EXPECT_EQ(type("", "Hotlap", 1), session_type::race);
    EXPECT_EQ(type(" Practice ", "Race", 1), session_type::practice);
    EXPECT_EQ(type("", "Warmup", 1), session_type::practice);
    EXPECT_EQ(type("Warm up", "Warm-up", 1), session_type::practice);
    EXPECT_EQ(type("Warmup", "Race", 0), session_type::race);
    EXPECT_TRUE(is_before_start(" Waiting_For_Players "));
    EXPECT_TRUE(is_before_start("start_lights"));
    EXPECT_TRUE(is_ending("overtime_1"));
    EXPECT_FALSE(is_ending("running") || is_before_start("running"));
}

TEST_F(AcEvoPages, stay_with_the_player_after_the_finish) {
    const LogCapture log;
    FinishLock lock;
    const auto lets_through = [&](const char* car, std::int32_t lap) {
        graphics.set(Utf8Text{3086, 33}, car);
        return lock.lets_through(pages(), lap);
    };
    set_phase("running", false);
    EXPECT_TRUE(lets_through("Porsche", 4) && lets_through("Ferrari", 9));
    set_phase("ended", true);
    EXPECT_TRUE(lets_through("Porsche", 5));
    EXPECT_FALSE(lets_through("Ferrari", 5));
    EXPECT_TRUE(lets_through("Porsche", 6));
    EXPECT_FALSE(lets_through("Porsche", 7));
    EXPECT_FALSE(lets_through("Ferrari", 6));
    EXPECT_EQ(log.count("[AC_EVO] Shared memory moved off the player after the finish"), 1U);
    set_phase("running", false);
    EXPECT_TRUE(lets_through("Ferrari", 0));
}

TEST_F(AcEvoPages, may_stand_still_longer_in_the_pit_box) {
    ManualClock clock;
    Liveness liveness;
    std::int32_t time_left = 60'000;
    const auto is_stale_after = [&](std::chrono::seconds time, bool clock_runs) {
        clock.advance(time);
        graphics.set(Whole{2524}, time_left -= clock_runs);
        return liveness.check(pages(), clock.now());
    };
    graphics.set(Whole{0}, 1);
    graphics.set(Byte{3119}, 1);
    EXPECT_FALSE(is_stale_after(0s, true));
    EXPECT_FALSE(is_stale_after(1000s, true));
    EXPECT_FALSE(is_stale_after(1s, false));
    EXPECT_FALSE(is_stale_after(119s, false));
    EXPECT_TRUE(is_stale_after(1s, false));
    physics.set(Number{28}, 50);
    graphics.set(Whole{0}, 2);
    EXPECT_FALSE(is_stale_after(1s, false));
    EXPECT_FALSE(is_stale_after(1s, true));
    EXPECT_TRUE(is_stale_after(15s, true));
}

TEST(AcEvoSteering, is_believed_once_it_moves) {
    const LogCapture log;
    SteeringDegrees steering;
    const auto all = [&](std::initializer_list<std::int32_t> published) {
        std::vector<float> angles;
        for (const std::int32_t degrees : published) angles.push_back(steering.update(degrees, 7));
        return angles;
    };
    EXPECT_EQ(all({0, 5, 10, 2000, 5, 10, 15, 20}), (std::vector<float>{7, 7, 7, 7, 7, 7, 15, 20}));
    EXPECT_EQ(log.count("[AC_EVO] steer_degrees is live"), 1U);
    steering = {};
    for (int i = 0; i < 4000; ++i) EXPECT_EQ(steering.update(1, 7), 7);
    EXPECT_EQ(log.count("[AC_EVO] steer_degrees has not moved off 1 in 3000 packets"), 1U);
}

TEST(AcEvoCoreTemps, are_believed_once_they_move) {
    CoreTemps temps;
    const auto is_told = [&](float temp) { return temps.update({70, 70, 70, temp}).is_told(); };
    for (const float temp : {70.0F, 70.4F, 70.6F, 70.6F, 70.0F, 70.6F, 70.7F}) EXPECT_FALSE(is_told(temp));
    EXPECT_TRUE(is_told(70.8F) && is_told(70));
}

TEST_F(AcEvoPages, say_which_version_they_are_of) {
    const auto lines_about = [&](const char* version) {
        const LogCapture log;
        statics.set(Utf8Text{15, 15}, version);
        log_version(pages().statics);
        return std::pair(log.count("is newer than 0.8"), log.count("is not in major.minor form"));
    };
    using Lines = std::pair<std::size_t, std::size_t>;
    EXPECT_EQ(lines_about("0.8.3"), Lines(0, 0));
    EXPECT_EQ(lines_about("0.9"), Lines(1, 0));
    EXPECT_EQ(lines_about("1.0"), Lines(1, 0));
    EXPECT_EQ(lines_about("beta"), Lines(0, 1));
    EXPECT_EQ(lines_about(""), Lines(0, 0));
}

TEST(AcEvoReader, drops_what_is_not_the_drivers_own) {
    LockStep game("ac_evo", {.cars = 2, .laps = 1});
    ASSERT_TRUE(game.connect());
    ASSERT_TRUE(game.step());
    game.screen = simulator::Screen::pause;
    EXPECT_EQ(game.step(600).error().kind, Kind::GameInMenus);
    EXPECT_TRUE(game.active->reader->is_paused());
    game.screen = simulator::Screen::driving;
    EXPECT_TRUE(game.step());
    game.is_publishing = false;
    EXPECT_TRUE(game.step());
    EXPECT_EQ(game.step(15).error().kind, Kind::ConnectionStale);
}

TEST_F(AcEvoPages, are_the_players_while_the_ids_agree) {
    ShownCar shown;
    const auto is_players = [&](std::uint64_t car, std::uint64_t player) {
        graphics.set(Field<std::uint64_t>{8}, car);
        graphics.set(Field<std::uint64_t>{24}, player);
        return shown.follow(pages().graphics);
    };
    EXPECT_TRUE(is_players(0, 7) && is_players(7, 7) && is_players(5, 0));
    EXPECT_FALSE(is_players(5, 7));
}

}
