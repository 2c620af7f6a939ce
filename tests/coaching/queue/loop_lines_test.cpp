/*
 * Checks lines that belong to a place on the lap: whether they are accepted, deferred, replaced or
 * dropped depends on where the car is, how old they are and whether there is a battle. The fixture
 * describes one lap and one loop channel; at moves the car, while time moves separately through
 * the Coach. Most tests read the reason of the last dropped line to see which rule applied. The
 * two small tests at the start cover the reckoning of times and places that such lines rest on.
 */
#include "base/log.h"
#include "coaching/queue/coach.h"
#include "coaching/queue/line_task.h"

#include <gmock/gmock.h>

namespace coaching {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(ReferenceTimes, measure_the_lap_in_seconds) {
    const ReferenceTimes times{.points = {{0, 0}, {100, 4}, {200, 6}}, .lap_length_m = 200};
    // Halfway between 0 m at 0 s and 100 m at 4 s. Places outside the lap take the time of the
    // nearest end.
    EXPECT_EQ(times.at(50), 2);
    EXPECT_EQ(times.at(-10), 0);
    EXPECT_EQ(times.at(250), 6);
    // Runs over the line: from 150 m (5 s) to the end at 6 s is 1 s, and from the start to 50 m
    // another 2 s.
    EXPECT_EQ(times.between(150, 50), 3);
}

TEST(ApproachTarget, may_begin_before_the_line) {
    // With wraps set, lap_epoch names the lap in which the target ends. It therefore covers lap 7
    // from 4900 m and lap 8 up to 120 m, and 60 m in lap 7 is outside.
    const ApproachTarget target{.lap_epoch = 8, .start_m = 4900, .end_m = 120, .wraps = true};
    EXPECT_TRUE(target.contains(7, 4950));
    EXPECT_TRUE(target.contains(8, 60));
    EXPECT_FALSE(target.contains(8, 130));
    EXPECT_FALSE(target.contains(7, 60));
}

// A lap of 5000 m at 50 m/s, with a corner from 1000 to 1200 m and one from 3000 to 3200 m.
struct LoopLines : testing::Test {
    LoopLines() {
        Situation& car = coach.queue.situation;
        car.lap_length_m = 5000;
        car.driving = true;
        car.corners = {{1000, 1200}, {3000, 3200}};
        LoopChannel& loop = coach.queue.loop;
        loop.active = true;
        loop.lap_epoch = 4;
        loop.times = times;
        // The second straight crosses the line, from 3200 m to the corner at 1000 m, so its end is
        // smaller than its start.
        loop.straights = {{.start_m = 1200, .end_m = 3000, .segment = 2},
                          {.start_m = 3200, .end_m = 1000, .segment = 1}};
    }
    // The car jumps there without any time passing; the queue sees the new place on the next offer
    // or tick.
    void at(double distance_m) { coach.queue.situation.distance_m = distance_m; }
    CoachingMessage before_corner(std::string text) const {
        // The target lies in lap 4, the lap the channel is in, from 600 m up to the start of the
        // first corner.
        return {.key = "loop.action.brake_later",
                .trigger = "loop",
                .category = "loop_action:L1",
                .text = std::move(text),
                .loop = LoopLine{
                    .target = ApproachTarget{
                        .times = times, .lap_epoch = 4, .segment = 1, .start_m = 600, .end_m = 1000}}};
    }
    CoachingMessage feedback(std::string text) const {
        CoachingMessage line = before_corner(std::move(text));
        line.key = "loop.feedback.better";
        line.category = "loop_feedback:L1";
        // Replaces the whole loop part, so the target is gone. Feedback is bound by its age since
        // the verdict and by the start of the second corner at 3000 m.
        line.loop = LoopLine{.verdict_at = coach.now, .deadline = LapPlace{4, 3000}, .deadline_segment = 2};
        return line;
    }

    LogCapture log;
    Coach coach;
    std::shared_ptr<const ReferenceTimes> times = std::make_shared<ReferenceTimes>(
        ReferenceTimes{.points = {{0, 0}, {5000, 100}}, .lap_length_m = 5000});
};

TEST_F(LoopLines, are_said_where_they_belong) {
    // 100 m before the target begins; too early is refused with the same reason as too late.
    at(500);
    EXPECT_FALSE(coach.offer(before_corner("Brake later.")));
    EXPECT_EQ(coach.last_reason(), "loop_before_not_started_by_brake_point");
    at(700);
    EXPECT_TRUE(coach.offer(before_corner("Brake later.")));
    EXPECT_THAT(coach.drive_until(coach.now + 0.1), ElementsAre("Brake later."));

    coach.drive_until(coach.now + 10);
    CoachingMessage late = before_corner("Brake even later.");
    coach.offer(late);
    // The line was offered at 700 m, inside the target, and is now one metre past its end, so the
    // next tick drops it.
    at(1001);
    EXPECT_THAT(coach.drive_until(coach.now + 1), IsEmpty());
    EXPECT_EQ(coach.last_reason(), "loop_before_not_started_by_brake_point");
}

TEST_F(LoopLines, feedback_grows_old_and_is_replaced) {
    at(1300);
    CoachingMessage old = feedback("Better.");
    // One second over the limit of 15 s.
    old.loop->verdict_at = coach.now - 16;
    EXPECT_FALSE(coach.offer(old));
    EXPECT_EQ(coach.last_reason(), "loop_feedback_waited_15s");

    CoachingMessage first = feedback("Better."), second = feedback("Much better.");
    // Both get the same target, so the second takes the place of the first instead of waiting
    // behind it.
    first.loop->target = second.loop->target = ApproachTarget{times, 4, 2, 1200, 2900};
    first.fingerprint = 1;
    coach.offer(first);
    EXPECT_TRUE(coach.offer(second));
    EXPECT_EQ(coach.last_reason(), "loop_feedback_replaced");
}

TEST_F(LoopLines, feedback_that_the_next_corner_overtakes_waits_for_a_later_straight) {
    coach.queue.last_spoken_at = coach.now + 0.01;
    at(2900);
    coach.offer(feedback("Better."));
    // Past the deadline of 3000 m and inside the second corner. The line is put off, not lost:
    // four seconds in the corner bring nothing, and at 3250 m, on the straight that begins at 3200
    // m, it is spoken.
    at(3010);
    coach.drive_until(coach.now + 0.05);
    EXPECT_EQ(coach.last_reason(), "loop_feedback_deferred");
    EXPECT_THAT(coach.drive_until(coach.now + 4), IsEmpty());
    at(3250);
    EXPECT_THAT(coach.drive_until(coach.now + 1), ElementsAre("Better."));
}

TEST_F(LoopLines, give_way_in_a_battle) {
    at(700);
    coach.queue.last_spoken_at = coach.now;
    coach.offer(before_corner("Brake later."));
    // No tick lies between offer and battle, so the change itself must drop the waiting line. New
    // ones are then refused at the door.
    coach.queue.set_in_battle(true);
    EXPECT_EQ(coach.last_reason(), "loop_in_battle");
    EXPECT_FALSE(coach.offer(before_corner("Brake later.")));
}

TEST_F(LoopLines, count_as_played_when_they_were_heard) {
    at(700);
    // speak_line needs a guarded queue, so this one takes over the lap and the channel prepared by
    // the fixture.
    Guarded<MessageQueue> queue(std::in_place, coach.texts, coach.log, coach.voice, coach.tips.first);
    queue.lock()->loop = coach.queue.loop;
    queue.lock()->situation = coach.queue.situation;
    for (const bool works : {false, true}) {
        std::optional<SpokenLine> spoken;
        queue.with([&](MessageQueue& q) {
            // The failed first round may leave a refusal behind, which would stand in the way of
            // the same line in the second.
            q.loop.refused.clear();
            EXPECT_TRUE(q.push(before_corner("Brake later."), coach.now));
            q.next_message(coach.now);
            // A refusal meant for another line must not touch the one just chosen.
            q.refuse_loop_line("somebody_else", "loop_audio_cut");
            spoken = hand_over(q, "F2");
        });
        ASSERT_TRUE(spoken);
        speak_line(
            *spoken, queue, [&](const SpokenLine&) { return works ? Result<>{} : fail("no"); }, coach.clock);
        EXPECT_EQ(queue.lock()->loop.heard.contains(1), works);
        // last_reason emptied the channel in the first round, so an empty reason here speaks for
        // the second round alone.
        EXPECT_EQ(coach.last_reason(), works ? "" : "loop_audio_unacknowledged");
    }
}

TEST_F(LoopLines, a_qualifying_run_is_summed_up_in_one_line) {
    at(1300);
    std::vector<CoachingMessage> results;
    // Two more than the summary takes: the first three are joined into one line, and the others
    // are reported as dropped over the limit.
    for (const char* text : {"One.", "Two.", "Three.", "Four.", "Five."}) results.push_back(feedback(text));
    coach.queue.offer_qualifying_summary(results, 4, coach.now);
    EXPECT_EQ(coach.last_reason(), "loop_quali_summary_limit");
    EXPECT_THAT(coach.drive_until(coach.now + 1), ElementsAre("One. Two. Three."));
}

}
}
