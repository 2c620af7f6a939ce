#pragma once
#include "new_folder.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

// A home folder that is empty at first and goes with the test.
class MadeUpHome : public testing::Test {
protected:
    using Path = std::filesystem::path;

    MadeUpHome() { home = std::filesystem::canonical(new_folder("home")); }
    ~MadeUpHome() override { std::filesystem::remove_all(home); }

    void write(const Path& file, const std::string& text) const {
        std::filesystem::create_directories((home / file).parent_path());
        std::ofstream(home / file) << text;
    }
    Path home;
};
