/*
 * Checks the sentences built from one telemetry frame about penalties, damage, temperatures and
 * rain. Each test starts from a default frame, sets just the fields that matter and compares the
 * full sentence. The recurring distinction is between a reading of zero, which is an answer, and a
 * value the game never gave, which leads to "This game doesn't tell me that."
 */
#include "ai_coach/answers/told_by_game.h"

#include "base/texts.h"
#include "telemetry/frame/telemetry_data.h"

#include <gtest/gtest.h>

using namespace ai_coach;
using names::GameKind;
using telemetry::Penalty;
using telemetry::TelemetryData;

namespace {

const Texts texts(1);

TEST(ToldByGame, a_penalty_with_what_it_asks_of_him) {
    // The same field reads differently by game. In ACC the 20 seconds are the length of the stop
    // and are spoken; in F1 the 5 seconds of a stop-and-go are left out, while those of an
    // added-time penalty are told. Penalty::none is good news in ACC but no information in Forza.
    const std::tuple<GameKind, Penalty, float, const char*> cases[] = {
        {GameKind::ACC, Penalty::none, 0, "You have no penalty."},
        {GameKind::Forza, Penalty::none, 0, "This game doesn't tell me that."},
        {GameKind::ACEvo, Penalty::disqualification, 0, "You've been disqualified."},
        {GameKind::ACC, Penalty::drive_through, 0,
         "You have a drive-through penalty. Go through the pits without stopping."},
        {GameKind::ACC, Penalty::stop_and_go, 20, "You have a 20-second stop-and-go."},
        {GameKind::F1, Penalty::stop_and_go, 5, "You have a stop-and-go penalty."},  // and 5 s at the flag
        {GameKind::F1, Penalty::added_time, 5, "Penalty, 5 seconds."},
    };
    for (const auto& [game, penalty, seconds, expected] : cases) {
        TelemetryData frame{.penalty = penalty, .penalty_time_seconds = seconds};
        frame.penalties_add_up = game == GameKind::F1;
        EXPECT_EQ(penalty_text(frame, names::game(game), texts), expected);
    }
}

TEST(ToldByGame, damage_by_what_it_means) {
    const auto told = [](GameKind game, const TelemetryData& frame) {
        return damage_text(frame, names::game(game), texts);
    };
    EXPECT_EQ(told(GameKind::Forza, {}), "This game doesn't tell me that.");
    // The same empty frame as for Forza above, but here no damage is a real reading.
    EXPECT_EQ(told(GameKind::ACC, {}), "No damage. The car is fine.");
    EXPECT_EQ(told(GameKind::ACC, {.car_damage_left = 5}), "Just a few scratches.");
    EXPECT_EQ(told(GameKind::ACC, {.car_damage_front = 60}),
              "Heavy aero damage. Much less grip in fast corners. A repair takes 17 seconds.");
    // The figure is far below the 5 that passes for scratches in ACC, yet with lost_part set the
    // answer warns of the aero.
    EXPECT_EQ(told(GameKind::F1, {.car_damage_rear = 0.3F, .lost_part = 1}),
              "Some aero damage. Careful in fast corners.");
    EXPECT_EQ(told(GameKind::IRacing, {.repairs = telemetry::Repairs::required}),
              "Your car needs repairs. You have to come in.");
    EXPECT_EQ(told(GameKind::IRacing, {.game_session_status = telemetry::GameSessionStatus::MenuOrInactive}),
              "This game doesn't tell me that.")
        << "a team-mate drives";
}

TEST(ToldByGame, temperatures_in_his_units) {
    TelemetryData frame;
    EXPECT_EQ(temperatures_text(frame, texts), "This game doesn't tell me that.");
    frame.session.track_temp = 30;
    frame.session.ambient_temp = 20;
    EXPECT_EQ(temperatures_text(frame, texts), "Track 30 degrees, air 20 degrees.");
}

TEST(ToldByGame, rain_now_and_as_far_as_the_forecast_goes) {
    using Code = std::optional<std::int32_t>;
    // The columns are the rain now, in 10 and in 30 minutes. An empty value is unknown, 0 is dry.
    // The earliest rain decides, so {0, 1, 0} says 10 minutes although it is dry again at 30; {3,
    // 2, 0} promises an end only because the last value is 0.
    const std::tuple<Code, Code, Code, const char*> cases[] = {
        {{}, {}, {}, "This game doesn't tell me that."},
        {0, {}, {}, "No rain right now. I don't have a forecast."},
        {0, 0, 0, "No rain for the next half hour."},
        {0, 0, 2, "It's not raining yet, but it will within 30 minutes."},
        {0, 1, 0, "It's not raining yet, but it will within 10 minutes."},
        {3, 2, 0, "It's raining, but it should stop within 30 minutes."},
        {3, 2, 2, "It's raining."},
        {3, {}, {}, "It's raining."},
    };
    for (const auto& [now, soon, later, expected] : cases) {
        TelemetryData frame;
        frame.session.rain_intensity = now;
        frame.session.rain_in_10min = soon;
        frame.session.rain_in_30min = later;
        EXPECT_EQ(rain_text(frame, texts), expected);
    }
}

}
