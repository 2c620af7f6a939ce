#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

// A process as it was when it was looked at. What is asked of one that has ended comes back empty.
struct Process {
    int id = 0;
    std::vector<std::string> arguments;  // never empty; the first is the program as it was called

    // "acs.exe", "firefox". A program for another system appears under its own name, not under that of the
    // layer that runs it.
    [[nodiscard]] std::string program() const;
    [[nodiscard]] bool is_running() const;
    [[nodiscard]] std::filesystem::path executable() const;      // the file that really runs
    [[nodiscard]] std::vector<std::string> environment() const;  // "NAME=value"
    [[nodiscard]] std::filesystem::path folder() const;          // where the system describes it
    // Leads from here to what the process means by this absolute path: it may run in a container.
    [[nodiscard]] std::filesystem::path reach(const std::filesystem::path& path) const;
};

[[nodiscard]] std::vector<Process> own_processes();  // of this user

// The file names of the programs that run now, whoever runs them.
[[nodiscard]] std::vector<std::string> running_programs();
// Without those of somebody else who is signed in at this computer as well. One that nobody signed in for, or
// of which the system doesn't tell, counts as ours.
[[nodiscard]] std::vector<std::string> programs_of_this_account();

[[nodiscard]] std::optional<std::string> variable_in(const std::vector<std::string>& environment,
                                                     std::string_view name);

}
