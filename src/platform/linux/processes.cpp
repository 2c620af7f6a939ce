#include "platform/processes.h"

#include "base/numbers.h"
#include "base/text.h"
#include "platform/read_file.h"

#include <sys/stat.h>
#include <unistd.h>

namespace fs = std::filesystem;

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

std::vector<std::string> texts_in(const fs::path& file) {
    const std::string content = read_file(file).value_or("");
    std::vector<std::string> texts;
    for (const std::string_view text : split(content, '\0'))
        if (!text.empty()) texts.emplace_back(text);
    return texts;
}

bool is_own(const fs::path& folder) {
    struct stat status {};
    return stat(folder.c_str(), &status) == 0 && status.st_uid == geteuid();
}

// Who signed in stays written there, whatever user a program is started as later.
std::string signed_in(const fs::path& folder) {
    const std::string nobody = "4294967295", id = read_file(folder / "loginuid").value_or("");
    return id == nobody ? "" : id;
}

bool is_of_this_account(const fs::path& folder) {
    const std::string own = signed_in("/proc/self"), its = signed_in(folder);
    return own.empty() || its.empty() || its == own;
}

std::vector<Process> processes(bool (*is_wanted)(const fs::path& folder)) {
    std::vector<Process> found;
    std::error_code error;
    for (fs::directory_iterator entry("/proc", error), end; !error && entry != end; entry.increment(error)) {
        const auto id = number_from<int>(entry->path().filename().native());
        if (!id || !is_wanted(entry->path())) continue;
        // The command line, since the short name is cut at 15 characters. It is empty when the process has
        // ended, or belongs to the kernel.
        std::vector<std::string> arguments = texts_in(entry->path() / "cmdline");
        if (!arguments.empty()) found.push_back({*id, std::move(arguments)});
    }
    return found;
}

std::vector<std::string> programs_of(const std::vector<Process>& processes) {
    std::vector<std::string> programs;
    for (const Process& process : processes)
        if (std::string program = process.program(); !program.empty()) programs.push_back(std::move(program));
    return programs;
}

}

std::string Process::program() const {
    const std::string first = file_name(arguments[0]);
    return arguments.size() > 1 && is_compatibility_layer(first) ? file_name(arguments[1]) : first;
}

bool Process::is_running() const { return !texts_in(folder() / "cmdline").empty(); }

fs::path Process::executable() const {
    std::error_code ignored;
    return fs::read_symlink(folder() / "exe", ignored);
}

std::vector<std::string> Process::environment() const { return texts_in(folder() / "environ"); }

fs::path Process::folder() const { return fs::path("/proc") / std::to_string(id); }

fs::path Process::reach(const fs::path& path) const { return folder() / "root" / path.relative_path(); }

std::vector<Process> own_processes() { return processes(is_own); }

std::vector<std::string> running_programs() {
    return programs_of(processes([](const fs::path&) { return true; }));
}

std::vector<std::string> programs_of_this_account() { return programs_of(processes(is_of_this_account)); }

std::optional<std::string> variable_in(const std::vector<std::string>& environment, std::string_view name) {
    for (const std::string& entry : environment)
        if (entry.starts_with(name) && entry[name.size()] == '=') return entry.substr(name.size() + 1);
    return std::nullopt;
}

}
