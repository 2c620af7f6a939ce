/*
 * Feeds made-up rows of iRacing variables to car_frame, session_context and standings and checks
 * the frame, session and opponents that come out. CarMemory, RaceOrder and GapTracker carry what
 * earlier rows told, so calls within a test build on each other and can't be reordered freely.
 * IracingRace adds a field of five cars, and its look moves the clock, writes the per-car arrays
 * and asks for the standings. SectorClock, FuelUse, LastCautionLap and Ground are stepped on their
 * own with short sequences of readings.
 */
#include "telemetry/iracing/frame.h"

#include "simulator/iracing_row.h"
#include "telemetry/frame/session_codes.h"
#include "telemetry/iracing/session.h"
#include "telemetry/iracing/standings.h"
#include "telemetry/told.h"

#include <gtest/gtest.h>

#include <limits>

using namespace telemetry;
using namespace telemetry::iracing;

namespace {

constexpr float no_number = std::numeric_limits<float>::quiet_NaN();

// The memory, order and passings last for one test: gtest builds a new fixture for the next, so no
// history leaks from one to another.
struct IracingFrame : testing::Test {
    simulator::IracingRow values;
    CarMemory memory;
    RaceOrder order;
    GapTracker passings;

    // Most tests want the driver in his car; those about a team mate or the garage set this to
    // false again.
    IracingFrame() { values.set("IsOnTrack", true); }
    // There is no session text here, so the frame rests on the row alone. A call also updates
    // memory, so two calls in a row are two successive readings, not one read twice.
    TelemetryData frame() { return car_frame(values.row(), nullptr, {}, memory); }
};

TEST_F(IracingFrame, knows_how_long_a_layout_is_that_goes_by_the_circuits_name) {
    struct Case {
        const char *layout, *told;
        float metres;
    };
    // 4778 m is what is known for the circuit by its name. It replaces a told 4.71 km and fills in
    // for an empty text, but a layout told as 3.18 km keeps its own 3180 m.
    for (const auto& [layout, told, metres] :
         {Case{"300", "4.71 km", 4778}, Case{"200", "3.18 km", 3180}, Case{"200", "", 4778}}) {
        const SessionText text{.weekend = {{.track_display_name = "Snetterton Circuit",
                                            .track_config_name = layout,
                                            .track_length = told}}};
        EXPECT_EQ(car_frame(values.row(), &text, {}, memory).circuit().length_m, metres) << told;
    }
}

TEST_F(IracingFrame, is_converted_exactly) {
    // The result puts the inner edge first. On the left wheel that is CR, so 80, 85, 99 turn into
    // 99, 85, 80; on the right wheel it is CL. Variables that are not set read as 0.
    values.set("LFtempCL", 80.0F);
    values.set("LFtempCM", 85.0F);
    values.set("LFtempCR", 99.0F);
    values.set("RFtempCL", 99.0F);
    // A negative clock means that no lap is timed: the lap is not valid and its time is 0, not
    // -1000.
    values.set("LapCurrentLapTime", -1.0F);
    // 101.1F lies slightly below 101.1, so cutting off the product instead of rounding it could
    // give 101'099 ms.
    values.set("LapLastLapTime", 101.1F);
    // Levels are cut to whole numbers, 3.7 to 3, and an infinite one has to end at 0, because
    // converting it to an integer directly is undefined.
    values.set("dcTractionControl", 3.7F);
    values.set("dcABS", std::numeric_limits<float>::infinity());
    // A share of the lap beyond 1 is clamped to 1.
    values.set("LapDistPct", 1.2F);
    // Two bits in one value: 0x10 is the speed limiter and 0x01 the overheating engine.
    values.set("EngineWarnings", 0x11);
    values.set("RPM", 4000.0F);
    // The row has no variable for the number of uses, so p2p is active while the remaining count
    // stays untold rather than 0.
    values.set("PushToPass", true);
    values.set("SessionFlags", 0x10000);
    // A variable of an unexpected type counts as missing. The gear becomes 0, not the bits of 3.0F
    // read as an integer.
    values.set("Gear", 3.0F);  // of another type than it should be
    values.set("OnPitRoad", true);
    // The tyre temperatures are told because the car is in its stall; surface 3 at the end of the
    // test takes them away.
    values.set("PlayerTrackSurface", 1);  // in its stall
    const TelemetryData read = frame();
    EXPECT_EQ(told(read.tyre_inner_temp)[0], (Vec3{99, 85, 80}));
    EXPECT_EQ(told(read.tyre_inner_temp)[1], (Vec3{99, 0, 0}));
    EXPECT_FALSE(read.is_valid_lap);
    EXPECT_EQ(read.current_lap_time_ms, 0);
    EXPECT_EQ(read.last_lap_time_ms, 101'100);
    EXPECT_EQ(told(read.tc_level), 3);
    EXPECT_EQ(told(read.abs_level), 0);
    EXPECT_EQ(read.normalized_position, 1);
    EXPECT_TRUE(read.engine_overheating && read.speed_limiter && read.is_engine_running);
    EXPECT_TRUE(read.p2p_active && !read.p2p_activations_remaining);
    EXPECT_EQ(read.gear, 0);
    EXPECT_EQ(read.penalty_type, 1);
    EXPECT_EQ(read.track, "Unknown");
    EXPECT_FALSE(read.tyre_wear.is_told()) << "a car without that variable";

    values.set("PlayerTrackSurface", 3);
    EXPECT_FALSE(frame().tyre_core_temp.is_told()) << "on the track the game shows those of the last stop";
}

TEST_F(IracingFrame, tells_which_repairs_are_due) {
    struct Row {
        std::int32_t flags, warnings;
        Repairs repairs;
    };
    // 0x180 is 0x100 and 0x80 together, and the graver 0x80 wins. The last row has no engine
    // warning at all: the session flag 0x100000 alone makes repairs required.
    for (const auto& [flags, warnings, repairs] : {Row{0, 0x10, Repairs::none},
                                                   {0, 0x100, Repairs::would_help},
                                                   {0, 0x180, Repairs::required},
                                                   {0x100000, 0, Repairs::required}}) {
        values.set("SessionFlags", flags);
        values.set("EngineWarnings", warnings);
        EXPECT_EQ(frame().repairs, repairs) << flags << " " << warnings;
    }
}

// Out of the garage, two timed laps, a look at the setup, and on
TEST_F(IracingFrame, a_lap_has_one_number_from_line_to_line) {
    // One reading and what it should give: at, drives, counted and clock go into the row, the
    // other three are expected. counted and clock are the game's own values, which lag behind or
    // fall back to 0.
    struct Moment {
        double at;
        bool drives;
        std::int32_t counted;
        float clock;
        std::int32_t lap;
        std::uint32_t laps_from_line;
        std::int32_t lap_time;
    };
    // At 170 the lap changes while the clock still shows the old lap's 100 s, so the time is 0,
    // and at 171 it is 1000, counted from the change. At 173 the clock has caught up with 3 s. In
    // the garage at 200 the count drops to 0 but lap 2 is kept, and at 300 the lap has lasted 300
    // - 170 = 130 s.
    for (const Moment& moment : {Moment{10, true, 0, 0, 1, 0, 0},
                                 {70, true, 1, 0, 1, 1, 0},
                                 {71, true, 1, 0, 1, 1, 1000},
                                 {73, true, 1, 3, 1, 1, 3000},
                                 {170, true, 2, 100, 2, 1, 0},
                                 {171, true, 2, 101, 2, 1, 1000},
                                 {173, true, 2, 3, 2, 1, 3000},
                                 {200, false, 0, 30, 2, 1, 0},
                                 {300, true, 2, 130, 2, 1, 130'000}}) {
        values.set("SessionTime", moment.at);
        values.set("IsOnTrack", moment.drives);
        values.set("Lap", moment.counted);
        values.set("LapCurrentLapTime", moment.clock);
        const TelemetryData read = frame();
        EXPECT_EQ(read.lap_number, moment.lap) << moment.at;
        // Becomes 1 at the first crossing at 70 and stays so on lap 2 and through the garage; it
        // is 0 just on the way out.
        EXPECT_EQ(read.signs.laps_from_line, moment.laps_from_line) << moment.at;
        EXPECT_EQ(read.current_lap_time_ms, moment.lap_time) << moment.at;
        EXPECT_EQ(read.is_in_pit, !moment.drives);
        EXPECT_FALSE(read.is_off_track);
    }
}

TEST_F(IracingFrame, shows_how_fast_a_team_mate_drives_and_what_he_has_to_serve) {
    values.set("IsOnTrack", false);
    values.set("Speed", 63.6F);
    values.set("Gear", 5);
    values.set("RPM", 6292.0F);
    values.set("SessionFlags", 0x10000);
    values.set("PlayerCarIdx", 2);
    // The driver's own variable is 0 while a team mate drives. The place on the lap has to come
    // from the per-car array at PlayerCarIdx, where entry 2 is 0.7.
    values.set("LapDistPct", 0.0F);
    values.set("CarIdxLapDistPct", PerCar<float>{0.1F, 0.2F, 0.7F});
    EXPECT_EQ(frame().normalized_position, 0.7F);
    // 63.6 m/s times 3.6 is 228.96 km/h.
    EXPECT_NEAR(frame().speed, 229, 0.1);
    EXPECT_EQ(frame().gear, 5);
    EXPECT_EQ(frame().rpms, 6292);
    EXPECT_EQ(frame().penalty, Penalty::to_serve);
    // IsOnTrack is false here as it is in the garage, but that alone must not put a car that a
    // team mate drives in the pits.
    EXPECT_FALSE(frame().is_in_pit_lane || frame().is_in_pit);
    EXPECT_FALSE(frame().tyre_core_temp.is_told());
}

TEST_F(IracingFrame, knows_where_the_car_is_that_a_team_mate_drives) {
    constexpr std::int32_t gone = -1, off_track = 0, pit_stall = 1, approaching_pits = 2, on_track = 3;
    values.set("IsOnTrack", false);
    values.set("PlayerCarIdx", 1);
    // A car that is gone counts as in its box, and so also in the lane, although OnPitRoad is
    // false for it. Approaching the pits is the lane without the box.
    for (const auto& [surface, on_pit_road, in_lane, in_box] : {std::tuple(gone, false, true, true),
                                                                {on_track, false, false, false},
                                                                {off_track, false, false, false},
                                                                {approaching_pits, true, true, false},
                                                                {pit_stall, true, true, true}}) {
        // Entry 0 belongs to another car that stays on the track, so reading the wrong index would
        // show.
        values.set("CarIdxTrackSurface", PerCar<std::int32_t>{on_track, surface});
        values.set("CarIdxOnPitRoad", PerCar<bool>{false, on_pit_road});
        EXPECT_EQ(frame().is_in_pit_lane, in_lane) << surface;
        EXPECT_EQ(frame().is_in_pit, in_box) << surface;
    }
}

TEST_F(IracingFrame, takes_tank_and_tyre_from_the_text) {
    // The usable tank is 45 times the allowed share of 0.5, so 22.5. PlayerTireCompound 1 is
    // looked up in the tyre list and gives "Wet".
    const SessionText text{
        .driver_info = {{.tank = 45,
                         .tank_allowed = 0.5F,
                         .tyres = {{{.index = 0, .compound = "Hard"}, {.index = 1, .compound = "Wet"}}}}}};
    values.set("PlayerTireCompound", 1);
    const TelemetryData read = car_frame(values.row(), &text, {}, memory);
    EXPECT_EQ(told(read.fuel_capacity), 22.5F);
    EXPECT_EQ(read.tyre(), Tyre::wet);
}

TEST_F(IracingFrame, sees_a_stop_while_the_driver_stays_in_the_car) {
    constexpr std::int32_t pit_stall = 1, approaching_pits = 2;
    values.set("IsOnTrack", true);
    values.set("OnPitRoad", true);
    // Being on pit road is the lane; the box takes the stall as well, whether or not the driver
    // leaves the car.
    values.set("PlayerTrackSurface", approaching_pits);
    EXPECT_TRUE(!frame().is_in_pit && frame().is_in_pit_lane);
    values.set("PlayerTrackSurface", pit_stall);
    EXPECT_TRUE(frame().is_in_pit);
}

TEST_F(IracingFrame, tells_a_local_yellow_from_a_caution) {
    values.set("SessionState", 4);
    // All four flags show yellow, but 0x4000 and 0x8000 alone bring out the safety car and close
    // the lane. PitsOpen is not set yet, so it reads as false; a local yellow must not turn that
    // into a closed lane.
    for (const auto& [flag, car] : {std::pair(0x8, safety_car::none),
                                    {0x100, safety_car::none},
                                    {0x4000, safety_car::full},
                                    {0x8000, safety_car::full}}) {
        values.set("SessionFlags", flag);
        const SessionContext session = session_context(values.row(), nullptr);
        EXPECT_EQ(session.flag_status, flag_status::yellow) << flag;
        EXPECT_EQ(session.safety_car_status, car) << flag;
        EXPECT_EQ(session.pit_lane == PitLaneRule::Closed, car == safety_car::full) << flag;
    }
    values.set("PitsOpen", true);
    EXPECT_EQ(session_context(values.row(), nullptr).pit_lane, PitLaneRule::Open);
    // The flag 0x8000 is still set from the last pass of the loop, so the state alone is what
    // removes the safety car.
    values.set("SessionState", 3);
    EXPECT_EQ(session_context(values.row(), nullptr).safety_car_status, safety_car::none)
        << "on the parade lap";
}

// The flag "one lap to green" may be out long before the caution.
TEST_F(IracingFrame, the_last_lap_of_a_caution_is_one_that_is_told_behind_the_pace_car) {
    constexpr std::int32_t caution = 0x4000, one_lap = 0x200;
    values.set("SessionState", 4);
    values.set("PitsOpen", true);
    // Has to see the rows in order: whether a flag "one lap" means the restart depends on whether
    // the caution was seen without it before.
    LastCautionLap last_lap;
    const auto lane_with = [&](std::int32_t flags) {
        values.set("SessionFlags", flags);
        return session_context(values.row(), nullptr, last_lap.step(values.row())).pit_lane;
    };
    EXPECT_FALSE(lane_with(one_lap));
    // The flag was out before the caution began, so it does not count as the last lap. It must go
    // away under caution and come back, as in the next two calls; then the open lane is no longer
    // promised.
    EXPECT_EQ(lane_with(caution | one_lap), PitLaneRule::Open);
    EXPECT_EQ(lane_with(caution), PitLaneRule::Open);
    EXPECT_FALSE(lane_with(caution | one_lap)) << "the restart is near";
    // Even on the last lap, pits that are closed are told as closed.
    values.set("PitsOpen", false);
    EXPECT_EQ(lane_with(caution | one_lap), PitLaneRule::Closed);
}

TEST(IracingSectorClock, survives_a_lap_time_that_saturates) {
    SectorClock clock;
    clock.last_sector(0, 0);
    // Sector 1 begins at the largest value and sector 2 at the smallest. Their difference does not
    // fit into 32 bits and would wrap round to 1, which looks like a real time; the result has to
    // stay negative.
    clock.last_sector(1, std::numeric_limits<std::int32_t>::max());
    EXPECT_LT(clock.last_sector(2, std::numeric_limits<std::int32_t>::min()), 0);
}

TEST_F(IracingFrame, places_the_car_in_metres) {
    Ground ground;
    // Latitude and longitude of exactly 0 are taken as no position, and so is NaN.
    values.set("Lat", 0.0);
    values.set("Lon", 0.0);
    EXPECT_FALSE(ground.position(values.row()));
    values.set("Lat", static_cast<double>(no_number));
    EXPECT_FALSE(ground.position(values.row()));
    values.set("Lat", 47.26);
    values.set("Lon", 11.39);
    const Vec3 first = *ground.position(values.row());
    // The third coordinate points north, in metres from latitude 47.3 and not from the first
    // reading: -0.04 degrees times 111'195 m is about -4448 m.
    EXPECT_NEAR(first[2], (47.26 - 47.3) * 111'195, 1);
    values.set("Lat", 47.261);
    // 0.001 degrees further north is 111.2 m, so both readings are measured from the same origin.
    EXPECT_NEAR((*ground.position(values.row()))[2] - first[2], 111.2, 0.05);
}

TEST(IracingFuelUse, counts_what_a_lap_took) {
    FuelUse use;
    EXPECT_EQ(use.laps_left(3, 40), 0);
    EXPECT_EQ(use.laps_left(3, 39), 0);
    // Lap 3 was seen from an unknown point on, so the 2.5 it took are not used as the consumption
    // of a whole lap.
    EXPECT_EQ(use.laps_left(4, 37.5F), 0) << "the program came in the middle of that lap";
    // Lap 4 was seen whole and took 40 - 35 less the 2.5 of lap 3, so 2.5: 35 / 2.5 is 14 laps.
    // After the refill the 2.5 still hold, which gives 90 / 2.5 = 36.
    EXPECT_EQ(use.laps_left(5, 35), 14);
    EXPECT_EQ(use.laps_left(6, 90), 36);  // filled up
    EXPECT_EQ(use.laps_left(7, 87.5F), 35);
    // This lap took just 1.0, yet the answer is 86.5 / 2.5 = 34.6. A slow lap does not make the
    // fuel seem to last longer.
    EXPECT_EQ(use.laps_left(8, 86.5F), 34.6F) << "a lap behind the pace car";
    // A lap number that falls back to 0 starts a new count. The 10 used up to lap 1 are no
    // measure; lap 1 itself takes 2.5 and gives 77.5 / 2.5 = 31.
    EXPECT_EQ(use.laps_left(0, 90), 0);
    EXPECT_EQ(use.laps_left(1, 80), 0) << "the formation lap, and the way to the line";
    EXPECT_EQ(use.laps_left(2, 77.5F), 31);
}

// He breaks off his first timed lap, and the garage gives him the same fuel again.
TEST(IracingFuelUse, counts_no_lap_in_which_the_tank_was_filled) {
    FuelUse use;
    // Lap 1 begins with 17.1 and ends with 17.05 because it was filled to 20 in between. Taken as
    // consumption, that 0.05 would promise 341 laps, so a rise in fuel spoils the lap.
    for (const auto& [lap, fuel] :
         {std::pair(0, 20.0F), {0, 17.2F}, {1, 17.1F}, {1, 15.9F}, {1, 20.0F}, {1, 17.2F}, {2, 17.05F}})
        EXPECT_EQ(use.laps_left(lap, fuel), 0);
    // Lap 2 ran from 17.05 to 14.05 without a refill, so it is the first that counts, at 3 a lap.
    EXPECT_FLOAT_EQ(use.laps_left(3, 14.05F), 14.05F / 3);
}

TEST(IracingSectorClock, times_whole_sectors) {
    SectorClock clock;
    // A sector counts once its beginning was seen. Sector 1 is joined at 50 s, so entering sector
    // 2 at 80 s gives no time yet.
    EXPECT_EQ(clock.last_sector(1, 50'000), 0);
    EXPECT_EQ(clock.last_sector(2, 80'000), 0);  // seen from its middle
    EXPECT_EQ(clock.last_sector(2, 110'000), 0);
    // The lap time has started again at 20 ms, so the end of sector 2 is the last time seen
    // before: 110'000 - 80'000 = 30'000.
    EXPECT_EQ(clock.last_sector(0, 20), 30'000);
    EXPECT_EQ(clock.last_sector(0, 31'000), 30'000);
    // Sector 0 is timed from the line, not from the 20 ms at which it was first seen, so its whole
    // 31'456 count.
    EXPECT_EQ(clock.last_sector(1, 31'456), 31'456);
    EXPECT_EQ(clock.last_sector(2, 71'456), 40'000);
}

TEST(IracingSectorClock, knows_nothing_of_a_sector_in_which_the_race_turned_green) {
    SectorClock clock;
    // The lap time stands at 0 through these sectors, and sector 2 is entered with it. When it
    // starts to run in the middle of that sector, 9580 would pass for a sector time, so the answer
    // has to stay 0.
    for (const std::int32_t sector : {2, 0, 1, 2}) EXPECT_EQ(clock.last_sector(sector, 0), 0);
    clock.last_sector(2, 9580);
    EXPECT_EQ(clock.last_sector(0, 9600), 0);
}

TEST(IracingSector, is_one_of_three) {
    // A start belongs to the sector that it opens: 0.31 is already in sector 1. Without starts
    // from the game, 0.66 is already in sector 2.
    const SectorStarts starts{0, 0.31F, 0.68F};
    EXPECT_EQ(sector_at(0.30F, starts), 0);
    EXPECT_EQ(sector_at(0.31F, starts), 1);
    EXPECT_EQ(sector_at(0.70F, starts), 2);
    EXPECT_EQ(sector_at(0.66F, {}), 2);
}

TEST_F(IracingFrame, knows_rain_and_wetness) {
    struct Row {
        float precipitation;
        bool declared_wet;
        std::int32_t track_wetness;
        float rain;
        int intensity;
        std::optional<float> wetness;
    };
    // Precipitation may come as a share or in percent: 0.3 and 30 give the same rain of 0.6. A
    // track wetness of 0 is not told, 1 is dry, 3 is 0.25 and 4 is 0.5, whether or not the track
    // is declared wet.
    for (const Row& row : {Row{0.3F, false, 0, 0.6F, 2, {}}, Row{30, false, 1, 0.6F, 2, 0},
                           Row{0, true, 3, 0, 0, 0.25F}, Row{0, false, 4, 0, 0, 0.5F}}) {
        values.set("Precipitation", row.precipitation);
        values.set("WeatherDeclaredWet", row.declared_wet);
        values.set("TrackWetness", row.track_wetness);
        const SessionContext session = session_context(values.row(), nullptr);
        EXPECT_FLOAT_EQ(*session.rain_level, row.rain);
        EXPECT_EQ(session.rain_intensity, row.intensity);
        EXPECT_EQ(session.wetness, row.wetness);
    }
    values.set("TrackWetness", 3);
    EXPECT_FALSE(session_context(values.row(), nullptr).is_wet()) << "declared wet, and still for slicks";
}

TEST_F(IracingFrame, knows_the_session_by_its_state_and_name) {
    // Writes the state into the shared row, so a later read of the row still sees it. The entry
    // lives just for this one call.
    const auto session = [&](std::int32_t state, std::optional<std::string> type, std::string laps = "25") {
        values.set("SessionState", state);
        const SessionEntry entry{.laps = std::move(laps), .type = std::move(type)};
        return session_context(values.row(), &entry);
    };
    EXPECT_EQ(session(4, "Lone Qualify").session_type, session_type::qualifying);
    EXPECT_EQ(session(4, "Offline Testing").session_type, session_type::practice);
    EXPECT_EQ(session(4, "Race").session_type, session_type::race);
    EXPECT_FALSE(session(4, {}).kind());
    // The states before the green light all fall between starting and the formation lap, and the
    // game counts as active in them, not as paused or in a menu.
    for (const std::int32_t state : {1, 2, 3}) {
        const auto phase = session(state, "Race").session_phase;
        EXPECT_TRUE(phase >= session_phase::starting && phase <= session_phase::formation_lap) << state;
        EXPECT_EQ(game_session_status(values.row(), false), GameSessionStatus::Active);
    }
    EXPECT_EQ(session(5, "Race").session_phase, session_phase::over);
    EXPECT_TRUE(session(5, "Race").is_race()) << "whoever is behind the leader still races";
    // Blanks around the number are skipped, and a text that is no number leaves the laps untold
    // rather than 0.
    EXPECT_EQ(session(4, "Race", " 25 ").total_race_laps, 25);
    EXPECT_FALSE(session(4, "Race", "unlimited").total_race_laps);
}

// To the start, of the race, and until the session closes
TEST_F(IracingFrame, has_a_clock_that_only_runs_down) {
    struct Moment {
        std::int32_t state;
        double seconds;
        std::optional<float> left;
    };
    const SessionEntry race{.type = "Race"};
    // The 40 s before the race are the time to the start, -1 is no time, and 604'800 s is a whole
    // week, which means no limit: those three stay empty. From state 5 on the countdown runs to
    // the closing of the session, so 158 s are told as 0.
    for (const Moment& moment : {Moment{1, 40, {}},
                                 {3, -1, {}},
                                 {4, 604'800, {}},
                                 {4, 5, 5000},
                                 {4, 0, 0},
                                 {5, 158, 0},
                                 {6, 20, 0}}) {
        values.set("SessionState", moment.state);
        values.set("SessionTimeRemain", moment.seconds);
        const SessionContext session = session_context(values.row(), &race);
        EXPECT_EQ(session.time_remaining_ms, moment.left) << moment.state << " " << moment.seconds;
        EXPECT_EQ(session.session_ending, moment.state > 4);
    }
}

TEST_F(IracingFrame, takes_from_the_results_what_is_not_live) {
    SessionText text{
        .session_info =
            {{{{.number = 0,
                .type = "Practice",
                .results = {{{.car_index = 1, .position = 7, .last_time = 92.5F, .incidents = 300}}}}}}},
        .driver_info = {{.drivers = {{.car_index = 0, .name = "Me"},
                                     {.car_index = 1, .name = "Other", .car_class = " "},
                                     {.car_index = 2, .name = "Watcher", .is_spectator = 1},
                                     {.car_index = 3, .name = "Pace Car", .is_pace_car = 1},
                                     {.car_index = 72, .name = "Nowhere"}}}}};
    values.set("PlayerCarIdx", 0);
    values.set("CamCarIdx", 1);
    values.set("SessionNum", 0);
    // Fills entry 0, the player's, and leaves the others at 0, so the opponent's place has to come
    // from the results.
    values.set("CarIdxPosition", PerCar<std::int32_t>{6});
    const SessionOpponents found = standings(values.row(), &text, order, passings);
    ASSERT_EQ(found.opponents.size(), 1U);
    const OpponentData& other = found.opponents[0];
    EXPECT_EQ(other.race_position, 7);
    EXPECT_EQ(other.last_lap_time_ms, 92'500);
    EXPECT_EQ(other.incidents, 255);
    EXPECT_FALSE(other.car_class || other.best_lap_time_ms);
    EXPECT_EQ(found.focused_car_id, other.id);
    EXPECT_EQ(found.player_position, 6);
    EXPECT_TRUE(found.total_cars.is(2));
    // Without the text there is no list of drivers, and the live 6 is not used alone.
    EXPECT_EQ(standings(values.row(), nullptr, order, passings).player_position, 0);
}

// A race of five on a track of 5 km; the last car is a lap behind, and of another class.
struct IracingRace : IracingFrame {
    SessionText text{.weekend = {{.track_length = "5.00 km"}},
                     .session_info = {{{{.type = "Race"}}}},
                     .driver_info = DriverInfo(),
                     .qualifying = {{.results = std::vector<GridEntry>()}}};
    PerCar<std::int32_t> laps{5, 5, 5, 5, 4}, places{1, 2, 3, 4, 5};
    // Shares of the current lap, and the seconds behind the leader at the last crossing of the
    // line. The two can disagree, and several tests live off that.
    PerCar<float> fractions{0.9F, 0.5F, 0.49F, 0.3F, 0.4F}, behind_leader{0, 40, 41, 60, 65};
    double now = 600;

    IracingRace() {
        for (std::int32_t car = 0; car < 5; ++car) {
            text.driver_info->drivers.push_back({.car_index = car,
                                                 .short_car = car < 4 ? "BMW M4 GT4" : "MX-5",
                                                 .class_id = car < 4 ? 7 : 8});
            // Grid positions count from 0 and run against the car index: car 4 has 0 and car 2 has
            // 2, which is third.
            text.qualifying->results->push_back({.car_index = car, .position = 4 - car});
        }
        values.set("PlayerCarIdx", 2);
        values.set("SessionNum", 0);
        values.set("Speed", 50.0F);
        // A lap of 100 s, so a hundredth of the track is 1 s and a lap behind adds 100 s.
        values.set("CarIdxLastLapTime", PerCar<float>{100, 100, 100, 100, 100});
    }
    // One moment of the race: moves the clock by later seconds, writes the current arrays and asks
    // for the standings. The order keeps its history from call to call. Gaps need follow_cars as
    // well, which look does not call.
    SessionOpponents look(std::int32_t state, double later = 0.2) {
        now += later;
        values.set("SessionState", state);
        values.set("SessionTime", now);
        values.set("CarIdxLap", laps);
        values.set("CarIdxLapDistPct", fractions);
        values.set("CarIdxPosition", places);
        values.set("CarIdxF2Time", behind_leader);
        return standings(values.row(), &text, order, passings);
    }
};

TEST_F(IracingRace, stands_on_its_grid_until_the_green_light) {
    for (const std::int32_t state : {1, 2, 3}) EXPECT_EQ(look(state).player_position, 3);
    // The green light is out but the game tells no places yet. Car 2 is third by its grid position
    // as well as by its place on the track.
    laps.fill(0), fractions = {0.95F, 0.96F, 0.97F, 0.98F, 0.99F}, places.fill(0);
    EXPECT_EQ(look(4).player_position, 3);
}

TEST_F(IracingRace, sees_a_pass_where_it_happens) {
    EXPECT_EQ(look(4).player_position, 3);
    // Car 2 moves ahead of car 1 on the track, 0.56 against 0.55, while the game's places still
    // say third. The gap is 0.01 of 5000 m, so 50 m.
    fractions = {0.95F, 0.55F, 0.56F, 0.35F, 0.45F};
    const SessionOpponents passed = look(4);
    EXPECT_EQ(passed.player_position, 2);
    EXPECT_EQ(passed.opponents[1].race_position, 3);
    EXPECT_NEAR(*passed.gap_to_behind, 1, 0.01) << "50 m at 50 m/s";
    EXPECT_EQ(passed.opponents[3].car_class, "MX-5") << "a class without a name";
    EXPECT_EQ(passed.opponents[3].class_position, 1);
    // 65 s at the last crossing and one lap of 100 s.
    EXPECT_EQ(passed.opponents[3].delta_to_leader_ms, 165'000) << "with the whole lap";
}

TEST_F(IracingRace, leaves_no_place_empty_for_who_has_given_up) {
    look(4);
    // Car 1 leaves the world; its lap and share turn to -1 with it. Car 2 at 0.495 has not reached
    // 0.5, where the other was last seen, so it stays third until it is beyond that spot.
    values.set("CarIdxTrackSurface", PerCar<std::int32_t>{3, -1, 3, 3, 3});
    laps[1] = -1;
    fractions = {0.95F, -1, 0.495F, 0.35F, 0.45F};
    EXPECT_EQ(look(4).player_position, 3) << "he has not passed the wreck yet";
    fractions[2] = 0.51F;
    EXPECT_EQ(look(4).player_position, 2) << "the game says third until he crosses the line";
    // Car 1 has completed more laps than car 2, so it is still running out of sight and gets its
    // place back.
    values.set("CarIdxLapCompleted", PerCar<std::int32_t>{5, 5, 4, 4, 3});
    EXPECT_EQ(look(4).player_position, 3) << "the other drives on, too far away to be seen";
}

TEST_F(IracingRace, shows_a_viewer_no_hole_where_a_car_has_left) {
    // No driver has index 9, so the five cars are all opponents. The cars behind the one that left
    // move up at once, and it goes to the end with place 5.
    values.set("PlayerCarIdx", 9);  // does not race
    look(4);
    values.set("CarIdxTrackSurface", PerCar<std::int32_t>{-1, 3, 3, 3, 3});
    laps[0] = -1;
    fractions[0] = -1;
    std::vector<std::int32_t> now_in;
    for (const OpponentData& car : look(4).opponents) now_in.push_back(*car.race_position);
    EXPECT_EQ(now_in, (std::vector<std::int32_t>{5, 1, 2, 3, 4}));
}

TEST_F(IracingRace, has_no_time_for_who_was_ahead_at_the_last_crossing) {
    // Car 1 is 0.4 of a lap behind by now, about 40 s, which does not fit with 99 s. The figure of
    // the last crossing is dropped rather than shown.
    behind_leader[1] = 99;  // of a lap of 100 s, and half a lap behind by now
    EXPECT_EQ(look(4).opponents[1].delta_to_leader_ms.value_or(0), 0);
}

TEST_F(IracingRace, measures_gaps_between_two_crossings_of_the_line) {
    for (int step = 0; step < 100; ++step) {  // 0.2 s each, a lap of 100 s
        const float driven = 0.002F * static_cast<float>(step);
        // Both cars move at the same pace, 0.1 of a lap apart. At the end car 1 is where car 0 was
        // 50 steps earlier, so the gap is 50 times 0.2 s = 10 s. The hundred steps are needed so
        // that car 0 has been seen at that spot.
        fractions = {0.4F + driven, 0.3F + driven, 0.1F, 0.1F, 0.1F};
        look(4);
        // Records when the cars pass each spot; without it the gap would rest on the 40 s in
        // behind_leader.
        follow_cars(values.row(), passings);
    }
    EXPECT_NEAR(look(4).opponents[1].delta_to_leader_ms.value_or(0), 10'000, 200)
        << "and not the 40 s of the last crossing";
}

TEST_F(IracingRace, measures_the_drivers_gaps_whatever_his_speed) {
    for (int step = 0; step < 100; ++step) {  // 0.2 s each, a lap of 100 s
        const float driven = 0.002F * static_cast<float>(step);
        fractions = {0.9F, 0.3F + driven, 0.2F + driven, 0.15F + driven, 0.1F};
        look(4);
        follow_cars(values.row(), passings);
    }
    // Changed after the laps are recorded, so a gap taken from distance and present speed would be
    // wrong: 500 m / 20 m/s is 25 s. By the times at the same spot it is 10 s ahead, and 5 s
    // behind to car 3.
    values.set("Speed", 20.0F);
    const SessionOpponents in_hairpin = look(4);
    EXPECT_NEAR(in_hairpin.gap_to_ahead.value_or(0), 10, 0.2) << "and not 25 s";
    EXPECT_NEAR(in_hairpin.gap_to_behind.value_or(0), 5, 0.2) << "and not 12.5 s";
}

TEST_F(IracingRace, keeps_the_place_of_the_last_crossing_until_the_game_knows_it) {
    look(4);
    fractions = {0.99F, 0.97F, 0.98F, 0.6F, 0.5F};
    look(5);
    // State 5 is the flag. Car 0 crosses the line first and is home; car 2 is still on its lap.
    laps = {6, 5, 5, 5, 4}, fractions[0] = 0.01F;
    EXPECT_TRUE(look(5).opponents[0].has_finished == true && !order.has_finished(2));
    // Cars 1 and 2 have crossed since the last look, car 2 further on at 0.02 against 0.01, so it
    // is second although the game's places still say third.
    laps = {6, 6, 6, 5, 4}, fractions = {0.05F, 0.01F, 0.02F, 0.7F, 0.6F};
    EXPECT_EQ(look(5).player_position, 2) << "he has won a place on the last lap";
    EXPECT_TRUE(order.has_finished(2) && !order.has_finished(3));
    // Car 1 rolls past behind the line. The place won at the crossing is frozen, and it still
    // holds when the game's own places catch up.
    fractions = {0.1F, 0.08F, 0.05F, 0.8F, 0.7F};
    EXPECT_EQ(look(5, 2).player_position, 2) << "who slows down behind the line loses none";
    places = {1, 3, 2, 4, 5};
    EXPECT_EQ(look(5, 2).player_position, 2);
}

TEST_F(IracingRace, knows_behind_the_flag_who_came_home_before_the_program) {
    // Takes one look behind the flag and lists the cars that count as home by their index.
    const auto home = [&] {
        look(5);
        std::vector<std::size_t> cars;
        for (std::size_t car = 0; car < 5; ++car)
            if (order.has_finished(car)) cars.push_back(car);
        return cars;
    };
    // The program sees the race for the first time with the flag out. Cars 0 and 1 are a lap
    // further than the next two, so they must have crossed already. Car 0 keeps the first place
    // the game gives it, although car 1 is further round at 0.3.
    laps = {7, 7, 6, 6, 5}, fractions = {0.2F, 0.3F, 0.9F, 0.8F, 0.7F};
    EXPECT_EQ(home(), (std::vector<std::size_t>{0, 1}));
    EXPECT_EQ(order.place(0), 1) << "whoever rolls out in front of him";
    laps[3] = 7, fractions[3] = 0.01F;
    EXPECT_EQ(home(), (std::vector<std::size_t>{0, 1, 3}));

    // Forgets the history, as if the program had just started. The leading four are on the same
    // lap now, so no one can be taken as home until car 0 starts lap 7.
    order = {};
    laps = {6, 6, 6, 6, 5}, fractions = {0.98F, 0.9F, 0.8F, 0.7F, 0.6F};
    EXPECT_TRUE(home().empty()) << "the flag is out shortly before the leader is there";
    laps[0] = 7, fractions[0] = 0.01F;
    EXPECT_EQ(home(), (std::vector<std::size_t>{0}));
}

}
