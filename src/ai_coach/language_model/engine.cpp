#include "ai_coach/language_model/engine.h"

#include "ai_coach/language_model/model_file.h"
#include "base/log.h"
#include "base/threads.h"
#include "platform/thread_priority.h"

#include <algorithm>
#include <numeric>

namespace ai_coach {
namespace {

using namespace std::chrono_literals;
using platform::LlamaModel;
using Tokens = std::vector<LlamaModel::Token>;

// The prompt about a session alone has up to 2,000 tokens.
constexpr LlamaModel::Context context{.tokens = 4096, .batch = 2048, .threads = 2};
constexpr std::size_t prompt_chunk = 128;

double seconds_since(Instant start) { return seconds_between(start, std::chrono::steady_clock::now()); }

Result<std::unique_ptr<LlamaModel>> load_weights(const ModelToLoad& wanted) {
    log_info("Step 1/4: Using global llama.cpp backend...");
    log_info("Vulkan GPU support enabled (llama.cpp auto-detects via Vulkan SDK)");
    log_info("Step 2/4: Creating model parameters...");
    if (wanted.force_cpu) {
        log_info("   FORCED CPU-ONLY MODE (GPU acceleration disabled via config)");
        log_info("   To enable GPU, set 'force_cpu_mode: false' in config");
    } else {
        log_info("   GPU acceleration will be attempted (automatic via llama.cpp)");
        log_info("   Will catch panics if GPU/Vulkan initialization fails");
    }
    log_info("Model parameters created");
    log_info("Step 3/4: Loading GGUF model file (this may take 30-60s on first run)...");
    auto model = platform::load_llama_model(wanted.file, !wanted.force_cpu);
    if (model && (*model)->tokenize("<|eot_id|>", true).size() != 1) model = fail("not a Llama 3 model");
    if (!model) {
        log_error("Model load failed with error: {}", model.error().text);
        return load_failed("Model load failed: {}", model.error().text);
    }
    log_info("Model file loaded successfully!");
    return model;
}

Result<> create_cpu_context(LlamaModel& model) {
    log_info("   Creating CPU-only context (GPU disabled via config)...");
    const Result<> created = model.create_context(context);
    if (created) return {};
    log_error("CPU context creation failed: {}", created.error().text);
    return load_failed("CPU context creation failed: {}", created.error().text);
}

// The processor is not tried instead: beside a game that is the driver's choice.
Result<> create_gpu_context(LlamaModel& model) {
    log_info("   Attempting GPU-accelerated context creation (Vulkan)...");
    const Result<> created = model.create_context(context);
    if (created) {
        log_info("Context created successfully with GPU acceleration!");
        return {};
    }
    const auto& [reason, code] = created.error();
    if (code == LlamaModel::threw) {
        log_error("GPU context creation PANICKED (likely Vulkan driver crash)");
        log_error("Panic payload: {}", reason);
        log_error("This indicates a critical GPU driver issue - Vulkan initialization failed");
    } else {
        log_error("GPU context creation failed with error: {}", reason);
        log_error("This is likely due to incompatible/outdated GPU drivers or insufficient VRAM");
    }
    log_error("SOLUTION: Update your GPU drivers to the latest version");
    return load_failed("GPU context creation {}. Please update your GPU drivers to the latest version.",
                       code == LlamaModel::threw ? "panicked (Vulkan driver crash)" : "failed: " + reason);
}

Tokens tokens_of(const LlamaModel& model, std::span<const PromptPiece> pieces) {
    Tokens tokens;
    for (const auto& [text, is_frame] : pieces) {
        const Tokens more = model.tokenize(text, is_frame);
        tokens.insert(tokens.end(), more.begin(), more.end());
    }
    return tokens;
}

Tokens tokenize_prompt(const LlamaModel& model, const Generation& asked, std::span<const Exchange> history) {
    const auto pieces = build_chat_prompt(asked.system_prompt, history, asked.prompt);
    const Tokens tokens = tokens_of(model, pieces);
    if (tokens.size() + asked.max_tokens > context.tokens && !history.empty())
        return tokenize_prompt(model, asked, history.subspan(1));
    const auto add_length = [](std::size_t sum, const PromptPiece& piece) { return sum + piece.text.size(); };
    log_info("Tokenizing input ({} chars → {} chars with template)...", asked.prompt.size(),
             std::accumulate(pieces.begin(), pieces.end(), std::size_t{0}, add_length));
    log_info("Tokenized to {} tokens", tokens.size());
    return tokens;
}

Result<> decode(LlamaModel& model, std::span<const LlamaModel::Token> tokens, bool predicts) {
    if (const auto done = model.decode(tokens, predicts); !done)
        return fail("Decode failed: {}", done.error().text);
    return {};
}

LlamaModel::Sampling sampling_of(const std::optional<SamplingParams>& given) {
    static std::atomic<std::uint32_t> next_seed =
        1;  // of all engines: one that is loaded anew repeats nothing
    const SamplingParams params = given.value_or(SamplingParams{});
    return {.penalty_window = 64,
            .repeat_penalty = params.repeat_penalty,
            .top_k = 40,
            .top_p = params.top_p,
            .temperature = params.temperature,
            .seed = given ? next_seed++ : 0};
}

Result<Tokens> write_reply(LlamaModel& model, const Generation& asked, std::size_t room) {
    model.start_sampling(sampling_of(asked.sampling));
    log_info("Generating up to {} tokens...", asked.max_tokens);
    Tokens reply;
    while (reply.size() < std::min(asked.max_tokens, room)) {
        if (asked.is_cancelled()) {
            log_info("[LLM] Generation cancelled at token {} of {}", reply.size(), asked.max_tokens);
            break;
        }
        const LlamaModel::Token token = model.sample();
        model.accept(token);  // a second time, so the penalty looks back over 32 tokens
        if (model.ends_generation(token)) {
            log_info("   End-of-generation token detected, stopping");
            break;
        }
        reply.push_back(token);
        TRY(decode(model, std::span(&token, 1), true));
        if (reply.size() % 5 == 0) std::this_thread::sleep_for(2ms);
    }
    return reply;
}

}

Result<LLMEngine> LLMEngine::load(const ModelToLoad& wanted) {
    TRY(check_model_file(wanted.file, wanted.models_folder));
    log_info("Loading LLM model from: {}", wanted.file.string());
    const Instant start = std::chrono::steady_clock::now();
    std::unique_ptr<LlamaModel> model = TRY(load_weights(wanted));
    log_info("Step 4/4: Creating inference context (n_ctx={0}, batch={1}, threads={2}, threads_batch={2})...",
             context.tokens, context.batch, context.threads);
    TRY(wanted.force_cpu ? create_cpu_context(*model) : create_gpu_context(*model));
    log_info("Context initialization complete");
    log_info("Model loaded successfully in {:.2f}s", seconds_since(start));
    log_info("   Vocab size: {}", model->vocabulary_size());
    log_info("   Context size: {} tokens", context.tokens);
    return LLMEngine(std::move(model));
}

// On a thread of its own, since a lowered priority cannot be raised again
void LLMEngine::work_beside_game(const std::function<void()>& work) const {
    start_thread("llm-generate", [&](const std::stop_token&) {
        log_info("Setting thread priority to IDLE (lowest possible)...");
        if (const auto lowered = platform::lower_this_thread_to_idle(); lowered)
            log_info("Thread priority set to IDLE for generation");
        else
            log_warning("Failed to set IDLE thread priority: {}", lowered.error().text);
        work();
    }).join();
}

Result<std::string> LLMEngine::generate(const Generation& asked, std::span<const Exchange> history) {
    Result<std::string> reply = fail("Generation failed: the engine threw");
    work_beside_game([&] { reply = generate_here(asked, history); });
    return reply;
}

void LLMEngine::read_ahead(std::string_view beginning, const std::function<bool()>& is_wanted) {
    work_beside_game([&] {
        const std::optional<std::string> system_prompt(beginning);
        const auto pieces = build_chat_prompt(system_prompt, {}, {});
        Tokens prompt = tokens_of(*model_, std::span(pieces).first(2));
        prompt.resize(prompt.size() / prompt_chunk * prompt_chunk);  // the rest would not stay
        if (prompt.empty() || std::ranges::mismatch(read_, prompt).in2 == prompt.end()) return;
        if (const auto read = read_prompt(prompt, is_wanted); !read)
            log_info("[LLM] Reading ahead ended early: {}", read.error().text);
    });
}

// Other borders between the pieces would give other replies, so of what is the same only whole ones stay.
Result<> LLMEngine::read_prompt(const Tokens& prompt, const std::function<bool()>& is_cancelled) {
    const auto same = static_cast<std::size_t>(std::ranges::mismatch(read_, prompt).in2 - prompt.begin());
    const std::size_t kept = std::min(same, prompt.size() - 1) / prompt_chunk * prompt_chunk;
    read_.resize(model_->truncate_context(kept) ? kept : 0);
    log_info("Processing {} tokens in chunks of {}, {} are known...", prompt.size(), prompt_chunk,
             read_.size());
    while (read_.size() < prompt.size()) {
        const auto chunk =
            std::span(prompt).subspan(read_.size(), std::min(prompt_chunk, prompt.size() - read_.size()));
        const bool is_last = read_.size() + chunk.size() == prompt.size();
        if (const auto done = decode(*model_, chunk, is_last); !done) {
            read_.clear();
            return done;
        }
        read_.insert(read_.end(), chunk.begin(), chunk.end());
        if (is_cancelled()) {
            log_info("[LLM] Prompt processing cancelled at token {} of {}", read_.size(), prompt.size());
            return fail("Generation cancelled");
        }
        if (!is_last) std::this_thread::sleep_for(1ms);
    }
    return {};
}

Result<std::string> LLMEngine::generate_here(const Generation& asked, std::span<const Exchange> history) {
    const Tokens prompt = tokenize_prompt(*model_, asked, history);
    if (prompt.size() > context.tokens)
        return fail("Decode failed: {} tokens do not fit into the context", prompt.size());

    const Instant reading = std::chrono::steady_clock::now();
    TRY(read_prompt(prompt, [&] { return asked.is_cancelled(); }));
    const double read = seconds_since(reading);
    log_info("Prompt processed successfully in {:.2f}s", read);
    std::this_thread::sleep_for(5ms);

    const Instant writing = std::chrono::steady_clock::now();
    const Tokens reply = TRY(write_reply(*model_, asked, context.tokens - prompt.size()));
    const double written = seconds_since(writing);
    log_info(
        "Generated {} tokens in {:.2f}s ({:.1f} tok/s), prompt {} tokens in {:.2f}s, burst {:.2f}s total",
        reply.size(), written, written > 0 ? static_cast<double>(reply.size()) / written : 0, prompt.size(),
        read, read + written);

    std::string text;
    for (const LlamaModel::Token token : reply) text += model_->text_of(token);
    return clean_reply(text);
}

}
