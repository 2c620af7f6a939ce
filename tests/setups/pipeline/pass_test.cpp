/*
 * Checks how stored advice becomes changes to a setup. The first tests give single actions to
 * apply_setup_action and compare the text of the change or the name of the refusal. The Pass tests
 * fill a list of rows, let decide() weigh them against a PassContext, and read what became of
 * them. decide() leaves the setup it is given as it was and returns the altered one in its
 * Decision, so a test can change a row or the context and decide again from the same start.
 */
#include "setups/pipeline/pass.h"

#include "base/assets.h"
#include "base/log.h"
#include "setups/cars/brake_ducts.h"
#include "setups/pipeline/filters.h"
#include "setups/samples.h"

#include <gmock/gmock.h>

namespace setups {
namespace {

using names::GameKind;
using testing::ElementsAre;
using enum SetupParameter;

// Rows and PassContext share these values, so a row is fresh and belongs to the live session until
// a test says otherwise.
constexpr std::int64_t today = 1'800'000'000, day = 86'400, live = 9;

// The expected texts below begin at these values, as in a wing that goes from 6.00 or a bar from
// 3.00. Changing one here means changing each text that starts from it.
ManagedSetup porsche() {
    ManagedSetup setup = porsche_at_spa();
    setup.values.rear_wing = 6;
    setup.values.front_arb = setup.values.rear_arb = 3;
    setup.values.diff_preload = 5;
    return setup;
}

// ---- one action

std::string applied(GameKind game, ManagedSetup setup, const SetupAction& action,
                    VariantKey variant = race_dry) {
    // The setup came in by value, so the caller's own stays as it was and a second call starts
    // from the same numbers. This copy serves to show that a refused action has altered nothing,
    // not even in part.
    const ManagedSetup before = setup;
    const auto change = apply_setup_action(setup, variant, action, known_car(game, setup.car));
    if (change) return change->text() + (change->clamped ? " clamped" : "");
    EXPECT_TRUE(setup == before);
    return std::string(kind_of(change.error().reason).name);
}

TEST(ApplyAction, a_move_ends_at_the_first_limit_that_it_meets) {
    struct Case {
        GameKind game;
        // A plain function pointer, so the lambdas in the table must not capture anything. Those
        // that take auto& still convert to it.
        void (*prepare)(ManagedSetup&);
        SetupAction action;
        std::string_view result;
    };
    const auto as_it_is = [](ManagedSetup&) {};
    // With the front bar at 0 there is nothing left to soften, so the same shift of balance is
    // made by stiffening the rear bar, 3 to 4. Stiffening the front is still possible and stays on
    // the front.
    const auto soft_front = [](ManagedSetup& s) { s.values.front_arb = 0; };
    const auto acc = GameKind::ACC, ac = GameKind::AC, lmu = GameKind::LMU;
    // A move that is cut short is not marked as clamped in every case: a wing asked for +9 ends at
    // 8 without the mark, while a seed band that ends at 7 adds it. The suffix is part of the
    // compared text, so each row pins that difference too.
    for (const auto& [game, prepare, action, result] : std::vector<Case>{
             {acc, as_it_is, increase(RearWing, 9), "rear_wing: 6.00 -> 8.00"},
             {acc, as_it_is, increase(FrontBumpDamper, 9), "bump_slow_front: 5.00 -> 8.00"},
             {acc, as_it_is, {RearWing, SetupDirection::NoChange, 1}, "no_change_direction"},
             {acc, as_it_is, increase(FuelLoad), "unsupported_parameter"},
             {acc, soft_front, decrease(FrontArb), "arb_rear: 3.00 -> 4.00"},
             {acc, soft_front, increase(FrontArb), "arb_front: 0.00 -> 1.00"},
             {acc,
              [](auto& s) {
                  // The text shows the mean of the axle: (42 + 40) / 2 = 41. One more click on one
                  // wheel makes 83 / 2 = 41.5, so the other wheel has stayed put.
                  s.values.toe = {42, 40, 0, 0};
              },
              increase(ToeFL), "toe_front: 41.00 -> 41.50"},
             {acc,
              [](auto& s) {
                  // The number rises although the action is a decrease, and the three steps asked
                  // for raise the mean by no more than 1.
                  s.values.toe = {0, 0, 39, 39};
              },
              decrease(ToeRR, 3), "toe_rear: 39.00 -> 40.00"},
             {acc,
              [](auto& s) {
                  // Two steps from 6 would give 8, so the upper end of the band stops the move at
                  // 7.
                  s.variant(race_dry).seed_bands[Slot::rear_wing] = {3, 7};
              },
              increase(RearWing, 2), "rear_wing: 6.00 -> 7.00 clamped"},
             {acc,
              [](auto& s) {
                  // The band of the brake bias is written in tenths: 770 is the 77.00 at which the
                  // move ends.
                  s.variant(race_dry).seed_bands[Slot::brake_bias] = {770, 790};
              },
              decrease(BrakeBias, 2), "brake_bias: 78.00 -> 77.00 clamped"},
             {acc, [](auto& s) { s.set_abs(-1); }, increase(AbsLevel), "system_not_fitted"},
             {acc,
              [](auto& s) {
                  // The mean starts at (27.4 + 27) / 2 = 27.2. The result fits a limit for each
                  // wheel and not for the mean: the left stops at 27.5, the right takes its full
                  // 0.4 to 27.4, and (27.5 + 27.4) / 2 = 27.45.
                  s.variant(race_dry).tyre_pressures_psi = {27.4F, 27, 0, 0};
              },
              increase(TirePressureFront, 0.4F), "pressure_front: 27.20 -> 27.45 clamped"},
             {acc, [](auto& s) { s.variant(race_dry).tyre_pressures_psi[0] = 23.5F; },
              decrease(TirePressureFL), "pressure_fl: 23.50 -> 23.00"},
             {acc, [](auto& s) { s.variant(race_dry).tyre_pressures_psi[0] = 28; },
              decrease(TirePressureFL, 0.2F), "pressure_fl: 28.00 -> 27.80"},
             {GameKind::ACEvo, as_it_is, increase(DiffPreload, 3), "diff_preload: 5.00 -> 25.00"},
             {GameKind::ACEvo, as_it_is, increase(BrakeDuctFront), "unsupported_parameter"},
             {GameKind::RaceRoom, [](auto& s) { s.values.wheel_rate.fill(14); }, increase(WheelRateFront, 2),
              "wheel_rate_front: 14.00 -> 15.00 clamped"},
             {lmu, as_it_is, increase(DiffPreload, 4), "diff_preload: 5.00 -> 7.00"},
             {lmu, as_it_is, increase(ToeFL), "unsupported_parameter"},
             {lmu, [](auto& s) { s.values.brake_bias = 69.8F; }, increase(BrakeBias, 2),
              "brake_bias: 69.80 -> 70.00 clamped"},
             // Real values lie beyond the ranges that are guessed for any car.
             {lmu, [](auto& s) { s.values.diff_preload = 110; }, decrease(DiffPreload),
              "diff_preload: 110.00 -> 109.00"},
             {ac, [](auto& s) { s.values.front_arb = 328'000; }, increase(FrontArb),
              "arb_front: 328000.00 -> 328000.00 clamped"},
             {ac, [](auto& s) { s.variant(race_dry).tyre_pressures_psi.fill(18); }, decrease(TirePressureAll),
              "pressure_all: 18.00 -> 17.50"},
         }) {
        // Each case gets a new setup, because prepare writes into it.
        ManagedSetup setup = porsche();
        prepare(setup);
        EXPECT_EQ(applied(game, setup, action), result)
            << name_of(game) << " " << setup_action_to_json(action);
    }
}

TEST(ApplyAction, too_much_air_is_never_answered_with_more) {
    ManagedSetup setup = porsche();
    setup.variant(race_wet).tyre_pressures_psi[0] = 25.8F;  // learned, and below what wets usually start with
    // The pressure already lies below the range, so clamping a decrease into that range would
    // raise it. It has to stay at 25.80 instead, while the increase below may go up by its whole
    // 0.5.
    EXPECT_EQ(applied(GameKind::ACC, setup, decrease(TirePressureFL, 0.5F), race_wet),
              "pressure_fl: 25.80 -> 25.80 clamped");
    EXPECT_EQ(applied(GameKind::ACC, setup, increase(TirePressureFL, 0.5F), race_wet),
              "pressure_fl: 25.80 -> 26.30");
}

TEST(ApplyAction, what_an_ac_file_would_not_carry_is_refused) {
    ManagedSetup setup = porsche();
    KnownCar car = known_car(GameKind::AC, "mod");
    // An ARB_FRONT entry in the car's own file is enough to have the front bar refused. The rear
    // bar has no entry there and is still accepted.
    car.own_file.set("ARB_FRONT", "VALUE", 60'000);
    EXPECT_FALSE(apply_setup_action(setup, race_dry, increase(FrontArb), car));
    EXPECT_TRUE(apply_setup_action(setup, race_dry, increase(RearArb), car));

    // The car's data now sets the size of a click: one step of the wing is 3, so 6 becomes 9,
    // within the maximum of 12. The splitter has no entry in this data and is refused.
    setup.ac_car = std::make_shared<AcCarData>(
        AcCarData{{{"WING_2", {.default_value = 6, .min = 0, .max = 12, .step = 3}}}});
    EXPECT_EQ(applied(GameKind::AC, setup, increase(RearWing)), "rear_wing: 6.00 -> 9.00");
    EXPECT_EQ(applied(GameKind::AC, setup, increase(Splitter)), "unsupported_parameter");
}

// ---- the pass

class Pass : public testing::Test {
protected:
    // Each is older than the one before.
    Row& add(std::string type, const SetupAction& action) {
        // The reference that is returned lasts only until the next call, since a growing vector
        // may move its rows. Tests that need an older row later go through rows[i].
        Row& row = rows.emplace_back();
        // Ids count from 1 in the order of adding. fates() turns them back into positions, so a
        // test that removes or replaces rows has to keep the ids in line.
        row.issue_id = rows.size();
        row.session_id = live;
        row.issue_type = std::move(type);
        row.severity = "low";
        // High enough to pass the threshold, which a confidence of 54 does not.
        row.confidence = 80;
        row.created_at = today;
        row.action = action;
        return row;
    }

    // What became of each row
    std::vector<std::string> fates() {
        // The result is kept in the fixture so that a test can look into it after the fates. The
        // setup handed in is not replaced by the decided one, so repeated calls do not add up.
        decision = decide(rows, setup, context);
        // A row that no list mentions keeps the dash: it was neither changed nor refused for good,
        // and may just be waiting.
        std::vector<std::string> of_rows(rows.size(), "-");
        const auto of = [&](std::int64_t id) -> auto& { return of_rows[static_cast<std::size_t>(id - 1)]; };
        // Later loops overwrite earlier ones, so the order sets which fate is shown when a row is
        // in several lists; superseded comes last and wins. A skip that is not written shows as a
        // dash, like a row that was not mentioned.
        for (const auto& skipped : decision.skipped)
            of(skipped.row->id()) = skipped.is_written ? kind_of(skipped.reason).name : "-";
        for (const auto& change : decision.changes) of(change.issue_id) = change.text();
        for (const auto& marked : decision.applied)
            if (marked.is_shadow) of(marked.issue_id) = "shadow";
        for (const auto id : decision.superseded) of(id) = "superseded";
        return of_rows;
    }

    // The order of these members matters, as they are initialised from top to bottom: car reads
    // setup, context takes car, and decision starts from setup.
    ManagedSetup setup = porsche();
    KnownCar car = known_car(GameKind::ACC, setup.car);
    // The context refers to car and holds no copy of it. A test that assigns another car
    // afterwards relies on decide() seeing that one.
    PassContext context{.car = car, .variant = race_dry, .now = today, .live_session = live};
    std::vector<Row> rows;
    Decision decision{setup};
    LogCapture log;
};

TEST_F(Pass, a_row_from_other_conditions_is_refused_at_its_gate) {
    struct Case {
        std::string type;
        SetupAction action;
        // It receives both the row and the context, because a gate compares the two and a case may
        // need to change either side.
        void (*prepare)(Row&, PassContext&);
        std::string_view fate;  // empty: it is applied
    };
    const SetupAction close = decrease(BrakeDuctFront), open = increase(BrakeDuctFront),
                      air = increase(TirePressureFL);
    const auto from_qualifying = [](Row& r, PassContext&) { r.session_type = 5; };
    // The row was measured in the dry and the setup to be written is for the wet. Whether that
    // matters depends on the direction: advice that adds grip or help at the rear may cross over,
    // advice that takes an aid away may not.
    const auto dry_into_wet = [](Row& r, PassContext& c) { r.measured_wet = false, c.variant = race_wet; };
    // Several neighbours mark the two sides of a limit: a measurement exactly 14 days old still
    // counts and one second more makes it stale, and a target of 29 psi fits the compound while
    // 29.5 does not.
    for (const auto& [type, action, prepare, fate] : std::vector<Case>{
             {"brake_ducts_too_open", close,
              [](auto&, auto&c) {
                  // The action closes the front ducts, so the two 700s at the rear do not matter
                  // and 699 at the front is still low enough.
                  c.brake_temps = {{699, 0, 700, 700}};
              },
              ""},
             {"brake_ducts_too_open", close,
              [](auto&, auto&c) {
                  // One front wheel at 700 is enough for the veto, even with the other at 0.
                  c.brake_temps = {{0, 700, 0, 0}};
              },
              "vetoed_by_measured_heat"},
             {"brake_ducts_too_open", close, from_qualifying, "session_class_mismatch"},
             {"brake_ducts_too_restricted", open, from_qualifying, ""},
             {"brake_ducts_too_restricted", open,
              [](auto&r, auto&c) { r.session_type = 10, c.variant = practice_dry; },
              "session_class_mismatch"},
             {"brake_ducts_too_open", close, [](auto&r, auto&) { r.created_at -= 14 * day; }, ""},
             {"brake_ducts_too_open", close, [](auto&r, auto&) { r.created_at -= 14 * day + 1; },
              "stale_measurement"},
             {"brake_ducts_too_open", close, dry_into_wet, "condition_mismatch"},
             {"pressure_too_low", air, [](auto&r, auto&) { r.target_psi = 29; }, ""},
             {"pressure_too_low", air, [](auto&r, auto&) { r.target_psi = 29.5F; }, "compound_mismatch"},
             {"wing_trim", increase(RearWing), [](auto&, auto&c) { c.variant = race_wet; },
              "condition_mismatch"},
             {"oversteer", increase(RearWing), [](auto&r, auto&) { r.measured_wet = true; },
              "condition_mismatch"},
             {"oversteer", increase(RearWing), dry_into_wet, ""},
             {"high_speed_oversteer", increase(RearWing), dry_into_wet, "condition_mismatch"},
             {"oversteer", increase(FrontArb), dry_into_wet, "condition_mismatch"},
             {"oversteer", decrease(RearArb), dry_into_wet, ""},
             {"tc_can_lower", decrease(TcLevel), dry_into_wet, "condition_mismatch"},
             {"abs_can_lower", decrease(AbsLevel), dry_into_wet, "condition_mismatch"},
             {"tc_too_low", increase(TcLevel), dry_into_wet, ""},
             {"tc_can_lower", decrease(TcLevel),
              [](auto&r, auto&c) {
                  // The live session does not count as one driven since the advice. In the next
                  // case session 8 does, and the advice expires.
                  r.session_id = 7, c.driven_sessions = {{7, live}};
              },
              ""},
             {"tc_can_lower", decrease(TcLevel),
              [](auto&r, auto&c) {
                  r.session_id = 7, c.driven_sessions = {{7, 8}};
              },
              "in_car_decision_expired"},
             {"tc_can_lower", decrease(TcLevel), [](auto&, auto&c) { c.driven_sessions.reset(); }, "-"},
             {"oversteer", increase(RearWing), [](auto&, auto&c) { c.not_driven_yet = {decrease(RearWing)}; },
              "awaiting_a_driven_session"},
             {"oversteer", increase(RearWing), [](auto&, auto&c) { c.previous_export = today + 1; },
              "superseded"},
             {"oversteer", increase(RearWing), [](auto&, auto&c) { c.pressures_only = true; }, "-"},
             {"oversteer", increase(RearWing),
              [](auto&r, auto&) {
                  // The numbers are clean laps, passes and passes with the symptom. Four laps in
                  // the live session are too few to judge by, so the row waits and is not refused.
                  r.support = {4, 1, 1};
              },
              "-"},
             {"oversteer", increase(RearWing),
              [](auto&r, auto&) {
                  // The symptom showed in one of three passes, which is too few for an older
                  // session. Two of three, in the next case, are enough.
                  r.support = {10, 3, 1}, r.session_id = 7;
              },
              "superseded"},
             {"oversteer", increase(RearWing),
              [](auto&r, auto&) {
                  r.support = {10, 3, 2}, r.session_id = 7;
              },
              ""},
             {"oversteer", increase(RearWing),  // a lead over the stint shows late
              [](auto&r, auto&) {
                  // Two of four passes would be too few for the damper row further down, which has
                  // the same support. For oversteer half is enough.
                  r.support = {12, 4, 2}, r.session_id = 7;
              },
              ""},
             {"dampers_too_soft", increase(FrontBumpDamper),
              [](auto&r, auto&) {
                  r.support = {12, 4, 2}, r.session_id = 7;
              },
              "superseded"},
             {"oversteer", increase(RearWing), [](auto&r, auto&) { r.confidence = 54; }, "below_threshold"},
             {"oversteer", increase(RearWing), [](auto&r, auto&) { r.action.reset(); },
              "no_structured_action"},
             {"camber_too_negative", increase(CamberFL), [](auto&, auto&) {}, "camber_withheld"},
             {"fuel", increase(FuelLoad), [](auto&, auto&) {}, "excluded_parameter"},
         }) {
        rows.clear();
        // prepare changes this copy, so no case inherits the context of the one before.
        PassContext changed = context;
        prepare(add(type, action), changed);
        // Calls decide() directly and not through fates(), as there is a single row and the
        // changed context is a local one.
        const Decision made = decide(rows, setup, changed);
        std::string_view became = made.changes.empty() ? "-" : "";
        // A refusal takes precedence over a change, and superseded over both. The empty text is
        // left for a row that was applied and nothing else.
        if (!made.skipped.empty()) became = kind_of(made.skipped[0].reason).name;
        EXPECT_EQ(made.superseded.empty() ? became : "superseded", fate) << type << "\n" << log.text();
    }
}

TEST_F(Pass, stored_passes_are_blocks_of_five_laps_already) {
    // The six clean laps fall into three blocks of five, and the second list holds block numbers,
    // not laps. Blocks 1 and 2 are among the three, while block 7 would need a lap beyond 30, so
    // two passes show the symptom.
    const SymptomSupport support = symptom_support(std::array{3, 4, 5, 9, 10, 12}, std::array{1, 2, 7});
    EXPECT_THAT((std::array{support.clean_laps, support.passes, support.passes_with_symptom}),
                ElementsAre(6, 3, 2));
}

TEST_F(Pass, a_row_that_was_measured_on_another_setup_is_superseded) {
    context.snapshots = {snapshot_of(setup, race_dry)};
    context.snapshots[0].arb_front = 5;
    // A value that the snapshot does not know is no proof that the lever has moved. The damper row
    // is therefore applied, while the front bar, 5 then and 3 now, retires its row.
    context.snapshots[0].bump_slow.reset();
    add("understeer", decrease(FrontArb)).session_id = 7;
    add("dampers_too_soft", increase(FrontBumpDamper)).session_id = 7;
    EXPECT_THAT(fates(), ElementsAre("superseded", "bump_slow_front: 5.00 -> 6.00"));
}

TEST_F(Pass, what_a_setup_of_his_own_has_shown_does_not_change_ours) {
    // The older session's row is retired, while the one from the live session is only left
    // waiting.
    for (const std::int64_t session : {std::int64_t{7}, std::int64_t{live}}) {
        Row& row = add("dampers_too_soft", increase(FrontBumpDamper));
        row.session_id = session;
        row.is_of_another_setup = true;
    }
    EXPECT_THAT(fates(), ElementsAre("superseded", "-"));
}

TEST_F(Pass, any_bar_that_has_moved_since_has_answered_how_the_car_slid) {
    context.snapshots = {snapshot_of(setup, race_dry)};
    context.snapshots[0].arb_front = 5;
    // The wing itself has not moved, but the front bar has, and this row is about balance. The
    // drag row asks for the same wing change on other grounds and stays valid, as does the damper
    // row.
    add("high_speed_understeer", decrease(RearWing)).session_id = 7;
    add("drag_limited", decrease(RearWing)).session_id = 7;
    add("dampers_too_soft", increase(FrontBumpDamper)).session_id = 7;
    EXPECT_THAT(fates(),
                ElementsAre("superseded", "rear_wing: 6.00 -> 5.00", "bump_slow_front: 5.00 -> 6.00"));
}

TEST(Refusals, the_page_has_words_for_each_in_every_language) {
    for (const std::string_view file : asset_names("texts/pages/")) {
        const std::string texts = *asset(file);
        // The quotes are part of the search, so a longer key that merely contains the name does
        // not pass for it. A new entry in skip_kinds needs its text in each of these files.
        for (const SkipKind& refusal : skip_kinds)
            EXPECT_THAT(texts, testing::HasSubstr(fmt::format("\"held.{}\"", refusal.name))) << file;
    }
}

TEST_F(Pass, a_balance_step_that_lap_times_took_back_is_not_made_by_the_other_bar) {
    // Softening the front bar and stiffening the rear one shift the balance the same way, so
    // taking back the first also bars the second. The wing, and the rear bar in the other
    // direction, remain free.
    context.taken_back = {decrease(FrontArb)};
    add("rear_arb_too_soft", increase(RearArb));
    EXPECT_THAT(fates(), ElementsAre("taken_back_by_lap_times"));
    rows.clear();
    add("high_speed_understeer", decrease(RearWing));
    EXPECT_THAT(fates(), ElementsAre("rear_wing: 6.00 -> 5.00"));
    rows.clear();
    add("rear_arb_too_stiff", decrease(RearArb));
    EXPECT_THAT(fates(), ElementsAre("arb_rear: 3.00 -> 2.00"));
    rows.clear();
    add("rear_arb_too_soft", increase(RearArb)).session_id = live - 1;
    EXPECT_THAT(fates(), ElementsAre("superseded"))
        << "else it is made in two weeks, though nothing shows it";
}

TEST_F(Pass, a_click_that_was_made_and_taken_back_is_not_made_again_at_once) {
    // The three snapshots read 3, 4, 3 for the rear bar, so one click was made and undone. With
    // the newest a day old the click is refused; with the newest 15 days old it may be tried
    // again.
    for (const auto& [days, stiffer] : {std::pair(1, "between_two_clicks"), {15, "arb_rear: 3.00 -> 4.00"}}) {
        context.snapshots.assign(3, snapshot_of(setup, race_dry));
        context.snapshots[1].arb_rear = 4;
        for (int i = 0; i < 3; ++i) context.snapshots[i].created_at = today - (days + i) * day;
        rows.clear();
        add("rear_arb_too_soft", increase(RearArb));
        EXPECT_THAT(fates(), ElementsAre(stiffer));
        // Three passes out of three, beyond chance, outweigh the earlier trial even when that was
        // only yesterday.
        rows[0].support = {.clean_laps = 12, .passes = 3, .passes_with_symptom = 3, .is_beyond_chance = true};
        EXPECT_THAT(fates(), ElementsAre("arb_rear: 3.00 -> 4.00")) << "the car has changed";
    }
    rows.clear();
    add("rear_arb_too_stiff", decrease(RearArb));
    EXPECT_THAT(fates(), ElementsAre("arb_rear: 3.00 -> 2.00")) << "that was never tried";
}

TEST_F(Pass, a_wheel_that_the_reference_has_moved_since_needs_no_advice) {
    context.reference = {{25, 25, 25, 25}, 20, today};
    // The last flag is the right rear wheel. Its row is as low as that of the left front, but the
    // reference was not measured there and so cannot answer it.
    setup.variant(race_dry).measured_wheels = {true, true, true, false};
    // The reference says 25. The left front was measured at 24.0 and has been moved far enough
    // since; 24.6 is too close to 25 for that, so the right front still gets its step.
    for (const auto& [area, parameter, cold] : {std::tuple{"FL", TirePressureFL, 24.0F},
                                                {"FR", TirePressureFR, 24.6F},
                                                {"RR", TirePressureRR, 24.0F}}) {
        Row& row = add("pressure_too_low", increase(parameter));
        row.affected_area = area;
        row.cold_psi = cold;
        row.air_temp = 24;
    }
    EXPECT_THAT(fates(), ElementsAre("covered_by_learned_reference", "pressure_fr: 26.00 -> 26.50",
                                     "pressure_rr: 25.50 -> 26.00"));
}

TEST_F(Pass, what_the_gains_of_a_session_have_corrected_is_not_corrected_again) {
    setup.variant(race_dry).pressures_calibrated = true;
    add("pressure_too_high", decrease(TirePressureFL)).affected_area = "FL";
    add("pressure_too_high", decrease(TirePressureFR)).affected_area = "FR";
    // The calibration covers what an earlier session found. A row from the live session is newer
    // evidence and is still carried out.
    rows[0].session_id = live - 1;
    rows[1].session_id = live;
    EXPECT_THAT(fates(), ElementsAre("covered_by_learned_reference", "pressure_fr: 26.00 -> 25.50"));
}

TEST_F(Pass, each_family_has_one_vote_and_the_winner_takes_its_duplicates_along) {
    add("drag_limited", decrease(RearWing));
    add("high_speed_oversteer", increase(RearWing));
    add("wing_trim", increase(RearWing));
    // One row asks for less wing and two for more, yet neither side wins, so the two do not count
    // as two votes.
    EXPECT_THAT(fates(), testing::Each("outvoted_by_net_demand"));
    // A row that was applied already still votes and tips the balance. The first pending increase
    // makes the change, the second goes along as its shadow, and the applied one itself needs
    // nothing more.
    add("aero_imbalance_rear", increase(RearWing)).applied_at = today;
    EXPECT_THAT(fates(), ElementsAre("outvoted_by_net_demand", "rear_wing: 6.00 -> 7.00", "shadow", "-"));
}

TEST_F(Pass, the_drivers_last_word_outvotes_his_earlier_one_and_each_finding) {
    // For a finding, an undriven step the other way would mean waiting for a driven session. The
    // driver's own word goes ahead regardless.
    context.not_driven_yet = {decrease(TcLevel)};  // as he was told in this session
    add("tc_can_lower", decrease(TcLevel, 3));
    add("driver_tc_level_increase", increase(TcLevel)).source = "driver";
    Row& earlier = add("driver_tc_level_decrease", decrease(TcLevel, 2));
    earlier.source = "driver";
    earlier.applied_at = today;
    EXPECT_THAT(fates(), ElementsAre("outvoted_by_net_demand", "tc_level: 4.00 -> 5.00", "-"));
    context.not_driven_yet = {};
    // His wish for more is now applied and a session has been driven since. It must still hold off
    // the finding that would take the step back.
    rows[1].applied_at = today;
    rows[1].session_id = rows[2].session_id = live - 2;
    context.driven_sessions = context.driven_in_this_weather = {{live - 1}};
    EXPECT_EQ(fates()[0], "outvoted_by_net_demand") << "he wanted more, and has it";
}

TEST_F(Pass, what_the_driver_asks_for_waits_for_its_weather) {
    Row& row = add("driver_tc_level_increase", increase(TcLevel));
    row.source = "driver";
    row.session_id = live - 2;
    row.measured_wet = false;
    context.driven_sessions = {{live - 1}};
    context.variant = race_wet;
    context.driven_in_this_weather = context.driven_sessions;
    EXPECT_THAT(fates(), ElementsAre("condition_mismatch"));
    context.variant = race_dry;
    // A later session exists, but none in this weather, so he has not yet tried what he asked for
    // and the wish still stands. Once that session counts for this weather, the wish has expired.
    context.driven_in_this_weather = {};
    EXPECT_THAT(fates(), ElementsAre("tc_level: 4.00 -> 5.00"));
    context.driven_in_this_weather = context.driven_sessions;
    EXPECT_THAT(fates(), ElementsAre("in_car_decision_expired"));
}

TEST_F(Pass, an_aid_that_stays_where_it_is_after_two_sessions_of_advice_is_left_alone) {
    // The level was 4 in all three sessions although the advice of the two earlier ones was
    // applied. He evidently keeps it there, so the same advice is not repeated.
    for (const std::int64_t session : {live, live - 1, live - 2}) {
        Row& row = add("tc_can_lower", decrease(TcLevel));
        row.session_id = session;
        row.aid_level = 4;
        if (session != live) row.applied_at = today;
    }
    EXPECT_EQ(fates()[0], "superseded");
    rows.front().aid_level = 3;  // he has followed it, and may go on
    EXPECT_EQ(fates()[0], "tc_level: 4.00 -> 3.00");
}

TEST_F(Pass, a_lever_that_the_file_cannot_carry_has_no_vote) {
    // Assigned after the context was built, which works because the context refers to this member.
    car = known_car(GameKind::AC, "ks_porsche_911_gt3_r_2016");
    add("ride_height_too_low", increase(WheelRateFront));
    add("understeer", decrease(FrontArb));
    // The first row is refused before the votes are counted, so it does not take the place of the
    // bar change.
    EXPECT_THAT(fates(), ElementsAre("unsupported_parameter", "arb_front: 3.00 -> 2.00"));
}

TEST_F(Pass, a_speed_band_has_one_diagnosis_and_an_export_one_balance_step) {
    add("high_speed_understeer", decrease(RearWing));
    add("low_speed_understeer", decrease(FrontArb));
    add("low_speed_oversteer", decrease(DiffPreload));
    // The first two rows want balance steps on different levers, and one export makes only one of
    // them. The third contradicts the second, which is newer and about the same low speeds.
    EXPECT_THAT(fates(), ElementsAre("balance_step_capped", "arb_front: 3.00 -> 2.00",
                                     "contradicted_by_newer_diagnosis"));
    // The right side is evaluated first, so rows[0] is looked up after add() may have moved the
    // vector. The extra row is then dropped, and the id set back to 1, because the copy brought
    // its own along and fates() would index past the end.
    rows[0] = add("high_speed_oversteer", increase(RearWing));
    rows.pop_back();
    rows[0].issue_id = 1;
    EXPECT_THAT(fates(), ElementsAre("balance_step_capped", "arb_front: 3.00 -> 2.00", testing::_));
    // An oversteer and an understeer step cancel to a net of 0, but the cap still allows just one
    // of them.
    EXPECT_TRUE(log.has("(net +0 across the pending moves, one already applied)"));
}

TEST_F(Pass, a_softening_that_went_to_the_other_bar_is_no_softening_of_that_one) {
    // At 0 the front bar cannot go softer, so both rows below end up on the rear bar: the first
    // moves it and the second is its shadow.
    setup.values.front_arb = 0;
    add("understeer", decrease(FrontArb));
    add("front_arb_too_stiff", decrease(FrontArb));
    EXPECT_THAT(fates(), ElementsAre("arb_rear: 3.00 -> 4.00", "shadow"));
    // This row moves the rear bar itself, in the opposite direction. The two redirected rows find
    // the lever taken and become duplicates.
    add("oversteer", decrease(RearArb));
    EXPECT_THAT(fates(), ElementsAre("duplicate_in_batch", "duplicate_in_batch", "arb_rear: 3.00 -> 2.00"));
}

TEST_F(Pass, a_lever_moves_four_times_a_session) {
    add("preload", increase(DiffPreload));
    for (int moves = 1; moves <= 4; ++moves) {
        // Only the row that moved the lever counts. After three rounds nine rows are applied but
        // three moves made, so a fourth is allowed; after four rounds the travel is used up.
        for (const bool moved : {true, false, false}) {  // two more had only asked for the same
            Row& row = add("preload", increase(DiffPreload));
            row.applied_at = today;
            row.moved_the_lever = moved;
        }
        EXPECT_EQ(fates()[0], moves < 4 ? "diff_preload: 5.00 -> 6.00" : "session_travel_exhausted");
    }
}

TEST_F(Pass, a_lever_at_its_limit_retires_its_rows_and_one_at_its_band_holds_them) {
    setup.values.diff_preload = 0;
    add("a", decrease(DiffPreload, 2));
    add("a", decrease(DiffPreload));
    add("b", increase(DiffPreload));
    // The lever is at its end, so both decreases would change nothing and are closed. The increase
    // is not refused, only left open.
    EXPECT_THAT(fates(), ElementsAre("no_op_after_clamp", "no_op_after_clamp", "-"));

    setup.values.diff_preload = 3;
    // The lever now stands at the lower end of its band, not at its own limit. The band may
    // change, so the live row is held and its id noted in the decided setup. The older row, with
    // session 6 driven since, is superseded.
    setup.variant(race_dry).seed_bands[Slot::diff_preload] = {3, 7};
    rows[1].session_id = 5;
    context.driven_sessions = {{5, 6}};
    EXPECT_THAT(fates(), ElementsAre("held_by_seed_band", "superseded", "-"));
    EXPECT_THAT(decision.setup.variant(race_dry).held_issues, ElementsAre(1));
}

TEST_F(Pass, a_duct_opens_no_further_than_on_the_fastest_setup_unless_it_is_critical) {
    // The fastest setup has the same duct as the current one, 3, so even a single click would open
    // it further than that.
    context.best_pace = snapshot_of(setup, race_dry);
    Row& row = add("brake_ducts_too_restricted", increase(BrakeDuctFront));
    EXPECT_THAT(fates(), ElementsAre("held_at_best_pace_duct"));
    row.severity = "critical";
    EXPECT_THAT(fates(), ElementsAre("brake_duct_front: 3.00 -> 4.00"));
    // A critical row gets past the hold but not past the step limit: it wants three clicks and is
    // given one.
    EXPECT_TRUE(log.has("step clamped: wanted 3->6, applying 3->4"));
}

}
}
