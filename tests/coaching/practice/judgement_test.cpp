/*
 * Drives the judging of a corner with made-up passes and checks which focus it opens, what it says
 * about a pass and how a focus closes. Judging feeds a Way through the comparison, the ranking of
 * causes and judge_segment_pass, with a corner record and a history that carry over from pass to
 * pass. The Scatter test asks whether a fault stands out from the driver's usual spread. LoopWords
 * then turns causes into sentences in the built-in languages and looks for missing texts, unfilled
 * places and repeated wording.
 */
#include "coaching/practice/loop_lines.h"
#include "coaching/queue/coach.h"
#include "coaching/segments/passes.h"

#include <gmock/gmock.h>

#include <utility>

namespace coaching {
namespace {

using enum LoopAction;
using testing::ElementsAre;
using testing::IsEmpty;

// The two slower ways have one fault each, so a test can tell from the focus which pass chose it.
// Throttle at 340 m is 20 m behind the best pass, which has it at 320.
constexpr Way on_pace, early{.brake_m = 130, .seconds = 10.5},
    late_throttle{.throttle_m = 340, .seconds = 10.5};

// Googletest builds a new fixture for each test, so counts, focus and history start empty. Within
// a test they build up, and the order of the passes is part of what is tested.
struct Judging : testing::Test {
    ManualClock clock;
    CornerRecord corner{.segment = hairpin};
    FocusHistory history;
    bool every_corner = false;
    std::uint64_t lap = 0;
    std::vector<std::string> outcomes;

    // The key of its feedback. The line is heard while the focus is active.
    std::string pass(const Way& way) {
        // The steps keep the order of a real lap: what was heard on the way in is booked first,
        // then the pass is timed and ranked, then judged. A focus that this pass opens is
        // therefore first counted as told on the next one.
        const SegmentResult result = compared(way);
        const OpenPass open{.lap_epoch = ++lap, .loop_was_active = true};
        if (corner.active) {
            // A line counts as heard when the focus was active before the pass. A test that sets
            // active to false by hand thus plays a line that was not spoken.
            corner.focus->heard_laps[lap] = 0;
            ++corner.times_told[corner.focus->advice()];
            corner.focus->open_windows.push_back({.start_lap = lap,
                                                  .before_times = corner.valid_times(),
                                                  .noise_s = 0.05,
                                                  .reference_points = result.reference->boundaries});
        }
        // The window above took its before_times ahead of this call, so the pass under judgement
        // is not among the times it is measured against.
        corner.note_timed_pass(way.seconds);
        corner.ranked_causes = rank_causes(result, {}, {});
        keep_last(3, corner.causes_lately, advice_of(corner.ranked_causes));
        const Judgement judgement =
            judge_segment_pass(corner, {open, result, {}, {}, every_corner}, history, clock);
        // The baseline takes the pass in after the judgement. Were it added sooner, a slow pass
        // would be compared with a baseline that already holds it.
        keep_last(3, corner.baseline, way.seconds);
        for (const auto& [focus, outcome] : judgement.closed)
            outcomes.push_back(outcome_row(focus, outcome, clock).outcome);
        // Cuts off "loop.feedback.", which is 14 characters long, so that "loop.feedback.better"
        // becomes "better". No feedback gives an empty string.
        return judgement.feedback ? judgement.feedback->key.substr(14) : "";
    }
    void passes(int count, const Way& way) {
        while (count-- > 0) pass(way);
    }
};

// Against three passes of 10.5, a time of 10.41 gains 0.09 and stays unmentioned, while 10.8 is
// clearly slower and is told with its fault. The pass of 12 s is far worse still, but the focus
// had closed before it, so it reopens the focus without a word.
TEST_F(Judging, a_change_is_told_from_a_whole_tenth_and_only_behind_the_line) {
    passes(3, early);
    EXPECT_EQ(pass({.brake_m = 130, .seconds = 10.41}), "");
    EXPECT_EQ(pass({.brake_m = 130, .seconds = 10.8}), "worse_brake_early");
    EXPECT_EQ(pass(on_pace), "better");
    EXPECT_FALSE(corner.active);
    EXPECT_EQ(pass({.brake_m = 130, .seconds = 12}), "");
    EXPECT_TRUE(corner.active);
}

// The first pass opens the focus, so five passes make four hearings and nothing closes yet. Two
// passes later it has ended with no_gain, and the empty focus shows that the same fault does not
// open it again at once.
TEST_F(Judging, five_passes_without_a_new_best_bar_the_cause) {
    passes(5, early);
    EXPECT_THAT(outcomes, IsEmpty());
    passes(2, early);
    EXPECT_THAT(outcomes, ElementsAre("no_gain"));
    EXPECT_FALSE(corner.focus);
}

// The count of tellings outlasts a short cure: after two right passes and one early one it still
// stands at 4. Seven right passes wipe it out, so the next early pass opens the focus with a fresh
// allowance, which seven more early passes use up.
TEST_F(Judging, a_mistake_that_was_put_right_and_is_made_again_is_told_anew) {
    constexpr Way right{.seconds = 10.1};
    passes(4, early);
    passes(2, right);
    pass(early);
    EXPECT_EQ(corner.times_told[{brake_later}], 4) << "two passes are no cure";
    passes(7, right);
    EXPECT_FALSE(corner.active);
    pass(early);
    EXPECT_TRUE(corner.active);
    EXPECT_FALSE(corner.has_heard_enough({brake_later}));
    passes(7, early);
    EXPECT_FALSE(corner.active) << "no more often than the first time";
}

// Some cannot do it, and some do not want to.
TEST_F(Judging, a_fault_that_costs_nothing_is_told_five_times) {
    // The cause is set by hand over a pass on pace, so no time is lost and the number of tellings
    // alone can end the focus.
    const SegmentCause coasts{.advice = {no_coast}};
    const auto coast = [&] {
        if (corner.active) ++corner.times_told[coasts.advice];
        corner.ranked_causes = {coasts};
        const OpenPass open{.lap_epoch = lap, .loop_was_active = true};
        (void)judge_segment_pass(corner, {open, compared(on_pace), {}, {coasts.advice}, false}, history,
                                 clock);
    };
    // This first call opens the focus with nothing told. Each round of the loop then finds it
    // active and books one telling, which makes five.
    coast();
    for (int told = 0; told < 5; ++told) {
        EXPECT_TRUE(corner.active) << told;
        coast();
    }
    coast();
    EXPECT_FALSE(corner.active);
}

// A slow pass without a fault leaves the focus where it is; one with a different cause replaces
// it. The value 20 is the 340 m of the pass less the 320 m of the best one.
TEST_F(Judging, a_focus_yields_only_to_another_cause) {
    pass(early);
    pass({.seconds = 10.5});
    EXPECT_THAT(outcomes, IsEmpty());
    pass(late_throttle);
    EXPECT_THAT(outcomes, ElementsAre("yielded"));
    EXPECT_EQ(corner.focus.value().advice(), Advice{throttle_earlier});
    EXPECT_EQ(corner.focus->values, (NamedValues{{"m", "20"}}));
    // The old cause does not win its place back, because brake_later was already counted in
    // times_told while its focus was active.
    pass(early);
    EXPECT_EQ(corner.focus.value().advice(), Advice{throttle_earlier}) << "he has been told";
}

// Few make a mistake on every lap.
TEST_F(Judging, a_focus_of_which_he_was_never_told_comes_back) {
    pass(early);
    // With active off before the next pass, pass() books no hearing for brake_later. That is the
    // difference from the test above, and the reason why this cause may return.
    corner.active = false;  // there was no room for its line
    pass(late_throttle);
    EXPECT_EQ(corner.focus.value().advice(), Advice{throttle_earlier});
    pass(early);
    EXPECT_EQ(corner.focus.value().advice(), Advice{brake_later});
}

TEST_F(Judging, a_gear_is_named_five_times_to_a_driver_who_stays_in_his_own) {
    int named = 0;
    for (double seconds = 12; seconds > 11; seconds -= 0.1) {  // he gets faster all the same
        // Read before the pass, at the same moment at which pass() books a telling, since the pass
        // itself may open or close the focus. The falling times show that getting faster does not
        // extend the limit.
        named += corner.active;
        pass({.gear = 3, .seconds = seconds});
    }
    EXPECT_EQ(named, 5);
}

// A lowest speed of 60 asks for 20 more, which puts the model at about 80. From 40 the gap would
// be about 40, and the advice stops at 25.
TEST_F(Judging, nobody_is_told_to_be_more_than_25_kmh_faster_at_once) {
    const auto told_kmh = [&](float lowest_kmh) {
        // A fresh record for each speed, so that the focus and the tellings of the first do not
        // decide the second.
        corner = {.segment = hairpin};
        pass({.pedal = 1, .lowest_kmh = lowest_kmh, .seconds = 11});
        return corner.focus.value().values;
    };
    EXPECT_EQ(told_kmh(60), (NamedValues{{"kmh", "20"}}));
    EXPECT_EQ(told_kmh(40), (NamedValues{{"kmh", "25"}}));
}

// Seven early passes would otherwise end in no_gain, and the good ones behind them would close the
// focus as well. With every_corner set, neither happens.
TEST_F(Judging, with_every_corner_coached_no_focus_ends_by_itself) {
    every_corner = true;
    passes(7, early);
    passes(4, on_pace);
    EXPECT_THAT(outcomes, IsEmpty());
}

TEST_F(Judging, who_does_from_the_first_lap_on_what_last_time_lacked_is_told_so_once) {
    // Sets the corner up as it stands when a lesson is brought along: the focus comes from
    // history, is already active, and two entries of brake_later stand in for earlier passes.
    const auto begin_evening = [&] {
        corner = {.segment = hairpin};
        corner.focus = open_focus({.advice = {brake_later}, .delta = true}, 0.5, 1, clock);
        corner.focus->from_history = corner.active = true;
        corner.causes_lately.assign(2, {{brake_later}});
    };
    begin_evening();
    EXPECT_EQ(pass(on_pace), "");
    // The pass of 10.1 earns no word, but it does not spoil the praise either, which comes with
    // the next pass on pace and is not repeated after that.
    EXPECT_EQ(pass({.seconds = 10.1}), "") << "nothing is wrong with it, but it is no model either";
    EXPECT_EQ(pass(on_pace), "fixed");
    EXPECT_THAT(outcomes, ElementsAre("fixed"));
    EXPECT_EQ(pass(on_pace), "");

    begin_evening();
    // The same three passes that earned "fixed" above earn nothing here, because the first pass of
    // the evening showed the fault again.
    for (const Way& way : {early, on_pace, Way{.seconds = 10.1}, on_pace}) EXPECT_EQ(pass(way), "");
}

TEST_F(Judging, advice_that_failed_in_two_sessions_comes_last) {
    constexpr Way both{.brake_m = 130, .throttle_m = 340, .seconds = 10.5};
    // Only the corner is renewed between calls; the history keeps every outcome credited so far.
    // The way has two faults, so that there is another cause to choose once brake_later falls
    // behind.
    const auto chosen_after = [&](const std::string& outcome, std::uint32_t tries, std::int64_t session) {
        history.credit_focus_outcome({"loop.action.brake_later", outcome, tries, session});
        corner = {.segment = hairpin};
        pass(both);
        return corner.focus.value().advice().action;
    };
    // One failed session changes nothing, nor does a "fixed" in the second. When the second
    // session also brings a "censored", throttle_earlier goes first, and a "worked" in the third
    // puts brake_later back in front.
    EXPECT_EQ(chosen_after("no_gain", 3, 1), brake_later);
    EXPECT_EQ(chosen_after("fixed", 3, 2), brake_later);
    EXPECT_EQ(chosen_after("censored", 1, 2), throttle_earlier);
    EXPECT_EQ(chosen_after("worked", 0, 3), brake_later);
}

TEST(Scatter, what_differs_no_more_than_one_pass_from_the_next_is_no_advice) {
    Scatter scatter;
    // Holds the address of scatter, not a copy. The resets further down assign to the same object,
    // so this list stays valid and sees the emptied one.
    std::vector<const Scatter*> everywhere{&scatter};
    const auto is_advice = [&](double throttle_m) {  // the best pass: 320
        const SegmentResult pass = compared({.throttle_m = throttle_m, .seconds = 10.5});
        const auto causes = rank_causes(pass, {}, {});
        const bool is_news = !causes.empty() && !scatter.explains(causes.front(), everywhere);
        // Added after the question, so that a pass is judged by those before it and cannot explain
        // itself.
        scatter.add(cause_evidence(pass));
        return is_news;
    };
    EXPECT_TRUE(is_advice(326)) << "nobody knows him yet";
    // After these passes 327 lies within what he does anyway, while 345 is far outside it.
    for (const double throttle_m : {322, 327, 323, 328}) (void)is_advice(throttle_m);
    EXPECT_FALSE(is_advice(327));
    EXPECT_TRUE(is_advice(345));
    EXPECT_TRUE(is_advice(343)) << "a mistake stays one when it comes again";
    EXPECT_TRUE(is_advice(346));

    scatter = {};
    // The factor 3 mixes the order: the passes run 325, 340, 330, 345, 335 and round again, six
    // times. Within such a spread 340 is nothing special.
    for (int pass = 0; pass < 30; ++pass) (void)is_advice(325 + 5 * (3 * pass % 5));
    EXPECT_FALSE(is_advice(340));
    // Fifteen passes at 339 and 341 outweigh the wide ones before them, so the same 340 becomes
    // advice.
    for (int pass = 0; pass < 15; ++pass) (void)is_advice(pass % 2 == 0 ? 339 : 341);
    EXPECT_TRUE(is_advice(340)) << "he has become steady";

    scatter = {};
    for (const double throttle_m : {345, 321, 347, 345, 346}) (void)is_advice(throttle_m);
    EXPECT_TRUE(is_advice(345)) << "one good pass is no scatter";

    scatter = {};
    // Gives 321, 346, 345, 322, 345, 346 and so on: one good lap in three. The frequent 345 must
    // remain a mistake, although the good laps make the whole range look wide.
    for (int pass = 0; pass < 12; ++pass) (void)is_advice((pass % 3 == 0 ? 321 : 345) + pass % 2);
    EXPECT_TRUE(is_advice(344)) << "a mistake on two laps of three is no scatter";
    EXPECT_FALSE(is_advice(322));

    scatter = {};
    for (const double throttle_m : {322, 327, 323, 328, 324, 329}) (void)is_advice(throttle_m);
    // Moves the record to another corner and leaves this one empty. The first check of the test
    // called 326 advice for an unknown driver; here the spread from elsewhere already explains it.
    const Scatter elsewhere = std::exchange(scatter, {});
    everywhere.push_back(&elsewhere);
    EXPECT_FALSE(is_advice(326)) << "he is no steadier in the other corners";
    EXPECT_TRUE(is_advice(350));
}

// Two steps of this gearbox make one whole gear: 8 to 7 is half a gear and is refused, 8 to 6 is a
// real change. The call rewrites the values in place, so 6 becomes 3.
TEST(LoopLines, a_gear_that_a_truck_calls_the_same_is_no_advice) {
    const Gearbox truck{names::GameKind::RaceRoom, "Racing Truck"};
    NamedValues half_a_gear{{"gear", "7"}, {"loop_gear_from", "8"}},
        a_whole{{"gear", "6"}, {"loop_gear_from", "8"}};
    EXPECT_FALSE(normalize_line_gears(half_a_gear, truck));
    EXPECT_TRUE(normalize_line_gears(a_whole, truck));
    EXPECT_EQ(a_whole[0].value, "3");
}

// ---- words ------------------------------------------------------------------------------------------------

struct LoopWords : testing::Test, Coach {
    // A straight line of 5000 m in 100 s, which is 50 m/s. A window of 2000 m then leaves 40 s for
    // speaking, 330 m leaves 6.6 s and 200 m leaves 4 s.
    std::shared_ptr<const ReferenceTimes> times =
        std::make_shared<const ReferenceTimes>(ReferenceTimes{{{0, 0}, {5000, 100}}, 5000});

    CoachingMessage instruction(LoopAction action, NamedValues values, std::optional<int> gear,
                                double window_m = 2000) {
        CoachingMessage line =
            new_loop_line(loop_key("practice", action), std::move(values), "loop_action", 1, "Hairpin");
        line.segment_loop = {.target = ApproachTarget{times, 0, 1, {0, 0}, {0, window_m}}, .gear_call = gear};
        return line;
    }
    std::string prepared(const CoachingMessage& line) {
        // The empty round clears out what the previous call prepared, so the text returned belongs
        // to this line. If nothing was prepared the result is empty, which the tests would notice.
        queue.prepare_approach_lines({});
        queue.prepare_approach_lines({line});
        return queue.prepared_lines().empty() ? "" : queue.prepared_lines()[0].line.text;
    }
};

TEST_F(LoopWords, every_line_is_whole_in_every_language) {
    const SegmentResult all_wrong = compared({130, 290, 340, 1, 70, 0.1F, 3, 6000, 2, 11});
    for (const auto& [language, catalogue] : built_in_texts()) {
        texts.set_language(language);
        for (std::size_t number = 0; number < loop_actions; ++number) {
            // The pass has every fault at once, and the first cause is borrowed for each action in
            // turn by swapping its advice. An action without a side must get none.
            SegmentCause cause = rule_causes(all_wrong).front();
            const auto action = static_cast<LoopAction>(number);
            cause.advice = {action, has_side(action) ? std::optional(LineSide::left) : std::nullopt};
            NamedValues values = build_corner_focus_items(cause).value();
            const std::string text = prepared(instruction(action, values, 3));
            EXPECT_THAT(text, testing::StartsWith("Hairpin")) << language;
            EXPECT_EQ(text.find("Hairpin", 1), std::string::npos) << text;
            // A brace is a place that was not filled, an underscore a raw key that came through
            // instead of words.
            EXPECT_EQ(text.find_first_of("{_"), std::string::npos) << text;

            std::vector<std::string> keys{"loop.straight.next_time", "loop.briefing.first",
                                          "loop.briefing.second",    "loop.feedback.better",
                                          "loop.feedback.fixed",     "loop.feedback.held"};
            for (const char* form : {"action", "practice", "feel", "why"})
                keys.push_back(loop_key(form, action));
            // This form is optional, so it is checked where the language has it. The keys above
            // are required.
            if (catalogue.contains(loop_key("why_good", action)))
                keys.push_back(loop_key("why_good", action));
            if (!row_of(action).worse.empty())
                keys.push_back("loop.feedback." + std::string(row_of(action).worse));
            values.insert(values.end(), {{"corner", "Hairpin"}, {"gain", "x"}});
            for (const std::string& key : keys) {
                // ASSERT ends the test here, because at() in the next line would throw for a
                // missing key.
                ASSERT_TRUE(catalogue.contains(key)) << language << ' ' << key;
                for (std::size_t variant = 0; variant < catalogue.at(key).size(); ++variant)
                    EXPECT_EQ(texts.pick_variant(language, key, variant, values).find('{'), std::string::npos)
                        << language << ' ' << key;
            }
        }
    }
}

// The rules have sentences of their own for some causes.
TEST_F(LoopWords, every_rule_has_its_words) {
    for (const auto& [language, catalogue] : built_in_texts()) {
        texts.set_language(language);
        for (const Way& way : {early, late_throttle, Way{.brake_m = 170}, Way{.release_m = 290},
                               Way{.brake_m = 130, .lowest_kmh = 70}, Way{.pedal = 1, .lowest_kmh = 70},
                               Way{.gear = 3}, Way{.upshift_rpm = 6000}, Way{.right_m = 2}})
            for (const SegmentCause& cause : rule_causes(compared(way))) {
                // A way can yield more than one cause, and each needs its own sentence, found
                // through the name in its feedback field.
                const SegmentResult result = compared(way);
                const OpenPass open;
                const auto line = build_loop_feedback_line({std::string(cause.feedback), cause},
                                                           {open, result}, "loop_feedback", texts, {});
                ASSERT_TRUE(line) << cause.feedback;
                ASSERT_TRUE(catalogue.contains(line->key)) << language << ' ' << line->key;
                EXPECT_EQ(texts.translate(line->key, line->values).find_first_of("{_"), std::string::npos)
                    << language << ' ' << line->key;
            }
    }
}

TEST_F(LoopWords, a_short_straight_costs_first_the_gear_and_then_the_feeling) {
    // Counts full stops as sentences. The 6.6 s of the middle window leave room for two, the 4 s
    // of the last for the instruction alone.
    const auto sentences = [&](double window_m) {
        return std::ranges::count(prepared(instruction(brake_later, {{"m", "20"}}, 3, window_m)), '.');
    };
    EXPECT_EQ(sentences(2000), 3);
    EXPECT_EQ(sentences(330), 2);
    EXPECT_EQ(sentences(200), 1);
}

TEST_F(LoopWords, a_corner_never_gets_the_same_words_twice_running) {
    const CoachingMessage line = instruction(no_coast, {}, std::nullopt, 200);
    for (int lap = 0; lap < 20; ++lap) {
        const std::string text = prepared(line);
        // Preparing a line does not speak it, so the test writes the text into the memory of
        // corner 1 itself. The exchange hands back the previous lap's text for the comparison and
        // stores the new one.
        EXPECT_NE(text, std::exchange(queue.segment_loop.memory.last_text[1], text));
        EXPECT_NE(text, "");
    }
}

}
}
