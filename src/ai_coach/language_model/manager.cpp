#include "ai_coach/language_model/manager.h"

#include "ai_coach/language_model/model_file.h"
#include "base/contain.h"
#include "base/log.h"

namespace ai_coach {

ModelManager::~ModelManager() {
    if (!has_model()) return;
    log_info("ModelManager dropping, unloading model");
    unload();
}

bool ModelManager::has_model() const {
    const EngineState now = state_;
    return now == EngineState::ready || now == EngineState::generating;
}

Result<> ModelManager::load(const ModelToLoad& model) {
    const auto engine = engine_.lock();
    if (*engine) {
        log_info("Model already loaded, skipping");
        return {};
    }
    log_info("Loading model from: {}", model.file.string());
    const Instant start = std::chrono::steady_clock::now();
    state_ = EngineState::loading;
    Result<> loaded;
    const auto thrown = contain("llm-load", [&] {
        loaded = LLMEngine::load(model).map([&](LLMEngine&& made) { *engine = std::move(made); });
    });
    state_ = *engine ? EngineState::ready : EngineState::unloaded;
    if (thrown) return load_failed("{}", *thrown);
    if (loaded)
        log_info("ModelManager loaded model in {:.2f}s",
                 seconds_between(start, std::chrono::steady_clock::now()));
    return loaded;
}

ModelManager::Engine::Locked ModelManager::wait_for_engine() {
    ++waiting_;
    auto engine = engine_.lock();
    --waiting_;
    return engine;
}

void ModelManager::unload() {
    log_info("Unloading model");
    const auto engine = wait_for_engine();
    if (!*engine) return log_info("No model to unload");
    log_info("Unloading LLM model...");
    state_ = EngineState::unloaded;
    engine->reset();
    log_info("Model unloaded successfully");
}

void ModelManager::read_ahead(std::string_view beginning, const std::stop_token& stop) {
    const auto engine = engine_.lock();
    if (*engine) (*engine)->read_ahead(beginning, [&] { return waiting_ > 0 || stop.stop_requested(); });
}

Result<std::string> ModelManager::generate(const Generation& asked) {
    const auto engine = wait_for_engine();
    if (!*engine) return fail("Model not loaded. Call load() first.");
    if (asked.is_cancelled()) return fail("Generation cancelled");  // while it waited for its turn
    const std::vector<Exchange> history = *history_.lock();
    log_info("Generating response (max {} tokens, {} history exchanges)", asked.max_tokens, history.size());
    state_ = EngineState::generating;
    const std::shared_ptr<void> restore_after_generation(nullptr,
                                                         [this](void*) { state_ = EngineState::ready; });
    return (*engine)->generate(asked, history);
}

void ModelManager::remember(Exchange exchange) {
    constexpr std::size_t most = 5;
    const auto history = history_.lock();
    history->push_back(std::move(exchange));
    if (history->size() > most) history->erase(history->begin());
}

}
