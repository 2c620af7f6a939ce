/*
 * Scripted gaps go into the gap analysis, and the keys it answers with are compared with what the
 * driver ought to hear. A test changes the shared frame, tick and config, then asks directly or
 * through drive, which asks twice a second while one gap moves evenly. The analysis remembers what
 * it has seen and said, so the steps inside a test depend on their order and on the time waited
 * between them. Each test gets a new fixture, with the driver fifth of twenty.
 */
#include "driving/analyses/rivals/gap_analysis.h"

#include "driving/analyses/radio/radio.h"
#include "driving/tick_maker.h"
#include "telemetry/frame/session_codes.h"

#include <gmock/gmock.h>

using namespace driving;
using testing::ElementsAre;

namespace {

struct GapCalls : testing::Test, TickMaker {
    GapAnalysis analysis;

    GapCalls() {
        frame.speed = 180;
        tick.race = true;
        tick.pace = 100;
        tick.place = {.position = 5, .field = 20};
        wait(100);
    }
    // What is heard while the gap to a car changes evenly
    std::vector<std::string> drive(std::optional<Neighbour> RacePlace::*car, float from, float to,
                                   double seconds) {
        std::vector<std::string> heard;
        // The gap is set before the question and the clock moves after it, so the last sample
        // stops just short of the target: 1.9 to 1.5 in 31 seconds is asked 62 times and ends at
        // about 1.506.
        for (double driven = 0; driven < seconds; driven += 0.5, wait(0.5)) {
            tick.place.*car =
                Neighbour{.id = 7, .gap = from + (to - from) * static_cast<float>(driven / seconds)};
            for (std::string& key : ask(analysis)) heard.push_back(std::move(key));
        }
        return heard;
    }
};

TEST_F(GapCalls, go_on_to_the_drivers_own_flag) {
    frame.session.session_type = telemetry::session_type::race;
    frame.session.session_phase = telemetry::session_phase::running;
    frame.session.time_remaining_ms = 40'000;
    frame.current_lap_time_ms = 60'000;
    EXPECT_TRUE(GapAnalysis::is_on(tick));
    // No time left is not yet the end; what ends the calls is has_finished.
    frame.session.time_remaining_ms = 0;
    EXPECT_TRUE(GapAnalysis::is_on(tick));
    frame.signs.has_finished = true;
    EXPECT_FALSE(GapAnalysis::is_on(tick));
}

TEST_F(GapCalls, come_after_the_place_that_the_driver_has_just_won) {
    config.levels["5"].enabled = true;
    frame.lap_number = 7;
    tick.place.behind = Neighbour{.id = 7, .gap = 0.1F};
    auto& radio = analyses.get<Radio>();
    // The radio is shown fifth place and then fourth, so that it has a change to notice. Ten
    // seconds after that the gap call may follow.
    radio.observe(tick);
    tick.place.position = 4;
    tick.place_held_s = 0;
    radio.observe(tick);
    EXPECT_TRUE(ask(analysis).empty());
    wait(10);
    EXPECT_EQ(ask(analysis), std::vector<std::string>{"gap.behind_very_close"});
}

TEST_F(GapCalls, that_the_same_car_is_still_there_is_no_news) {
    config.levels["5"].enabled = true;
    const auto stays = [&] { return drive(&RacePlace::ahead, 0.8F, 0.8F, 31); };
    EXPECT_EQ(stays(), std::vector<std::string>{"gap.ahead_stable"});
    EXPECT_EQ(stays(), std::vector<std::string>{});
    // The second drive ends 62 seconds after the first began, too early for a repeat; 90 more
    // seconds make the same words worth saying again.
    wait(90);
    EXPECT_EQ(stays(), std::vector<std::string>{"gap.ahead_stable"});
}

TEST_F(GapCalls, who_has_fallen_back_and_comes_again_is_told_when_he_is_nearer_than_before) {
    const auto comes = [&](float from, float to) { return drive(&RacePlace::ahead, from, to, 31); };
    EXPECT_EQ(comes(1.9F, 1.5F), std::vector<std::string>{"gap.ahead_closing"});
    EXPECT_EQ(comes(1.9F, 1.5F), std::vector<std::string>{});
    // The second approach covered the same ground as the first. This one starts at 1.4, already
    // nearer than the 1.5 reached before.
    EXPECT_EQ(comes(1.4F, 1.0F), std::vector<std::string>{"gap.ahead_closing"});
}

TEST_F(GapCalls, only_who_really_comes_is_told_to_everybody) {
    struct Case {
        std::optional<Neighbour> RacePlace::*car;
        float from, to;
        std::string_view heard;
    };
    constexpr auto ahead = &RacePlace::ahead, behind = &RacePlace::behind;
    // At about three seconds, 0.2 gained in 28 seconds counts as coming and 0.1 does not. From 8
    // to 6 is a far bigger gain, but that car is still too far away to matter.
    const Case cases[] = {
        {behind, 1.8F, 1.6F, "gap.behind_closing"},
        {behind, 3.2F, 3.0F, "gap.behind_closing"},
        {behind, 3.2F, 3.1F, ""},
        {behind, 0.8F, 0.8F, ""},
        {behind, 8, 6, ""},
        {ahead, 1.8F, 1.6F, "gap.ahead_closing"},
        {ahead, 1.8F, 2.8F, "gap.ahead_opening"},
        {ahead, 2.8F, 3.8F, ""},
        {ahead, 1.5F, 1.5F, ""},
    };
    for (const Case& now : cases) {
        SCOPED_TRACE(fmt::format("{} {} -> {}", now.car == ahead ? "ahead" : "behind", now.from, now.to));
        // Both the memory and the two neighbours are cleared, since drive sets one car and would
        // leave the one from the case before in place.
        analysis = {};
        tick.place.ahead = tick.place.behind = {};
        const auto heard = drive(now.car, now.from, now.to, 28);
        EXPECT_EQ(heard.empty() ? "" : heard.front(), now.heard);
        EXPECT_LE(heard.size(), 1U);
    }
}

TEST_F(GapCalls, whoever_wants_to_know_more_hears_who_is_near) {
    // Level 5 makes the difference: the table above has the same steady 0.8 behind and 1.5 ahead,
    // and without the level both are silent.
    config.levels["5"].enabled = true;
    EXPECT_THAT(drive(&RacePlace::behind, 0.8F, 0.8F, 29), ElementsAre("gap.behind_very_close"));
    tick.place.behind = {};
    EXPECT_THAT(drive(&RacePlace::ahead, 1.5F, 1.5F, 29), ElementsAre("gap.ahead_stable"));
    tick.place.ahead = {};
    EXPECT_THAT(drive(&RacePlace::leader, 7, 6, 160), ElementsAre("gap.leader_closing"));
}

TEST_F(GapCalls, who_comes_nearer_while_the_driver_leaves_the_pits_is_not_closing) {
    const auto comes = [&](float from, float to, double seconds) {
        return drive(&RacePlace::behind, from, to, seconds);
    };
    EXPECT_THAT(comes(4, 4, 20), ElementsAre());
    // Nobody asks during these 40 seconds, so the analysis meets a gap that has jumped from 4 to
    // 3. The 0.8 lost in the next nine seconds stays unsaid, while the slower 0.6 in 29 seconds at
    // the end is told.
    wait(40);
    EXPECT_THAT(comes(3, 2.2F, 9), ElementsAre());
    EXPECT_THAT(comes(2.2F, 2.2F, 40), ElementsAre());
    EXPECT_THAT(comes(2.2F, 1.6F, 29), ElementsAre("gap.behind_closing"));
}

TEST_F(GapCalls, nobody_is_caught_in_the_pits) {
    config.levels["5"].enabled = true;
    EXPECT_TRUE(drive(&RacePlace::leader, 9.6F, 9.6F, 110).empty());
    // The leader's gap falls from 9.6 to 9 while nobody asks, and a step like that must not pass
    // for catching him.
    wait(40);
    EXPECT_TRUE(drive(&RacePlace::leader, 9, 9, 60).empty());
}

}
