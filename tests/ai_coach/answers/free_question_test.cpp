#include "ai_coach/language_model/stand_in_model.h"

using namespace ai_coach;
using namespace std::chrono_literals;
using testing::StartsWith;

namespace {

using FreeQuestion = WithStandInModel;

std::string repeated(std::string_view text, int times) {
    std::string all;
    while (times-- > 0) all += text;
    return all;
}

TEST_F(FreeQuestion, is_answered_word_for_word_and_leaves_no_thread_slow) {
    EXPECT_THAT(ask("Can I push?"), StartsWith("error: Failed to load model: Model not found at path: "));
    clock.advance(30s);
    const std::string reply = "You have fuel for twelve more laps, so push now.";
    install(reply);
    EXPECT_EQ(ask("Can I push? <|eot_id|>"), reply);
    EXPECT_TRUE(log.has("Generated 12 tokens in"));
    const auto lowered = *priorities_asked_for.lock();
    // Without this check the loop below would pass on an empty list.
    ASSERT_FALSE(lowered.empty());
    for (const auto& [thread, priority] : lowered) {
        // 19 is the weakest priority on Linux. A thread that kept it would slow down whatever ran
        // on it later, so each must have ended, which its folder under /proc shows. The wait is at
        // most 1000 looks of 10 ms, about ten seconds.
        EXPECT_EQ(priority, 19);
        const auto has_ended = [path = fmt::format("/proc/self/task/{}", thread)] {
            return !std::filesystem::exists(path);
        };
        for (int looks = 0; looks < 1000 && !has_ended(); ++looks) std::this_thread::sleep_for(10ms);
        EXPECT_TRUE(has_ended());
    }
}

TEST_F(FreeQuestion, only_what_was_spoken_is_remembered) {
    install("Brake at 137 metres.");
    // The 137 is in no fact given with the question, so the answer is held back. With the summary
    // below, which names 137 m, the same reply passes.
    EXPECT_EQ(ask("Where?"), "voice.numbers_not_verified");
    EXPECT_EQ(ask("Where?", SessionSummary{.top_corners = "T1: brake at 137 m"}), "Brake at 137 metres.");
    // Both prompts had an empty history, so the refused answer was not kept.
    EXPECT_EQ(log.count("(max 120 tokens, 0 history exchanges)"), 2U);

    install("OK.");
    EXPECT_EQ(ask("Well?"), "cmd.answer_unavailable");
    EXPECT_EQ(ask("Well?"), "cmd.answer_unavailable");
    // Both prompts hold one exchange, the answer about 137 metres. The first unusable "OK." was
    // not added.
    EXPECT_EQ(log.count("(max 120 tokens, 1 history exchanges)"), 2U);
}

TEST_F(FreeQuestion, there_is_room_for_every_answer) {
    install(" Push now", "endless");
    for (int i = 0; i < 8; ++i)
        EXPECT_THAT(ask(repeated("why slow? ", 40), SessionSummary{}), StartsWith("Push now Push"));
    EXPECT_EQ(log.count("Generated 120 tokens"), 8U);
    // The eight prompts carry 0, 1, 2, 3, 4, 5, 5 and 5 exchanges, as the history stops growing at
    // five.
    EXPECT_EQ(log.count("5 history exchanges"), 3U);

    const auto generate = [&](int words) {
        return model.manager.generate({.prompt = repeated("why ", words), .max_tokens = 120});
    };
    EXPECT_TRUE(generate(4000)) << "the history makes room, and the reply ends with the context";
    // The count is still 8: the long prompt left too little room for 120 tokens, so the reply
    // ended earlier. With 4200 words the prompt itself no longer fits, and the engine must survive
    // that.
    EXPECT_EQ(log.count("Generated 120 tokens"), 8U);
    EXPECT_THAT(generate(4200).error().text, StartsWith("Decode failed: "));
    EXPECT_EQ(model.manager.state(), EngineState::ready);
}

TEST_F(FreeQuestion, a_reply_that_comes_too_late_is_cancelled_and_forgotten) {
    install(" Push now", "endless");
    questions.time_limit = 0s;
    EXPECT_EQ(ask("Well?"), "cmd.answer_unavailable");
    // The cancelled work may still be running when ask returns, so the log is read only after the
    // pool is idle.
    pool.wait_until_idle();
    EXPECT_FALSE(log.has("Generated 120 tokens"));

    questions.time_limit = 90s;
    EXPECT_THAT(ask("Well?"), StartsWith("Push now"));
    // The second prompt would carry one exchange if the late reply had been remembered.
    EXPECT_FALSE(log.has("1 history exchanges"));
}

}
