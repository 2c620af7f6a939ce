#pragma once
#include "ai_coach/language_model/engine.h"
#include "base/guarded.h"
#include "base/record/describe.h"

#include <atomic>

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

    // The last five are part of every prompt. Only for what the driver got to hear.
    void remember(Exchange exchange);

    [[nodiscard]] EngineState state() const { return state_; }
    [[nodiscard]] bool has_model() const;

private:
    Guarded<std::optional<LLMEngine>> engine_;
    Guarded<std::vector<Exchange>> history_;  // oldest first
    std::atomic<EngineState> state_ = EngineState::unloaded;
};

}
