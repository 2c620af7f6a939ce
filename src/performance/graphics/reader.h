#pragma once
#include "base/log.h"
#include "names/games.h"
#include "performance/graphics/read_graphics.h"
#include "performance/graphics/value_rules.h"

// The reader of each simulator, and what they all do: look for a file, read it, say why not.
namespace performance {

Result<GraphicsSettings> read_acc_graphics_settings(const GameFiles& games);
Result<GraphicsSettings> read_ac_graphics(const GameFiles& games);
Result<GraphicsSettings> read_ac_evo_graphics(const GameFiles& games);
Result<GraphicsSettings> read_lmu_graphics(const GameFiles& games);
Result<GraphicsSettings> read_iracing_graphics(const GameFiles& games);
Result<GraphicsSettings> read_raceroom_graphics(const GameFiles& games);
Result<GraphicsSettings> read_ams2_graphics(const GameFiles& games);
Result<GraphicsSettings> read_f1_graphics(const GameFiles& games);

using Path = std::filesystem::path;

template <class... Args>
[[nodiscard]] auto config_not_found(fmt::format_string<Args...> text, Args&&... args) {
    return fail("Config not found: {}", fmt::format(text, std::forward<Args>(args)...));
}
template <class... Args>
[[nodiscard]] auto parse_error(fmt::format_string<Args...> text, Args&&... args) {
    return fail("Parse error: {}", fmt::format(text, std::forward<Args>(args)...));
}

[[nodiscard]] std::optional<Path> documents_of(names::GameKind game, const GameFiles& games);
// Logs where it has looked for `what`, unless there is no folder to look in.
[[nodiscard]] std::optional<Path> look_for(const LogTarget& log, std::string_view what,
                                           const std::optional<Path>& folder,
                                           std::initializer_list<std::string_view> names);
// A file that is there and cannot be read is a parse error.
[[nodiscard]] Result<std::string> read_config(const LogTarget& log, std::string_view what, const Path& file);

}
