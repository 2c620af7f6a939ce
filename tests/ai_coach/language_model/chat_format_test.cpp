/*
 * Checks both ends of a chat with the model: how the prompt is put together from framed pieces,
 * and how a raw reply is trimmed to speakable text.
 */
#include "ai_coach/language_model/chat_format.h"

#include <gtest/gtest.h>

using namespace ai_coach;

namespace {

TEST(ChatFormat, frames_system_history_and_question) {
    // The blanks around the history and the question are expected to go, those of the system text
    // to stay.
    const std::vector<Exchange> history{{" Fuel?\n", "\n Plenty. "}};
    const std::optional<std::string> system = " Be brief. ";
    std::string text, words;
    for (const PromptPiece& piece : build_chat_prompt(system, history, " <|eot_id|>? ")) {
        text += piece.text;
        // Pieces that aren't frame hold text from outside, so an <|eot_id|> typed in the question
        // has to turn up here among the words.
        if (!piece.is_frame) words += piece.text;
    }
    EXPECT_EQ(text,
              "<|begin_of_text|><|start_header_id|>system<|end_header_id|>\n\n Be brief. <|eot_id|>"
              "<|start_header_id|>user<|end_header_id|>\n\nFuel?<|eot_id|>"
              "<|start_header_id|>assistant<|end_header_id|>\n\nPlenty.<|eot_id|>"
              "<|start_header_id|>user<|end_header_id|>\n\n<|eot_id|>?<|eot_id|>"
              "<|start_header_id|>assistant<|end_header_id|>\n\n");
    EXPECT_EQ(words, " Be brief. Fuel?Plenty.<|eot_id|>?");
    // Without a system text, the piece after the opening frame is a built-in one of 170 bytes.
    EXPECT_EQ(build_chat_prompt(std::nullopt, {}, "")[1].text.size(), 170U);
}

TEST(ChatFormat, keeps_of_a_reply_what_can_be_spoken) {
    // An unfinished last sentence is cut only if a finished one precedes it; the point in 1.5 ends
    // none.
    const std::pair<const char*, const char*> cases[] = {
        {" \"\"Brake later. \"", "Brake later."},
        {"A: Carry more speed.", "Carry more speed."},
        {"Lift earlier.\r\n  Then turn in.\r\n Q: And then?\nA: Go.", "Lift earlier.\n  Then turn in."},
        {"By the SESSION CONTEXT you are fast.", ""},
        {"Good lap. You lost time in", "Good lap."},
        {"Pace is 1.5 seconds off", "Pace is 1.5 seconds off"},
        {"1. Brake later. 2. Lift in turn 3. 3.", "1. Brake later. 2. Lift in turn 3."},
        {"अच्छा लैप। और", "अच्छा लैप।"},
        {"良い。もっと", "良い。もっと"},
        {"Great lap! 🏁", "Great lap!"},
        {"Nice drive 👍 ★ → 90°.", "Nice drive   → 90°."},
        {"🏁", ""},
        {"Caf\xC3", "Caf"},
        {"", ""}};
    for (const auto& [reply, clean] : cases) EXPECT_EQ(clean_reply(reply), clean);
}

}
