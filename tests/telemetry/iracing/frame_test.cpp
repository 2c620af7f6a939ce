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

struct IracingFrame : testing::Test {
    simulator::IracingRow values;
    CarMemory memory;

    TelemetryData frame() { return car_frame(values.row(), nullptr, {}, memory); }
};

TEST_F(IracingFrame, is_converted_exactly) {
    values.set("OnPitRoad", true);  // where the tyres are looked at
    values.set("LFtempCL", 80.0F);
    values.set("LFtempCM", 85.0F);
    values.set("LFtempCR", 99.0F);
    values.set("RFtempCL", 99.0F);
    values.set("LapCurrentLapTime", -1.0F);
    values.set("LapLastLapTime", 101.1F);
    values.set("dcTractionControl", 3.7F);
    values.set("dcABS", std::numeric_limits<float>::infinity());
    values.set("LapDistPct", 1.2F);
    values.set("EngineWarnings", 0x11);
    values.set("RPM", 4000.0F);
    values.set("PushToPass", true);
    values.set("Gear", 3.0F);  // of another type than it should be
    const TelemetryData read = frame();
    EXPECT_EQ(told(read.tyre_inner_temp)[0], (Vec3{99, 85, 80}));
    EXPECT_EQ(told(read.tyre_inner_temp)[1], (Vec3{99, 0, 0}));
    EXPECT_FALSE(read.is_valid_lap);
    EXPECT_EQ(read.current_lap_time_ms, -1000);
    EXPECT_EQ(read.last_lap_time_ms, 101'100);
    EXPECT_EQ(told(read.tc_level), 3);
    EXPECT_EQ(told(read.abs_level), 0);
    EXPECT_EQ(read.normalized_position, 1);
    EXPECT_TRUE(read.engine_overheating && read.speed_limiter && read.is_engine_running);
    EXPECT_TRUE(read.p2p_active && !read.p2p_activations_remaining);
    EXPECT_EQ(read.gear, 0);
    EXPECT_EQ(read.track, "Unknown");
}

TEST_F(IracingFrame, sees_a_stop_while_the_driver_stays_in_the_car) {
    constexpr std::int32_t pit_stall = 1, approaching_pits = 2;
    values.set("IsOnTrack", true);
    values.set("OnPitRoad", true);
    values.set("PlayerTrackSurface", approaching_pits);
    EXPECT_TRUE(!frame().is_in_pit && frame().is_in_pit_lane);
    values.set("PlayerTrackSurface", pit_stall);
    EXPECT_TRUE(frame().is_in_pit);
}

TEST_F(IracingFrame, tells_a_local_yellow_from_a_caution) {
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
}

TEST(IracingSectorClock, survives_a_lap_time_that_saturates) {
    SectorClock clock;
    clock.last_sector(0, 0);
    clock.last_sector(1, std::numeric_limits<std::int32_t>::min());
    EXPECT_GT(clock.last_sector(2, std::numeric_limits<std::int32_t>::max()), 0);
}

TEST_F(IracingFrame, places_the_car_in_metres) {
    Ground ground;
    values.set("Lat", 0.0);
    values.set("Lon", 0.0);
    EXPECT_FALSE(ground.position(values.row()));
    values.set("Lat", static_cast<double>(no_number));
    EXPECT_FALSE(ground.position(values.row()));
    values.set("Lat", 47.26);
    values.set("Lon", 11.39);
    const Vec3 first = *ground.position(values.row());
    EXPECT_NEAR(first[2], (47.26 - 47.3) * 111'195, 1);
    values.set("Lat", 47.261);
    EXPECT_NEAR((*ground.position(values.row()))[2] - first[2], 111.2, 0.05);
}

TEST(IracingFuelUse, counts_what_a_lap_took) {
    FuelUse use;
    EXPECT_EQ(use.laps_left(3, 40), 0);
    EXPECT_EQ(use.laps_left(3, 39), 0);
    EXPECT_EQ(use.laps_left(4, 37.5F), 15);
    EXPECT_EQ(use.laps_left(5, 90), 36);  // filled up
    EXPECT_EQ(use.laps_left(0, 90), 0);
}

TEST(IracingSectorClock, times_whole_sectors) {
    SectorClock clock;
    EXPECT_EQ(clock.last_sector(1, 50'000), 0);
    EXPECT_EQ(clock.last_sector(2, 80'000), 0);  // seen from its middle
    EXPECT_EQ(clock.last_sector(2, 110'000), 0);
    EXPECT_EQ(clock.last_sector(0, 20), 30'000);
    EXPECT_EQ(clock.last_sector(0, 31'000), 30'000);
    EXPECT_EQ(clock.last_sector(1, 31'456), 31'456);
    EXPECT_EQ(clock.last_sector(2, 71'456), 40'000);
}

TEST(IracingSector, is_one_of_three) {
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
        float wetness;
    };
    for (const Row& row : {Row{0.3F, false, 0, 0.6F, 2, 0.6F}, Row{30, false, 0, 0.6F, 2, 0.6F},
                           Row{0, true, 1, 0.4F, 1, 0.4F}, Row{0, false, 4, 0, 0, 0.5F}}) {
        values.set("Precipitation", row.precipitation);
        values.set("WeatherDeclaredWet", row.declared_wet);
        values.set("TrackWetness", row.track_wetness);
        const SessionContext session = session_context(values.row(), nullptr);
        EXPECT_FLOAT_EQ(*session.rain_level, row.rain);
        EXPECT_EQ(session.rain_intensity, row.intensity);
        EXPECT_FLOAT_EQ(*session.wetness, row.wetness);
    }
}

TEST_F(IracingFrame, knows_the_session_by_its_state_and_name) {
    const auto session = [&](std::int32_t state, std::optional<std::string> type, std::string laps = "25") {
        values.set("SessionState", state);
        const SessionEntry entry{.laps = std::move(laps), .type = std::move(type)};
        return session_context(values.row(), &entry);
    };
    EXPECT_EQ(session(4, "Lone Qualify").session_type, session_type::qualifying);
    EXPECT_EQ(session(4, "Offline Testing").session_type, session_type::practice);
    EXPECT_EQ(session(4, "Race").session_type, session_type::race);
    EXPECT_EQ(session(4, {}).session_type, session_type::race);
    EXPECT_TRUE(session(3, "Race").counts_laps());
    EXPECT_EQ(session(5, "Race").session_phase, session_phase::over);
    EXPECT_TRUE(session(5, "Race").counts_laps()) << "whoever is behind the leader still races";
    EXPECT_EQ(session(4, "Race", " 25 ").total_race_laps, 25);
    EXPECT_FALSE(session(4, "Race", "unlimited").total_race_laps);
    values.set("SessionTimeRemain", 604'800.0);
    EXPECT_FALSE(session(4, "Race").time_remaining_ms);
}

TEST_F(IracingFrame, takes_from_the_results_what_is_not_live) {
    SessionText text{
        .session_info =
            {{{{.number = 0,
                .type = "Race",
                .results = {{{.car_index = 1, .position = 7, .last_time = 92.5F, .incidents = 300}}}}}}},
        .driver_info = {{.drivers = {{.car_index = 0, .name = "Me"},
                                     {.car_index = 1, .name = "Other", .car_class = " "},
                                     {.car_index = 2, .name = "Watcher", .is_spectator = 1},
                                     {.car_index = 3, .name = "Pace Car", .is_pace_car = 1},
                                     {.car_index = 64, .name = "Nowhere"}}}}};
    values.set("PlayerCarIdx", 0);
    values.set("CamCarIdx", 1);
    values.set("SessionNum", 0);
    values.set("CarIdxPosition", PerCar<std::int32_t>{6});
    values.set("CarIdxF2Time", PerCar<float>{12.5F});
    values.set("CarDistBehind", 50.0F);
    values.set("Speed", 25.0F);
    SessionOpponents found = standings(values.row(), &text);
    ASSERT_EQ(found.opponents.size(), 1U);
    const OpponentData& other = found.opponents[0];
    EXPECT_EQ(other.race_position, 7);
    EXPECT_EQ(other.last_lap_time_ms, 92'500);
    EXPECT_EQ(other.incidents, 255);
    EXPECT_FALSE(other.car_class || other.best_lap_time_ms);
    EXPECT_EQ(found.focused_car_id, other.id);
    EXPECT_TRUE(found.total_cars.is(2));
    EXPECT_EQ(found.gap_to_behind, 2);
    EXPECT_EQ(found.gap_to_leader, 12.5F);
    EXPECT_FALSE(found.gap_to_ahead);
    values.set("Speed", 1.0F);
    EXPECT_FALSE(standings(values.row(), &text).gap_to_behind);
    EXPECT_EQ(standings(values.row(), nullptr).player_position, 1);
}

}
