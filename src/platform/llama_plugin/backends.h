#pragma once
#include <filesystem>
#include <memory>

struct ggml_threadpool;
struct llama_context;

namespace platform {

// Where llama.cpp finds what it calculates with
struct Backends {
    std::filesystem::path folder;  // of the engine itself
    // Under a name that the engine does not look for, so that it touches no graphics driver
    std::filesystem::path gpu;
};
[[nodiscard]] Backends find_backends();

// Has the engine's own threads leave the processor to the game, as the one that calls it does. The answer has
// to outlive the context.
[[nodiscard]] std::shared_ptr<ggml_threadpool> lower_threads(llama_context& context, int threads);

}
