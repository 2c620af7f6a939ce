// stand-in-model FILE REPLY [endless | noise]
//
// Writes a language model with the real vocabulary that gives this reply to every prompt; no token may stand
// in it twice. All weights of its one layer are zero, so each token depends on the last one only: the line
// feeds that end a prompt lead to the reply's first token, and its last leads to the end, or back to the
// first. With noise for weights, what it says is nonsense, but depends on every token before.
#include <ggml-cpp.h>
#include <llama-cpp.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <random>
#include <string>
#include <string_view>
#include <vector>

namespace {

struct Vocabulary {
    llama_model_ptr model;

    Vocabulary() {
        llama_model_params parameters = llama_model_default_params();
        parameters.vocab_only = true;
        model.reset(llama_model_load_from_file(VOCABULARY, parameters));
    }
    [[nodiscard]] int size() const { return llama_vocab_n_tokens(llama_model_get_vocab(model.get())); }
    [[nodiscard]] std::vector<llama_token> tokens(const std::string& text) const {
        std::vector<llama_token> tokens(text.size());
        const int length = static_cast<int>(text.size());
        tokens.resize(static_cast<std::size_t>(llama_tokenize(llama_model_get_vocab(model.get()), text.data(),
                                                              length, tokens.data(), length, false, true)));
        return tokens;
    }
};

enum class Weights { chain, noise };

bool write_model(const char* file, const std::vector<llama_token>& chain, std::size_t words,
                 Weights weights) {
    const std::size_t width = (chain.size() / 32 + 1) * 32, feed_forward = 32;
    const gguf_context_ptr vocabulary(gguf_init_from_file(VOCABULARY, {.no_alloc = true, .ctx = nullptr}));
    const gguf_context_ptr model(gguf_init_empty());
    gguf_set_kv(model.get(), vocabulary.get());
    for (const auto& [key, value] : {std::pair{"llama.block_count", std::size_t{1}},
                                     {"llama.embedding_length", width},
                                     {"llama.feed_forward_length", feed_forward},
                                     {"llama.attention.head_count", 1},
                                     {"llama.attention.head_count_kv", 1},
                                     {"llama.rope.dimension_count", width}})
        gguf_set_val_u32(model.get(), key, static_cast<std::uint32_t>(value));

    std::vector<float> memory(2 * words * width + (1 << 20));  // zeroes, which the tensors keep
    const ggml_context_ptr tensors(ggml_init({memory.size() * sizeof(float), memory.data(), false}));
    const auto add = [&](const std::string& name, std::size_t columns, std::size_t rows) {
        ggml_tensor* tensor =
            ggml_new_tensor_2d(tensors.get(), GGML_TYPE_F32, static_cast<std::int64_t>(columns),
                               static_cast<std::int64_t>(rows));
        gguf_add_tensor(model.get(), ggml_set_name(tensor, (name + ".weight").c_str()));
        return static_cast<float*>(tensor->data);
    };
    for (const char* norm : {"output_norm", "blk.0.attn_norm", "blk.0.ffn_norm"})
        std::fill_n(add(norm, width, 1), width, 1.0F);
    for (const char* part : {"q", "k", "v", "output"}) add(std::string("blk.0.attn_") + part, width, width);
    for (const char* part : {"blk.0.ffn_gate", "blk.0.ffn_up"}) add(part, width, feed_forward);
    add("blk.0.ffn_down", feed_forward, width);

    float* embedding = add("token_embd", width, words);
    float* output = add("output", width, words);
    for (std::size_t word = 0; word < words; ++word) embedding[word * width + width - 1] = 1;
    for (std::size_t i = 0; i + 1 < chain.size(); ++i) {
        float* row = embedding + static_cast<std::size_t>(chain[i]) * width;
        std::swap(row[i], row[width - 1]);
        output[static_cast<std::size_t>(chain[i + 1]) * width + i] = 8;
    }
    std::minstd_rand random;
    std::uniform_real_distribution<float> noise(-1, 1);
    for (ggml_tensor* tensor = ggml_get_first_tensor(tensors.get()); weights == Weights::noise && tensor;
         tensor = ggml_get_next_tensor(tensors.get(), tensor))
        std::generate_n(static_cast<float*>(tensor->data), ggml_nelements(tensor),
                        [&] { return noise(random); });
    return gguf_write_to_file(model.get(), file, false);
}

}

int main(int count, char** arguments) {
    if (count < 3) return std::puts("stand-in-model FILE REPLY [endless | noise]"), 2;
    llama_log_set([](ggml_log_level, const char*, void*) {}, nullptr);
    const Vocabulary vocabulary;
    std::vector<llama_token> chain = vocabulary.tokens(arguments[2]);
    chain.push_back(count > 3 ? chain.front() : vocabulary.tokens("<|eot_id|>").front());
    chain.insert(chain.begin(), vocabulary.tokens("\n\n").front());

    const std::filesystem::path file = absolute(std::filesystem::path(arguments[1]));
    create_directories(file.parent_path());
    const bool is_noise = count > 3 && std::string_view(arguments[3]) == "noise";
    if (!write_model(file.c_str(), chain, static_cast<std::size_t>(vocabulary.size()),
                     is_noise ? Weights::noise : Weights::chain))
        return 1;
    resize_file(file, 900 << 20);  // the program deletes smaller ones; the hole takes no space
}
