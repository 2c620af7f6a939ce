#pragma once
#include "database/database.h"
#include "new_folder.h"

// A place for the files of a program that has just been installed, and a clock that a test moves.
struct StoreFolder {
    std::filesystem::path path = new_folder("store");
    database::Files files{.main = (path / "corvex_lumora.db").string(),
                          .samples = (path / "telemetry.db").string()};
    ManualClock clock;
    database::Program program{.clock = &clock, .version = "1.7.0", .polling_rate_hz = 30.30303F};

    StoreFolder() = default;
    // As an earlier run of the program has left it; an empty path: there was none.
    explicit StoreFolder(const std::filesystem::path& left_behind) {
        if (!left_behind.empty() && exists(left_behind))
            copy(left_behind, path, std::filesystem::copy_options::recursive);
    }
    StoreFolder(const StoreFolder&) = delete;
    StoreFolder& operator=(const StoreFolder&) = delete;
    ~StoreFolder() { std::filesystem::remove_all(path); }
};
