#pragma once
#include "ai_coach/language_model/engine.h"
#include "base/guarded.h"
#include "base/record/describe.h"

#include <atomic>
#include <stop_token>

namespace ai_coach {

enum class EngineState : std::uint8_t { unloaded, loading, ready, generating };
constexpr auto description(Of<EngineState>) {
    return enumeration("EngineState", "Unloaded", "Loading", "Ready", "Generating");
}

// One user's language model, and the last exchanges with it. From any thread: loading, generating and
// unloading take turns and may wait long, the rest never waits.
class ModelManager {
public:
    ModelManager() = default;
    ModelManager(const ModelManager&) = delete;
    ModelManager& operator=(const ModelManager&) = delete;
    ~ModelManager();

    Result<> load(const ModelToLoad& model);  // one that is loaded stays, whatever its file
    void unload();
    [[nodiscard]] Result<std::string> generate(const Generation& asked);
    // Reads how the system prompts to come begin. Whoever else wants the model ends it.
    void read_ahead(std::string_view beginning, const std::stop_token& stop);

    // The last five are part of every prompt. Only for what the driver got to hear.
    void remember(Exchange exchange);

    [[nodiscard]] EngineState state() const { return state_; }
    [[nodiscard]] bool has_model() const;

private:
    using Engine = Guarded<std::optional<LLMEngine>>;
    [[nodiscard]] Engine::Locked wait_for_engine();

    Engine engine_;
    std::atomic<int> waiting_ = 0;            // for it
    Guarded<std::vector<Exchange>> history_;  // oldest first
    std::atomic<EngineState> state_ = EngineState::unloaded;
};

}
