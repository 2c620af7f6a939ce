/*
 * Gives livery tests a home with the game's folders at the place where Steam keeps them for a
 * Windows game on Linux, and short helpers that turn files, archives and results into values easy
 * to compare.
 */
#pragma once
#include "base/texts.h"
#include "platform/made_up_home.h"
#include "platform/read_file.h"
#include "platform/zip.h"

#include <gmock/gmock.h>

#include <set>

// The Documents of a game that has been started once.
class MadeUpGame : public MadeUpHome {
protected:
    using Names = std::set<std::string>;

    // Only the liveries folder is made; cars is just a path until a test or an install creates it.
    MadeUpGame() { std::filesystem::create_directories(folder); }

    [[nodiscard]] static Names names_in(const Path& place) {
        Names names;
        for (const auto& entry : std::filesystem::directory_iterator(place))
            names.insert(entry.path().filename().string());
        return names;
    }
    [[nodiscard]] static std::string content(const Path& file) {
        // A missing or unreadable file gives "none", so a comparison fails with a clear value
        // instead of an exception.
        return platform::read_file(file).value_or("none");
    }
    [[nodiscard]] static std::string zip_of(const std::vector<platform::ZipFile>& files) {
        return platform::make_zip(files).value();
    }
    // Takes any result that tests as true on success and otherwise has an error with a text.
    [[nodiscard]] static std::string error_of(const auto& result) {
        return result ? "no error" : result.error().text;
    }

    const Texts texts{1};
    const Path customs = home / ".steam/steam/steamapps/compatdata/805550/pfx/drive_c/users/steamuser"
                         / "Documents/Assetto Corsa Competizione/customs";
    const Path folder = customs / "liveries", cars = customs / "cars";
};
