#include "coaching/queue/line_task.h"

#include "base/log.h"
#include "coaching/queue/coach.h"
#include "coaching/tips_writer.h"
#include "database/coaching/tips.h"
#include "database/store.h"

#include <gmock/gmock.h>

namespace coaching {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

const CoachingMessage rain{.key = "weather.rain_start_light",
                           .priority = Priority::high,
                           .expiry_s = 8,
                           .trigger = "weather_rain_start",
                           .category = "weather"};

// The queue, the log and the store as the program has them, driven as the loop drives them.
struct LineTask : testing::Test {
    using TipRow = std::tuple<std::string, std::string, int, std::int64_t>;

    LineTask() {
        queue.with([](MessageQueue& q) {
            q.apply_settings(settings::CoachingConfig{.levels = settings::first_coaching_levels()});
        });
    }
    void drive(double seconds) {
        for (const double end = now + seconds; now < end; now += 0.033) {
            std::optional<SpokenLine> next;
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
    Guarded<MessageQueue> queue{std::in_place, coach.texts, coach.log, coach.voice, coach.tips.first};
    StoreFolder folder;
    Guarded<database::Database> store{database::Database::open(folder.files, folder.program).value()};
    TipsWriter writer{store, [] { return 1; }, [](std::string_view, const std::string&) {}};
    std::vector<std::string> heard;
    Speak speak = [this](const SpokenLine& line) -> Result<> {
        heard.push_back(line.text);
        coach.voice.idle = true;  // as the audio output does when it has run dry
        return {};
    };
    double now = 100;
};

TEST_F(LineTask, a_line_goes_from_the_frame_to_the_voice_and_into_the_list_of_tips) {
    offer(rain);
    drive(1);
    EXPECT_THAT(heard, ElementsAre(testing::AnyOf("It is starting to rain.", HasSubstr("Light rain"))));
    EXPECT_THAT(tips(), ElementsAre(TipRow{"played", "weather", 1, -4267595508888493708}));
    EXPECT_THAT(coach.log_text(), HasSubstr("[QUEUED] [P1] [weather]"));
}

TEST_F(LineTask, without_an_engine_each_line_fails_alone) {
    speak = [](const SpokenLine&) -> Result<> { return fail("TTS engine not initialized"); };
    offer(rain);
    CoachingMessage setup = line("Brake bias one click back.", Priority::high, "setup");
    setup.in_car_rows = {{.issue_id = 7}};
    offer(setup);
    drive(12);
    EXPECT_THAT(coach.log_text(),
                HasSubstr("[ERROR] TTS synthesis failed: TTS engine not initialized | msg: "));
    EXPECT_EQ(main_log.count("[TTS] Synthesis failed for dynamic message: TTS engine not initialized"), 2U);
    EXPECT_EQ(std::get<0>(tips().at(0)) + std::get<0>(tips().at(1)), "playedplayed");
    EXPECT_THAT(queue.lock()->take_unspoken_rows(), ElementsAre(InCarRow{7, {}}));
    EXPECT_TRUE(coach.voice.idle && !coach.voice.line_in_flight);
}

TEST_F(LineTask, speaks_english_where_the_language_lacks_the_line) {
    coach.texts.set_language("xx");
    offer(rain);
    drive(1);
    EXPECT_THAT(heard.at(0), HasSubstr("rain"));
    EXPECT_FALSE(main_log.has("missing key"));
}

TEST_F(LineTask, an_old_task_does_not_touch_the_flags_of_a_newer_line) {
    offer(rain);
    SpokenLine old;
    queue.with([&](MessageQueue& q) {
        q.next_message(now);
        old = hand_over(q, "F2").value();
        EXPECT_FALSE(hand_over(q, "F2"));
    });
    ++coach.voice.generation;
    speak_line(
        old, queue, [](const SpokenLine&) -> Result<> { return fail("late"); }, coach.clock);
    EXPECT_TRUE(coach.voice.line_in_flight);
    EXPECT_FALSE(coach.voice.idle);
}

}
}
