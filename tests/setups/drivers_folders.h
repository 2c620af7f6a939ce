#pragma once
#include "base/log.h"
#include "names/windows_games.h"
#include "platform/made_up_home.h"
#include "platform/read_file.h"
#include "setups/formats/setup_file.h"
#include "setups/formats/template.h"
#include "setups/samples.h"

#include <gmock/gmock.h>

#include <set>

namespace setups {

// A Steam library with one game that has been started once, and the whole road of an export into it.
class DriversFolders : public MadeUpHome {
protected:
    DriversFolders(names::GameKind game, ManagedSetup given, std::string track) : setup(std::move(given)) {
        const Path steam = home / ".steam/steam/steamapps";
        const Path user =
            steam / "compatdata" / names::windows_game(game)->steam_id / "pfx/drive_c/users/steamuser";
        for (const Path& folder :
             {user / "Documents", user / "Saved Games", steam / "common/Le Mans Ultimate", data})
            std::filesystem::create_directories(folder);
        place = {game, setup_dir_for_game(home, game).value(), setup.car, std::move(track)};
    }

    [[nodiscard]] Path folder() const { return export_folder(place).value(); }

    // Each is newer than the one before.
    Path save(const Path& name, const std::string& text) {
        const Path file = folder() / name;
        write(file, text);
        std::filesystem::last_write_time(file, long_ago += std::chrono::minutes(1));
        return file;
    }

    Result<WrittenSetup> export_with(const std::optional<Path>& own_file, VariantKey variant = race_dry,
                                     int temperature = 24) {
        const auto path = exported_setup_path(place, export_label(variant, temperature));
        if (!path) return fail("no folder");
        auto written =
            build_setup_file(files, *path, {place.game, setup, variant, own_file, stints, lmu, evo_baseline});
        if (written) files.remove_old_exports(place, variant.session, {{*path}});
        return written;
    }
    Result<WrittenSetup> export_setup(VariantKey variant = race_dry, int temperature = 24) {
        return export_with(find_export_template(place, lmu), variant, temperature);
    }
    std::string exported_text(VariantKey variant = race_dry) {
        const auto written = export_setup(variant);
        return written ? text_of(written->path) : written.error().text;
    }

    static std::string text_of(const Path& file) { return platform::read_file(file).value_or("(missing)"); }
    static std::set<std::string> names_in(const Path& folder) {
        std::set<std::string> names;
        std::error_code none;
        for (const auto& entry : std::filesystem::directory_iterator(folder, none))
            names.insert(entry.path().filename().string());
        return names;
    }

    const Path data = home / "data";
    ManagedSetup setup;
    ExportPlace place{};
    ExportFiles files{data};
    std::optional<AccStintContext> stints;
    LmuCar lmu;
    const AcEvoSetup* evo_baseline = nullptr;
    std::filesystem::file_time_type long_ago =
        std::filesystem::file_time_type::clock::now() - std::chrono::hours(9);
    LogCapture log;
};

}
