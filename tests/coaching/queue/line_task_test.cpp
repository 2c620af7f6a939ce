/*
 * Runs lines through queue, speech and tip store together and checks what was heard, logged and
 * stored. On each tick, drive asks the queue for a line, takes it over under the lock and speaks
 * it after the lock is released; the tip events are written to the store at the end. Tests replace
 * synthesize or play to make a step fail, or to change the queue or the car's place in the middle
 * of it. The voice flags in coach are shared by the queue and the tests, and show whether a line
 * has left the voice free.
 */
#include "coaching/queue/line_task.h"

#include "base/log.h"
#include "coaching/queue/coach.h"
#include "coaching/queue/fake_speaker.h"
#include "coaching/tips_writer.h"
#include "coaching/trigger.h"
#include "database/coaching/tips.h"
#include "database/store.h"

#include <gmock/gmock.h>

namespace coaching {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Has no text of its own, so the words are looked up by key in the texts.
const CoachingMessage rain{
    .key = "weather.rain_start_light", .priority = Priority::high, .expiry_s = 8, .category = "weather"};

// The queue, the log and the store as the program has them, driven as the loop drives them.
struct LineTask : testing::Test {
    using TipRow = std::tuple<std::string, std::string, int, std::int64_t>;

    // Coach sets up only its own queue, which is not driven here. The guarded one shares its
    // texts, log, voice and tip channel, but needs the settings for itself.
    LineTask() {
        queue.with([](MessageQueue& q) {
            q.apply_settings(settings::CoachingConfig{.levels = settings::first_coaching_levels()});
        });
    }
    void drive(double seconds) {
        for (const double end = now + seconds; now < end; now += 0.033) {
            std::optional<SpokenLine> next;
            // Choosing and taking over happen under one lock, so nothing can change the queue in
            // between. It must be released before speaking, because synthesize in some tests locks
            // the queue again.
            queue.with([&](MessageQueue& q) {
                q.next_message(now);
                next = hand_over(q, "F2");
            });
            if (next) speak_line(*next, queue, speak, coach.clock);
        }
        while (const auto event = coach.tips.second.try_receive()) writer.write(*event);
    }
    void offer(CoachingMessage line) { queue.lock()->push(std::move(line), now); }
    std::vector<TipRow> tips() {
        return store
            .with([](database::Database& db) {
                return db.rows<std::string, std::string, int, std::int64_t>(
                    "SELECT status, IFNULL(category, ''), priority, fingerprint FROM coaching_tips ORDER BY "
                    "tip_id");
            })
            .value();
    }

    LogCapture main_log;
    Coach coach;
    // Guarded, because speak_line works on the queue from outside the lock and takes it when
    // needed.
    Guarded<MessageQueue> queue{std::in_place, coach.texts, coach.log, coach.voice, coach.tips.first};
    StoreFolder folder;
    // Needs folder to exist first, and writer below needs the store.
    Guarded<database::Database> store{database::Database::open(folder.files, folder.program).value()};
    TipsWriter writer{store, [] { return 1; }, [](std::string_view, const std::string&) {}};
    std::vector<std::string> heard;
    Speaker speak = fake_speaker([this](const std::string& text) {
        heard.push_back(text);
        coach.voice.idle = true;  // as the audio output does when it has run dry
    });
    double now = 100;
};

TEST_F(LineTask, a_line_goes_from_the_frame_to_the_voice_and_into_the_list_of_tips) {
    offer(rain);
    drive(1);
    EXPECT_THAT(heard, ElementsAre(testing::AnyOf("It's starting to rain.", HasSubstr("raining now"))));
    // The fingerprint is expected as a fixed number, so a change in how it is worked out shows up
    // here.
    EXPECT_THAT(tips(), ElementsAre(TipRow{"played", "weather", 1, -4267595508888493708}));
    EXPECT_THAT(coach.log_text(), HasSubstr("[QUEUED] [P1] [weather]"));
}

TEST_F(LineTask, without_an_engine_each_line_fails_alone) {
    speak.synthesize = [](const SpokenLine&) -> Result<Sound> { return fail("TTS engine not initialized"); };
    offer(rain);
    CoachingMessage setup = line("Brake bias one click back.", Priority::high, "setup");
    // Ties the line to a setup change, to see whether that comes back when nobody heard it.
    setup.in_car_rows = {{.issue_id = 7}};
    offer(setup);
    // Long enough for both lines to get their turn, the second after the first has failed.
    drive(12);
    EXPECT_THAT(coach.log_text(),
                HasSubstr("[ERROR] TTS synthesis failed: TTS engine not initialized | msg: "));
    EXPECT_EQ(main_log.count("[TTS] Synthesis failed for dynamic message: TTS engine not initialized"), 2U);
    EXPECT_EQ(std::get<0>(tips().at(0)) + std::get<0>(tips().at(1)), "skippedskipped");
    // The row of the failed line is handed back, so the change can be offered again.
    EXPECT_THAT(queue.lock()->take_unspoken_rows(), ElementsAre(InCarRow{7, {}}));
    EXPECT_TRUE(coach.voice.idle && !coach.voice.line_in_flight);
}

TEST_F(LineTask, a_line_that_is_cut_while_its_sound_is_made_is_never_heard) {
    speak.synthesize = [&](const SpokenLine& line) {
        // Clears the queue while the line is in the making, so the finished sound no longer
        // belongs to a wanted line. The log then shows synthesis as done, but no sound sent.
        queue.lock()->clear();
        return sound_of_text(line.text);
    };
    offer(rain);
    drive(1);
    EXPECT_THAT(heard, ElementsAre());
    EXPECT_TRUE(main_log.has("[TTS] Discarding preempted synthesis: "));
    EXPECT_THAT(coach.log_text(), testing::AllOf(HasSubstr("[TTS_DONE]"), Not(HasSubstr("[AUDIO_SENT]"))));
    EXPECT_TRUE(coach.voice.idle && !coach.voice.line_in_flight);
}

TEST_F(LineTask, setup_changes_are_open_again_unless_their_line_was_heard) {
    for (const std::string_view answer : {"played", "refused", "closed", "timeout"}) {
        std::optional<Sender<bool>> kept;
        // No waiting at all, so the timeout case does not hold up the test.
        speak.longest_wait_for_answer = {};
        speak.play = [&](const Sound&, const std::optional<Sender<bool>>& played) {
            // Keeping the sender holds the channel open without an answer, which ends in a
            // timeout. In the closed case nobody keeps it, so the channel ends unanswered.
            if (answer == "timeout") kept = played;
            if (answer == "played" || answer == "refused") played.value().send(answer == "played");
            return true;
        };
        speak_line({.text = "Brake bias back.", .in_car_rows = {{.issue_id = 7}}}, queue, speak, coach.clock);
        EXPECT_EQ(queue.lock()->take_unspoken_rows().empty(), answer == "played") << answer;
        // After a refusal or a closed channel the voice is free again. A timeout does not show
        // that the sound has stopped, so the voice must still count as busy; after "played" this
        // play function leaves the flag alone.
        EXPECT_EQ(coach.voice.idle, answer == "refused" || answer == "closed") << answer;
        EXPECT_EQ(main_log.has(fmt::format("not acknowledged as played ({})", answer)), answer != "played");
    }
}

TEST_F(LineTask, a_personal_best_whose_sound_comes_after_the_braking_point_is_not_said) {
    const auto place = [&](double distance_m) {
        queue.with([&](MessageQueue& q) {
            q.situation = {.frame_at = now,
                           .distance_m = distance_m,
                           .lap_length_m = 5000,
                           .driving = true,
                           .corners = {{600, 700}, {2000, 2100}}};
            q.next_message(now);
        });
    };
    speak.synthesize = [&](const SpokenLine& line) {
        // Moves the car past the corner at 600 to 700 m while the sound is made: before it, inside
        // it and beyond it. Each step goes through next_message, so the queue can follow the car.
        for (const double distance_m : {400, 620, 900}) place(distance_m);
        return sound_of_text(line.text);
    };
    // Well before the corner, so the line can be chosen before synthesis moves the car on.
    place(50);
    offer({.priority = Priority::medium,
           .expiry_s = 8,
           .trigger = Trigger::lap_personal_best,
           .category = "pb",
           .text = "Personal best."});
    drive(1);
    EXPECT_THAT(heard, ElementsAre());
    EXPECT_TRUE(main_log.has("[LOOP] Routine PB decoded past its brake point"));
    EXPECT_TRUE(coach.voice.idle);
}

TEST_F(LineTask, speaks_english_where_the_language_lacks_the_line) {
    coach.texts.set_language("xx");
    offer(rain);
    drive(1);
    EXPECT_THAT(heard.at(0), HasSubstr("rain"));
    // Falling back to English must also leave no complaint in the log.
    EXPECT_FALSE(main_log.has("missing key"));
}

TEST_F(LineTask, a_line_that_waited_while_the_language_changed_is_spoken_in_its_own) {
    std::string language;
    speak.synthesize = [&](const SpokenLine& line) {
        language = line.language;
        return sound_of_text(line.text);
    };
    offer(rain);
    // Comes after the offer but before the line is spoken: the line keeps the language it was
    // queued in, and only the next offer gets the new one.
    coach.texts.set_language("de");
    drive(1);
    EXPECT_EQ(language, "en-us");
    // An expiry of 60 s outlasts the 40 s driven below, so the line cannot lapse while it waits
    // its turn.
    offer({.key = "weather.rain_stop", .priority = Priority::high, .expiry_s = 60, .category = "track"});
    drive(40);
    EXPECT_EQ(language, "de");
}

TEST_F(LineTask, an_old_task_does_not_touch_the_flags_of_a_newer_line) {
    offer(rain);
    SpokenLine old;
    queue.with([&](MessageQueue& q) {
        q.next_message(now);
        old = hand_over(q, "F2").value();
        // A line can be taken over only once, so the second call gives nothing.
        EXPECT_FALSE(hand_over(q, "F2"));
    });
    // Makes the task look outdated, as if a newer line had taken over the voice. Its failure must
    // then leave the flags alone, or the newer line would be treated as finished. The speaker
    // needs no play, since synthesis fails before it.
    ++coach.voice.generation;
    speak_line(old, queue, {.synthesize = [](const SpokenLine&) -> Result<Sound> { return fail("late"); }},
               coach.clock);
    EXPECT_TRUE(coach.voice.line_in_flight);
    EXPECT_FALSE(coach.voice.idle);
}

}
}
