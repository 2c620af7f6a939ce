#pragma once
#include "base/result.h"
#include "performance/records.h"

#include <filesystem>
#include <functional>

// The graphics that a simulator has last saved, found and read anew at each call. No game's file is written.
namespace performance {

struct GameFiles {
    std::filesystem::path home;  // where Steam is looked for
    std::function<bool()> is_acc_installed;
};

// The code is the game's id in capitals: "AC_EVO".
[[nodiscard]] Result<GraphicsSettings> read_graphics_settings(std::string_view code, const GameFiles& games);

[[nodiscard]] std::optional<std::filesystem::path> find_acc_menu_settings(const GameFiles& games);
[[nodiscard]] Result<GraphicsSettings> parse_acc_menu_settings(const std::filesystem::path& file);

}
