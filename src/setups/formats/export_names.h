#pragma once
#include "base/result.h"
#include "names/games.h"
#include "setups/variant_key.h"

#include <filesystem>
#include <vector>

// Where a setup has to lie so that the garage lists it, and what ours are called.
namespace setups {

// It need not exist yet, but the game's Documents or its installation must. Nothing is created.
[[nodiscard]] std::optional<std::filesystem::path> setup_dir_for_game(const std::filesystem::path& home,
                                                                      names::GameKind game);

// Goes down, in any spelling, and on where nothing exists yet.
[[nodiscard]] std::optional<std::filesystem::path> folder_below(
    std::optional<std::filesystem::path> folder, std::initializer_list<std::string_view> names);

// Car, track and layout as the game names them.
struct ExportPlace {
    names::GameKind game;
    std::filesystem::path setups_dir;
    std::string car, track;
    std::optional<std::string> layout;  // RaceRoom
};

// Folders that exist are found in any spelling. None, with a line in the log, for a name that is more than
// the name of a folder: these come from games and mods.
[[nodiscard]] std::optional<std::filesystem::path> export_folder(const ExportPlace& place);

// LMU's folders have short names of their own: "Lemans" for the Circuit de la Sarthe.
[[nodiscard]] std::string resolve_lmu_track_folder(const std::filesystem::path& setups_dir,
                                                   std::string_view track);

// "Corvex Race Wet 24C", "Corvex Race Dry 24C 2-Stop"
[[nodiscard]] std::string export_label(VariantKey variant, std::int32_t temperature,
                                       std::optional<std::int32_t> stops = {});

// Creates the folder, but not the file. Fails as `not_saved` (setup_file.h) where it cannot.
[[nodiscard]] Result<std::filesystem::path> exported_setup_path(const ExportPlace& place,
                                                                std::string_view label);

// RaceRoom keeps the setups of all cars in one folder, and a file's name begins with this.
[[nodiscard]] std::string raceroom_file_prefix(std::string_view car);

// Whether the whole name is one that we make for this session: "Corvex Race Dry 24C mine" is the driver's.
[[nodiscard]] bool is_export_name(const ExportPlace& place, SessionKind session, std::string_view file_name);
[[nodiscard]] bool is_wet_export_name(std::string_view file_name);  // of such a name
// Whether it even begins like one of ours. Those are no template: they hold our own values.
[[nodiscard]] bool is_own_setup_file(const std::filesystem::path& file);
[[nodiscard]] std::vector<std::filesystem::path> own_setup_files_below(const std::filesystem::path& folder);

// Without folders and links. Empty when it cannot be listed, and `error` says why.
[[nodiscard]] std::vector<std::filesystem::path> regular_files_in(const std::filesystem::path& folder,
                                                                  std::error_code& error);
[[nodiscard]] std::vector<std::filesystem::path> folders_in(const std::filesystem::path& folder);

}
