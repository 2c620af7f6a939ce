// The only code that is linked with llama.cpp: a shared library of its own, see cmake/llama_plugin.cmake.
#include "platform/llama.h"
#include "platform/llama_plugin/backends.h"

#include <llama-cpp.h>

#include <mutex>
#include <utility>

namespace platform {
namespace {

// The engine tells why a call failed only to its log, and the first thing that it says is the cause.
thread_local std::string first_complaint;

void hear(ggml_log_level level, const char* text, void*) {
    if (level == GGML_LOG_LEVEL_ERROR && first_complaint.empty()) first_complaint = text;
}

tl::unexpected<Error> failed(const std::string& otherwise) {
    while (first_complaint.ends_with('\n')) first_complaint.pop_back();
    return fail_with(0, first_complaint.empty() ? otherwise : first_complaint);
}

template <class Work>
auto guarded(Work work) -> decltype(work()) {
    first_complaint.clear();
    try {
        return work();
    } catch (const std::exception& thrown) {
        return fail_with(LlamaModel::threw, thrown.what());
    }
}

void load_backends(bool use_gpu) {
    static std::once_flag processor, gpu;
    const Backends backends = find_backends();
    std::call_once(processor, [&] {
        llama_log_set(hear, nullptr);
        ggml_backend_load_all_from_path(backends.folder.string().c_str());
        llama_backend_init();
    });
    if (use_gpu) std::call_once(gpu, [&] { ggml_backend_load(backends.gpu.string().c_str()); });
    first_complaint.clear();  // without a graphics card the processor does the work
}

class Model final : public LlamaModel {
public:
    explicit Model(llama_model_ptr model) : model_(std::move(model)) {}

    int vocabulary_size() const override { return llama_vocab_n_tokens(vocabulary_); }

    std::vector<Token> tokenize(std::string_view text, bool special) const override {
        std::vector<Token> tokens;
        const auto run = [&] {
            return llama_tokenize(vocabulary_, text.data(), static_cast<int>(text.size()), tokens.data(),
                                  static_cast<int>(tokens.size()), false, special);
        };
        tokens.resize(text.size() + 1);  // a token is at least a byte
        tokens.resize(static_cast<std::size_t>(std::max(run(), 0)));
        return tokens;
    }

    std::string text_of(Token token) const override {
        std::string text(256, '\0');  // twice the longest
        const int length =
            llama_token_to_piece(vocabulary_, token, text.data(), static_cast<int>(text.size()), 0, true);
        text.resize(static_cast<std::size_t>(std::max(length, 0)));
        return text;
    }

    bool ends_generation(Token token) const override {
        return llama_vocab_is_eog(vocabulary_, token) || llama_vocab_is_control(vocabulary_, token);
    }

    Result<> create_context(const Context& wanted) override {
        llama_context_params parameters = llama_context_default_params();
        parameters.n_ctx = wanted.tokens;
        parameters.n_batch = wanted.batch;
        parameters.n_threads = parameters.n_threads_batch = wanted.threads;
        return guarded([&]() -> Result<> {
            context_.reset(llama_init_from_model(model_.get(), parameters));
            if (!context_) return failed("no context");
            threads_ = lower_threads(*context_, wanted.threads);
            return {};
        });
    }

    bool truncate_context(std::size_t tokens) override {
        llama_memory_t memory = llama_get_memory(context_.get());
        if (tokens > 0 && llama_memory_seq_rm(memory, 0, static_cast<llama_pos>(tokens), -1)) return true;
        llama_memory_clear(memory, true);
        return tokens == 0;
    }

    Result<> decode(std::span<const Token> tokens, bool predicts) override {
        std::vector<Token> copy(tokens.begin(), tokens.end());
        std::vector<std::int8_t> wants_logits(tokens.size());
        wants_logits.back() = predicts;
        llama_batch batch = llama_batch_get_one(copy.data(), static_cast<int>(copy.size()));
        batch.logits = wants_logits.data();
        return guarded([&]() -> Result<> {
            const int status = llama_decode(context_.get(), batch);
            if (status != 0)
                return failed(status == 1 ? "the context is full" : "status " + std::to_string(status));
            return {};
        });
    }

    void start_sampling(const Sampling& how) override {
        sampler_.reset(llama_sampler_chain_init(llama_sampler_chain_default_params()));
        for (llama_sampler* step :
             {llama_sampler_init_penalties(vocabulary_size(), how.penalty_window, how.repeat_penalty, 0, 0),
              llama_sampler_init_top_k(how.top_k), llama_sampler_init_top_p(how.top_p, 1),
              llama_sampler_init_temp(how.temperature), llama_sampler_init_dist(how.seed)})
            llama_sampler_chain_add(sampler_.get(), step);
    }

    Token sample() override { return llama_sampler_sample(sampler_.get(), context_.get(), -1); }
    void accept(Token token) override { llama_sampler_accept(sampler_.get(), token); }

private:
    llama_model_ptr model_;
    const llama_vocab* vocabulary_ = llama_model_get_vocab(model_.get());
    std::shared_ptr<ggml_threadpool> threads_;
    llama_context_ptr context_;
    llama_sampler_ptr sampler_;
};

Result<std::unique_ptr<LlamaModel>> load(const char* file, bool use_gpu) {
    static std::mutex
        one_at_a_time;  // a load may add to the engine's list of devices, which every load reads
    const std::lock_guard turn(one_at_a_time);
    load_backends(use_gpu);
    llama_model_params parameters = llama_model_default_params();
    static ggml_backend_dev_t no_devices = nullptr;
    if (!use_gpu) {
        parameters.n_gpu_layers = 0;
        parameters.devices = &no_devices;  // else a graphics card would still read the prompt
    }
    llama_model_ptr model(llama_model_load_from_file(file, parameters));
    if (!model) return failed("no model");
    return std::make_unique<Model>(std::move(model));
}

}

[[gnu::visibility("default")]] LlamaPluginLoad load_for_program __asm__(LLAMA_PLUGIN_LOAD);
void load_for_program(const char* file, bool use_gpu, Result<std::unique_ptr<LlamaModel>>& loaded) {
    loaded = guarded([&] { return load(file, use_gpu); });
}

}
