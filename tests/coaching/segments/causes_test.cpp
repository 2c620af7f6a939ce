/*
 * Checks how a pass through a corner is turned into advice by holding it against the best one. A
 * Way describes a pass by what differs from the usual; compared pairs it with a best pass, and
 * rule_causes derives causes from the pair. Faults noticed while driving take a second path:
 * faults_in_segment picks those of the corner, and rank_causes merges them with the rules' causes
 * and drops what merely followed. Most expectations are plain strings made by names_of, so they
 * check the order of the advice as well.
 */
#include "coaching/segments/arrival.h"
#include "coaching/segments/passes.h"

#include <gmock/gmock.h>

namespace coaching {
namespace {

using enum LoopAction;
using testing::IsEmpty;

// Cuts off "loop.action.", which is 12 characters long, and keeps the side, as in
// "line_further_exit_right". The causes stay in the order in which they were found.
std::string names_of(const std::vector<SegmentCause>& causes) {
    std::string names;
    for (const SegmentCause& cause : causes)
        names += (names.empty() ? "" : " ") + loop_action_key_sided(cause.advice).substr(12);
    return names;
}

TEST(CauseRules, name_one_cause_for_each_phase_of_the_corner) {
    // Places are metres along the track, so the advice points against the deviation: braking at
    // 138 asks for later, at 162 for earlier. Neighbouring rows mark the limits, for example 75
    // km/h passes and 73 does not. Where two deviations have one origin, only the origin may be
    // named: 73 km/h in gear 3 is blamed on the gear, but in gear 1 on the speed.
    const std::pair<Way, std::string_view> cases[] = {
        {{}, ""},
        {{.brake_m = 140}, ""},
        {{.brake_m = 138, .release_m = 286}, "brake_later"},
        {{.brake_m = 162}, "brake_earlier"},
        {{.brake_m = 162, .release_m = 286}, "brake_earlier"},  // the late release only follows
        {{.brake_m = 162, .release_m = 270}, ""},               // he was done with it sooner, and no slower
        {{.brake_m = 162, .release_m = 270, .right_m = -1.2},   // but he runs wide
         "brake_earlier line_further_entry_right line_tighter_apex line_further_exit_right"},
        {{.brake_m = 162, .pedal = 1, .lowest_kmh = 73}, "carry_speed"},  // he need not have braked so hard
        {{.brake_m = 162, .throttle_m = 330, .pedal = 1, .lowest_kmh = 73}, "brake_earlier"},
        {{.brake_m = 157, .throttle_m = 340, .pedal = 1, .lowest_kmh = 73}, "brake_earlier"},
        {{.brake_m = 154, .throttle_m = 340, .pedal = 1, .lowest_kmh = 73}, "carry_speed throttle_earlier"},
        {{.release_m = 286}, "release_earlier"},
        {{.pedal = 1, .lowest_kmh = 77}, ""},
        {{.pedal = 1, .lowest_kmh = 76, .gear = 3}, "carry_speed"},
        {{.lowest_kmh = 75}, ""},
        {{.lowest_kmh = 73}, "carry_speed"},  // for which nothing else is to blame
        {{.lowest_kmh = 73, .gear = 3}, "apex_gear"},
        {{.lowest_kmh = 73, .gear = 1}, "carry_speed"},  // the lower gear only follows
        {{.lowest_kmh = 75, .gear = 1}, "apex_gear"},
        {{.gear = 3}, "apex_gear"},
        {{.brake_m = 130, .throttle_m = 326}, "brake_later throttle_earlier"},
        {{.throttle_m = 428}, "throttle_earlier"},  // behind the end of the corner
        {{.throttle_m = 432}, ""},                  // that is the next one's
        {{.upshift_rpm = 6501}, ""},
        {{.upshift_rpm = 6500}, "upshift_later"},
        {{.right_m = -0.9}, ""},
        {{.right_m = -1.2}, "line_further_entry_right line_tighter_apex line_further_exit_right"},
        {{.right_m = 1.2}, "line_further_entry_left line_further_apex_left line_wider_exit"},
    };
    // The pair is copied because the loop changes way. Mirroring applies to the pass and to the
    // best one alike and must not alter a word, sides included.
    for (auto [way, causes] : cases)
        for (const bool mirrored : {false, true}) {
            way.mirrored = mirrored;
            EXPECT_EQ(names_of(rule_causes(compared(way, {.mirrored = mirrored}))), causes);
        }
}

// One metre more or less says nothing, and the next corner may begin before he is on the throttle.
TEST(CauseRules, do_not_ask_who_slows_down_too_much_to_brake_earlier) {
    constexpr double behind_the_corner_m = 432;
    const auto causes = [](double release_m, double throttle_m, double best_throttle_m,
                           float lowest_kmh = 73) {
        const Way way{.brake_m = 162,
                      .release_m = release_m,
                      .throttle_m = throttle_m,
                      .pedal = 1,
                      .lowest_kmh = lowest_kmh};
        return names_of(rule_causes(compared(way, {.throttle_m = best_throttle_m})));
    };
    // He brakes late, but on these releases he is not on the brake for longer, so the 73 km/h is
    // put down to braking too hard. That no longer holds if he gets on the throttle only behind
    // the corner while the best pass did so at 320: then coming in too deep has cost him the way
    // out.
    for (const double release_m : {278, 281, 284}) {
        EXPECT_EQ(causes(release_m, 320, 320), "carry_speed") << release_m;
        EXPECT_EQ(causes(release_m, 320, behind_the_corner_m), "carry_speed") << release_m;
        EXPECT_EQ(causes(release_m, behind_the_corner_m, behind_the_corner_m), "carry_speed") << release_m;
        EXPECT_EQ(causes(release_m, behind_the_corner_m, behind_the_corner_m, 76), "brake_earlier")
            << "so little is lost by coming in too deep";
        EXPECT_EQ(causes(release_m, behind_the_corner_m, 320), "brake_earlier") << release_m;
    }
    EXPECT_EQ(causes(286, 320, 320), "brake_earlier") << "he is on the brake for longer";
}

TEST(SegmentResult, a_late_throttle_costs_what_is_lost_on_the_way_to_the_next_corner) {
    const auto loss_s = [](double throttle_m) {
        SegmentResult pass = compared({.throttle_m = throttle_m});
        // The lap is shared and const, so the 0.4 s are added to a copy that then takes its place.
        // Both passes are otherwise equally quick, which leaves the 0.4 s as the whole loss at 410
        // and nothing at 390.
        DrivenSegment slow_way_out = *pass.lap;
        slow_way_out.boundaries.way_out_s += 0.4;
        pass.lap = std::make_shared<const DrivenSegment>(std::move(slow_way_out));
        return pass.loss_s();
    };
    EXPECT_NEAR(loss_s(410), 0.4, 1e-9);
    EXPECT_NEAR(loss_s(390), 0, 1e-9) << "he was on it by then";
}

TEST(CauseRules, do_not_blame_a_corner_for_the_speed_that_the_car_came_with) {
    const auto turns_early = [](double throttle_m) {
        // Brake and release at the same place mean no braking at all, just half throttle from 150
        // until throttle_m. With throttle_m at 150 too, that stretch is empty and he never lifts.
        Way way{.brake_m = 150, .release_m = 150, .throttle_m = throttle_m, .between_pedals = 0.5F};
        way.turn_m = 230;
        // The best pass has to be copied before the changes below. The 10 km/h and the lower gear
        // then differ between two passes without braking, and neither may be named; turning in at
        // 210 instead of 230 may.
        const Way best = way;
        way.lowest_kmh -= 10;
        way.gear = 1;
        way.turn_m = 210;
        return names_of(rule_causes(compared(way, best)));
    };
    EXPECT_EQ(turns_early(320), "line_wider_entry");
    EXPECT_EQ(turns_early(150), "") << "flat out";
}

TEST(CauseRules, ask_for_no_other_line_where_he_is_flat_out) {
    const auto beside_best = [](double throttle_m) {
        Way way{.brake_m = 150, .release_m = 150, .throttle_m = throttle_m, .between_pedals = 0.5F};
        const Way best = way;
        way.right_m = -1.2;
        return names_of(rule_causes(compared(way, best)));
    };
    EXPECT_EQ(beside_best(320), "line_further_entry_right line_tighter_apex line_further_exit_right");
    EXPECT_EQ(beside_best(150), "") << "the best pass may have been beside another car, in its tow";
}

TEST(CauseRules, hold_a_pass_against_the_best_one_at_its_speed) {
    // The best brake point is moved to suit the speed he arrives with. At 20 km/h less, braking at
    // 170 is fine and at 185 still too late. It works in one direction only: a slower car that
    // brakes at 150 is not told to brake later, and one that comes faster than the best pass did
    // has nothing to be measured by.
    const auto brakes_at = [](double brake_m, float slower_kmh, const Way& best = {}, float gains_kmh = 0) {
        const Way way{.brake_m = brake_m, .slower_kmh = slower_kmh, .gains_kmh = gains_kmh};
        return names_of(rule_causes(with_arrival(compared(way, best))));
    };
    EXPECT_EQ(brakes_at(170, 0), "brake_earlier");
    EXPECT_EQ(brakes_at(170, 20), "");
    EXPECT_EQ(brakes_at(150, 20), "") << "he need not know how much slower he comes";
    EXPECT_EQ(brakes_at(185, 20), "brake_earlier");
    EXPECT_EQ(brakes_at(165, 40), "") << "he is slower than the best one when he brakes, and stays so";
    EXPECT_EQ(brakes_at(170, 20, {}, 0.5F), "") << "he comes slowly out of the corner before";
    EXPECT_EQ(brakes_at(180, 20, {}, 0.5F), "brake_earlier");
    EXPECT_EQ(brakes_at(150, 0, {.brake_m = 170, .slower_kmh = 20}), "") << "he comes faster than ever";
    EXPECT_EQ(brakes_at(150, 0, {.brake_m = 170}), "brake_later");
}

TEST(CauseRules, take_no_dab_for_the_brake_point) {
    const auto causes = [](const Way& way, const Way& best) {
        return names_of(rule_causes(with_arrival(compared(way, best))));
    };
    // The strength of the dab decides. A light one at 60 is passed over, and the brake point is
    // the real one at 120 or 170; one of 0.5 counts as braking, so against a best pass without it
    // he brakes far too early.
    constexpr Way dabs{.dab_m = 60}, harder{.dab_m = 60, .dab = 0.5F};
    EXPECT_EQ(causes(dabs, {}), "") << "for a kink on the way to the corner";
    EXPECT_EQ(causes({}, dabs), "");
    EXPECT_EQ(causes(dabs, harder), "") << "both touch the brake there";
    EXPECT_EQ(causes(harder, dabs), "");
    EXPECT_EQ(causes({.brake_m = 120, .dab_m = 60}, {}), "brake_later") << "and brakes early";
    EXPECT_EQ(causes({.brake_m = 120, .dab_m = 60}, dabs), "brake_later");
    EXPECT_EQ(causes({.brake_m = 170, .dab_m = 60}, {}), "brake_earlier");
    EXPECT_EQ(causes(harder, {}), "brake_later") << "that is half of his braking";
}

TEST(CauseRules, find_a_brake_or_a_lift_where_the_best_lap_had_none) {
    constexpr Way eased{.brake_m = 150, .release_m = 150, .between_pedals = 0.5F};
    // Reduces the window to its cure, or to nullopt if there is no window. 30 m on the brake where
    // the best pass only eased off are enough for one, 15 m are not.
    const auto cure = [&](const Way& way, const Way& best) {
        const auto window = find_pedal_window(compared(way, best));
        return window ? std::optional(window->cure) : std::nullopt;
    };
    EXPECT_EQ(cure({.brake_m = 200, .release_m = 230}, eased), lift_not_brake);
    EXPECT_EQ(cure({.brake_m = 200, .release_m = 215}, eased), std::nullopt) << "less than half a second";
    EXPECT_EQ(cure({.brake_m = 250, .release_m = 250, .between_pedals = 0}, eased), no_lift_mid_corner);
    EXPECT_EQ(cure({.between_pedals = 0}, {}), std::nullopt)
        << "the best lap was on the brake a moment before";
}

// Time follows from distance at a steady 40 m/s. Without a corner, the distance alone has to tell
// where the fault belongs.
TechniqueFault fault(LoopAction cure, float distance, std::optional<std::uint8_t> corner = {}) {
    return {.cure = cure, .at = {.time = distance / 40.0, .distance = distance, .corner = corner}};
}

TEST(Causes, a_fault_belongs_to_its_corner_or_else_to_its_place) {
    // The corner number outweighs the place: no_coast stays although it lies at 500, and
    // release_slower at 250 goes because it is corner 2's. The place also shapes the advice:
    // pick_a_pedal turns into no_lift_mid_corner at 250, and kerb_softer means the apex up to 350
    // and the exit from 351.
    const std::vector faults{fault(no_coast, 500, 1),  fault(release_slower, 250, 2), fault(keep_boost, 400),
                             fault(pick_a_pedal, 100), fault(pick_a_pedal, 250),      fault(kerb_softer, 350),
                             fault(kerb_softer, 351)};
    EXPECT_EQ(names_of(faults_in_segment(faults, compared({}))),
              "no_coast pick_a_pedal no_lift_mid_corner kerb_less_apex kerb_less_exit");
}

TEST(Causes, no_lift_is_a_good_one_where_the_best_lap_stayed_flat_out) {
    constexpr Way flat{.brake_m = 150, .release_m = 150, .throttle_m = 150};
    const std::vector faults{fault(lift_gently, 250), fault(no_coast, 300)};
    const auto cures = [&](SegmentResult pass) { return names_of(faults_in_segment(faults, pass)); };
    EXPECT_EQ(cures(compared({}, flat)), "no_lift_mid_corner no_lift_mid_corner");
    EXPECT_EQ(cures(compared({})), "lift_gently no_coast");
    // With less grip the flat best lap is no longer a measure, so the faults keep their own cures.
    SegmentResult slippery = compared({}, flat);
    slippery.has_less_grip = true;
    EXPECT_EQ(cures(std::move(slippery)), "lift_gently no_coast");
}

TEST(Causes, are_ranked_by_phase_without_what_only_followed) {
    const auto ranked = [](Way way, const std::vector<TechniqueFault>& faults,
                           std::optional<Advice> kept = {}) {
        // Half a second over the usual 10 s is off the pace, so a single fault counts; the next
        // test shows that 10.04 is not enough for that.
        way.seconds = 10.5;
        const SegmentResult pass = compared(way);
        return names_of(rank_causes(pass, faults_in_segment(faults, pass), {}, kept));
    };
    // Two faults with the same cure give one piece of advice.
    EXPECT_EQ(ranked({.brake_m = 130, .throttle_m = 330}, {fault(no_coast, 290), fault(no_coast, 310)}),
              "no_coast brake_later throttle_earlier");
    // Braking into the turn-in explains both the coasting and the late throttle, so they are
    // dropped. Advice that is handed in as kept survives this and comes first, as the next case
    // shows.
    EXPECT_EQ(ranked({.throttle_m = 330}, {fault(no_coast, 290), fault(brake_into_turn_in, 280)}),
              "brake_into_turn_in");
    EXPECT_EQ(ranked({.throttle_m = 330}, {fault(brake_into_turn_in, 280)}, Advice{throttle_earlier}),
              "throttle_earlier brake_into_turn_in");
    EXPECT_EQ(ranked({.brake_m = 240, .throttle_m = 330}, {}), "brake_earlier");
    EXPECT_EQ(ranked({.brake_m = 170}, {fault(brake_before_lock, 250)}), "brake_earlier");
}

TEST(Causes, on_pace_only_a_habit_counts_and_nothing_when_quicker) {
    FaultHistory history;
    const auto ranked = [&](double seconds) {
        const SegmentResult pass = compared({.brake_m = 130, .seconds = seconds});
        // The pass enters the history before it is ranked, so the third one already makes the
        // habit. Braking at 130 is never named here, and at 9.94 even the habit is silent.
        history.add({{no_coast}});
        return names_of(
            rank_causes(pass, faults_in_segment(std::vector{fault(no_coast, 290)}, pass), history));
    };
    EXPECT_EQ(ranked(10.04), "");
    EXPECT_EQ(ranked(10.04), "");
    EXPECT_EQ(ranked(10.04), "no_coast");
    EXPECT_EQ(ranked(9.94), "");
}

TEST(FaultChains, explain_what_followed_within_three_seconds) {
    using enum FaultKind;
    const auto sentence = [](const std::vector<FaultEvent>& events) {
        // Only the first chain is read; at(0) throws if there is none.
        return explain_fault_chains(events).at(0).sentence;
    };
    const FaultEvent late{braked_late, 0, 1, "Turn 4"};
    EXPECT_EQ(sentence({late, {missed_apex, 0.8}}),
              "Braked too late at Turn 4. That's why you missed the apex.");
    // Of a longer chain only the last effect is told: the slow exit, not the missed apex between.
    // An event that doesn't fit, such as the corrections below, breaks the chain, and an effect
    // without a cause gives no chain.
    EXPECT_EQ(sentence({late, {missed_apex, 1}, {slow_exit, 2}}),
              "Braked too late at Turn 4. That's why the exit was slow.");
    EXPECT_EQ(sentence({late, {missed_apex, 3.1}}), "Braked too late at Turn 4.");
    EXPECT_EQ(sentence({late, {corrections, 0.5}, {missed_apex, 1}}), "Braked too late at Turn 4.");
    EXPECT_THAT(explain_fault_chains(std::vector<FaultEvent>{{slow_exit}}), IsEmpty());
}

TEST(ActionTable, reads_back_the_keys_that_it_writes) {
    EXPECT_EQ(parse_loop_action_key("loop.action.line_further_exit_left"),
              (Advice{line_further_exit, LineSide::left}));
    EXPECT_EQ(parse_loop_action_key("loop.action.keep_boost"), Advice{keep_boost});
    // An action that needs a side is refused without one, and apex_gear is not read from its bare
    // name either.
    for (const char* key :
         {"loop.action.line_further_exit", "loop.action.apex_gear", "loop.action.sleep", ""})
        EXPECT_FALSE(parse_loop_action_key(key)) << key;
}

}
}
