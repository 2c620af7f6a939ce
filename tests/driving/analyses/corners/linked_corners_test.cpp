/*
 * Checks what is said about corners that follow one another closely: which ones count as linked,
 * and what the driver hears before, between and after them. The fixture has two corners with 80 m
 * between them, and its helpers put a finished pass into the tick, ask one rule and return the
 * keys of its lines. The rules remember earlier passes, so the order of the calls within a test
 * matters.
 */
#include "driving/analyses/corners/linked_corners.h"

#include "base/log.h"
#include "driving/analyses/corners/brake_points.h"
#include "driving/analyses/corners/corner_chains.h"
#include "driving/analyses/corners/corner_exit.h"
#include "driving/analyses/corners/corner_summary.h"
#include "driving/analyses/laps/weaknesses.h"
#include "driving/tick_maker.h"

using namespace driving;
using Keys = std::vector<std::string>;
using Spacing = CornerLink::Spacing;

namespace {

names::CornerDefinition corner(std::uint8_t number, std::uint32_t entry, const std::string& name = "") {
    return {
        .corner_number = number, .corner_name = name, .distance_entry = entry, .distance_exit = entry + 100};
}

TEST(CornerLinks, reach_150_metres_and_end_at_a_straight) {
    const auto spacing = [](std::uint32_t entry) -> std::optional<Spacing> {
        // Corner 1 ends at 1000, so the entry less 1000 is the gap: 1150 leaves 150 m and is still
        // linked, 1151 is not. The later corner comes first in the list, which the links have to
        // cope with.
        const auto links = corner_links({corner(2, entry), corner(1, 900)});
        return links.empty() ? std::nullopt : std::optional(links[0].spacing);
    };
    EXPECT_EQ(spacing(950), Spacing::tight);
    EXPECT_EQ(spacing(1049), Spacing::tight);
    EXPECT_EQ(spacing(1150), Spacing::moderate);
    EXPECT_EQ(spacing(1151), std::nullopt);
    // The three corners touch, at 100 and at 200, so it is the name of the second that keeps them
    // apart.
    EXPECT_TRUE(corner_links({corner(1, 0), corner(2, 100, "Kemmel STRAIGHT"), corner(3, 200)}).empty());
}

struct TwoCorners : testing::Test, TickMaker {
    LinkedCorners linked;
    CornerSummary summary;

    TwoCorners() {
        tick.corners = std::make_shared<CornerList>(CornerList{"spa", {corner(1, 300), corner(2, 480)}});
        frame.distance = 2000;
    }
    CornerPass pass(std::size_t index, float seconds, float speed = 100) {
        const names::CornerDefinition& which = tick.corners->corners[index];
        return {.corner = which,
                .row = {.corner_number = which.corner_number,
                        .entry_speed = speed,
                        .exit_speed = speed,
                        .time_in_corner = seconds},
                .lap_valid = true};
    }
    // The tick borrows the pass for this one question. Callers hand over temporaries, so the
    // pointer must not stay in the tick.
    Keys leave(auto& rule, const CornerPass& done) {
        tick.corner = &done;
        const Keys keys = ask(rule);
        tick.corner = nullptr;
        return keys;
    }
    Keys both(float first_s, float second_s, float entry_speed = 100) {
        wait(200);
        leave(linked, pass(0, first_s));
        return leave(linked, pass(1, second_s, entry_speed));
    }
    // CornerExit sees the pass before the summary does. The summary has to be silent at the exit
    // itself, and its line may come 160 m further on.
    Keys behind(const CornerPass& done) {
        frame.distance = static_cast<float>(done.corner.distance_exit);
        leave(analyses.get<CornerExit>(), done);
        EXPECT_EQ(leave(summary, done), Keys{});
        frame.distance += 160;
        return ask(summary);
    }
    void next_lap() {
        ++frame.lap_number;
        wait(100);
    }
};

TEST_F(TwoCorners, are_held_against_the_best_pass_through_both) {
    EXPECT_EQ(both(3, 3), Keys{});
    // 3.3 + 2.8 is 6.1 s, a tenth behind the best 6.0, and the first corner is where the time
    // went.
    EXPECT_EQ(both(3.3F, 2.8F), Keys{"linking.push_first"});
    EXPECT_EQ(both(3.3F, 2.8F), Keys{}) << "it has been said";
    EXPECT_EQ(both(2.8F, 3.3F), Keys{"linking.sacrifice_other"});
    EXPECT_TRUE(lines.waiting()[0].line.reason.ends_with("0.10 seconds."));
    // The sum equals the best again, but the second corner is entered at 80 instead of 100.
    EXPECT_EQ(both(3, 3, 80), Keys{"linking.transition_flow"});
    EXPECT_EQ(both(3.3F, 2.6F), Keys{}) << "the slow way in has paid";
    EXPECT_EQ(both(2, 29), Keys{});
}

TEST_F(TwoCorners, are_announced_twice_also_across_the_line) {
    const auto at = [&](float distance) {
        frame.distance = distance;
        return ask(linked);
    };
    for (const bool is_told : {true, true, false}) {
        EXPECT_EQ(at(track.length_m - 510), Keys{});
        // The first corner begins 300 m after the line, so this is 790 m before it, while the tick
        // before was still 810 m away.
        EXPECT_EQ(at(track.length_m - 490), is_told ? Keys{"linking.approach_moderate"} : Keys{});
        EXPECT_EQ(at(100), Keys{});
        EXPECT_EQ(at(310), is_told ? Keys{"linking.approach_second"} : Keys{});
    }
}

TEST_F(TwoCorners, a_late_brake_explains_the_missed_apex_that_follows) {
    const LogCapture log;
    CornerChains chains;
    references.brake_points.points = {{.distance = 220, .speed = 200}};
    brake.pressed = {.distance = 245, .speed = 200};
    // The press is 25 m behind the reference at 220, and BrakePoints has to see it before the
    // chains are asked.
    analyses.get<BrakePoints>().observe(tick);
    ask(chains);
    brake.pressed.reset();
    chains.note(1, {coaching::FaultKind::missed_apex, tick.now + 2, 1});
    leave(chains, pass(0, 3));
    EXPECT_TRUE(
        log.has("T1 chain head=late_brake consequents=1 attribution=Braked too late. That's why you missed"));
}

TEST_F(TwoCorners, are_summed_up_beside_the_lap_before) {
    // The lap before took 3 s and left at 100. A time of 2.6 s is 0.4 s better, yet with 0.3 s
    // lost to the best it earns no praise.
    for (const auto& [seconds, speed, loss, keys] :
         std::vector<std::tuple<float, float, float, Keys>>{{2.6F, 100, 0.1F, {"postcorner.much_better"}},
                                                            {2.6F, 100, 0.3F, {}},
                                                            {3, 96, 0, {"postcorner.slow_exit"}},
                                                            {3.3F, 100, 0, {"postcorner.lost_time"}}}) {
        next_lap();
        CornerPass done = pass(0, seconds, speed);
        done.row.time_loss_vs_pb = loss;
        done.last_lap = pass(0, 3).row;
        EXPECT_EQ(behind(done), keys) << seconds;
    }
}

TEST_F(TwoCorners, with_slow_exits_are_a_weakness_and_one_a_lap_is_told_in_a_race) {
    tick.race = true;
    for (int lap = 0; lap < 6; ++lap) {
        next_lap();
        const float speed = lap < 3 ? 100 : 97;
        EXPECT_EQ(behind(pass(0, 3, speed)), lap < 3 ? Keys{} : Keys{"postcorner.exit_late_throttle"});
        // From the fourth lap on this corner is left just as slowly as the first, which has
        // already used up the lap's word.
        EXPECT_EQ(behind(pass(1, 3, speed)), Keys{});
        const LapResult at_pace{.driven = {.lap_time = 90}, .pace = 90, .is_clean = true};
        tick.lap = &at_pace;
        analyses.get<CornerExit>().lap_done(tick);
    }
    EXPECT_EQ(analyses.get<Weaknesses>().worst(track.key, std::nullopt).at(0).places[0], "Turn 1");
}

}
