#pragma once
#include "database/database.h"

#include <cstdlib>
#include <filesystem>

// A place for the files of a program that has just been installed, and a clock that a test moves.
struct StoreFolder {
    std::filesystem::path path = make_folder();
    database::Files files{.main = path / "corvex_lumora.db", .samples = path / "telemetry.db"};
    ManualClock clock;
    database::Program program{.clock = &clock, .version = "1.7.0", .polling_rate_hz = 30.30303F};

    StoreFolder() = default;
    StoreFolder(const StoreFolder&) = delete;
    StoreFolder& operator=(const StoreFolder&) = delete;
    ~StoreFolder() { std::filesystem::remove_all(path); }

private:
    static std::filesystem::path make_folder() {
        std::string name = std::filesystem::temp_directory_path() / "store-XXXXXX";
        return mkdtemp(name.data());
    }
};
