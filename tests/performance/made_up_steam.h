#pragma once
#include "platform/made_up_home.h"

#include <fmt/core.h>

class MadeUpSteam : public MadeUpHome {
protected:
    void write_manifest(const std::string& steam_id, const std::string& installdir) const {
        write(steamapps / fmt::format("appmanifest_{}.acf", steam_id),
              fmt::format(R"("AppState" {{ "installdir" "{}" }})", installdir));
    }

    const Path steamapps = ".steam/steam/steamapps";
    const Path lmu = steamapps / "common/Le Mans Ultimate";
};
