/*
 * Checks what TelemetryData and SessionContext derive from their raw fields, and the JSON that a
 * frame turns into. The tests build frames by hand, set the few fields that matter and leave the
 * others at their defaults, so an unset field is part of what is tested. Several cases change one
 * field of the same object between two checks, so their lines depend on their order.
 */
#include "base/record/json_tree.h"
#include "telemetry/frame/telemetry_data.h"

#include <gtest/gtest.h>

#include <limits>

using namespace telemetry;

namespace {

TEST(Frame, json_has_every_key_in_order_and_nothing_invented) {
    TelemetryData frame;
    const std::string json = to_json(frame);
    EXPECT_TRUE(json.starts_with(R"({"timestamp":0.0,"distance":0.0,"speed":0.0,"gear":0,)"));
    EXPECT_TRUE(json.ends_with(
        R"("is_engine_running":false,"mfd_fuel_to_add":0.0,"game_session_status":"Unknown"})"));
    const Json tree = parse_json(json).value();
    EXPECT_EQ(tree.size(), 122U);
    EXPECT_EQ(tree["session"].size(), 35U);
    EXPECT_TRUE(tree["track_layout"].is_null() && tree["player_world_position"].is_null());

    // JSON has no NaN, so the second wheel has to come out as null. 27.1F must print as 27.1,
    // without the digits a float gains when it is widened to double.
    frame.tyre_pressure = telemetry::Wheels{27.1F, std::numeric_limits<float>::quiet_NaN(), 0, 0};
    frame.opponents.opponents.push_back({.id = 3, .pit_status = CarLocation::InPitLane});
    EXPECT_NE(to_json(frame).find(R"("tyre_pressure":[27.1,null,0.0,0.0])"), std::string::npos);
    EXPECT_NE(to_json(frame).find(R"("pit_status":"InPitLane")"), std::string::npos);
}

TEST(Frame, wet_is_decided_by_surface_code_then_weather_then_tyre) {
    // The same grip of 4 is read in two ways. As a surface code it outranks full rain and means
    // dry; once the flag is cleared, the rain level of 1.0 decides.
    SessionContext session{.rain_level = 1.0F, .track_grip = 4, .track_grip_is_surface = true};
    EXPECT_FALSE(session.is_wet());
    EXPECT_EQ(session.wetness_level(), 0);
    session.track_grip_is_surface = false;
    EXPECT_TRUE(session.is_wet());
    EXPECT_FLOAT_EQ(SessionContext{.rain_intensity = 3}.wetness_level(), 0.6F);

    // A name that tells the kind of tyre settles runs_wet, even with rain at 4: "Medium" stays
    // false. "" and "P Zero" tell no kind, so on_wet_compound is false while runs_wet follows the
    // rain.
    const struct {
        const char* compound;
        bool on_wet, runs_wet_on_wet_track;
    } compounds[] = {
        {"Intermediate", true, true}, {"Rain_Tyres", true, true}, {"Medium", false, false},
        {"Soft (S)", false, false},   {"", false, true},          {"P Zero", false, true},
    };
    for (const auto& [compound, on_wet, runs_wet] : compounds) {
        TelemetryData frame;
        frame.tyre_compound_name = compound;
        frame.session.rain_intensity = 4;
        EXPECT_EQ(frame.on_wet_compound(), on_wet) << compound;
        EXPECT_EQ(frame.runs_wet(), runs_wet) << compound;
    }
}

TEST(Frame, rain_says_nothing_about_the_road) {
    // The two answers are independent: an intensity of 3 leaves the road unknown, and a wetness of
    // 0.8 without rain is a wet road. A grip of 6 without the surface flag says nothing about
    // either.
    const struct {
        SessionContext session;
        Rain rain;
        Road road;
    } cases[] = {
        {{}, Rain::unknown, Road::unknown},
        {{.rain_intensity = 3}, Rain::falls, Road::unknown},
        {{.rain_level = 0.0F, .wetness = 0.4F}, Rain::none, Road::damp},
        {{.rain_level = 0.0F, .wetness = 0.8F}, Rain::none, Road::wet},
        {{.rain_level = 0.6F, .track_grip = 2, .track_grip_is_surface = true}, Rain::falls, Road::dry},
        {{.track_grip = 5, .track_grip_is_surface = true}, Rain::unknown, Road::wet},
        {{.track_grip = 6}, Rain::unknown, Road::unknown},
    };
    for (std::size_t i = 0; i < std::size(cases); ++i) {
        EXPECT_EQ(cases[i].session.rain(), cases[i].rain) << i;
        EXPECT_EQ(cases[i].session.road(), cases[i].road) << i;
    }
}

TEST(Frame, a_race_is_told_by_type_and_only_without_one_by_phase) {
    // Type 9 settles the matter although a phase is set too. With no type, phase 2 counts as a
    // race and phase 5 does not.
    EXPECT_FALSE((SessionContext{.session_type = 9, .session_phase = 3}.is_race()));
    EXPECT_TRUE((SessionContext{.session_phase = 2}.is_race()));
    EXPECT_FALSE((SessionContext{.session_phase = 5}.is_race()));
    const SessionContext race{.session_type = 10, .total_race_laps = 10, .missing_mandatory_pits = 255};
    // Lap 7 of 10 leaves 3. On lap 10 the answer is empty and not 0, and a pit count of 255 is
    // likewise read as no count.
    EXPECT_EQ(race.laps_remaining(7), 3);
    EXPECT_EQ(race.laps_remaining(10), std::nullopt);
    EXPECT_EQ(race.missing_mandatory_pits_count(), std::nullopt);
    // The bound is inclusive: 60'000 against 60'000 ms remaining is finished, 59'000 is not.
    EXPECT_TRUE(
        (SessionContext{.session_type = 10, .time_remaining_ms = 60'000.0F}.session_finished(60'000)));
    EXPECT_FALSE(
        (SessionContext{.session_type = 10, .time_remaining_ms = 60'000.0F}.session_finished(59'000)));
    EXPECT_FALSE((SessionContext{.time_remaining_ms = 90'000'000.0F}.stint_time_ok({})));
}

TEST(Frame, the_driver_is_busy_on_the_brakes_and_in_fast_corners) {
    // The lateral force is negative, so its size counts and not its side. The same 1.2 g is enough
    // at 200 and not at 150; there it takes the brake, which in turn counts for nothing at a
    // standstill.
    TelemetryData frame{.speed = 200, .throttle = 1, .g_lat = -1.2F};
    EXPECT_TRUE(frame.driver_busy());
    frame.speed = 150;
    EXPECT_FALSE(frame.driver_busy());
    frame.brake = 0.6F;
    EXPECT_TRUE(frame.driver_busy());
    frame.speed = 0;
    EXPECT_FALSE(frame.driver_busy()) << "on the grid";
}

}
