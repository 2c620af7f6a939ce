/*
 * Checks how a table of analyses is run: which rows get their turn on a tick, which are stopped by
 * their gate, how they are reset and what becomes of their lines. The rows come from row() and
 * write the ticks they are asked on into shared globals, which the tests then compare. Lines go
 * from an analysis into Lines and from there to the message queue, which may refuse them. Two
 * small tests at the end cover the throttle by priority and the cooldown clock.
 */
#include "driving/step/analyses.h"

#include "base/log.h"
#include "driving/step/cooldown.h"
#include "driving/tick_maker.h"

#include <gtest/gtest.h>

#include <array>
#include <map>

using namespace driving;

namespace {

// What the rows of a test were asked, by name.
std::map<std::string, std::vector<std::uint32_t>> asked;
// Stands for a held lock: while it is true, the new_session of a row reports that it could not
// reset.
bool in_use = false;
int accepted_lines = 0;

struct Analyses : testing::Test, TickMaker {
    LogCapture log;
    CoachingState records;
    Lines lines;

    // The globals outlive each test, so what the one before left in them has to go first.
    Analyses() {
        asked.clear();
        in_use = false;
        accepted_lines = 0;
    }
    // Changes the fixture's own tick as well as returning it, so the number stays set.
    Tick at(std::uint32_t number) {
        tick.number = number;
        return tick;
    }
};

// The cadence is a template argument because the lambdas capture nothing and could not use a
// function argument. Ticks are filed under its number, so rows of equal cadence share one entry.
template <Cadence cadence>
constexpr Analysis row(std::string_view name, Gate gate = {}, BelongsTo belongs_to = BelongsTo::session) {
    return {.name = name,
            .cadence = cadence,
            .gate = gate,
            .sink = Sink::throttled,
            .belongs_to = belongs_to,
            .judge =
                [](CoachingState&, const Tick& tick, Lines&) {
                    asked[std::to_string(static_cast<int>(cadence))].push_back(tick.number);
                    return true;
                },
            .new_session = [](CoachingState&) { return !in_use; }};
}
std::string key(Cadence cadence) { return std::to_string(static_cast<int>(cadence)); }

TEST_F(Analyses, come_in_turns) {
    constexpr std::array rows{row<Cadence::technique_0>("a"), row<Cadence::technique_1>("b"),
                              row<Cadence::technique_2>("c"), row<Cadence::level_5>("d"),
                              row<Cadence::strategy>("e"),    row<Cadence::lap_end>("f")};
    for (std::uint32_t i = 0; i < 40; ++i) analyse(Place::on_track, rows, records, at(i), lines);
    using Ticks = std::vector<std::uint32_t>;
    // Each technique row comes every 12 ticks, starting at 0, 4 and 8, and level_5 does so from 3.
    // The strategy row comes every 30 from 7. No tick here has two rows to run.
    EXPECT_EQ(asked[key(Cadence::technique_0)], (Ticks{0, 12, 24, 36}));
    EXPECT_EQ(asked[key(Cadence::technique_1)], (Ticks{4, 16, 28}));
    EXPECT_EQ(asked[key(Cadence::technique_2)], (Ticks{8, 20, 32}));
    EXPECT_EQ(asked[key(Cadence::level_5)], (Ticks{3, 15, 27, 39}));
    EXPECT_EQ(asked[key(Cadence::strategy)], (Ticks{7, 37}));
    EXPECT_TRUE(asked[key(Cadence::lap_end)].empty());
}

TEST_F(Analyses, pass_their_gate) {
    constexpr std::array rows{
        row<Cadence::every_tick>("allowed", {.level = 1, .category = "brake_analysis"}),
        row<Cadence::every_tick>("level off", {.level = 4, .category = "level4_engine_temp"}),
        row<Cadence::every_tick>("not now", {.when = [](const Tick& tick) { return tick.race; }})};
    analyse(Place::on_track, rows, records, at(5), lines);
    // All three rows write to the same entry, so a size of 1 means that two of them were held
    // back.
    EXPECT_EQ(asked[key(Cadence::every_tick)].size(), 1U);
}

TEST_F(Analyses, begin_anew_once_they_are_free) {
    constexpr std::array rows{row<Cadence::every_tick>("fuel"),
                              row<Cadence::every_tick>("apex", {}, BelongsTo::corners)};
    Resets resets;
    // A new track resets what belongs to corners but leaves what belongs to the session, so "fuel"
    // never turns up below.
    resets.begin(rows, BelongsTo::track);
    in_use = true;
    using Names = std::vector<std::string_view>;
    EXPECT_EQ(resets.work_off(records).skipped, Names{"apex"});
    EXPECT_TRUE(log.has("0 analyzers reset, 1 skipped on a held lock: apex"));
    // A row that is still held is reported and logged once, yet stays pending, as are_done()
    // shows, until it can be reset.
    EXPECT_EQ(resets.work_off(records).skipped, Names{}) << "told once";
    EXPECT_FALSE(resets.are_done());
    in_use = false;
    EXPECT_EQ(resets.work_off(records).reset, Names{"apex"});
    EXPECT_TRUE(resets.are_done());
}

TEST_F(Analyses, hear_what_the_queue_took) {
    coaching::CoachingLog coaching_log;
    coaching::VoiceLink voice;
    const auto tips = make_channel<coaching::TipEvent>();
    coaching::MessageQueue queue(texts, coaching_log, voice, tips.first);
    Analysis talker = row<Cadence::every_tick>("talker");
    talker.accepted = [](CoachingState&, const coaching::CoachingMessage& line, double) {
        accepted_lines += line.text == "rain";
        return true;
    };
    // Lines has to know the speaker before a line is added, since it is the speaker's accepted
    // callback that hears of the outcome.
    lines.come_from(&talker);
    const coaching::CoachingMessage line{.trigger = "t", .category = "race_result", .text = "rain"};
    lines.add(line);
    Tick now = at(0);
    now.throttle_level = 4;
    lines.offer(queue, records, now);
    EXPECT_EQ(accepted_lines, 0) << "too slow a computer for a line of medium priority";
    // The line is added anew for the second try, and the count of 1 shows that only this one was
    // taken.
    lines.add(line);
    now.throttle_level = 1;
    lines.offer(queue, records, now);
    EXPECT_EQ(accepted_lines, 1);
}

TEST_F(Analyses, watch_all_the_time_and_speak_in_their_turn) {
    coaching::CoachingLog coaching_log;
    coaching::VoiceLink voice;
    const auto tips = make_channel<coaching::TipEvent>();
    coaching::MessageQueue queue(texts, coaching_log, voice, tips.first);
    Analysis watcher = row<Cadence::technique_1>(
        "watcher", {.level = 2, .category = "level2_throttle", .watches_for = "basic_technique"});
    // With no judge, this row only watches. Its watch runs on every tick, while its lines wait for
    // the cadence, which first comes round on tick 4.
    watcher.judge = nullptr;
    watcher.watch = [](CoachingState&, const Tick& tick, Lines& found) {
        asked["watch"].push_back(tick.number);
        if (tick.number == 1) found.add({.trigger = "t", .category = "race_result", .text = "rain"});
        return true;
    };
    const auto drive = [&](std::uint32_t from, std::uint32_t to) {
        for (std::uint32_t i = from; i < to; ++i) {
            analyse(Place::on_track, std::span(&watcher, 1), records, at(i), lines);
            lines.offer(queue, records, at(i));
        }
    };
    config.levels["2"].enabled = true;
    drive(0, 4);
    EXPECT_EQ(asked["watch"].size(), 4U);
    EXPECT_EQ(lines.waiting().size(), 1U);
    // Tick 4 is the row's turn, so the line found on tick 1 leaves now.
    drive(4, 5);
    EXPECT_TRUE(lines.waiting().empty());
    config.levels["2"].categories["level2_throttle"] = false;
    drive(0, 2);
    // Four ticks, one and two more make seven: the row goes on watching with its category off
    // because of watches_for, but the line it finds on tick 1 is not kept.
    EXPECT_EQ(asked["watch"].size(), 7U);
    EXPECT_TRUE(lines.waiting().empty()) << "watched for the segment loop only";
}

TEST(Throttle, lets_the_important_lines_pass) {
    using enum coaching::Priority;
    // The levels are no rising scale: 2 stops one of the four priorities, 3 lets all of them
    // through again, and 4 and 8 stop two.
    for (const auto& [level, passing] : {std::pair(0, 4), {1, 4}, {2, 3}, {3, 4}, {4, 2}, {8, 2}}) {
        int count = 0;
        for (const auto priority : {critical, high, medium, low}) count += passes_throttle(priority, level);
        EXPECT_EQ(count, passing) << level;
    }
}

TEST(Cooldown, ends_with_time_or_with_its_clock) {
    Cooldown cooldown{30};
    EXPECT_TRUE(cooldown.is_due(0));
    cooldown.start(100);
    EXPECT_FALSE(cooldown.is_due(129.9));
    EXPECT_TRUE(cooldown.is_due(130));
    // The second argument lengthens the wait, so what was due at 130 is not due yet.
    EXPECT_FALSE(cooldown.is_due(130, 2));
    // A time before the start means that the clock has begun anew. Waiting for 130 could then take
    // far too long, so the cooldown counts as over.
    EXPECT_TRUE(cooldown.is_due(5));
}

}
