#include "platform/machine.h"

#include "base/numbers.h"
#include "base/text.h"
#include "platform/read_file.h"

#include <algorithm>
#include <array>
#include <set>
#include <vector>

namespace platform {
namespace {

namespace fs = std::filesystem;

// Lines of the form "name : value"
std::vector<std::pair<std::string, std::string>> facts_in(const fs::path& file) {
    const std::string text = read_file(file).value_or("");
    std::vector<std::pair<std::string, std::string>> facts;
    for (const std::string_view line : split(text, '\n'))
        if (const std::size_t colon = line.find(':'); colon != std::string_view::npos)
            facts.emplace_back(trim(line.substr(0, colon)), trim(line.substr(colon + 1)));
    return facts;
}

// The kernel lists all memory in blocks of one size, also what it may not use itself.
std::uint64_t bytes_in_blocks(const fs::path& folder) {
    const std::string size = read_file(folder / "block_size_bytes").value_or("");
    std::uint64_t block = 0, bytes = 0;
    std::from_chars(size.data(), size.data() + size.size(), block, 16);
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        const std::string name = entry->path().filename();
        if (name.starts_with("memory") && number_from<unsigned>(name.substr(6))) bytes += block;
    }
    return bytes;
}

}

const std::string_view system_name = "linux";

Processor processor(const fs::path& root) {
    Processor found;
    std::string package;
    std::set<std::pair<std::string, std::string>> cores;
    for (const auto& [name, value] : facts_in(root / "proc/cpuinfo")) {
        if (name == "processor") ++found.cores;
        if (name == "model name" && found.name.empty()) found.name = repair_utf8(value);
        if (name == "physical id") package = value;
        if (name == "core id") cores.emplace(package, value);
    }
    if (!cores.empty()) found.cores = static_cast<std::uint32_t>(cores.size());
    return found;
}

Memory memory(const fs::path& root) {
    Memory found{.installed = bytes_in_blocks(root / "sys/devices/system/memory")};
    for (const auto& [name, value] : facts_in(root / "proc/meminfo")) {
        const std::uint64_t bytes =
            number_from<std::uint64_t>(value.substr(0, value.find(' '))).value_or(0) * 1024;
        if (name == "MemTotal" && found.installed == 0) found.installed = bytes;
        if (name == "MemAvailable") found.available = bytes;
    }
    return found;
}

bool has_cuda(const fs::path& root) {
    constexpr std::array libraries{"usr/lib/x86_64-linux-gnu", "usr/lib64", "usr/lib",
                                   "run/opengl-driver/lib"};
    std::error_code ignored;
    return fs::exists(root / "proc/driver/nvidia/version", ignored)
           && std::ranges::any_of(libraries, [&](const char* folder) {
                  return fs::exists(root / folder / "libcuda.so.1", ignored);
              });
}

}
