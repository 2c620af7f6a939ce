#pragma once
#include "base/record/describe.h"
#include "lan_servers/acc_hook/installation.h"
#include "platform/processes.h"

#include <functional>
#include <mutex>
#include <string>
#include <vector>

namespace lan_servers {

enum class AccHookStatus : std::uint8_t { NotInstalled, Installed, Outdated, AccNotFound };
constexpr auto description(Of<AccHookStatus>) {
    return enumeration("AccHookStatus", "not_installed", "installed", "outdated", "acc_not_found");
}

struct AccHookFiles {
    std::filesystem::path shipped;    // the hook that comes with the program
    std::filesystem::path installed;  // digests of all hooks that were ever put into the game, one a line
};

// Puts the hook into the game, which loads it in place of the system's library of that name, and takes it out
// again. A library of that name that the user had there makes room, and comes back when the hook goes.
class AccHook {
public:
    using Programs = std::function<std::vector<std::string>()>;

    AccHook(const AccInstallation& game, AccHookFiles files, Programs programs = platform::running_programs)
        : game_(game), files_(std::move(files)), programs_(std::move(programs)) {}

    // Whatever library lies there counts as installed, and as outdated when it differs from the shipped one.
    [[nodiscard]] AccHookStatus status() const;
    [[nodiscard]] bool is_acc_running() const;
    [[nodiscard]] bool find_shipped() const;  // not every build has a hook
    // Answers where the hook lies now.
    Result<std::filesystem::path> install();
    Result<> uninstall();
    // For the start of the program. Not wanted: the user has turned the server list off.
    void keep_current(bool wanted);

private:
    [[nodiscard]] Result<std::filesystem::path> changeable_target() const;
    [[nodiscard]] bool is_ours(const std::string& digest) const;
    Result<> remember(const std::string& digest) const;
    Result<> back_up(const std::string& library, const std::filesystem::path& target) const;

    const AccInstallation& game_;
    AccHookFiles files_;
    Programs programs_;
    std::mutex changing_;
};

}
