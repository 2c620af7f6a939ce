#pragma once
#include "database/database.h"

#include <gtest/gtest.h>

#include <filesystem>

// The files of a program that has just been installed, in a folder of their own, and a clock that a test
// moves.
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

// A test of a store: `db` writes, with the samples attached, and `samples` is the handle of their own, as
// while the program runs.
class StoreTest : public testing::Test {
protected:
    void SetUp() override { ASSERT_TRUE(db.attach_samples()); }

    StoreFolder folder;
    ManualClock& clock = folder.clock;
    database::Database db = database::Database::open(folder.files, folder.program).value();
    database::Database samples = database::Database::open_samples(folder.files, folder.program).value();
};
