#pragma once
#include "ai_coach/language_model/chat_format.h"
#include "platform/llama.h"

#include <atomic>
#include <filesystem>
#include <functional>

namespace ai_coach {

struct ModelToLoad {
    std::filesystem::path file;
    std::filesystem::path models_folder;  // the program's own, from which a truncated file is deleted
    bool force_cpu = false;
};

struct SamplingParams {
    float temperature = 0.7F, top_p = 0.9F, repeat_penalty = 1.15F;
};

struct Generation {
    std::string prompt;
    std::size_t max_tokens = 0;
    std::optional<std::string> system_prompt = {};
    // With them each reply is drawn anew; without, the same prompt gives the same reply.
    std::optional<SamplingParams> sampling = {};
    // While the prompt is read it ends the generation with an error, later with the text so far.
    std::shared_ptr<std::atomic<bool>> cancel_flag = {};

    [[nodiscard]] bool is_cancelled() const { return cancel_flag && *cancel_flag; }
};

// One loaded language model, for one caller at a time. It runs beside a game: on two threads of the lowest
// priority, with pauses.
class LLMEngine {
public:
    // The code of an error is an AiCoachError.
    [[nodiscard]] static Result<LLMEngine> load(const ModelToLoad& model);

    // The cleaned reply, which may be empty. Of the history, the oldest is left out where room is short.
    [[nodiscard]] Result<std::string> generate(const Generation& asked, std::span<const Exchange> history);

    // Reads how the system prompts to come begin, until `is_wanted` says that somebody waits for the model.
    void read_ahead(std::string_view beginning, const std::function<bool()>& is_wanted);

private:
    using Tokens = std::vector<platform::LlamaModel::Token>;

    explicit LLMEngine(std::unique_ptr<platform::LlamaModel> model) : model_(std::move(model)) {}
    void work_beside_game(const std::function<void()>& work) const;
    [[nodiscard]] Result<std::string> generate_here(const Generation& asked,
                                                    std::span<const Exchange> history);
    [[nodiscard]] Result<> read_prompt(const Tokens& prompt, const std::function<bool()>& is_cancelled);

    std::unique_ptr<platform::LlamaModel> model_;
    Tokens read_;  // of the last prompt: the context holds them, and the next one may begin alike
};

}
