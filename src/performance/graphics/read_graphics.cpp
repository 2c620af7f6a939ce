/*
 * Picks the graphics reader for a game by its code and holds the steps that readers can share. The
 * steps chain through optionals: documents_of gives a folder or nothing, look_for turns that into
 * a file that exists or nothing, and read_config turns the file into text or a parse error.
 */
#include "performance/graphics/reader.h"
#include "performance/paths.h"
#include "platform/find_path.h"
#include "platform/read_text.h"
#include "platform/simulator_folders.h"

namespace performance {

Result<GraphicsSettings> read_graphics_settings(std::string_view code, const GameFiles& games) {
    using Reader = std::pair<std::string_view, Result<GraphicsSettings> (*)(const GameFiles&)>;
    // The size must equal the number of rows. With too few rows, the last would hold an empty name
    // and a null function, which an empty code would match and call.
    constexpr std::array<Reader, 8> readers{{{"ACC", read_acc_graphics_settings},
                                             {"AC", read_ac_graphics},
                                             {"AC_EVO", read_ac_evo_graphics},
                                             {"LMU", read_lmu_graphics},
                                             {"IRACING", read_iracing_graphics},
                                             {"RACEROOM", read_raceroom_graphics},
                                             {"AMS2", read_ams2_graphics},
                                             {"F1", read_f1_graphics}}};
    // The match is exact and case-sensitive: "AC" does not find "ACC", and "ac" finds nothing.
    const auto reader = std::ranges::find(readers, code, &Reader::first);
    if (reader == readers.end()) return fail("Graphics parsing not supported for game: {}", code);
    return reader->second(games);
}

std::optional<Path> documents_of(names::GameKind game, const GameFiles& games) {
    return platform::simulator_folder(games.home, game, platform::KnownFolder::documents);
}

std::optional<Path> look_for(const LogTarget& log, std::string_view what, const std::optional<Path>& folder,
                             std::initializer_list<std::string_view> names) {
    if (!folder) return std::nullopt;
    const Path file = platform::place_for(*folder, names);
    const bool exists = is_there(file);
    // Logged before the outcome is returned, so a missing file leaves its expected path in the
    // log.
    log.info("[PERFORMANCE] Looking for {} at: {}, exists: {}", what, in_quotes(file), exists);
    return exists ? std::optional(file) : std::nullopt;
}

Result<std::string> read_config(const LogTarget& log, std::string_view what, const Path& file) {
    auto text = platform::read_utf8_text(file);
    if (!text) return parse_error("Failed to read {}: {}", what, text.error().text);
    log.info("[PERFORMANCE] Parsing {}, length: {} bytes", what, text->size());
    return text;
}

}
