#include "platform/processes.h"

#include "base/numbers.h"
#include "base/text.h"

#include <filesystem>
#include <fstream>
#include <sstream>

namespace platform {
namespace {

std::string file_name(std::string_view path) {
    const std::size_t slash = path.find_last_of("/\\");
    return std::string(slash == std::string_view::npos ? path : path.substr(slash + 1));
}

bool is_compatibility_layer(std::string_view program) {
    return program == "wine" || program == "wine64" || program.starts_with("wine-preloader")
           || program.starts_with("wine64-preloader");
}

}

std::vector<std::string> running_programs() {
    namespace fs = std::filesystem;
    std::vector<std::string> programs;
    std::error_code ignored;
    for (const fs::directory_entry& process : fs::directory_iterator("/proc", ignored)) {
        if (!number_from<int>(process.path().filename().string())) continue;
        // The command line, since the short name is cut at 15 characters. It is empty when the process ends
        // meanwhile, or belongs to the kernel.
        std::stringstream text;
        text << std::ifstream(process.path() / "cmdline").rdbuf();
        const std::string line = text.str();
        const std::vector<std::string_view> words = split(line, '\0');
        std::string program = file_name(words[0]);
        if (words.size() > 1 && is_compatibility_layer(program)) program = file_name(words[1]);
        if (!program.empty()) programs.push_back(std::move(program));
    }
    return programs;
}

}
