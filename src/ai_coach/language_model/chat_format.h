#pragma once
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// The texts that go into a Llama 3 model and come out of it.
namespace ai_coach {

struct Exchange {
    std::string question, answer;
};

// Only in the frame is "<|eot_id|>" a token: nobody's words can end a turn or begin one.
struct PromptPiece {
    std::string_view text;
    bool is_frame = false;
};

// The pieces point into the arguments. Without a system prompt the model is told to be a coach.
[[nodiscard]] std::vector<PromptPiece> build_chat_prompt(const std::optional<std::string>& system_prompt,
                                                         std::span<const Exchange> history,
                                                         std::string_view prompt);

// What can be spoken of a reply, which may be nothing: no quotes around it, no echoed headings, no invented
// dialogue, no unfinished last sentence, no emoji.
[[nodiscard]] std::string clean_reply(std::string_view reply);

}
