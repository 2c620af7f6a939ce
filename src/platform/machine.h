#pragma once
#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>

// What the computer is made of. `root` is where the system describes itself; a test makes one up.
namespace platform {

extern const std::string_view system_name;  // "linux", "windows"

struct Processor {
    std::string name;         // empty: unknown
    std::uint32_t cores = 0;  // physical ones, where the system tells them from threads
};
[[nodiscard]] Processor processor(const std::filesystem::path& root = "/");

// In bytes; 0: unknown
struct Memory {
    std::uint64_t installed = 0;  // with what firmware and graphics have taken for themselves
    std::uint64_t available = 0;
};
[[nodiscard]] Memory memory(const std::filesystem::path& root = "/");

// NVIDIA's kernel driver is loaded, and its library for computing is installed.
[[nodiscard]] bool has_cuda(const std::filesystem::path& root = "/");

}
