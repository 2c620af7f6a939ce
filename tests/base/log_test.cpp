/*
 * Fills a small log until it starts over, then checks that the current file ends with the newest
 * line and the older ones stand beside it.
 */
#include "base/log.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>

namespace fs = std::filesystem;

TEST(Log, begins_anew_when_its_file_is_full) {
    const fs::path folder = fs::temp_directory_path() / "log-test";
    fs::create_directory(folder);
    ASSERT_TRUE(start_log((folder / "run.log").string(), 1000));
    for (int line = 1; line <= 60; ++line) log_info("line {}", line);
    flush_log();
    std::ifstream file(folder / "run.log");
    const std::string newest{std::istreambuf_iterator<char>(file), {}};
    EXPECT_TRUE(newest.ends_with("line 60\n")) << newest;
    EXPECT_LE(newest.size(), 1000U);
    EXPECT_TRUE(fs::exists(folder / "run.1.log"));
    // Older parts may not pile up: the folder holds the current file and one predecessor.
    EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 2);
}
