/*
 * Checks the coaching log on real files: the form of a line, the change to a new file at the size
 * limit, and a disk that fails. Each test starts with an empty folder and a manual clock, and the
 * main log is captured because failures and rotations are reported there.
 */
#include "coaching/coaching_log.h"

#include "base/log.h"
#include "has_pattern.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <iterator>

namespace coaching {
namespace {

namespace fs = std::filesystem;

struct CoachingLogTest : testing::Test {
    CoachingLogTest() {
        fs::remove_all(folder);
        fs::create_directories(folder);
    }
    // Flushes first, since lines may still be waiting to be written when a test wants to see them.
    static std::string read(const std::string& path) {
        flush_log();
        std::ifstream file(path);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    LogCapture main_log;
    ManualClock clock;
    fs::path folder = fs::temp_directory_path() / "coaching_log";
    std::string path = (folder / "coaching_debug_20260314_093005.log").string();
};

TEST_F(CoachingLogTest, has_one_line_for_each_event) {
    CoachingLog log(path, clock);
    clock.advance(std::chrono::milliseconds(7));
    // The text is cut after 60 characters, not bytes: 59 letters and the two-byte "ä" stay whole,
    // and the rest is gone. In the next event the line break becomes a space, so one event can't
    // look like two.
    log.dropped({.priority = Priority::high, .text = std::string(59, 'a') + "äb\nforged"}, "stale");
    log.queued({.category = "gap", .text = "Max\n[2026] is close."});
    EXPECT_THAT(read(path), HasPattern("\\[2026-03-14 [0-9:]*\\.007\\] \\[DROPPED\\] \\[P1\\] "
                                       "\\[unknown\\] \\(stale\\) \"a*ä\"\n"
                                       "\\[[^\n]*\\] \\[QUEUED\\] \\[P2\\] \\[gap\\] "
                                       "\"Max \\[2026\\] is close.\"\n"));
}

TEST_F(CoachingLogTest, begins_a_new_file_when_it_is_full) {
    CoachingLog log(path, clock);
    log.write("SESSION", "first");
    flush_log();
    // Each old file holds its own number, which shows later where it went.
    for (int n = 1; n <= 4; ++n) std::ofstream(fmt::format("{}.{}", path, n)) << n;
    // The size is checked before a line is written: one byte below the limit still appends, and
    // the file may then exceed it. Resizing saves writing a hundred megabytes.
    fs::resize_file(path, CoachingLog::size_limit - 1);
    log.write("SESSION", "still here");
    EXPECT_EQ(read(path + ".1"), "1");
    fs::resize_file(path, CoachingLog::size_limit);
    log.write("SESSION", "new");
    EXPECT_THAT(read(path), testing::EndsWith("[SESSION] new\n"));
    EXPECT_LT(fs::file_size(path), 100U);
    EXPECT_EQ(fs::file_size(path + ".1"), CoachingLog::size_limit);
    // Files 1 and 2 have moved up by one, the old 3 is gone, and the leftover 4 is removed too.
    EXPECT_EQ(read(path + ".2") + read(path + ".3"), "12");
    EXPECT_FALSE(fs::exists(path + ".4"));
    EXPECT_EQ(main_log.count("[COACHING_LOG] Rotated: " + path + " (>= 104857600 bytes)"), 1U);
}

TEST_F(CoachingLogTest, costs_one_line_in_the_main_log_when_the_disk_fails) {
    // On Linux this device opens normally but fails each write as if the disk were full, unlike
    // the missing folder below, where opening itself fails.
    CoachingLog full("/dev/full", clock);
    for (int i = 0; i < 3; ++i) full.write("SESSION", "x");
    flush_log();
    EXPECT_EQ(main_log.count("Failed to write to log file"), 1U);
    CoachingLog nowhere(folder / "no" / "folder", clock);
    nowhere.write("SESSION", "x");
    EXPECT_EQ(main_log.count("Failed to open log file"), 1U);
}

}
}
