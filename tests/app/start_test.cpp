/*
 * Tests which log files are removed by age and name, using real files in the temp folder, and that
 * no context is built from missing or damaged pages.
 */
#include "app/app_context.h"
#include "app/logging.h"

#include <gtest/gtest.h>

#include <fstream>

using namespace std::chrono_literals;
namespace fs = std::filesystem;

namespace app {
namespace {

TEST(Logs, older_than_a_week_go_and_nothing_else) {
    const fs::path folder = fs::temp_directory_path() / "logs";
    fs::create_directories(folder / "folder.log");
    const auto now = fs::file_time_type::clock::now();
    const auto add = [&](const char* name, std::chrono::seconds age) {
        std::ofstream(folder / name) << "a line\n";
        fs::last_write_time(folder / name, now - age);
    };
    const auto week = std::chrono::hours(24 * 7);
    // One second past the week is deleted, while exactly a week is kept, so the limit itself is
    // not yet too old.
    add("old.log", week + 1s);
    add("week.log", week);
    add("old.log.1", 10 * week);
    add("notes.txt", 10 * week);
    // The target is ten weeks old, so an age read through the link would get the link removed.
    fs::create_symlink(folder / "notes.txt", folder / "link.log");
    fs::last_write_time(folder / "folder.log", now - 10 * week);
    remove_old_logs(folder, now);
    std::set<std::string> left;
    for (const auto& entry : fs::directory_iterator(folder)) left.insert(entry.path().filename().string());
    EXPECT_EQ(left, (std::set<std::string>{"week.log", "notes.txt", "link.log", "folder.log"}));
    // A missing folder must not throw.
    remove_old_logs(folder / "nowhere", now);
}

TEST(AppContext, a_damaged_program_says_so) {
    EXPECT_FALSE(build_app_context(shell::AssetSet{}));
    const shell::Asset damaged[] = {{"/index.html", "no brotli", ""}};
    EXPECT_FALSE(build_app_context(shell::AssetSet{damaged, ""}));
}

}
}
