#pragma once
#include <filesystem>

namespace platform {

// Where llama.cpp finds what it calculates with
struct Backends {
    std::filesystem::path folder;  // of the engine itself
    std::filesystem::path
        gpu;  // under a name that the engine does not look for, so that it touches no graphics driver
};
[[nodiscard]] Backends find_backends();

}
