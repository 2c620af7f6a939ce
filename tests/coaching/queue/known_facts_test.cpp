/*
 * Checks when a line is still news to a driver who has already heard others. Most tests tell
 * KnownFacts one or more lines and then measure, second by second, how long another line stays
 * held back. The last two go through the built-in English texts instead, to keep their keys and
 * placeholders in step with the table that says what each line tells.
 */
#include "coaching/queue/known_facts.h"

#include "base/texts.h"

#include <gtest/gtest.h>

#include <initializer_list>
#include <set>

namespace coaching {

namespace {

// Only key and values are set, as the words themselves play no part in these tests.
CoachingMessage line(std::string_view key, NamedValues values = {}) {
    return {.key = std::string(key), .values = std::move(values)};
}

// Seconds for which the line is no news, or not to be said, to who has heard the others; each told 0.1 s
// after the one before it.
int known_for_s(const CoachingMessage& line, std::initializer_list<CoachingMessage> told) {
    KnownFacts facts;
    double now = 100;
    for (const CoachingMessage& other : told) facts.tell(other, now += 0.1);
    // Asks at whole seconds after the last telling. A result of 120 means held back at 0 to 119 s
    // and let through at 120 s, while 0 means news at once. The loop ends only because what was
    // told is forgotten in time.
    int seconds = 0;
    while (facts.is_told_or_ruled_out(line, now + seconds)) ++seconds;
    return seconds;
}

TEST(KnownFacts, what_another_line_has_told_is_no_news_for_a_while) {
    struct Case {
        std::string_view told, then;
        int seconds;
    };
    // Each row is told first, asked second, then the seconds of silence. What is held back depends
    // on the pair and not on the first line alone: pitwin.open silences fuel.marginal for 900 s
    // but pitwin.critical not at all. A line does not silence its own repetition here, as the row
    // with gap.ahead_stable twice shows.
    constexpr Case cases[] = {
        {"gapmgmt.close_push", "gap.ahead_stable", 120},
        {"warmup.trans_ready_race", "tire.optimal", 300},
        {"incident.offtrack", "recovery.offtrack_first", 30},
        {"position.podium_final_defend", "def.critical_reminder", 30},
        {"loop.practice.brake_later", "weakness.coaching", 300},
        {"sector.recurring_loss", "lap.weakest_sector", 20},
        {"pitwin.mandatory_last_lap", "radio.pit_call", 60},
        {"pitwin.open", "fuel.marginal", 900},
        {"compound.mismatch_wet", "conditions.enter_wet", 120},
        {"weather.dry_track_on_wets_pit_now", "trackcond.trans_drying", 600},
        // He is sent after the same car, or hears the same number of laps, twice in a breath.
        {"trackpos.worth_gap_chase", "position.points_final_attack", 10},
        {"trackpos.worth_podium", "position.podium_final_attack", 10},
        {"gap.behind_closing", "gapmgmt.maintain_both", 10},
        {"gapmgmt.close_push", "radio.gap_ahead", 10},
        {"radio.gap_ahead", "gap.ahead_stable", 120},
        // Who is to do one thing is not asked for another.
        {"position.points_mid_attack", "trackpos.marginal_points", 90},
        {"trackpos.marginal_points", "position.points_mid_attack", 90},
        {"recovery.impact_first", "mental.flow", 120},
        {"racepace.trend_declining", "mental.flow", 120},
        {"loop.practice.line_tighter_apex", "apex_hit.summary_high", 300},
        {"pitwin.critical", "fuel.impossible_now", 120},
        {"pressure.loss_high", "gapmgmt.close_push", 150},
        {"compound.mismatch_wet", "trackpos.worth_podium", 150},
        // News
        {"pressure.loss_high", "radio.position_lost", 0},
        {"trackcond.trans_cleaning", "trackcond.trans_drying", 0},
        {"position.podium_mid_attack", "position.podium_final_defend", 0},
        {"pitwin.open", "pitwin.critical", 0},
        {"fuel.impossible_splash", "fuel.impossible_now", 0},
        {"recovery.impact_first", "recovery.impact_repeat", 0},
        {"flow.enter", "flow.deep", 0},
        {"gap.behind_very_close", "def.trans_critical", 0},
        {"gap.ahead_stable", "gap.ahead_stable", 0},
        {"gap.ahead_stable", "gap.leader_closing", 0},
        {"gap.ahead_stable", "weather.rain_start_light", 0},
    };
    for (const auto& [told, then, seconds] : cases)
        EXPECT_EQ(known_for_s(line(then), {line(told)}), seconds) << told << ", then " << then;
}

TEST(KnownFacts, worse_figures_are_news) {
    const auto gap = [](std::string_view key, float s) {
        return line(key, {{"gap", Figure::rounded(s, 1)}});
    };
    // A gap of 0.4 s is news after one of 3 s, but not after one of 0.8 s, so a smaller figure
    // alone is not enough: it has to be clearly worse.
    const CoachingMessage clear = gap("def.trans_clear", 3), close = gap("gap.behind_very_close", 0.4F);
    EXPECT_EQ(known_for_s(close, {clear}), 0);
    EXPECT_EQ(known_for_s(close, {gap("def.closing", 0.8F)}), 120);
    EXPECT_EQ(known_for_s(close, {gap("def.closing", 0.8F), clear}), 0) << "the last one counts";

    // First place is news to someone who was told third, while third place told in other words is
    // not.
    const auto podium = line("radio.position_gained", {{"pos", 3}});
    EXPECT_EQ(known_for_s(line("position.took_lead", {{"pos", 1}}), {podium}), 0);
    EXPECT_GT(known_for_s(line("position.podium", {{"pos", 3}}), {podium}), 0);

    // Laps are judged more strictly than gaps: 2 after 3 is news at once, though 0.4 s after 0.8 s
    // was not.
    const auto laps = [](std::string_view key, int count) { return line(key, {{"laps", count}}); };
    const CoachingMessage three = laps("trackpos.protect_points", 3);
    EXPECT_GT(known_for_s(laps("position.points_final_hold", 3), {three}), 0);
    EXPECT_EQ(known_for_s(laps("position.points_final_hold", 2), {three}), 0);
}

TEST(KnownFacts, several_lines_tell_what_one_would) {
    // This line speaks of the car ahead and the car behind. With only the one ahead told, it is
    // held back for 10 s; once both are told, for the full 120 s, counted from the second telling.
    const CoachingMessage both = line("gapmgmt.maintain_both");
    EXPECT_EQ(known_for_s(both, {line("gap.ahead_closing")}), 10);
    EXPECT_EQ(known_for_s(both, {line("gap.ahead_closing"), line("gap.behind_closing")}), 120);
}

TEST(KnownFacts, another_car_is_news) {
    KnownFacts facts;
    facts.tell(line("gap.ahead_stable"), 100);
    EXPECT_TRUE(facts.is_told_or_ruled_out(line("gap.ahead_very_close"), 101));
    // Facts are forgotten one by one: dropping the car behind must leave what is known of the car
    // ahead, and only the second call makes the line news again.
    facts.forget(Fact::car_behind);
    EXPECT_TRUE(facts.is_told_or_ruled_out(line("gap.ahead_very_close"), 101));
    facts.forget(Fact::car_ahead);
    EXPECT_FALSE(facts.is_told_or_ruled_out(line("gap.ahead_very_close"), 101));
}

// Without its figure, a car that has come nearer is no news.
TEST(KnownFacts, a_text_names_the_figure_of_what_it_tells) {
    const std::set<std::string_view> need_none{"pitwin.open", "position.took_lead"};
    const TextCatalogs texts = built_in_texts();
    for (const auto& [key, wordings] : texts.at(std::string(Texts::english))) {
        // Such keys give the number as a word, so their wordings need no placeholder.
        const bool says_it_in_words = key.ends_with("_one") || key.ends_with("_none");
        if (!what_it_says(key) || need_none.contains(key) || says_it_in_words) continue;
        for (const std::string& wording : wordings) {
            NamedValues values;
            // Collects the name inside each pair of braces and gives it the value 1. The step past
            // the brace just found keeps the search from finding it again.
            for (std::size_t at = 0; (at = wording.find('{', at)) != wording.npos; ++at)
                values.push_back({wording.substr(at + 1, wording.find('}', at) - at - 1), 1});
            const Told told(line(key, values), 0);
            // Index i in figures belongs to the fact with bit 1 << i, so the facts that have a
            // figure must be the lowest bits of Fact. For each of them, the wording has to carry
            // the figure or the key must not tell that fact.
            for (std::size_t i = 0; i < facts_with_figure; ++i)
                EXPECT_TRUE(told.figures[i] || !tells(key, static_cast<Fact>(1U << i)))
                    << key << ": " << wording;
        }
    }
}

// A row for a text that nobody has
TEST(KnownFacts, each_row_is_about_a_text) {
    const TextCatalogs texts = built_in_texts();
    std::set<const Says*> found;
    // Keys without a row add a null pointer here, which matches no row below.
    for (const auto& [key, wordings] : texts.at(std::string(Texts::english))) found.insert(what_it_says(key));
    // Rows are compared by address, so the loop must take them by reference; a copy would never be
    // found. A row also fails when every key it was meant for leads to another row.
    for (const Says& row : says_table()) EXPECT_TRUE(found.contains(&row)) << row.line;
}

}

}
