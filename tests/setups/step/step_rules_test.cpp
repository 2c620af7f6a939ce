#include "has_pattern.h"
#include "setups/pipeline/race_fuel.h"
#include "setups/step/change_lines.h"
#include "setups/step/dial_in_lines.h"
#include "setups/step/pressure_decision.h"
#include "setups/step/session_watch.h"
#include "setups/step/tyre_sets.h"

#include <gmock/gmock.h>

namespace setups {
namespace {

using enum SetupParameter;
using names::GameKind;
using Frame = telemetry::TelemetryData;

TEST(SessionWatch, wants_a_setup_once_a_session) {
    SessionWatch watch;
    Frame frame{.lap_number = 3};
    frame.session = {.session_type = 0, .session_phase = 4};
    EXPECT_TRUE(watch.step(frame, 1).new_session);
    EXPECT_FALSE(watch.step(frame, 1).new_session);
    frame.session.session_phase = 6;
    EXPECT_FALSE(watch.step(frame, 2).new_session) << "it has not begun yet";
    frame.session.session_phase = 5;
    EXPECT_TRUE(watch.step(frame, 2).new_session);
    watch.session_was_left();
    EXPECT_TRUE(watch.step(frame, 2).new_session);
}

TEST(RaceFacts, a_race_is_as_long_as_from_its_green_flag) {
    struct Case {
        std::uint8_t phase;
        float elapsed_ms, green_at_ms, length_s;
    };
    for (const auto& [phase, elapsed_ms, green_at_ms, length_s] :
         {Case{3, 100'000, 100'000, 1200}, Case{5, 820'000, 220'000, 1800}, Case{5, 600'000, 0, 1800},
          Case{5, 200'000, 220'000, 1200}}) {
        Frame frame;
        frame.session = {.session_type = 10, .session_phase = phase, .time_remaining_ms = 1'200'000};
        frame.session.session_elapsed_ms = elapsed_ms;
        EXPECT_EQ(race_facts(frame, green_at_ms).length_s, length_s) << elapsed_ms;
    }
}

TEST(PlanFuel, a_flying_lap_on_a_long_track_takes_more_than_usual) {
    constexpr VariantKey qualifying{SessionKind::qualifying, false};
    constexpr float nordschleife = 25'378, spa = 7'004;
    struct Case {
        float metres, per_lap;
        std::string_view source;
        float tank, litres;
    };
    for (const Case& each :
         {Case{nordschleife, 12.6F, "session", 120, 38}, Case{nordschleife, 0, "none", 120, 77},
          Case{nordschleife, 3, "historical_fallback", 60, 60}, Case{spa, 3, "historical_track", 120, 20},
          Case{nordschleife, 12.6F, "session", 0, 38}, Case{0, 0, "none", 0, 20}}) {
        RaceFacts race{.tank_l = each.tank, .litres_per_lap = each.per_lap};
        race.fuel_source = each.source;
        if (each.metres > 0) race.lap_length_m = each.metres;
        ManagedSetup setup;
        plan_fuel(setup, qualifying, race, "");
        EXPECT_EQ(setup.variant(qualifying).fuel_l, each.litres) << each.metres << " " << each.source;
    }
}

TEST(TyreSets, a_session_gets_a_set_that_was_not_used) {
    TyreSets sets;
    std::uint32_t stored = 0;
    const auto step = [&](std::int32_t set, float speed, bool new_session = false) {
        if (const auto raise = sets.step({.speed = speed, .tyre_set = set}, new_session))
            stored = raise->applied_to(stored);
        return stored;
    };
    EXPECT_EQ(step(9, 0), 0);
    EXPECT_EQ(step(3, 100), 2);
    EXPECT_EQ(step(1, 100), 2);
    EXPECT_EQ(step(1, 0, true), 3);
    EXPECT_EQ(step(1, 0, true), 3) << "nobody drove in that one";
}

TEST(PressureDecision, a_settled_tyre_gets_the_whole_step) {
    using enum PressureVerdict;
    struct Case {
        std::vector<float> hot;
        bool settled;
        std::int32_t laps;
        PressureVerdict verdict;
        float step = 0, cold = 24;
    };
    for (const Case& each : {Case{{28, 28}, true, 3, no_streak},
                             {{28, 28, 28}, false, 2, window_too_young},
                             {{28, 28, 28}, false, 3, corrected, -0.5F},
                             {{28, 28, 28}, true, 1, corrected, -1},
                             {{31, 31, 31}, true, 1, corrected, -3},
                             {{27, 28, 29}, true, 3, corrected, -0.5F},
                             {{24, 26.5F, 26.5F, 26.5F, 26.5F, 26.5F}, true, 1, corrected, 0.5F},
                             {{24, 27, 27, 27, 27, 27}, true, 1, deadband},
                             {{20, 27.5F, 27.5F, 27.5F, 27.5F, 27.5F}, true, 1, tail_disagrees},
                             {{27.05F, 27.05F, 27.05F}, false, 3, deadband},
                             {{26, 26, 26}, true, 1, bad_anchor, 0, 26}}) {
        rules::HotPressures hot{.since_lap = 2, .settled = each.settled};
        for (const float psi : each.hot) hot.streak = ++hot.count, hot.sum += psi, hot.tail.add(psi);
        const WheelDecision decision = decide_pressure(0, hot, each.cold, 27, 2 + each.laps);
        EXPECT_EQ(std::pair(decision.verdict, decision.step), std::pair(each.verdict, each.step))
            << testing::PrintToString(each.hot);
    }
}

TEST(ChangeLines, tell_targets_as_the_game_shows_them_and_nothing_twice) {
    const Texts texts(1);
    const Seat seat{GameKind::ACC, "porsche_992_gt3_r"};
    AnnouncedTargets announced;
    const std::vector<AppliedChange> batch{
        {RearWing, 4, 5}, {BrakeBias, 78, 77}, {RearWing, 5, 6}, {FrontArb, 3, 2}};
    const auto line =
        describe_setup_change(announced.news_of(batch, practice_dry), seat, false, texts).value();
    EXPECT_EQ(texts.translate(line.key, line.values), "Change this in the car: brake bias to 56.0.");
    EXPECT_EQ(line.suffix,
              "I've updated the setup: rear wing plus 2, front anti-roll bar minus 1. Load it in the pits.");
    EXPECT_EQ(announced.news_of(batch, practice_dry).size(), 1);
    EXPECT_EQ(announced.news_of(batch, race_dry).size(), 3);
}

TEST(ChangeLines, ask_no_third_time_for_what_the_driver_does_not_set) {
    AnnouncedTargets announced;
    const std::vector<AppliedChange> hot_brakes{{BrakeBias, 57, 56}, {FrontArb, 3, 2}},
        a_step_on{{BrakeBias, 56, 55}};
    EXPECT_EQ(announced.news_of(hot_brakes, practice_dry).size(), 2);
    for (int times = 0; times < 2; ++times) {
        EXPECT_EQ(announced.news_of(hot_brakes, practice_dry).size(), 1) << times;
        announced.has_asked_for(std::span(hot_brakes).first(1));
    }
    EXPECT_TRUE(announced.news_of(hot_brakes, practice_dry).empty());
    EXPECT_EQ(announced.news_of(a_step_on, practice_dry).size(), 1) << "he has followed";
}

TEST(ChangeLines, every_lever_has_its_words_in_every_language) {
    for (const auto& [language, catalog] : built_in_texts()) {
        Texts texts(1, {{language, catalog}});
        texts.set_language(language);
        std::set<std::string> names;
        for (std::size_t i = 0; i < levers.size(); ++i) {
            const auto parameter = static_cast<SetupParameter>(i);
            names.insert(spoken_lever(texts, parameter));
            const auto line = describe_setup_change({{{parameter, 1, 2}}}, {}, i % 2 == 0, texts).value();
            EXPECT_THAT(texts.translate(line.key, line.values),
                        testing::Not(HasPattern("[{}]|setup\\.[a-z]")));
        }
        EXPECT_EQ(names.size(), 36) << language << ": only the two wheels' toe is one";
    }
}

TEST(HeldLines, a_refused_line_is_offered_again_after_five_seconds) {
    ManualClock clock;
    HeldLines lines;
    for (const float bias : {70.0F, 77.0F})
        lines.hold({.line = {.in_car_rows = {{7}}}, .targets = {{BrakeBias, 78, bias}}});
    LiveCar car{.brake_bias = 78, .is_driving = true};
    int offers = 0;
    const auto settles = [&] {
        return lines.step(car, clock.now(), [&](const auto&) { return ++offers, false; }).has_value();
    };
    for (int second = 0; second < 6; ++second, clock.advance(std::chrono::seconds(1)))
        EXPECT_FALSE(settles());
    EXPECT_EQ(offers, 2);
    car.brake_bias = 77.1F;
    clock.advance(std::chrono::seconds(5));
    EXPECT_TRUE(settles());
    EXPECT_TRUE(lines.is_empty());
}

TEST(HeldLines, one_that_is_owed_outlasts_a_refusal) {
    ManualClock clock;
    HeldLines lines;
    lines.hold({.line = {.key = "news"}});
    lines.hold({.line = {.key = "owed"}, .is_owed = true});
    std::vector<std::string> offered;
    for (int second = 0; second < 8; ++second, clock.advance(std::chrono::seconds(1)))
        std::ignore = lines.step({}, clock.now(), [&](const auto& line) {
            offered.push_back(line.key);
            return offered.size() > 2;
        });
    EXPECT_EQ(offered, (std::vector<std::string>{"news", "owed", "owed"}));
    EXPECT_TRUE(lines.is_empty());
}

TEST(HeldLines, a_driver_who_has_done_his_part_still_hears_of_the_file) {
    ManualClock clock;
    HeldLines lines;
    lines.hold({.line = {.key = "all of it"},
                .targets = {{BrakeBias, 78, 76}},
                .rest = coaching::CoachingMessage{.key = "the file"}});
    LiveCar car{.brake_bias = 76, .is_driving = true};
    std::vector<std::string> said;
    const auto wait = [&] {
        for (int tick = 0; tick < 3; ++tick)
            std::ignore = lines.step(car, clock.now(), [&](const auto& line) {
                said.push_back(line.key);
                return true;
            });
    };
    wait();
    EXPECT_EQ(said, std::vector<std::string>()) << "he can load it in the box alone";
    car = {.in_pits = true, .is_parked = true};
    wait();
    EXPECT_EQ(said, std::vector<std::string>{"the file"});
}

}
}
