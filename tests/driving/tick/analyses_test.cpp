/*
 * Checks how a table of analyses is run: when a row's turn comes, which gate holds it back, what a
 * reset clears and when a row learns that its line was heard. Small records stand in for real
 * analyses, and get() reads them back after drive() has run the table tick by tick and offered the
 * lines to a real queue. The last two tests check the throttle and the cooldown by themselves.
 */
#include "driving/tick/analyses.h"

#include "base/log.h"
#include "coaching/queue/coach.h"
#include "coaching/queue/message_queue.h"
#include "driving/driving_snapshot.h"
#include "driving/tick/cooldown.h"
#include "driving/tick_maker.h"

#include <gtest/gtest.h>

#include <array>

using namespace driving;

namespace {

using Ticks = std::vector<std::uint32_t>;

// The number just makes the types differ, so that several of these can stand in one table and
// get() can tell them apart.
template <int>
struct Asked {
    Ticks ticks;
    void judge(const Tick& tick, Lines&) { ticks.push_back(tick.number); }
};
template <int number>
constexpr Analysis row(Cadence cadence, Gate gate = {}, BelongsTo belongs_to = BelongsTo::session) {
    return analysis<Asked<number>>("asked", cadence, gate, Sink::throttled, belongs_to);
}

struct Rows : testing::Test, TickMaker {
    LogCapture log;
    coaching::CoachingLog coaching_log;
    coaching::VoiceLink voice;
    std::pair<Sender<coaching::TipEvent>, Receiver<coaching::TipEvent>> tips =
        make_channel<coaching::TipEvent>();
    coaching::MessageQueue queue{texts, coaching_log, voice, tips.first};

    // Runs from `from` up to, but without, `to`. The topics are made once per call, so a change of
    // config counts from the next drive(). `lines` is not cleared, so a line that still waits is
    // carried over.
    void drive(Analyses& all, std::uint32_t from, std::uint32_t to) {
        topics = coaching::AllowedTopics(config);
        for (tick.number = from; tick.number < to; ++tick.number) {
            all.run(Place::on_track, tick, lines);
            lines.offer(queue, all, tick);
        }
    }
};

// The technique rows take turns 4 ticks apart and come back after 12; strategy comes at 7 and
// again 30 later. The next turn of technique_1 would be 40, which the first drive() leaves out.
TEST_F(Rows, come_in_turns) {
    constexpr std::array table{row<0>(Cadence::technique_0), row<1>(Cadence::technique_1),
                               row<2>(Cadence::technique_2), row<3>(Cadence::level_5),
                               row<4>(Cadence::strategy),    row<5>(Cadence::lap_end)};
    Analyses all(table);
    drive(all, 0, 40);
    EXPECT_EQ(all.get<Asked<0>>().ticks, (Ticks{0, 12, 24, 36}));
    EXPECT_EQ(all.get<Asked<1>>().ticks, (Ticks{4, 16, 28}));
    EXPECT_EQ(all.get<Asked<2>>().ticks, (Ticks{8, 20, 32}));
    EXPECT_EQ(all.get<Asked<3>>().ticks, (Ticks{3, 15, 27, 39}));
    EXPECT_EQ(all.get<Asked<4>>().ticks, (Ticks{7, 37}));
    EXPECT_EQ(all.get<Asked<5>>().ticks, Ticks{});
    // Tick 40 is no regular turn of strategy after 7 and 37, so its entry there comes from the
    // crossed line.
    frame_tick.events.crossed_line = true;
    drive(all, 40, 41);
    EXPECT_EQ(all.get<Asked<4>>().ticks, (Ticks{7, 37, 40})) << "before the others speak of the lap";
}

TEST_F(Rows, pass_their_gate) {
    constexpr std::array table{
        row<0>(Cadence::every_tick, {.level = 1, .category = "brake_analysis"}),
        row<1>(Cadence::every_tick, {.level = 4, .category = "level4_engine_temp"}),
        row<2>(Cadence::every_tick, {.when = [](const Tick& tick) { return tick.race; }})};
    Analyses all(table);
    drive(all, 5, 6);
    EXPECT_EQ(all.get<Asked<0>>().ticks, Ticks{5});
    EXPECT_EQ(all.get<Asked<1>>().ticks, Ticks{}) << "its level is off";
    EXPECT_EQ(all.get<Asked<2>>().ticks, Ticks{}) << "no race";
}

// Its own reset throws. The test still wants its ticks gone, and no exception out of reset().
struct Stubborn : Asked<2> {
    void new_session() { throw std::runtime_error("no"); }
};

TEST_F(Rows, are_reset_with_what_they_belong_to_even_when_they_throw) {
    constexpr std::array table{row<0>(Cadence::every_tick),
                               row<1>(Cadence::every_tick, {}, BelongsTo::corners),
                               analysis<Stubborn>("stubborn", Cadence::every_tick, {}, Sink::direct)};
    Analyses all(table);
    drive(all, 0, 1);
    // A reset of the track takes the corners with it, but leaves what belongs to the session.
    all.reset(BelongsTo::track);
    EXPECT_EQ(all.get<Asked<0>>().ticks, Ticks{0});
    EXPECT_EQ(all.get<Asked<1>>().ticks, Ticks{});
    all.reset(BelongsTo::session);
    EXPECT_EQ(all.get<Asked<0>>().ticks, Ticks{});
    EXPECT_EQ(all.get<Stubborn>().ticks, Ticks{});
}

struct Talker {
    int heard = 0;
    void judge(const Tick&, Lines& lines) {
        // The callback gets its record as `self`, and it counts when the line is taken, not when
        // it is added.
        lines.add({.category = "race_result", .text = "rain"}, [](Talker& self) { ++self.heard; });
    }
    void publish(const Tick&, DrivingSnapshot& snapshot) const { snapshot.place.position = heard; }
};

TEST_F(Rows, hear_what_the_queue_took_and_publish) {
    constexpr std::array table{analysis<Talker>("talker", Cadence::every_tick, {}, Sink::throttled)};
    Analyses all(table);
    tick.throttle_level = 4;
    drive(all, 0, 1);
    EXPECT_EQ(all.get<Talker>().heard, 0) << "too slow a computer for a line of medium priority";
    tick.throttle_level = 1;
    drive(all, 1, 2);
    EXPECT_EQ(all.get<Talker>().heard, 1);
    DrivingSnapshot snapshot;
    all.publish(tick, snapshot);
    EXPECT_EQ(snapshot.place.position, 1);
}

struct Reminder {
    int heard = 0;
    void judge(const Tick&, Lines& lines) {
        lines.add({.key = "radio.pit_call", .priority = coaching::Priority::high},
                  [](Reminder& self) { ++self.heard; });
    }
};

TEST_F(Rows, take_what_another_line_has_told_for_heard) {
    constexpr std::array table{analysis<Reminder>("reminder", Cadence::every_tick, {}, Sink::direct)};
    Analyses all(table);
    coaching::Coach coach;
    coach.offer({.key = "fuel.critical_pit", .priority = coaching::Priority::critical});
    // The 8 seconds after the first pass let the critical line be spoken, and the second offer
    // then runs the reminder's callback. tick.now follows the coach's clock, so that both go by
    // the same time.
    for (const int heard : {0, 1}) {  // the other line still waits at first
        tick.now = coach.now;
        all.run(Place::on_track, tick, lines);
        lines.offer(coach.queue, all, tick);
        EXPECT_EQ(all.get<Reminder>().heard, heard);
        coach.drive_until(coach.now + 8);
    }
}

struct Watcher {
    int watched = 0;
    void watch(const Tick& tick, Lines& lines) {
        ++watched;
        if (tick.number == 1) lines.add({.category = "race_result", .text = "rain"});
    }
};

TEST_F(Rows, watch_all_the_time_and_speak_in_their_turn) {
    constexpr std::array table{analysis<Watcher>(
        "watcher", Cadence::technique_1,
        {.level = 2, .category = "level2_throttle", .watches_for = "basic_technique"}, Sink::throttled)};
    Analyses all(table);
    config.levels["2"].enabled = true;
    // The turn of technique_1 is tick 4, so the line added at tick 1 is still waiting when this
    // drive() ends after tick 3.
    drive(all, 0, 4);
    EXPECT_EQ(all.get<Watcher>().watched, 4);
    EXPECT_EQ(lines.waiting().size(), 1U);
    drive(all, 4, 5);
    EXPECT_TRUE(lines.waiting().empty());
    // With its own category off, the row still watches for basic_technique: 4 + 1 + 2 ticks make
    // 7. Tick 1 adds the line again and is not the row's turn, so an empty list means that the
    // line was dropped, not that it was offered.
    config.levels["2"].categories["level2_throttle"] = false;
    drive(all, 0, 2);
    EXPECT_EQ(all.get<Watcher>().watched, 7);
    EXPECT_TRUE(lines.waiting().empty()) << "watched for the segment loop only";
}

TEST(Throttle, lets_the_important_lines_pass) {
    using enum coaching::Priority;
    // The first pair gives the type for the bare braces after it. The count does not fall steadily
    // with the level: 2 lets three priorities pass, 3 lets four, and 4 lets two.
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
    // The second argument lengthens the wait, so with 2 the time 130 is too early. A time before
    // the start, here 5 after 100, means that the clock began anew, and the cooldown counts as
    // over.
    EXPECT_FALSE(cooldown.is_due(130, 2));
    EXPECT_TRUE(cooldown.is_due(5));
}

}
