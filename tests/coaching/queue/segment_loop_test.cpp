/*
 * Drives a car along a made-up lap and checks what the segment loop says about its corners, at
 * what point, and which line gives way to which. Two tests check the arithmetic of lap places; the
 * others share a fixture whose tick moves clock and car together, shows the frame to the queue,
 * takes the next line and passes it to a fake voice. They mostly offer an instruction before a
 * corner or feedback after it, drive on, and compare the sentences heard and the last reason
 * logged. At 50 m/s a distance is also a time: 150 m before a corner leave three seconds for
 * speech.
 */
#include "base/log.h"
#include "coaching/queue/coach.h"
#include "coaching/queue/fake_speaker.h"
#include "coaching/queue/line_task.h"
#include "coaching/queue/segment_loop/presynthesis.h"

#include <gmock/gmock.h>

#include <array>
#include <cmath>

namespace coaching {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

// Points are pairs of metres and seconds with straight lines between them, so 50 m is half of the
// first four seconds. Outside the lap the time stays at that of the nearest end.
TEST(ReferenceTimes, measure_the_lap_in_seconds) {
    const ReferenceTimes times{.points = {{0, 0}, {100, 4}, {200, 6}}, .lap_length_m = 200};
    EXPECT_EQ(times.at(50), 2);
    EXPECT_EQ(times.at(-10), 0);
    EXPECT_EQ(times.at(250), 6);
    // Crosses the line: 150 m is at 5 s, which leaves one second to the end of the lap, and 50 m
    // is two seconds into the next.
    EXPECT_EQ(times.between(150, 50), 3);
    EXPECT_EQ(times.between({3, 150}, {4, 50}), 3);
    // 150 m is at 5 s; two seconds earlier is 3 s, which is at 75 m.
    EXPECT_EQ(times.before({4, 150}, 2), (LapPlace{4, 75}));
    // 50 m is at 2 s, so three seconds earlier lies one second before the line, at 5 s or 150 m of
    // lap 3.
    EXPECT_EQ(times.before({4, 50}, 3), (LapPlace{3, 150}));
}

TEST(ApproachTarget, may_begin_before_the_line) {
    const ApproachTarget target{.lap_epoch = 8, .start = {7, 4900}, .end = {8, 120}};
    EXPECT_TRUE(target.contains({7, 4950}));
    EXPECT_TRUE(target.contains({8, 60}));
    EXPECT_FALSE(target.contains({8, 130}));
    // 60 m would fit the metres of the end, but on lap 7 it lies far before the start. The lap has
    // to be compared before the metres.
    EXPECT_FALSE(target.contains({7, 60}));
}

// A key may have several wordings, from which the queue chooses. The practice and feel texts
// together make the full instruction, and the action text is the short one.
const TextCatalogs texts{{"en-us",
                          {{"loop.action.brake_later", {"Brake later."}},
                           {"loop.practice.brake_later", {"Brake at the second board this time."}},
                           {"loop.feel.brake_later", {"Feel how the nose goes down."}},
                           {"loop.action.carry_speed", {"Carry more speed to the apex here.", "Faster."}},
                           {"loop.feedback.better", {"Better.", "Quicker.", "Well done."}},
                           {"loop.why.brake_later", {"Every metre on the straight is free."}}}}};

// A lap of 5000 m at 50 m/s. The driver brakes at 1000 m, at 3000 m and again at 3350 m. The queue is driven
// as the program does it, with a voice that takes its time.
struct SegmentLoop : testing::Test {
    // Corners are given from braking point to exit. A straight runs from one exit to the next
    // braking point and carries the number of the corner it leads to; the last one crosses the
    // line, from 3450 m to 1000 m of the next lap.
    SegmentLoop() {
        explain(true);
        queue.with([&](MessageQueue& q) {
            q.situation.lap_length_m = 5000;
            q.situation.driving = true;
            q.situation.corners = {{1000, 1200}, {3000, 3200}, {3350, 3450}};
            q.segment_loop.active = true;
            q.segment_loop.lap_epoch = 4;
            q.segment_loop.times = times;
            q.segment_loop.straights = {{1200, 3000, 2}, {3200, 3350, 3}, {3450, 1000, 1}};
        });
    }

    // What the driver hears on the way there.
    std::vector<std::string> drive_to(double distance_m) {
        // Forgets what was heard before, so a test sees the sentences of this stretch alone. The
        // car doesn't go back: for a place already passed the answer is an empty list.
        heard.clear();
        while (car_m < distance_m) tick();
        return heard;
    }
    void begin_at(double distance_m) {
        // Puts the car anywhere on the lap, also behind where it was, while the clock runs on. The
        // tick shows the new place to the queue before its delivery is reset.
        car_m = distance_m;
        tick();
        queue.lock()->reset_delivery(false);
    }
    void tick() {
        // One tick is 2.5 m of road.
        constexpr double tick_s = 0.05;
        now += tick_s;
        car_m += 50 * tick_s;
        if (now >= silent_at) coach.voice.idle = true;
        // Takes the line that the tick before was given and empties the slot at once. A voice may
        // itself drive on while it makes its sound, and those inner ticks must not find the same
        // line again.
        const std::optional<SpokenLine> on_its_way = std::exchange(next, {});
        std::optional<PresynthesisLine> waiting;
        queue.with([&](MessageQueue& q) {
            q.situation.frame_at = now;
            q.situation.distance_m = car_m;
            q.next_message(now);
            next = hand_over(q, "F2");
            if (makes_speech_ahead) waiting = next_presynthesis_line(q, "F2");
        });
        // Both calls get the guarded queue itself and stand outside the block above that holds it,
        // because a voice may lock the queue while it works, as a test below does.
        if (on_its_way) speak_line(*on_its_way, queue, speak, coach.clock);
        if (waiting) presynthesize_line(*waiting, queue, synthesize);
    }
    // The voice speaks a tick after it was asked to.
    void begin_line() {
        // The first tick takes the line out of the queue, the second lets the voice speak it.
        tick();
        tick();
    }
    void explain(bool on) {
        queue.lock()->apply_settings({.explain_the_why = on, .levels = settings::first_coaching_levels()});
    }
    bool offer(CoachingMessage line) { return queue.lock()->push(std::move(line), now); }

    // "Turn 2 ..." when the driver is about to brake for it
    CoachingMessage before_corner(int number, std::string text = {}) const {
        // Index 0 is filled so that the numbers of the corners fit, and a number beyond the last
        // corner throws. For corner 1 the target runs from 400 m to 1000 m. Without a text the
        // words come from the catalogue. The fingerprint contains the clock, so the same corner
        // offered later is a new line.
        const double brake_m = braking_points.at(static_cast<std::size_t>(number));
        return {
            .key = "loop.action.brake_later",
            .category = "loop_action:L1",
            .corner_label = fmt::format("Corner {}", number),
            .text = std::move(text),
            .segment_loop = LoopLine{.target = ApproachTarget{.times = times,
                                                              .lap_epoch = 4,
                                                              .segment = static_cast<std::int16_t>(number),
                                                              .start = {4, brake_m - 600},
                                                              .end = {4, brake_m}}},
            .fingerprint = fingerprint(fmt::format("instruction {} {}", number, now))};
    }
    // How it went there, of use until the driver brakes for the next one
    CoachingMessage after_corner(int number, std::string text, int next) const {
        // The first number is the corner that the line speaks of, the second the one whose braking
        // point is its deadline. Its age counts from the moment of this call.
        const double brake_m = braking_points.at(static_cast<std::size_t>(next));
        return {.key = "loop.feedback.better",
                .category = "loop_feedback:L1",
                .corner_label = fmt::format("Corner {}", number),
                .text = std::move(text),
                .segment_loop = LoopLine{.verdict_at = now,
                                         .deadline = LapPlace{4, brake_m},
                                         .deadline_segment = static_cast<std::int16_t>(next)},
                .fingerprint = fingerprint(fmt::format("feedback {} {}", number, now))};
    }
    // Of the race engineer, who talks for some six seconds.
    void begin_long_story() {
        // A hundred letters at 0.06 seconds each keep the voice busy for 300 m.
        offer(
            line("The leaders have stopped, so you are third for now, and the rain will hold off for ten "
                 "more minutes.",
                 Priority::high, "race_engineer"));
    }

    static constexpr std::array<double, 4> braking_points{0, 1000, 3000, 3350};
    // A hundred seconds for 5000 m, the same 50 m/s at which tick moves the car. If one is
    // changed, the other has to follow.
    std::shared_ptr<const ReferenceTimes> times = std::make_shared<ReferenceTimes>(
        ReferenceTimes{.points = {{0, 0}, {5000, 100}}, .lap_length_m = 5000});
    LogCapture log;
    Coach coach;
    Texts words{1, texts};
    // Members are made in the order in which they are declared, so the words and the coach have to
    // stand above the queue that is built with them. The queue shares the coach's log and voice,
    // which is why coach.last_reason() tells of this queue.
    Guarded<MessageQueue> queue{std::in_place, words, coach.log, coach.voice, coach.tips.first};

    // The clock begins beyond silent_at, so the voice is idle from the first tick.
    double now = 100, car_m = 0, silent_at = 0;
    std::optional<SpokenLine> next;  // that the voice is asked for
    std::vector<std::string> heard;
    static double seconds(const std::string& text) { return 0.06 * static_cast<double>(text.size()); }
    // Instead of playing, notes the sentence and works out when it would end; tick makes the voice
    // idle again at that time.
    Speaker speak = fake_speaker([this](const std::string& text) {
        heard.push_back(text);
        silent_at = now + seconds(text);
    });
    bool makes_speech_ahead = true;
    // Stands for the voice that makes speech ahead of its turn. Tests replace it to return other
    // sounds.
    Synthesize synthesize = [](const PresynthesisLine& line) { return sound_of_text(line.text); };
};

TEST_F(SegmentLoop, speaks_before_a_corner_and_after_it) {
    drive_to(500);
    EXPECT_TRUE(offer(before_corner(1, "Brake later.")));
    EXPECT_THAT(drive_to(850), IsEmpty()) << "it shall be fresh in the driver's mind";
    EXPECT_THAT(drive_to(1000), ElementsAre("Brake later."));
    EXPECT_FALSE(offer(before_corner(1, "Brake later."))) << "the driver is braking";
    EXPECT_EQ(coach.last_reason(), "loop_before_not_started_by_brake_point");

    drive_to(1250);
    offer(after_corner(1, "Better.", 2));
    // The clock has not moved since the line above, so both have the same fingerprint, and still
    // the later words win.
    offer(after_corner(1, "Much better.", 2));
    EXPECT_EQ(coach.last_reason(), "loop_feedback_replaced");
    EXPECT_THAT(drive_to(1300), ElementsAre("Much better."));
}

TEST_F(SegmentLoop, speaks_of_the_first_corner_before_the_line) {
    drive_to(4400);
    CoachingMessage line = before_corner(1, "Brake later.");
    // The target belongs to lap 5 but opens at 4300 m of lap 4 and ends 200 m behind the line.
    // There would still be time after the line, so speaking before 4990 m is a choice of the
    // queue.
    line.segment_loop->target->lap_epoch = 5;
    line.segment_loop->target->start = {4, 4300};
    line.segment_loop->target->end = {5, 200};
    EXPECT_TRUE(offer(line));
    EXPECT_THAT(drive_to(4800), IsEmpty());
    EXPECT_THAT(drive_to(4990), ElementsAre("Brake later.")) << "behind it he wants to hear of his lap";
}

TEST_F(SegmentLoop, feedback_that_is_overtaken_by_the_next_corner_waits_for_a_straight_that_is_long_enough) {
    drive_to(2700);
    // The story lasts from about 2700 m to 3000 m, so the feedback offered in between finds no
    // silence before the driver brakes for corner 2.
    begin_long_story();
    drive_to(2750);
    offer(after_corner(1, "Better, by two tenths of a second and more.", 2));
    EXPECT_THAT(drive_to(3010), IsEmpty());
    EXPECT_EQ(coach.last_reason(), "loop_feedback_deferred");
    // The straight between corners 2 and 3 is 150 m long, three seconds, and the queue holds that
    // to be too short for this sentence. It keeps the line for the one that begins at 3450 m.
    EXPECT_THAT(drive_to(3440), IsEmpty());
    EXPECT_THAT(drive_to(3500), ElementsAre("Better, by two tenths of a second and more."));
}

TEST_F(SegmentLoop, feedback_grows_old) {
    drive_to(1300);
    CoachingMessage late = after_corner(1, "Better.", 2);
    // One second more than the fifteen that feedback may wait, counted from the verdict and not
    // from the offer.
    late.segment_loop->verdict_at = now - 16;
    EXPECT_FALSE(offer(late));
    EXPECT_EQ(coach.last_reason(), "loop_feedback_waited_15s");
}

// The second corner was solved, but there is no time to say so before the third: only both in one breath.
TEST_F(SegmentLoop, feedback_and_the_next_instruction_are_said_in_one_breath) {
    const auto offer_both = [&] {
        begin_at(2900);
        CoachingMessage result = after_corner(1, "Better.", 3);
        // Keeps the feedback back until 3210 m, when the straight before corner 3 has just begun
        // and only 140 m are left for both lines.
        result.segment_loop->hold = LapPlace{4, 3210};
        offer(result);
        EXPECT_THAT(drive_to(3205), IsEmpty());
        offer(before_corner(3, "Brake later."));
    };
    // The joined line needs speech that was made ahead. Without it the instruction is said alone
    // and the feedback is put off. That round comes second, because the check after the loop hears
    // the feedback it has left over.
    for (const bool has_speech : {true, false}) {
        makes_speech_ahead = has_speech;
        offer_both();
        EXPECT_THAT(drive_to(3350), ElementsAre(has_speech ? "Better. Brake later." : "Brake later."));
        EXPECT_EQ(coach.last_reason(), has_speech ? "" : "loop_feedback_deferred");
        // The instruction counts as heard for corner 3 on lap 4 in both rounds, whether it was
        // joined or not.
        EXPECT_EQ(queue.lock()->segment_loop.memory.heard.at(3), 4U);
    }
    EXPECT_THAT(drive_to(3500), ElementsAre("Better.")) << "on the next straight";

    makes_speech_ahead = true;
    speak.play = [](const Sound&, const std::optional<Sender<bool>>& played) { return played->send(false); };
    offer_both();
    drive_to(3250);
    EXPECT_EQ(coach.last_reason(), "loop_merged_audio_cut");
}

TEST_F(SegmentLoop, an_explanation_takes_the_place_of_feedback) {
    drive_to(2760);
    CoachingMessage better = after_corner(1, "Better.", 2);
    CoachingMessage why = better;
    better.segment_loop->on_straight = why.segment_loop->on_straight = true;
    why.key = "loop.why.brake_later";
    why.text = "Every metre that you stay flat out is a metre won.";
    // The copy would otherwise have the fingerprint of the line it was copied from.
    why.fingerprint = 1;
    offer(better);
    offer(why);
    EXPECT_THAT(drive_to(3000), ElementsAre(why.text));
    EXPECT_EQ(coach.last_reason(), "loop_feedback_deferred");
    // The feedback that lost its place is not dropped: it follows on the short straight before
    // corner 3.
    EXPECT_THAT(drive_to(3350), ElementsAre("Better."));
}

TEST_F(SegmentLoop, an_explanation_that_does_not_fit_is_said_in_short) {
    // The corner is 150 m away, three seconds, and the full sentence of fifty letters would take
    // the fake voice just as long. So the queue falls back on the short text.
    drive_to(2850);
    CoachingMessage why = after_corner(1, "Every metre that you stay flat out is a metre won.", 2);
    why.key = "loop.why.brake_later";
    why.segment_loop->short_text = "It wins metres.";
    offer(why);
    EXPECT_THAT(drive_to(3000), ElementsAre("It wins metres."));
}

TEST_F(SegmentLoop, an_explanation_is_cut_only_when_a_short_instruction_would_not_fit_either) {
    const std::string in_full = "Every metre that you stay flat out is a metre won.", in_short = "Do it.";
    // Corner 2 is planned with six seconds of speech, and its instruction is prepared but not
    // offered, so the explanation is the one line that can be heard. The drive ends 50 m before
    // the braking point.
    const auto hear_before_corner_2 = [&](double from_m, std::vector<PlannedCorner> others = {}) {
        begin_at(from_m);
        others.push_back({.segment = 2, .lap_epoch = 4, .approach = {4, 3000}, .speech_s = 6});
        queue.with([&](MessageQueue& q) {
            q.prepare_approach_lines({before_corner(2)});
            q.open_corner_plan(others);
        });
        CoachingMessage why = after_corner(1, in_full, 2);
        why.key = "loop.why.brake_later";
        why.segment_loop->short_text = in_short;
        offer(why);
        return drive_to(2950);
    };
    // From 2500 m there are ten seconds to the corner, enough for three of explanation and six of
    // instruction. From 2650 m there are seven.
    EXPECT_THAT(hear_before_corner_2(2500), ElementsAre(in_full));
    EXPECT_THAT(hear_before_corner_2(2650), ElementsAre(in_short));
    // From 2450 m corner 2 is eleven seconds away, but the guest is due at 2650 m, four seconds
    // away, and takes two of them. The remaining two are too few for the full sentence.
    const PlannedCorner guest{.segment = 3, .lap_epoch = 4, .approach = {4, 2650}, .speech_s = 2};
    EXPECT_THAT(hear_before_corner_2(2450, {guest}), ElementsAre(in_short))
        << "the line for a corner farther on has to end before the one for this corner";
}

TEST_F(SegmentLoop, yields_a_corner_to_a_line_of_another_module) {
    drive_to(2680);
    queue.lock()->open_corner_plan({{.segment = 2, .lap_epoch = 4, .approach = {4, 3000}, .speech_s = 4}});
    EXPECT_TRUE(
        offer({.priority = Priority::medium, .category = "sector_feedback", .text = "Sector two was good."}));
    EXPECT_THAT(drive_to(2700), ElementsAre("Sector two was good."));
    // The other module has spent the time before corner 2, so the instruction for it is turned
    // away.
    EXPECT_FALSE(offer(before_corner(2)));
    EXPECT_EQ(coach.last_reason(), "loop_yield_dynamic");
    EXPECT_EQ(log.count("[LOOP] CVX-6325 loop yields segment=2 epoch=4"), 1U);
}

// Once its line is offered, a corner is no longer in the plan.
TEST_F(SegmentLoop, does_not_yield_a_corner_whose_line_is_about_to_be_heard) {
    drive_to(2830);
    queue.lock()->open_corner_plan({{.segment = 2, .lap_epoch = 4, .approach = {4, 3000}, .speech_s = 1}});
    offer({.priority = Priority::high, .category = "sector_feedback", .text = "Sector two was good."});
    EXPECT_THAT(drive_to(2850), IsEmpty());
    EXPECT_TRUE(offer(before_corner(2, "Brake later.")));
    // With the plan empty nothing but the waiting instruction itself reserves the corner. The
    // sector line must not slip in before it, though it was offered earlier.
    queue.lock()->open_corner_plan({});
    EXPECT_THAT(drive_to(3600), ElementsAre("Brake later.", "Sector two was good."));
}

TEST_F(SegmentLoop, how_the_corner_went_comes_before_a_line_of_another_module) {
    drive_to(1210);
    offer({.priority = Priority::medium, .category = "sector_feedback", .text = "Sector two was good."});
    // While a result is owed, a line of another module is held back. The result has to be offered
    // before the flag is cleared, or the next tick could let the other line go first.
    queue.lock()->segment_loop.owes_result = true;
    EXPECT_THAT(drive_to(1260), IsEmpty());
    offer(after_corner(1, "Better.", 2));
    queue.lock()->segment_loop.owes_result = false;
    EXPECT_THAT(drive_to(1700), ElementsAre("Better.", "Sector two was good."));
}

TEST_F(SegmentLoop, says_as_much_as_there_is_time_for) {
    // No text is given, so the queue picks the words: ten seconds from 500 m are enough for the
    // practice and feel texts, three from 850 m only for the action text.
    const auto hear_before_corner_1 = [&](double from_m) {
        begin_at(from_m);
        offer(before_corner(1));
        return drive_to(1000);
    };
    const std::string full = "Brake at the second board this time. Feel how the nose goes down.";
    EXPECT_THAT(hear_before_corner_1(500), ElementsAre(full));
    EXPECT_THAT(hear_before_corner_1(850), ElementsAre("Brake later."));
    EXPECT_EQ(log.count("[LOOP] CVX-6263 short before-line segment=1 epoch=4"), 1U);
    explain(false);
    EXPECT_THAT(hear_before_corner_1(500), ElementsAre("Brake later.")) << "for drivers who want no more";
}

TEST_F(SegmentLoop, makes_a_line_short_once_a_lap) {
    begin_at(850);
    // The changed value makes three different instructions for one corner, but the log shall tell
    // once per corner and lap that the line was made short.
    for (const std::string metres : {"20", "21", "22"}) {
        CoachingMessage instruction = before_corner(1);
        instruction.values = {{"m", metres}};
        queue.lock()->prepare_approach_lines({instruction});
    }
    EXPECT_EQ(log.count("[LOOP] CVX-6263 short before-line segment=1 epoch=4"), 1U);
}

TEST_F(SegmentLoop, takes_the_words_that_there_is_time_for) {
    CoachingMessage faster = before_corner(1);
    faster.key = "loop.action.carry_speed";
    // Three seconds leave room for the shorter of the two wordings, even when it was said in the
    // round before.
    for (int i = 0; i < 5; ++i) {
        begin_at(850);
        faster.fingerprint = static_cast<std::uint64_t>(i + 1);
        offer(faster);
        EXPECT_THAT(drive_to(1000), ElementsAre("Faster."));
    }
    // For the line just spoken the short wording no longer counts. What is left is the longer
    // sentence, which takes more than the three seconds there were.
    EXPECT_GT(queue.lock()->shortest_line_seconds(faster), 3) << "the same words are not said again";
}

TEST_F(SegmentLoop, every_wording_has_its_turn_and_is_explained) {
    std::vector<std::string> all;
    for (int lap = 0; lap < 3; ++lap) {
        // Moves the car back without begin_at, so that delivery is not reset between the rounds.
        // The order of the wordings is left open; what counts is that three rounds bring three
        // different ones.
        car_m = 1250;
        CoachingMessage better = after_corner(1, "", 2);
        better.segment_loop->why_key = "loop.why.brake_later";
        offer(better);
        std::ranges::move(drive_to(1700), std::back_inserter(all));
    }
    EXPECT_THAT(all, UnorderedElementsAre("Better. Every metre on the straight is free.",
                                          "Quicker. Every metre on the straight is free.",
                                          "Well done. Every metre on the straight is free."));
}

TEST_F(SegmentLoop, feedback_is_not_explained_into_the_next_braking_zone) {
    // Three seconds are left before braking, so the feedback goes out without its reason. The
    // wording is chosen by the queue, hence three possible answers.
    drive_to(2850);
    CoachingMessage better = after_corner(1, "", 2);
    better.segment_loop->why_key = "loop.why.brake_later";
    offer(better);
    EXPECT_THAT(drive_to(3000), ElementsAre(testing::AnyOf("Better.", "Quicker.", "Well done.")));
}

TEST_F(SegmentLoop, gives_way_in_a_battle) {
    drive_to(500);
    offer(before_corner(1));
    // The battle drops the line that already waits, and the offer below shows that it also turns
    // new ones away.
    queue.lock()->set_in_battle(true);
    EXPECT_EQ(coach.last_reason(), "loop_in_battle");
    EXPECT_FALSE(offer(before_corner(1)));
}

TEST_F(SegmentLoop, a_line_counts_when_it_was_heard) {
    // The voice reports that the sound was not played to its end. The corner then must not count
    // as heard.
    speak.play = [](const Sound&, const std::optional<Sender<bool>>& played) { return played->send(false); };
    drive_to(850);
    offer(before_corner(1, "Brake later."));
    begin_line();
    EXPECT_EQ(coach.last_reason(), "loop_audio_unacknowledged");
    EXPECT_THAT(queue.lock()->segment_loop.memory.heard, IsEmpty());
}

TEST_F(SegmentLoop, a_line_counts_when_it_can_only_be_read) {
    // With no_voice the line stays on display and counts as heard; for the other failures it does
    // not. It comes last, so that the checks for nothing counted run before anything has been.
    for (const int why : {0, int{voice_busy}, int{no_voice}}) {
        speak.synthesize = [&](const SpokenLine&) -> Result<Sound> { return fail_with(why, "no sound"); };
        begin_at(850);
        offer(before_corner(1, "Brake later."));
        begin_line();
        const bool is_read = why == no_voice;
        const QueueCore& core = core_of(*queue.lock());
        EXPECT_EQ(core.current.has_value(), is_read) << why;
        EXPECT_EQ(core.segment_loop.memory.speech_s > 0, is_read) << why;
        EXPECT_EQ(core.segment_loop.memory.heard.contains(1), is_read) << why;
    }
}

TEST_F(SegmentLoop, a_line_that_nobody_acknowledged_may_still_be_playing) {
    drive_to(850);
    offer(before_corner(1, "Brake later."));
    queue.with([&](MessageQueue& q) {
        ASSERT_TRUE(q.next_message(now));
        // Without an answer from the voice the line stays current, because a new one might talk
        // over it. Twenty seconds later next_message clears it, and gives no second reason.
        q.refuse_loop_line("loop_ack_timeout");
        EXPECT_TRUE(core_of(q).current);
        EXPECT_EQ(coach.last_reason(), "loop_ack_timeout");
        q.next_message(now + 20);
        EXPECT_FALSE(core_of(q).current);
        EXPECT_EQ(coach.last_reason(), "") << "it was told already";
    });
}

TEST_F(SegmentLoop, speech_that_is_of_no_use_any_more_is_not_kept) {
    // Tells whether speech made ahead is still attached to its line afterwards. The callback runs
    // while the sound is being made, so it can change the voice or the settings in between and see
    // that the result is then thrown away.
    const auto has_speech = [&](auto&& meanwhile) {
        queue.lock()->reset_delivery(false);
        offer(before_corner(1));
        const PresynthesisLine line = next_presynthesis_line(*queue.lock(), "F2").value();
        presynthesize_line(line, queue, [&](const PresynthesisLine& wanted) {
            EXPECT_FALSE(next_presynthesis_line(*queue.lock(), "F2")) << "one at a time";
            meanwhile();
            return synthesize(wanted);
        });
        return core_of(*queue.lock()).waiting.front().segment_loop->speech.sound != nullptr;
    };
    drive_to(500);
    EXPECT_TRUE(has_speech([] {}));
    EXPECT_FALSE(has_speech([&] { (void)next_presynthesis_line(*queue.lock(), "M13"); }));
    EXPECT_FALSE(has_speech([&] { explain(false); }));
    synthesize = [](const PresynthesisLine&) { return std::make_shared<const std::string>("odd"); };
    EXPECT_FALSE(has_speech([] {}));
}

TEST_F(SegmentLoop, speech_is_asked_for_again_when_the_voice_was_busy) {
    drive_to(500);
    offer(before_corner(1));
    // A busy voice leaves the line open to be asked for again, and value() in the second round
    // would throw if it were not. After no_voice it is not asked for any more.
    for (const NoSpeech why : {voice_busy, no_voice}) {
        const auto line = next_presynthesis_line(*queue.lock(), "F2");
        presynthesize_line(line.value(), queue, [&](auto&) -> Result<Sound> { return fail_with(why, ""); });
    }
    EXPECT_FALSE(next_presynthesis_line(*queue.lock(), "F2"));
}

TEST_F(SegmentLoop, a_line_that_turns_out_too_long_for_its_corner_is_not_begun) {
    // The sound is that of 200 letters, twelve seconds at the fixture's pace, though the text
    // looked short enough for the three that are left. The length shows only once the sound is
    // there.
    speak.synthesize = [](const SpokenLine&) { return sound_of_text(std::string(200, 'a')); };
    drive_to(850);
    offer(before_corner(1, "Brake later."));
    begin_line();
    EXPECT_THAT(heard, IsEmpty());
    EXPECT_EQ(coach.last_reason(), "loop_decode_approach_refused");
    // The refused line must free the voice, or the queue would wait for the end of a sound that
    // was never begun.
    EXPECT_TRUE(coach.voice.idle && !coach.voice.line_in_flight);
}

TEST_F(SegmentLoop, a_line_whose_sound_takes_very_long_is_still_held_against_its_corner) {
    speak.synthesize = [&](const SpokenLine& line) {
        // Drives past the corner while the sound is still being made, so the line must be checked
        // against its corner again afterwards.
        drive_to(1500);  // and the end of an earlier sound says "idle" meanwhile
        return sound_of_text(line.text);
    };
    drive_to(850);
    offer(before_corner(1, "Brake later."));
    begin_line();
    EXPECT_THAT(heard, IsEmpty());
}

TEST_F(SegmentLoop, a_line_counts_for_nothing_without_an_audio_output) {
    // Returns false and sends nothing, unlike the voice that answers with false: here no sound was
    // accepted at all, and the reason is a different one.
    speak.play = [](const Sound&, const std::optional<Sender<bool>>&) { return false; };
    drive_to(1250);
    offer(after_corner(1, "Better.", 2));
    drive_to(1300);
    EXPECT_EQ(coach.last_reason(), "loop_audio_channel_closed");
}

TEST_F(SegmentLoop, a_line_of_another_module_is_dropped_behind_its_place) {
    drive_to(1050);  // in a corner, where it has to wait
    EXPECT_TRUE(
        offer({.priority = Priority::medium, .category = "sector_feedback", .text = "Sector two was good."}));
    // Sets the place by hand: the line was offered at 1050 m and is due by 1100 m, while the car
    // stays in the corner until 1200 m. When the queue could speak it, its place has passed.
    core_of(*queue.lock()).dynamic.at(0).offer_distance_m = 1050;
    core_of(*queue.lock()).dynamic.at(0).due_distance_m = 1100;
    EXPECT_THAT(drive_to(1400), IsEmpty());
    EXPECT_EQ(coach.last_reason(), "past_deadline");
}

TEST_F(SegmentLoop, newly_learned_corners_do_not_silence_the_lap_time) {
    drive_to(1050);  // in a corner, where lines wait
    for (const char* corner : {"", "La Source"})
        EXPECT_TRUE(offer({.priority = Priority::medium,
                           .category = *corner ? "sector_feedback" : "lap_completion",
                           .corner_label = corner,
                           .text = fmt::format("2:29.0. {}", corner)}));
    // New corners make a line that names a corner worthless, but not the lap time, which names
    // none. It is heard with the blank that the empty label leaves behind.
    queue.lock()->reset_delivery(true);
    EXPECT_EQ(coach.last_reason(), "loop_delivery_reset");
    EXPECT_THAT(drive_to(1800), ElementsAre("2:29.0. "));
}

TEST_F(SegmentLoop, only_some_corners_of_a_lap_get_a_line) {
    // Five corners are handed over against the order of the road, and those left open are read
    // back in the order of the plan. Corner 0 has NaN for its speech time and must not open, even
    // without a cap.
    const auto open = [&](std::optional<std::size_t> cap, bool race, std::uint64_t heard_lap) {
        MessageQueue& q = *queue.lock();
        q.segment_loop.settings.corner_cap = cap;
        q.situation.race = race;
        q.segment_loop.foci = 5;
        q.segment_loop.memory.heard = {{1, heard_lap}};
        q.open_corner_plan(
            {{.segment = 4, .lap_epoch = 4, .approach = {4, 4000}, .speech_s = 2},
             {.segment = 3, .lap_epoch = 4, .approach = {4, 3350}, .speech_s = 2},
             {.segment = 2, .lap_epoch = 4, .approach = {4, 3000}, .speech_s = 2, .rank = 1},
             {.segment = 1, .lap_epoch = 4, .approach = {4, 1000}, .speech_s = 2, .gear_share = 0.5},
             {.segment = 0, .lap_epoch = 4, .approach = {4, 500}, .speech_s = std::nan("")}});
        std::vector<int> segments;
        for (const PlannedCorner& corner : q.segment_loop.plan)
            if (corner.open) segments.push_back(corner.segment);
        return segments;
    };
    EXPECT_THAT(open(std::nullopt, false, 3), ElementsAre(1, 2, 3, 4));
    EXPECT_THAT(open(2, false, 3), ElementsAre(1, 2)) << "those that matter most";
    EXPECT_THAT(open(2, false, 4), ElementsAre(1, 2)) << "what was heard on this lap counts";
    // Half of five, rounded up, is three, and in a race this goes before the cap of two.
    EXPECT_THAT(open(2, true, 3), ElementsAre(1, 2, 3)) << "in a race half of those being worked on";
}

TEST_F(SegmentLoop, explains_once_when_asked) {
    MessageQueue& q = *queue.lock();
    const std::string brake = "loop.why.brake_later", coast = "loop.why.no_coast";
    // The explanation for braking was heard on lap 2, so without a request it is not due on lap 5.
    q.segment_loop.memory.heard_keys = {{brake, 2}, {"loop.feedback.better", 3}};
    EXPECT_FALSE(q.why_line_due(brake, 5));
    q.set_lap(4);
    q.request_why_line(brake);
    EXPECT_TRUE(q.why_line_due(brake, 5));
    // Another explanation on lap 5 uses up that lap, but the request is kept and is met on lap 6.
    q.segment_loop.memory.heard_keys[coast] = 5;
    EXPECT_FALSE(q.why_line_due(brake, 5)) << "one explanation a lap";
    EXPECT_TRUE(q.why_line_due(brake, 6));
    EXPECT_FALSE(q.why_line_due("loop.feedback.better", 5));
    EXPECT_TRUE(q.why_line_due("loop.feedback.better", 6));
}

TEST_F(SegmentLoop, a_qualifying_run_is_summed_up_in_one_line) {
    drive_to(1300);
    std::vector<CoachingMessage> results;
    for (const char* text : {"One.", "Two.", "Three.", "Four.", "Five."})
        results.push_back(after_corner(1, text, 2));
    // The summary takes three of five. The high one comes first, then the medium ones by corner
    // number: "Four." has 6 and "Three." has 7, while 8 and 9 are left out and logged under the
    // limit.
    results[4].priority = Priority::high;
    for (std::size_t i = 0; i < 4; ++i) {
        results[i].priority = Priority::medium;
        results[i].corner_number = static_cast<std::uint8_t>(9 - i);
    }
    queue.lock()->offer_qualifying_summary(results, 4, now);
    EXPECT_EQ(coach.last_reason(), "loop_quali_summary_limit");
    EXPECT_THAT(drive_to(1500), ElementsAre("Five. Four. Three."));
}

}
}
