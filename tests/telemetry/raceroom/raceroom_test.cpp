#include "base/log.h"
#include "simulator/published_block.h"
#include "telemetry/frame/session_codes.h"
#include "telemetry/raceroom/frame.h"
#include "telemetry/raceroom/names.h"
#include "telemetry/raceroom/standings.h"
#include "telemetry/stand_in/lock_step.h"
#include "telemetry/told.h"

#include <gtest/gtest.h>

#include <bit>
#include <fstream>
#include <limits>

using namespace telemetry;
using namespace telemetry::raceroom;
using Kind = TelemetryError::Kind;

namespace {

using Number = Field<float>;

// A page of zeros with a writer on top. The bytes are declared first because the writer is built
// on them. Zero is a real value for many fields, so a test that means "not available" has to write
// -1 itself.
struct RaceRoomFrame : testing::Test {
    std::vector<std::byte> bytes = std::vector<std::byte>(43'996);
    simulator::WrittenFields fields{bytes};
    CarMemory memory;
    CarsMemory cars;

    // Converts the page as it stands now. The memory is kept between calls, so calling twice is
    // like reading two frames in a row.
    TelemetryData frame() { return car_frame(Fields(bytes), built_in_names(), memory); }
    SessionOpponents others() { return standings(Fields(bytes), built_in_names(), cars); }
    void set_driver(int index, std::size_t offset, std::int32_t value) {
        // The drivers' rows begin at byte 2012 and are 328 bytes long, so offset 92 of driver 2 is
        // byte 2012 + 656 + 92 = 2760.
        fields.set(Field<Whole>{2012 + 328 * static_cast<std::size_t>(index) + offset}, value);
    }
};

TEST_F(RaceRoomFrame, is_converted_exactly) {
    fields.set(Number{1596}, 0.45F);
    // The first tyre comes out back to front, 99, 85, 80, while the second, 24 bytes further on,
    // keeps its order.
    fields.set(Field<Vec3>{1744}, {80, 85, 99});
    fields.set(Field<Vec3>{1768}, {80, 85, 90});
    // The car's speed, against which the wheel speeds in the next line are held: 11 / 10 - 1 is a
    // slip of 0.1 and 9 / 10 - 1 is -0.1. The third wheel would come to 8 and is held at 1.
    fields.set(Number{1392}, 10);
    fields.set(Field<Wheels>{1648}, {11, 10, 90, 9});
    // A value of 5 says that an aid is at work, 1 that it is not. The levels 3 and 7 come from
    // other fields, so the 5 must not turn up as a level.
    fields.set(Field<Whole>{1540}, 1);
    fields.set(Field<Whole>{1936}, 3);
    fields.set(Field<Whole>{1536}, 5);
    fields.set(Field<Whole>{1616}, 7);
    // Half of the way to one side with a range of 480 degrees: 0.5 * 480 / 2 = 120.
    fields.set(Number{1524}, 0.5F);
    fields.set(Field<Whole>{1532}, 480);
    // -1000 stands for no delta, so none may be told.
    fields.set(Number{1132}, -1000);
    // Sector 0 is the last third of the lap, hence index 2. The sector just finished is the second
    // one, 60.5 - 30 = 30.5 s.
    fields.set(Field<Whole>{1036}, 0);
    fields.set(Field<Vec3>{1104}, {30, 60.5F, -1});
    TelemetryData read = frame();
    EXPECT_FLOAT_EQ(told(read.brake_bias), 55);
    EXPECT_EQ(told(read.tyre_inner_temp)[0], (Vec3{99, 85, 80}));
    EXPECT_EQ(told(read.tyre_inner_temp)[1], (Vec3{80, 85, 90}));
    EXPECT_FLOAT_EQ(told(read.slip_ratio)[0], 0.1F);
    EXPECT_FLOAT_EQ(told(read.slip_ratio)[3], -0.1F);
    EXPECT_EQ(told(read.slip_ratio)[2], 1);
    EXPECT_EQ(told(read.tc_level), 3);
    EXPECT_EQ(told(read.abs_level), 7);
    EXPECT_TRUE(read.abs_in_action.is(true) && read.tc_in_action.is(false));
    EXPECT_EQ(read.steer_angle, 120);
    EXPECT_FALSE(read.delta_to_best_ms.is_told());
    EXPECT_EQ(read.sector_index, 2);
    EXPECT_EQ(read.last_sector_time, 30'500);

    // Without a sector the index is 2 as well, but no sector time can be worked out and it is 0.
    fields.set(Field<Whole>{1036}, -1);
    fields.set(Field<Whole>{1540}, 5);
    read = frame();
    EXPECT_EQ(read.sector_index, 2);
    EXPECT_EQ(read.last_sector_time, 0);
    EXPECT_EQ(told(read.tc_level), 3);
    EXPECT_TRUE(read.tc_in_action.is(true));
}

TEST_F(RaceRoomFrame, takes_a_sector_out_of_the_sum) {
    // The times are sums from the start of the lap. In sector 1 the last one finished is the third
    // of the lap before, 92 - 60 = 32 s. In sector 2 it is the first of this lap, 31 s, and in
    // sector 0 the second, 60.5 - 31 = 29.5 s.
    fields.set(Field<Vec3>{1088}, {30, 60, 92});    // of the last lap
    fields.set(Field<Vec3>{1104}, {31, 60.5F, 0});  // of this one
    for (const auto& [sector, time] : {std::pair(1, 32'000), {2, 31'000}, {0, 29'500}}) {
        fields.set(page::sector, sector);
        EXPECT_EQ(frame().last_sector_time, time) << sector;
    }
}

TEST_F(RaceRoomFrame, times_the_first_lap_of_a_qualifying_from_the_line) {
    fields.set(page::session_type, qualifying);
    // Shows a lap time of 90 s and then one of 0.02 s, which is how crossing the line looks in
    // memory. The frame in between is needed, as the fall can only be seen against a remembered
    // value.
    const auto at_line_with = [&](Whole laps) {
        fields.set(page::lap_time, 90);
        (void)frame();
        fields.set(page::lap_time, 0.02F);
        fields.set(page::completed_laps, laps);
        return frame().signs.laps_from_line;
    };
    // The lap time starts again while the completed laps stay at 0: the lap count misses this
    // crossing, so the sign has to count it.
    EXPECT_EQ(at_line_with(0), 1U);
    // Here the completed laps rise as well, so the lap count already shows the crossing and the
    // sign stays at 1.
    EXPECT_EQ(at_line_with(1), 1U) << "that one counts";
    fields.set(page::session_type, race);
    EXPECT_EQ(at_line_with(1), 1U) << "a race is timed from the green light";
}

TEST_F(RaceRoomFrame, knows_the_mandatory_stop) {
    fields.set(page::session_type, race);
    fields.set(page::session_phase, green_flag);
    // With no pit window on the page there is nothing to say about a stop, which is different from
    // a count of 0.
    EXPECT_FALSE(frame().session.missing_mandatory_pits);
    fields.set(page::pit_window_begin, 20);
    fields.set(page::pit_window_end, 40);
    for (const Whole state : {window_closed, window_open, in_window_stop, stop_done}) {
        fields.set(page::pit_window, state);
        const SessionContext session = frame().session;
        // The window is given in minutes: 20 and 40 become 1200 and 2400 s.
        EXPECT_EQ(session.pit_window_start_seconds, 1200);
        EXPECT_EQ(session.pit_window_end_seconds, 2400);
        EXPECT_EQ(session.missing_mandatory_pits_count(), state == stop_done ? 0 : 1);
    }
    fields.set(page::pit_window, window_closed);  // again, with the stop behind him
    fields.set(page::cars, 1);
    // The window is closed again and no longer tells whether the stop was made. The 2 in the
    // driver's own row does, and it is read only if the number of cars covers that row.
    set_driver(0, 220, 2);
    EXPECT_EQ(frame().session.missing_mandatory_pits_count(), 0);
    // The same 20 and 40 are now laps, so they move to the lap fields and the seconds stay empty.
    fields.set(page::session_length, by_laps);
    EXPECT_FALSE(frame().session.pit_window_start_seconds) << "laps are no minutes";
    EXPECT_EQ(frame().session.pit_window_start_lap, 20);
    EXPECT_EQ(frame().session.pit_window_end_lap, 40);
}

TEST_F(RaceRoomFrame, knows_at_which_temperatures_the_car_works) {
    EXPECT_FALSE(frame().tyre_working_temps);
    std::array<std::array<float, 6>, 4> tyres{};
    // After the three temperatures of the tread come the best, the cold and the hot one, in that
    // order, and not from cold to hot.
    tyres.fill({80, 80, 80, 70, 45, 95});
    fields.set(page::tyre_temps, tyres);
    const auto told = frame().tyre_working_temps.value();
    EXPECT_EQ((std::array{told.cold, told.best, told.hot}), (std::array{45.0F, 70.0F, 95.0F}));
    fields.set(page::brake_temps,
               {{{410, 600, 200, 900}, {410, 600, 200, 900}, {-1, -1, -1, -1}, {-1, -1, -1, -1}}});
    // The front brakes have their limits but the rear ones have none, and half a set is not told.
    EXPECT_FALSE(frame().brake_working_temps);
}

TEST_F(RaceRoomFrame, knows_a_penalty_that_has_to_be_served) {
    using enum telemetry::Penalty;
    constexpr Field<std::array<Whole, 4>> by_kind{1004};
    // One place for each kind, where -1 means none. A 0 in the first place therefore is a
    // drive-through. The last place may hold a whole number or the bits of a float; either way it
    // is not -1. If two kinds are set, the drive-through goes first, and if none is set while a
    // penalty is counted, it is to slow down.
    const std::pair<std::array<Whole, 4>, telemetry::Penalty> cases[] = {
        {{0, -1, -1, -1}, drive_through},
        {{-1, 10, -1, -1}, stop_and_go},
        {{-1, -1, 5, -1}, to_serve},
        {{-1, -1, -1, 5}, added_time},
        {{-1, -1, -1, std::bit_cast<Whole>(5.0F)}, added_time},
        {{-1, -1, -1, -1}, slow_down},
        {{0, -1, -1, 5}, drive_through}};
    fields.set(page::penalties, 1);
    for (const auto& [counts, expected] : cases) {
        fields.set(by_kind, counts);
        EXPECT_EQ(frame().penalty, expected) << testing::PrintToString(counts);
    }
}

TEST_F(RaceRoomFrame, takes_minus_one_for_not_available) {
    for (const auto& field :
         {page::drs_available, page::drs_engaged, page::pit_limiter, page::pit_state, page::is_in_pit_lane,
          page::push_to_pass_available, page::push_to_pass_engaged, page::completed_laps})
        fields.set(field, -1);
    for (const auto& field : {page::engine, page::transmission, page::aerodynamics, page::suspension,
                              page::fuel, page::penalty_time})
        fields.set(field, -1);
    fields.set(Field<Vec3>{1768}, {80, 85, -1});
    for (const auto& field : {page::tyre_condition, page::tyre_pressure, page::tyre_grip})
        fields.set(field, {-1, -1, -1, -1});
    fields.set(page::gear, -2);
    fields.set(page::rear_brake_bias, -1);
    fields.set(page::brake_temps, {{{410}, {420}, {-1}, {-1}}});
    TelemetryData read = frame();
    // A -1 must not pass for true in the flags, nor for a number where a value can be left untold.
    EXPECT_FALSE(read.drs_available || read.drs_active || read.speed_limiter || read.p2p_active
                 || read.p2p_activations_remaining || read.is_in_pit || read.is_in_pit_lane
                 || read.fuel.is_told() || read.tyre_wear.is_told() || read.tyre_pressure.is_told()
                 || read.tyre_core_temp.is_told());
    // These fields cannot be left untold, so -1 becomes 0 for damage and penalty time, and a gear
    // of -2 becomes 0. Completed laps of -1 count as none, which makes this lap 1.
    EXPECT_EQ(read.damage_total + read.penalty_time_seconds, 0);
    EXPECT_EQ(read.gear, 0);
    EXPECT_EQ(read.lap_number, 1);
    EXPECT_FALSE(read.brake_bias.is_told());
    // One axle is enough for the brake temperatures to be told, with 0 for the wheels that have
    // none. They stay untold only when all four are missing, as below.
    EXPECT_EQ(told(read.brake_temp), (Wheels{410, 420, 0, 0}));
    fields.set(page::brake_temps, {{{-1}, {-1}, {-1}, {-1}}});
    read = frame();
    EXPECT_FALSE(read.brake_temp.is_told());
}

TEST_F(RaceRoomFrame, tells_a_request_from_the_lane_and_the_box) {
    // State 1 is the mere request: the car is still on the track. States 2 to 4 are in the lane,
    // and only 3 is in the box.
    for (Whole state = 0; state <= 4; ++state) {
        fields.set(page::pit_state, state);
        EXPECT_EQ(frame().is_in_pit_lane, state >= 2) << state;
        EXPECT_EQ(frame().is_in_pit, state == 3) << state;
    }
}

TEST_F(RaceRoomFrame, lists_the_other_drivers) {
    fields.set(Field<Whole>{2008}, 4);
    fields.set(Field<Whole>{1288}, 1);  // the player's slot
    fields.set(Field<Whole>{988}, 1);
    for (int i = 0; i < 4; ++i) {
        set_driver(i, 92, i);
        set_driver(i, 132, i);
        set_driver(i, 68, i == 2 ? 253 : 9999);
    }
    // Driver 3 drops out of the list but stays in the total of 4. With the player in slot 1 left
    // out too, drivers 0 and 2 remain.
    set_driver(3, 128, -1);  // not there
    // The lap time is the last of the three sums, so 90 s and not 180.
    fields.set(Field<Vec3>{2012 + 188}, {30, 60, 90});
    fields.set(Field<Vec3>{2012 + 2 * 328 + 212}, {1.5F, -1, 0});
    const SessionOpponents read = others();
    ASSERT_EQ(read.opponents.size(), 2U);
    EXPECT_EQ(read.opponents[0].last_lap_time_ms, 90'000);
    EXPECT_FALSE(read.opponents[0].best_lap_time_ms);
    EXPECT_EQ(read.opponents[0].car_class, "Class 9999");
    EXPECT_EQ(read.opponents[1].car_class, "FRJ Cup");
    // The 1.5 was written into the row of driver 2, the car behind the player.
    EXPECT_EQ(read.gap_to_behind, 1.5F);
    EXPECT_EQ(read.gap_to_leader, 0);
    EXPECT_TRUE(read.total_cars.is(4));
}

TEST_F(RaceRoomFrame, survives_anything_in_memory) {
    // Read as floats, these patterns are NaN and -0.0; read as whole numbers, they are -1 and the
    // lowest one there is. Each field gets one or the other.
    for (std::size_t at = 0; at < bytes.size(); at += 4)
        fields.set(Field<Whole>{at}, at % 8 ? -1 : std::numeric_limits<Whole>::min());
    (void)frame();
    for (const Whole cars : {-1, 200}) {
        fields.set(Field<Whole>{2008}, cars);
        EXPECT_TRUE(others().opponents.empty());
    }
    // The count is still 200 from the loop above, but the page ends after 128 rows: 2012 + 128 *
    // 328 = 43'996 bytes. The reading has to stop there whatever the count says.
    for (int i = 0; i < 128; ++i) {
        set_driver(i, 92, i);
        set_driver(i, 128, 0);
    }
    EXPECT_EQ(others().opponents.size(), 128U);
}

TEST(RaceRoomHeadings, follow_from_where_a_car_moves) {
    Headings headings;
    // One position gives no direction, and the 0.4 of the next line is too small a move to give
    // one. Along z the heading is 0, along x it is a quarter turn, 1.5708.
    EXPECT_FALSE(headings.of(1, {5, 0, 5}));
    EXPECT_FALSE(headings.of(1, {5, 0, 5.4F}));
    EXPECT_EQ(headings.of(1, {5, 0, 6}), 0);
    EXPECT_NEAR(*headings.of(1, {7, 0, 6}), 1.5708, 1e-4);
    // A jump of 40 is no driving, so the old heading stays. The new position is remembered all the
    // same, or the next step of 1 would look like a jump of 41.
    EXPECT_NEAR(*headings.of(1, {7, 0, 46}), 1.5708, 1e-4);  // put back into the pits
    EXPECT_EQ(headings.of(1, {7, 0, 47}), 0);
}

TEST(RaceRoomNames, have_a_way_out) {
    const Names names = built_in_names();
    EXPECT_EQ(names.car_name(252), "Aquila CR1 Sports GT");
    EXPECT_FALSE(names.car_name(-1) || names.team_name(9999));
    EXPECT_EQ(tyre_compound_name(4, 0), "Hard");
    // With -1 as the first number, the second one decides.
    EXPECT_EQ(tyre_compound_name(-1, 1), "Prime");
    EXPECT_EQ(tyre_compound_name(5, 2), "");
}

TEST(RaceRoomNames, come_from_the_file_of_the_game) {
    const auto game = std::filesystem::temp_directory_path() / "raceroom_game";
    const auto file = game / "Game/GameData/General/r3e-data.json";
    std::filesystem::create_directories(file.parent_path());
    // The stream is a temporary and closes at the end of the statement, so the whole text is on
    // disk before the names are read.
    std::ofstream(file)
        << R"({"cars": {"7": {"Id": 7, "Name": "Seven"}}, "classes": {"1703": {"Name": "GTR 3"}}, "tracks": {}})";
    EXPECT_EQ(names_of_game(game).class_name(1703), "GTR 3");
    EXPECT_EQ(names_of_game(game).car_name(7), "Seven");
    // Opening the file again empties it, and what follows breaks off in the middle of a key. A
    // broken file may not stop the reading: the class gets a name made of its number. Without any
    // file the built-in names serve.
    std::ofstream(file) << R"({"classes": {"1703)";
    EXPECT_EQ(names_of_game(game).class_name(1703), "Class 1703");
    EXPECT_EQ(names_of_game(game / "missing").class_name(253), "FRJ Cup");
}

TEST(RaceRoomReader, takes_a_name_that_comes_after_the_session_has_begun) {
    LockStep game("raceroom", {.cars = 2, .laps = 1});
    game.game.reset();
    simulator::PublishedBlock block(game.folder, "$R3E", page_size);
    block.set(page::is_in_menus, 1);
    block.set(page::track, "Zolder");
    block.publish();
    auto active = create_telemetry_reader(game.kind, game.options, game.clock);
    ASSERT_TRUE(active);
    // The page has no car name yet. The reader must not hold on to that: the name published with
    // the next block has to appear in the frame.
    EXPECT_EQ(active->reader->read_frame().error().menu, (MenuContext{"", "Zolder", {}}));
    block.set(page::is_in_menus, 0);
    block.set(page::car, "Aquila CR1 Sports GT");
    block.publish();
    EXPECT_EQ(active->reader->read_frame()->car, "Aquila CR1 Sports GT");
}

TEST(RaceRoomReader, says_in_its_menus_what_was_chosen) {
    LockStep game("raceroom", {.cars = 2, .laps = 1});
    ASSERT_TRUE(game.connect());
    ASSERT_TRUE(game.step());
    game.screen = simulator::Screen::menu;
    const auto read = game.step();
    ASSERT_FALSE(read);
    EXPECT_EQ(read.error().kind, Kind::GameInMenus);
    EXPECT_EQ(read.error().menu, (MenuContext{"Aquila CR1 Sports GT", "Spa-Francorchamps", "Grand Prix"}));
    // Being in the menus is an error of the frame, not of the connection.
    EXPECT_TRUE(game.connect());

    game.screen = simulator::Screen::driving;
    // Starts listening only now, before the two new sessions. The line from 2 to 3 belongs to the
    // second of them and may appear just once.
    const LogCapture log;
    game.game->begin_session();
    EXPECT_TRUE(game.step(60));
    game.game->begin_session();
    EXPECT_TRUE(game.step());
    EXPECT_EQ(log.count("RaceRoom session changed (iteration 2 -> 3)"), 1U);
    game.is_publishing = false;
    // The game has stopped writing, but the last block still serves for one more step. After ten
    // further seconds without news the connection counts as stale.
    EXPECT_TRUE(game.step());
    EXPECT_EQ(game.step(10).error().kind, Kind::ConnectionStale);
}

}
