/*
 * Drives simulated laps through the recording step, gathers a session summary from the live state
 * and the database, and checks what the coach answers from it. A test changes the frame, lets the
 * step see it by driving or ticking, and then asks; facts() publishes the current frame before it
 * gathers, so a change to the frame alone already reaches the answer, but not the recorded laps.
 * Fixed kinds of question go through answer_from_facts, free words about a topic through
 * answer_on_topic. Many expected numbers come from the three laps of drive_three_laps().
 */
#include "ai_coach/answers/session_facts.h"

#include "ai_coach/answers/spoken_answers.h"
#include "ai_coach/questions/electronics_request.h"
#include "ai_coach/questions/phrases.h"
#include "database/coaching/focus_outcomes.h"
#include "database/corners/corner_lists.h"
#include "database/corners/corner_performance.h"
#include "database/setups/issues.h"
#include "database/setups/snapshots.h"
#include "driving/driven_step.h"
#include "has_pattern.h"
#include "setups/issues/findings.h"
#include "telemetry/game_connection.h"

#include <gmock/gmock.h>

using namespace ai_coach;
using enum VoiceCommand::Kind;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Adds to the driven step what the answers need besides it: the last frame, the setup findings and
// the flag for a setup that could be loaded.
struct SessionFacts : DrivenStep {
    Snapshot<telemetry::LastFrame> last_frame;
    Snapshot<std::optional<setups::Findings>> findings;
    bool has_setup_to_load = false;
    // Built once per test, yet it has to follow later changes: the two lambdas read config and
    // has_setup_to_load at the time of the call, and tests set last_frame and findings after this
    // point.
    const FactSources sources{reader,     rows,     coaching_state,
                              last_frame, findings, [this] { return config; },
                              texts,      clock,    [this] { return has_setup_to_load; }};
    SessionFacts() {
        for (auto& [number, level] : config->coaching.levels) level.enabled = true;
    }

    // Publishes a copy of the frame first, so the summary reflects the frame as the test left it,
    // even when nothing was driven since. The result is empty when there is no session to tell of;
    // a failure while gathering throws from value() and fails the test.
    std::optional<SessionSummary> facts(const VoiceCommand& question = {}) {
        last_frame.set({std::make_shared<telemetry::TelemetryData>(frame)});
        return gather_facts(sources, question).value();
    }
    // Use this only where an answer is certain: a free question gets none from answer_from_facts,
    // and value() would then throw.
    std::string answer(const VoiceCommand& question) {
        return answer_from_facts(question, facts(question), texts).value();
    }
    // The words alone decide the topic here, as the kind is always free_form.
    std::string ask(const char* words) {
        const VoiceCommand question{.kind = free_form, .words = words};
        return answer_on_topic(question, facts(question), texts).value();
    }
    // Laps of 93.00, 90.03 and 90.64 seconds, so the second is the best and the third the last.
    // Fuel goes from 46.2 over 43.7 to 41.2 litres, which at 2.5 a lap leaves 16 full laps. Tests
    // that use these numbers break when the sectors or the litres change.
    void drive_three_laps() {
        frame.lap_number = 1;
        float litres = 46.2F;
        frame.fuel = litres;
        drive(5);
        for (const auto& sectors :
             {std::array{31'000, 31'000, 31'000}, {29'510, 30'110, 30'410}, {29'930, 30'220, 30'490}}) {
            // One tick on the new lap still carries the old fuel, so the drop falls inside laps 2
            // and 3 and not on the finish line. Lap 1 burns nothing.
            if (frame.lap_number > 1) {
                tick();
                frame.fuel = litres -= 2.5F;
            }
            drive_lap(sectors);
        }
        // Goes on into lap 4, which must then not be taken for the last lap.
        drive(2);
    }
};

TEST_F(SessionFacts, without_a_session_only_a_free_question_is_left_open) {
    // With no session, each of these kinds gets the same fixed sentence, while a free question
    // returns nothing and so stays open for another way of answering.
    for (const auto kind : {status, focus, why_slow, corner, fuel, tires, electronics})
        EXPECT_EQ(answer({kind}), texts.translate("session.none_active"));
    EXPECT_EQ(answer_from_facts({free_form}, facts(), texts), std::nullopt);
}

TEST_F(SessionFacts, the_last_lap_is_not_the_one_that_is_being_driven) {
    drive_three_laps();
    const SessionSummary session = facts().value();
    EXPECT_EQ(session.laps, 3);
    EXPECT_FLOAT_EQ(session.last_lap, 90.64F);
    EXPECT_FLOAT_EQ(session.personal_best, 90.03F);
    // The whole lap is 0.61s off the best, but the answer holds 0.42s: that is sector 1 alone,
    // 29.930 against 29.510, the largest of the three losses (0.42, 0.11 and 0.08).
    EXPECT_THAT(answer({status}), AllOf(HasSubstr("1:30.6"), HasSubstr("0.42s")));
    EXPECT_THAT(answer({fuel}), AllOf(HasSubstr("41.2"), HasSubstr("16")));
    EXPECT_THAT(session.time_of_day, HasPattern("^[01][0-9]:[0-5][0-9] [AP]M$"));
    frame.session.wetness = 0.8F;
    drive(1);
    EXPECT_THAT(answer({status}), HasSubstr("0.42s")) << "it was dry on that lap";
}

// One coach, one opinion: what he says before the corner, he also answers.
TEST_F(SessionFacts, the_focus_is_what_the_corner_coach_works_on) {
    drive_three_laps();
    EXPECT_EQ(answer({focus}), texts.translate("voice.no_weakness_yet"));
    const database::PracticeKey session{rows.session.get().value(), "Car", "spa"};
    // The loss context of the session has to exist before a loss is stored for it, so this comes
    // first and is asserted.
    ASSERT_TRUE(ensure_session_loss_context(*store.lock(), session));
    // Stores one loss of the kind that the corner coach ranks: three passes, two of them with this
    // cause in first place. The values fill the placeholders of the advice, so m = 20 becomes "20
    // meters".
    const auto lose = [&](std::int64_t corner, const char* cause, double seconds, const char* values) {
        ASSERT_TRUE(upsert_session_cause_loss(*store.lock(), session,
                                              {.segment = corner,
                                               .corner_name = fmt::format("Turn {}", corner),
                                               .cause_kind = cause,
                                               .measured_loss_s = seconds,
                                               .pass_count = 3,
                                               .ranked_first_count = 2,
                                               .action_args_json = values}));
    };
    lose(1, "loop.action.brake_later", 1, R"({"m": "20"})");
    // Corner 2 costs twice as much, but its cause has no advice that could be told, so the focus
    // must stay on corner 1.
    lose(2, "loop.action.no_such_thing", 2, "{}");
    EXPECT_THAT(answer({focus}), AllOf(HasSubstr("Turn 1"), HasSubstr("20 meters")));
    EXPECT_THAT(answer({why_slow}), HasSubstr("Turn 1"));
    EXPECT_THAT(answer({corner, 1}), AllOf(HasSubstr("Turn 1"), HasSubstr("20 meters")));
    // The master switch silences the coach's own remarks and not his answers. The category switch
    // below does count: with brake analysis off, the braking advice for corner 1 is no longer
    // offered.
    config->coaching.enabled = false;
    EXPECT_THAT(answer({focus}), HasSubstr("Turn 1")) << "the coach is silent, and he asks";

    config->coaching.levels["1"].categories["brake_analysis"] = false;
    // A different sentence from the one at the start: here a weakness is known, but it lies in a
    // topic that has been switched off.
    EXPECT_EQ(answer({focus}), texts.translate("voice.no_weakness_in_topics"));
    // At half a second this is the smallest of the three losses, and still it becomes the focus,
    // as corner 1 is filtered out by its category and corner 2 has no advice.
    lose(3, "loop.action.throttle_earlier", 0.5, R"({"m": "30"})");
    EXPECT_THAT(answer({focus}), HasSubstr("Turn 3")) << "the next thing that he wants to hear of";
}

TEST_F(SessionFacts, until_a_habit_shows_the_focus_is_the_last_session_s) {
    drive_three_laps();
    const std::string car = database::CarName{frame.car}.display_name();
    const database::PracticeKey last{rows.session.get().value(), car, "spa"};
    ASSERT_TRUE(ensure_session_loss_context(*store.lock(), last));
    // Two habits of the same kind, one worth 1.0 second and one worth 0.2. The small one matters
    // at the end of the test, where it must not move up once the large one is solved.
    for (const auto& [corner, seconds] : {std::pair(1, 1.0), {2, 0.2}})
        ASSERT_TRUE(upsert_session_cause_loss(*store.lock(), last,
                                              {.segment = corner,
                                               .corner_name = fmt::format("Turn {}", corner),
                                               .cause_kind = "loop.action.brake_later",
                                               .measured_loss_s = seconds,
                                               .pass_count = 3,
                                               .ranked_first_count = 2,
                                               .action_args_json = R"({"m": "20"})"}));
    // Ends the first session and connects again an hour later, so that a second session gets its
    // own id. The new one has a few seconds of driving and no losses of its own, which is what
    // makes the answer reach back.
    ASSERT_TRUE(step.finish_session());
    clock.advance(std::chrono::hours(1));
    step.connected(clock.now());
    frame = flying_lap();
    drive(5);
    const database::PracticeKey now{rows.session.get().value(), car, "spa"};
    ASSERT_NE(now.session_id, last.session_id);
    EXPECT_THAT(answer({focus}), AllOf(HasSubstr("Turn 1"), HasSubstr("20 meters")));
    // The loss was stored under the name "Turn 1". Once today's segments name corner 1, the answer
    // takes the name from them, matched by corner number.
    coaching_state.segments.set(std::vector<coaching::Segment>{{.name = "La Source", .corner_number = 1}});
    EXPECT_THAT(answer({focus}), AllOf(HasSubstr("La Source"), HasSubstr("20 meters"))) << "as today";
    // The outcome is booked on the new session but settles a loss of the old one, found by segment
    // and cause. Corner 2 with its 0.2 seconds is then not offered in its place.
    ASSERT_TRUE(insert_focus_outcome(
        *store.lock(),
        {.session = now, .segment = 1, .cause_kind = "loop.action.brake_later", .outcome = "fixed"}));
    EXPECT_EQ(answer({focus}), texts.translate("voice.no_weakness_yet"))
        << "he has put it right, and the rest was chance";
}

TEST_F(SessionFacts, a_question_about_the_car_gets_what_the_setup_engineer_knows) {
    using namespace setups;
    game = names::GameKind::ACC;
    drive(1);
    EXPECT_EQ(ask("What about my setup?"), "I haven't found anything to change on the setup yet.");
    // A setup that could be loaded is mentioned only while the car is in the pits. Out on track
    // the same question gets the usual answer, although the flag is set.
    has_setup_to_load = true;
    EXPECT_EQ(ask("What about my setup?"), "I haven't found anything to change on the setup yet.");
    frame.is_in_pit = true;
    EXPECT_EQ(ask("Which setup should I load?"), "Load the Corvex setup in the pits.");
    frame.is_in_pit = false;
    const SetupIssue brakes{.kind = SetupIssueKind::brake_ducts_too_restricted,
                            .severity = IssueSeverity::high,
                            .description = "The front brakes overheat.",
                            .recommendation = "Open the ducts.",
                            .action = increase(SetupParameter::BrakeDuctFront)},
        push{.kind = SetupIssueKind::low_speed_understeer,
             .severity = IssueSeverity::medium,
             .description = "The front pushes wide in slow corners.",
             .recommendation = "Soften the front bar.",
             .action = decrease(SetupParameter::FrontArb)};
    // The medium finding stands first in the list, yet the general question gets the one of high
    // severity. A question that names a symptom picks the finding of that kind instead, whatever
    // its rank.
    findings.set(Findings{.issues = {push, brakes}});
    EXPECT_EQ(ask("What about my setup?"), "The front brakes overheat. Open the ducts.");
    EXPECT_EQ(ask("Why does it understeer?"), "The front pushes wide in slow corners. Soften the front bar.");
    const std::int64_t session = rows.session.get().value();
    auto stored = build_setup_issue_row(push, session, 1);
    // With a stored row of this confidence and a snapshot of the session's setup, a setup file can
    // carry the change. The answer then promises the file and names the parameter and step, in
    // place of the advice to do it by hand.
    stored.confidence = 80;
    ASSERT_TRUE(insert_setup_issue(*store.lock(), stored));
    ASSERT_TRUE(insert_setup_snapshot(*store.lock(),
                                      {.car = "Car", .track = "spa", .session_id = std::to_string(session)}));
    EXPECT_EQ(ask("Why does it understeer?"),
              "The front pushes wide in slow corners. The next setup file may change this: front anti-roll "
              "bar minus 1.");
    // Loose means oversteer, and no finding speaks of it. The answer asks for more laps and does
    // not fall back on another finding.
    EXPECT_EQ(ask("Why is it so loose?"), "I don't see that in your data yet. Give me a few more laps.");
    // The findings also go into the summary for free questions, not just into the direct answers.
    EXPECT_THAT(facts({.kind = free_form})->vehicle_dynamics, HasSubstr("The front brakes overheat."));
}

TEST_F(SessionFacts, a_finding_is_told_in_the_language_that_he_has_chosen_since) {
    using namespace setups;
    game = names::GameKind::ACC;
    drive(1);
    const auto in = [&](const char* language, const char* key) { return texts.translate_in(language, key); };
    const char *const description = "setup.desc.corner_balance_understeer", *const advice =
                                                                                "setup.rec.arb_soften_front";
    // The finding holds finished English sentences and no translation keys. After the switch to
    // German both sentences must still come out in German, so stored text cannot simply be
    // repeated.
    findings.set(Findings{.issues = {{.kind = SetupIssueKind::low_speed_understeer,
                                      .description = in("en-us", description),
                                      .recommendation = in("en-us", advice)}}});
    texts.set_language("de");
    EXPECT_EQ(ask("Was soll ich am Setup ändern?"), in("de", description) + " " + in("de", advice));
}

TEST_F(SessionFacts, slides_that_were_seen_are_not_denied) {
    using namespace setups;
    game = names::GameKind::ACC;
    drive(1);
    const std::string nothing = "I haven't found anything to change on the setup yet.",
                      advice = "The front pushes wide in slow corners. Soften the front bar.";
    // The two differ in one point that the answers below turn on: push names a parameter to
    // change, everywhere has a description and no action.
    const SetupIssue push{.kind = SetupIssueKind::low_speed_understeer,
                          .description = "The front pushes wide in slow corners.",
                          .recommendation = "Soften the front bar.",
                          .action = decrease(SetupParameter::FrontArb)},
        everywhere{.kind = SetupIssueKind::oversteer, .description = "The rear slides everywhere."};

    // Both slides were seen, but nothing that can be changed here would help. For push the answer
    // names the parameter that is out of reach; for the other there is none to name, so the
    // description stands alone. The general question asks for something to change, and neither
    // offers that.
    findings.set(Findings{.issues = {everywhere}, .of_run = {.without_lever = {push, everywhere}}});
    EXPECT_EQ(ask("Why does it understeer?"),
              "The front pushes wide in slow corners. What would help can't be changed here: front anti-roll "
              "bar.");
    EXPECT_EQ(ask("Why is it so loose?"), "The rear slides everywhere.");
    EXPECT_EQ(ask("What about my setup?"), nothing);

    // Now the change is one for the garage. The symptom is confirmed without advice, since a setup
    // file already holds the change.
    findings.set(Findings{.of_run = {.for_garage = {push}}});
    EXPECT_EQ(ask("Why does it understeer?"), "The front pushes wide in slow corners.") << "a file has it";
    // Unlike the row in the earlier test, this one has no snapshot beside it and its confidence is
    // left as built, so no file is promised and the driver gets the advice to do it himself.
    ASSERT_TRUE(
        insert_setup_issue(*store.lock(), build_setup_issue_row(push, rows.session.get().value(), 1)));
    // The second round clears the findings altogether, as before any analysis today. The stored
    // row must then carry the answer by itself.
    for (const bool has_driven_today : {true, false}) {
        if (!has_driven_today) findings.set(std::nullopt);
        EXPECT_EQ(ask("Why does it understeer?"), advice) << "no file will come";
        EXPECT_EQ(ask("What about my setup?"), advice);
    }
    // With a fixed setup nothing can be changed, so the same stored advice is held back.
    frame.session.fixed_setup = true;
    EXPECT_EQ(ask("What about my setup?"), nothing);

    EXPECT_EQ(ask("Why is it so loose?"), "I don't see that in your data yet. Give me a few more laps.");
    // The same question gets another answer once the active game is one that gives no data for it:
    // more laps would not help, so none are asked for.
    reader.lock()->set_active_game("iracing");
    EXPECT_EQ(ask("Why is it so loose?"), "This game doesn't tell me that.");
}

TEST_F(SessionFacts, his_own_request_hides_no_advice) {
    using namespace setups;
    drive(1);
    const std::int64_t session = rows.session.get().value();
    const ElectronicsRequests requests{store, queue, texts};
    // The request is saved among the setup issues too, with the driver as its source. It is his
    // own wish and not a finding, so the general question must not hand it back to him as advice.
    requests.apply_voice_electronics({.tc = true, .up = true}, {session, 1, 0});
    EXPECT_EQ(ask("What about my setup?"), "I haven't found anything to change on the setup yet.");

    const auto store_finding = [&](const SetupIssue& issue) {
        ASSERT_TRUE(insert_setup_issue(*store.lock(), build_setup_issue_row(issue, session, 1)));
    };
    // A finding on another parameter is told in full, although the request was stored before it.
    store_finding({.kind = SetupIssueKind::low_speed_understeer,
                   .description = "The front pushes wide in slow corners.",
                   .recommendation = "Soften the front bar.",
                   .action = decrease(SetupParameter::FrontArb)});
    EXPECT_EQ(ask("What about my setup?"), "The front pushes wide in slow corners. Soften the front bar.");

    // This finding asks for the very change that the driver requested. The answer confirms the
    // request and adds the reason, and leaves out the recommendation, which would tell him to do
    // it once more. Two wordings of the confirmation are possible, hence the choice.
    store_finding({.kind = SetupIssueKind::excessive_wheelspin,
                   .description = "The rear wheels spin.",
                   .recommendation = "Try one level more.",
                   .action = increase(SetupParameter::TcLevel)});
    EXPECT_THAT(ask("What about my setup?"),
                testing::AnyOf("Traction control one step up. Noted. The rear wheels spin.",
                               "Noted, traction control one up. The rear wheels spin."));
}

TEST_F(SessionFacts, what_setup_files_have_changed_and_why) {
    using namespace setups;
    drive(1);
    EXPECT_EQ(ask("What did you change?"), "I have no changes on record for this setup.");
    // Records a change as if a setup file had carried it: the issue is inserted first and then
    // marked with the time, the setup and the values before and after. The lock is kept in db for
    // both statements, and the time comes from the database's clock, so advancing the clock
    // separates one batch of changes from the next.
    const auto apply = [&](SetupIssueKind kind, const char* label, float before, float after) {
        const auto db = store.lock();
        const auto row = insert_setup_issue(*db, {.session_id = rows.session.get().value(),
                                                  .issue_type = std::string(name_of(kind)),
                                                  .severity = "medium",
                                                  .affected_area = label})
                             .value();
        ASSERT_TRUE(db->run(R"sql(
            UPDATE setup_issues SET applied_at = ?2, applied_to_setup = 'practice_dry', applied_parameter = ?3,
                applied_before = ?4, applied_after = ?5 WHERE issue_id = ?1)sql",
                            row, db->now(), std::string(label), before, after));
    };
    apply(SetupIssueKind::high_speed_oversteer, "rear_wing", 5, 6);
    clock.advance(std::chrono::hours(24));
    apply(SetupIssueKind::low_speed_understeer, "arb_front", 4, 3);
    apply(SetupIssueKind::brake_ducts_too_restricted, "brake_duct_front", 2, 3);
    // Only the latest batch is told, newest change first. The wing was changed a day earlier and
    // is left out here, but a question that names it still finds it. Steps are told as
    // differences: 2 to 3 is plus 1, 4 to 3 is minus 1.
    EXPECT_EQ(
        ask("What did you change on the setup?"),
        "I changed this on the setup: front brake ducts plus 1, front anti-roll bar minus 1. The reason: "
        "Brake ducts too closed, Front pushes wide in slow corners.");
    EXPECT_EQ(ask("Why did you change the wing?"),
              "I changed this on the setup: rear wing plus 1. The reason: Rear loose in fast corners.");
    clock.advance(std::chrono::hours(24));
    apply(SetupIssueKind::front_arb_too_stiff, "arb_front", 3, 2);
    // Four rows, one for each wheel, must come out as a single item, and their shared reason is
    // named once.
    for (const char* wheel : {"pressure_fl", "pressure_fr", "pressure_rl", "pressure_rr"})
        apply(SetupIssueKind::pressure_too_low, wheel, 25, 25.5F);
    EXPECT_EQ(
        ask("What did you change?"),
        "I changed this on the setup: new tire pressures, front anti-roll bar minus 1. The reason: Tire "
        "pressure too low, Front anti-roll bar too stiff.");
    // The changes were made to the dry setup. In rain they do not belong to the setup in use, so
    // there is nothing on record for it.
    frame.session.rain_intensity = 3;
    drive(1);
    EXPECT_EQ(ask("What did you change?"), "I have no changes on record for this setup.") << "for the rain";
    frame.session.rain_intensity = 0;
    drive(1);
    // Only the anti-roll bar row of the last batch is marked as undone, with slower laps as the
    // reason, and that is enough for the whole answer to speak of the last changes as taken back.
    ASSERT_TRUE(store.lock()->run(R"sql(UPDATE setup_issues SET unachievable_at = 1,
        last_skip_reason = 'slower_at_matching_fuel' WHERE issue_type = 'front_arb_too_stiff')sql"));
    EXPECT_EQ(ask("What did you change?"), "You were slower with the last changes, so I've undone them.");
}

TEST_F(SessionFacts, a_share_of_the_tank_is_told_in_laps) {
    // The game gives neither litres nor tank size here, only the share that is left. Each lap uses
    // 0.04 of the tank, so after two laps 0.5 has become 0.42, and 0.42 / 0.04 = 10.5 is told as
    // 10 full laps.
    frame.fuel = frame.fuel_capacity = {};
    frame.share_of_tank = 0.5F;
    drive(1);
    // Before the first complete lap there is no use per lap to divide by.
    EXPECT_EQ(answer({fuel}), texts.translate("voice.no_lap_yet"));
    for (const std::int32_t last_sector_ms : {30'000, 29'500}) {
        drive_sector(0, 30'000);
        drive_sector(1, 30'000);
        // The share drops before the last sector, so that the use falls inside the lap it is
        // counted for.
        frame.share_of_tank = *frame.share_of_tank - 0.04F;
        drive_sector(2, last_sector_ms);
        cross_finish_line();
        drive(0.1);
    }
    EXPECT_THAT(answer({fuel}), HasSubstr("10 laps"));
}

TEST_F(SessionFacts, stay_when_the_session_is_over) {
    drive_three_laps();
    // The live session is gone, but the laps that were driven in it can still be asked about.
    rows.session.set(std::nullopt);
    EXPECT_THAT(answer({status}), HasSubstr("1:30.6"));
}

TEST_F(SessionFacts, what_the_game_does_not_tell_in_the_menus_is_no_no) {
    drive_three_laps();
    ASSERT_NE(facts()->damage, "");
    last_frame.set(telemetry::LastFrame{});
    // Calls gather_facts directly, because facts() would publish the frame again and undo the
    // empty one set above. Unknown penalty, damage and rain must stay empty, not turn into a
    // statement that there is none.
    const SessionSummary known = gather_facts(sources, {}).value().value();
    EXPECT_EQ(known.penalty + known.damage + known.rain, "");
    EXPECT_FALSE(known.to_go.is_untold);
}

TEST_F(SessionFacts, on_a_races_second_lap_there_is_only_the_first) {
    frame.session.session_type = telemetry::session_type::race;
    frame.lap_number = 1;
    drive(1);
    // The lap from the grid takes 93.0 seconds and is the only one so far, so there is no best to
    // compare it with.
    drive_lap({31'000, 31'000, 31'000});
    drive(2);
    EXPECT_THAT(answer({status}), AllOf(HasSubstr("1:33.0"), testing::Not(HasSubstr("best"))))
        << "from the grid";
    drive_lap({31'000, 31'000, 33'000});
    drive(2);
    // 95.0 against 93.0. From the second lap on, the lap from the grid does serve as the best.
    EXPECT_EQ(answer({status}), "1:35.0. That's 2.0s off your best of 1:33.0.") << "a spin";
    drive_lap({30'000, 30'000, 31'000});
    drive(2);
    // 91.0 beats that best by two seconds, so the difference is told against the best before this
    // lap.
    EXPECT_THAT(answer({status}), HasSubstr("2.00s"));
}

TEST_F(SessionFacts, of_a_race_the_last_lap_may_be_a_slow_one) {
    frame.session.session_type = telemetry::session_type::race;
    drive_three_laps();
    // A lap of 150 seconds. In a race it is reported as the last lap as it was; in practice the
    // answer goes back to the 90.64 before it. Changing the session type in the frame is enough
    // for the switch, with no lap driven in between.
    drive_lap({30'000, 30'000, 90'000});
    drive(2);
    EXPECT_EQ(answer({status}), "Your last lap was 2:30.0. Your best here is 1:30.0.");
    frame.session.session_type = telemetry::session_type::practice;
    EXPECT_THAT(answer({status}), HasSubstr("1:30.6")) << "one that shows his pace";
}

TEST_F(SessionFacts, of_a_race_that_a_team_mate_drives_on) {
    frame.session.session_type = telemetry::session_type::race;
    frame.session.total_race_laps = 30;
    frame.opponents.player_position = 5;
    frame.opponents.total_cars = 10;
    drive_three_laps();
    EXPECT_EQ(facts()->place.value().position, 5);
    EXPECT_THAT(facts()->race_strategy, HasSubstr("Pit window"));

    // From here on the player's car is driven by someone else: the game is in its menu while
    // position, lap and gaps keep moving. These must come from the live frame, while the laps he
    // drove himself stay as they are.
    frame.game_session_status = telemetry::GameSessionStatus::MenuOrInactive;
    frame.opponents.player_position = 3;
    frame.opponents.player_lap = 20;
    frame.opponents.gap_to_behind = 4.2F;
    drive(1);
    const SessionSummary now = facts().value();
    EXPECT_EQ(now.place.value().position, 3);
    EXPECT_EQ(now.place->behind, 4.2F);
    // The lap in progress counts: 30 - 20 + 1 = 11.
    EXPECT_EQ(now.to_go.laps, 11);
    EXPECT_THAT(now.race_strategy, testing::Not(HasSubstr("Pit window"))) << "of his own stint";
}

// He is 45 s behind the leader, who begins another lap before the time is up.
TEST_F(SessionFacts, of_a_race_by_time_that_a_team_mate_drives_on) {
    // At about 90 seconds a lap, half a lap behind is 45 seconds. The leader needs 0.4 of a lap,
    // 36 seconds, to finish lap 20, and with 60 left he starts lap 21. The player therefore has
    // the rest of lap 20 and lap 21 to go. Reckoned from his own car he would need 81 seconds for
    // this lap and would get 1.
    frame.session.session_type = telemetry::session_type::race;
    frame.session.time_remaining_ms = 3'000'000;
    drive_three_laps();
    frame.game_session_status = telemetry::GameSessionStatus::MenuOrInactive;
    frame.session.time_remaining_ms = 60'000;
    frame.normalized_position = 0.1F;
    frame.opponents.player_position = 5;
    frame.opponents.player_lap = 20;
    frame.opponents.opponents = {
        {.lap_number = 20, .lap_distance = 0.6F, .is_active = true, .race_position = 1}};
    drive(1);
    EXPECT_EQ(facts()->to_go.laps, 2);
}

// Nothing has been driven, so all that can be told comes from the frame: place, laps to go and the
// game's own fuel estimate of 4.4, cut to 4. Questions about his own laps or the car's electronics
// still have no answer.
TEST_F(SessionFacts, of_a_race_before_his_own_first_stint) {
    frame.session.session_type = telemetry::session_type::race;
    frame.session.total_race_laps = 30;
    frame.opponents.player_position = 3;
    frame.opponents.player_lap = 20;
    frame.fuel_estimated_laps = 4.4F;
    frame.game_session_status = telemetry::GameSessionStatus::MenuOrInactive;
    EXPECT_EQ(facts()->place.value().position, 3);
    EXPECT_EQ(facts()->to_go.laps, 11);
    EXPECT_THAT(answer({fuel}), HasSubstr("4 laps")) << "as the game reckons";
    EXPECT_EQ(answer({status}), texts.translate("voice.no_lap_yet"));
    EXPECT_EQ(answer({electronics}), texts.translate("session.none_active"));
}

TEST_F(SessionFacts, in_the_garage_know_that_he_was_beaten) {
    frame.session.session_type = telemetry::session_type::qualifying;
    frame.opponents.player_position = 1;
    drive_three_laps();
    frame.game_session_status = telemetry::GameSessionStatus::MenuOrInactive;
    // In qualifying his laps are done, yet others can still pass him, so the place must follow the
    // frame and not stay as it was when he stopped.
    frame.opponents.player_position = 2;
    drive(1);
    EXPECT_EQ(facts()->place.value().position, 2);
}

TEST_F(SessionFacts, pressures_are_told_when_they_are_asked_for) {
    frame.tyre_pressure = telemetry::Wheels{26.1F, 26.2F, 27.3F, 27.4F};
    drive_three_laps();
    // The question is matched from words and not built by hand, as its wording is what brings the
    // pressures into the answer.
    EXPECT_THAT(answer(match_voice_command("tire pressures?")), AllOf(HasSubstr("26.1"), HasSubstr("27.4")));
}

TEST_F(SessionFacts, a_new_best_is_held_against_the_one_before) {
    drive_three_laps();
    // 89.5 seconds replaces 90.03 as the best. Measured against itself the lap would show no
    // difference, so the answer uses the best before it: 90.03 - 89.5 = 0.53.
    drive_lap({29'500, 30'000, 30'000});
    drive(2);
    EXPECT_FLOAT_EQ(facts()->personal_best, 89.5F);
    EXPECT_THAT(answer({status}), AllOf(HasSubstr("1:29.5"), HasSubstr("0.53s")));
}

TEST_F(SessionFacts, the_corner_that_was_asked_about_is_looked_up) {
    drive_three_laps();
    // Entry, apex and exit speed, then the time in the corner.
    constexpr std::array best{125.F, 85.F, 141.F, 5.1F}, usual{120.F, 80.F, 140.F, 5.3F},
        missed{90.F, 60.F, 120.F, 7.F};
    const auto pass = [&](const std::array<float, 4>& driven) {
        const auto [entry, apex, exit, time] = driven;
        ASSERT_TRUE(insert_corner_performance(*store.lock(),
                                              {.track_name = facts()->track,
                                               .car_name = frame.car,
                                               .corner_number = 7,
                                               .entry_speed = entry,
                                               .apex_speed = apex,
                                               .exit_speed = exit,
                                               .time_in_corner = time},
                                              {}));
    };
    // One bad pass must not shift what counts as usual: the answer names 80 km/h at the apex
    // against 85 on the best pass, where a plain average of all five would be 77.
    for (const auto& driven : {best, usual, usual, usual, missed}) pass(driven);
    EXPECT_THAT(answer({corner, 7}), AllOf(HasSubstr("80 km/h"), HasSubstr("85 km/h")));
    // Corner 263 would become 7 if the number were cut to eight bits, and would then get the data
    // of the wrong corner.
    EXPECT_FALSE(facts({corner, 256 + 7})->corner);
    // The newest pass matches the best one, so the older and slower passes no longer count as
    // something to fix.
    pass(best);
    EXPECT_THAT(answer({corner, 7}), testing::Not(HasSubstr("km/h"))) << "he has just put it right";
}

TEST_F(SessionFacts, who_was_slower_into_a_corner_by_braking_earlier_did_not_brake_harder) {
    drive_three_laps();
    const auto pass = [&](std::uint8_t corner, float entry, float time, float brake_point) {
        ASSERT_TRUE(insert_corner_performance(*store.lock(),
                                              {.track_name = facts()->track,
                                               .car_name = frame.car,
                                               .corner_number = corner,
                                               .entry_speed = entry,
                                               .apex_speed = 74,
                                               .exit_speed = 176,
                                               .brake_point_distance = brake_point,
                                               .time_in_corner = time},
                                              {}));
    };
    // In both corners the quicker pass went in at 152 and the slower at 170, and 9 km/h is half of
    // that gap. In corner 1 the quicker pass also braked at 165 instead of 196, which by itself
    // explains the lower speed, so the figure must not be told. In corner 2 the points are 195 and
    // 196, and the speed difference is a real one.
    for (const auto& [corner, brake_point_of_best] : {std::pair<std::uint8_t, float>(1, 165), {2, 195}}) {
        pass(corner, 152, 9.2F, brake_point_of_best);
        pass(corner, 170, 9.7F, 196);
    }
    EXPECT_THAT(answer({corner, 1}), testing::Not(HasSubstr("9 km/h")));
    EXPECT_THAT(answer({corner, 2}), HasSubstr("9 km/h"));
}

// Who then brakes as late as on his best lap leaves the road.
TEST_F(SessionFacts, on_worn_tires_no_corner_is_to_be_taken_as_on_the_best_lap) {
    drive_three_laps();
    std::vector<coaching::Segment> corners;
    for (std::uint8_t number = 1; number <= 6; ++number)
        corners.push_back({.apex_m = number * 500.0, .corner_number = number});
    coaching_state.segments.set(corners);
    // The factor scales all three speeds and stretches the time, so 0.95 turns 6 seconds into 6.3.
    // The brake point is a distance along the lap, and a larger earlier_m moves it back from the
    // apex.
    const auto pass = [&](std::uint8_t corner, float speed, float earlier_m) {
        const auto apex_m = static_cast<float>(corner) * 500;
        ASSERT_TRUE(insert_corner_performance(*store.lock(),
                                              {.track_name = facts()->track,
                                               .car_name = frame.car,
                                               .corner_number = corner,
                                               .entry_speed = 170 * speed,
                                               .apex_speed = 100 * speed,
                                               .exit_speed = 150 * speed,
                                               .brake_point_distance = apex_m - 100 - earlier_m,
                                               .time_in_corner = 6 / speed},
                                              {}));
    };
    const auto is_fine = testing::AnyOf(HasSubstr("well"), HasSubstr("Nothing to fix"));
    // One best pass and then three rounds in which all six corners are 5 percent slower and braked
    // 10 earlier. A loss that is the same everywhere belongs to the tires, so corner 3 alone is
    // not to be criticised.
    for (const auto& [speed, earlier_m] : {std::pair(1.F, 0.F), {0.95F, 10.F}, {0.95F, 10.F}, {0.95F, 10.F}})
        for (std::uint8_t corner = 1; corner <= 6; ++corner) pass(corner, speed, earlier_m);
    EXPECT_THAT(answer({corner, 3}), is_fine);
    // Now corner 3 is 20 percent slower while the other five stay at 5, so it stands out from what
    // the tires explain and has to be named.
    for (int again = 0; again < 3; ++again) pass(3, 0.8F, 40);
    EXPECT_THAT(answer({corner, 3}), testing::Not(is_fine)) << "that is more than the tires take";
}

TEST_F(SessionFacts, every_analysis_has_its_say_after_three_laps) {
    for (auto& [number, level] : config->coaching.levels) level.enabled = true;
    std::vector<names::CornerDefinition> corners;
    // The distance around each apex is 80 either way, in unsigned numbers; an apex below 80 would
    // wrap around at the entry.
    for (const std::uint32_t apex : {360U, 1153U, 2482U, 3028U, 3240U})
        corners.push_back({.corner_number = static_cast<std::uint8_t>(corners.size() + 1),
                           .distance_entry = apex - 80,
                           .distance_apex = apex,
                           .distance_exit = apex + 80});
    // The corners are stored under the same track and game that are driven below, since the
    // analyses by corner need them.
    ASSERT_TRUE(save_learned_corners(*store.lock(), {{"spa"}, std::nullopt, "acc"}, corners, 7004));
    // The two mistakes sit at the apexes of the first and third corner above, which gives the
    // corner and gear analyses something to find. Moving those distances means moving these as
    // well.
    const simulator::Mistake slow{simulator::MistakeKind::too_slow, 360, 15, 3};
    const simulator::Mistake lugging{simulator::MistakeKind::wrong_gear, 2482, 3};
    const simulator::Drive race({.cars = 1, .habits = simulator::Habits{.mistakes = {slow, lugging}}});
    game = names::GameKind::ACC;
    phase.reset();
    // Takes frames 0.033 seconds apart from the simulated drive until lap 4 begins, so three laps
    // are complete. The frame is replaced as a whole each time, so settings made on it beforehand
    // would be lost.
    for (double time = 0; frame.lap_number < 4; time += 0.033) {
        frame = simulator::frame_of(race.at(time));
        tick();
    }
    drive(2);
    coaching_state.training_plan.set(
        driving::TrainingPlan{.focus = {{"trail_braking", "Do it."}, {"coasting"}}});
    const SessionSummary all = facts().value();
    // The lines are joined because the test asks whether each analysis speaks at all, not which
    // field holds its text.
    const std::string lines = all.technique + all.top_corners + all.vehicle_dynamics + all.consistency
                              + all.trend + all.training + all.race_strategy;
    for (const char* line : {"Trail braking: ", "Throttle: ", "Coasting: ", "Steering: ", "Gears: ", "T1 (+",
                             "Cornering grip: ", "ABS: ", "Tire balance: ", "Tire pressure window ",
                             "insufficient (+0.00s total)", "Focus on: Trail Braking, Coasting. Do it.",
                             "Pit window: ", "stint lap ", "L/lap"})
        EXPECT_THAT(lines, HasSubstr(line));
    EXPECT_TRUE(all.optimal_lap && all.fuel->laps && all.fuel->last_lap_burn);
    EXPECT_NE(all.tyres->temperature_word, "");
    EXPECT_GT(all.minutes, 6);
}

TEST_F(SessionFacts, a_repeated_request_adds_its_step_and_is_confirmed_again) {
    drive_three_laps();
    const ElectronicsRequests requests{store, queue, texts};
    // Clears the queue first, so the single waiting line is the confirmation of this very request.
    // The three seconds between requests keep them apart in time. Lap 4 is the one that
    // drive_three_laps() ends on.
    const auto ask_for_more = [&] {
        queue.lock()->clear();
        requests.apply_voice_electronics({.tc = true, .up = true}, {rows.session.get().value(), 4,
                                                                    seconds_between(connected, clock.now())});
        EXPECT_EQ(queue.lock()->lines_waiting(), 1U);
        clock.advance(std::chrono::seconds(3));
    };
    ask_for_more();
    ask_for_more();
    // Row 1 is the driver's request, as nothing else has been stored as an issue before it in this
    // test.
    ASSERT_TRUE(mark_issue_applied(*store.lock(), 1, {"in the car"}).value());
    ask_for_more();
    // The first two requests share one open row, whose amount grows to 2. Once that row is applied
    // it is closed, and the third request starts a new one at 1.
    EXPECT_THAT(
        all<std::string>("SELECT json_extract(action_json, '$.direction', '$.amount') FROM setup_issues "
                         "WHERE source = 'driver' ORDER BY issue_id"),
        ElementsAre(R"(["increase",2.0])", R"(["increase",1.0])"));
}

}
