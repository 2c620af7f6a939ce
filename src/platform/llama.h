#pragma once
#include "base/result.h"

#include <cstdint>
#include <filesystem>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

// A language model in llama.cpp, for one thread at a time. The engine lies behind a library of ours
// (llama_plugin/) that is opened at the first load, so a machine that never asks never runs any of it.
class LlamaModel {
public:
    using Token = std::int32_t;
    struct Context {
        std::uint32_t tokens, batch;
        int threads;
    };
    struct Sampling {
        int penalty_window;
        float repeat_penalty;
        int top_k;
        float top_p, temperature;
        std::uint32_t seed;
    };
    static constexpr int threw = 1;  // the code of an error that was an exception, as of a graphics driver

    virtual ~LlamaModel() = default;

    [[nodiscard]] virtual int vocabulary_size() const = 0;
    // With `special`, "<|eot_id|>" is that token; without, it is text.
    [[nodiscard]] virtual std::vector<Token> tokenize(std::string_view text, bool special) const = 0;
    [[nodiscard]] virtual std::string text_of(Token token) const = 0;
    // Also one of the model's own marks, as "<|start_header_id|>": no reply has them.
    [[nodiscard]] virtual bool ends_generation(Token token) const = 0;

    // The rest needs the context.
    [[nodiscard]] virtual Result<> create_context(const Context& context) = 0;
    // Forgets all but the first tokens. False: it can only forget all, and has.
    [[nodiscard]] virtual bool truncate_context(std::size_t tokens) = 0;
    // Appends them to the context. `predicts`: the token after them will be sampled.
    [[nodiscard]] virtual Result<> decode(std::span<const Token> tokens, bool predicts) = 0;
    virtual void start_sampling(const Sampling& sampling) = 0;
    [[nodiscard]] virtual Token sample() = 0;  // and accepts it
    virtual void accept(Token token) = 0;      // into the memory of repetitions
};

// Without `use_gpu` no graphics driver is touched.
[[nodiscard]] Result<std::unique_ptr<LlamaModel>> load_llama_model(const std::filesystem::path& file,
                                                                   bool use_gpu);

// What the library offers, under the name LLAMA_PLUGIN_LOAD.
using LlamaPluginLoad = void(const char* file, bool use_gpu, Result<std::unique_ptr<LlamaModel>>& loaded);

}
