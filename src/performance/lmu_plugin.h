#pragma once
#include "base/clock.h"
#include "base/record/describe.h"

#include <filesystem>
#include <mutex>

class Texts;

namespace performance {

struct PluginStatus {
    std::string game;
    std::optional<std::string> game_path;
    bool dll_installed = false;
    bool config_valid = false;  // the game's list of plug-ins has it, enabled
    std::optional<std::string> error;
    bool dll_shipped = false;  // with this program; otherwise the driver has to fetch it
};
constexpr auto description(Of<PluginStatus>) {
    using S = PluginStatus;
    return record("PluginStatus", field<&S::game>(), field<&S::game_path>(), field<&S::dll_installed>(),
                  field<&S::config_valid>(), field<&S::error>(), field<&S::dll_shipped>());
}

struct InstallResult {
    bool success = false, dll_copied = false, config_updated = false;
    std::string message;
};
constexpr auto description(Of<InstallResult>) {
    using R = InstallResult;
    return record("InstallResult", field<&R::success>(), field<&R::dll_copied>(), field<&R::config_updated>(),
                  field<&R::message>());
}

// Le Mans Ultimate publishes its telemetry only through another maker's plug-in, which it loads from its own
// folder when its list of plug-ins says so.
class LmuPlugin {
public:
    struct Shipped {
        std::filesystem::path resources;  // the folder beside the program
        std::string sha256;               // of the library that the build was given; empty: none
    };

    LmuPlugin(std::filesystem::path home, Shipped shipped, const Texts& texts, const Clock& clock)
        : home_(std::move(home)), shipped_(std::move(shipped)), texts_(texts), clock_(clock) {}

    [[nodiscard]] PluginStatus check_lmu_plugin_status() const;
    // With nothing shipped, it enables the copy that the driver has put into the game.
    [[nodiscard]] InstallResult install_lmu_plugin();

private:
    std::filesystem::path home_;
    Shipped shipped_;
    const Texts& texts_;
    const Clock& clock_;
    std::mutex installing_;
};

}
