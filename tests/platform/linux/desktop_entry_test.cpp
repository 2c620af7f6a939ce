#include "platform/desktop_entry.h"

#include "platform/folders.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>

namespace platform {
namespace {

class DesktopEntry : public testing::Test {
protected:
    std::filesystem::path entry = std::filesystem::temp_directory_path() / "menu.desktop";
    std::filesystem::path program = program_file();

    void write(const std::string& exec, const std::string& rest = "") const {
        std::ofstream(entry) << "# kept\n[Desktop Entry]\nName=Coach\nName[de]=Trainer\nExec=" << exec << "\n"
                             << rest;
    }
    [[nodiscard]] std::string text() const {
        std::ifstream file(entry);
        return {std::istreambuf_iterator<char>(file), {}};
    }
};

TEST_F(DesktopEntry, of_this_program_learns_its_window_class_once) {
    write("\"" + program.string() + "\" %u");
    ASSERT_TRUE(set_window_class(entry, program, "com.coach"));
    EXPECT_NE(text().find("# kept"), std::string::npos);
    EXPECT_NE(text().find("Name[de]=Trainer"), std::string::npos);
    EXPECT_NE(text().find("StartupWMClass=com.coach\n"), std::string::npos);
    const auto long_ago = std::filesystem::file_time_type::clock::now() - std::chrono::hours(1);
    std::filesystem::last_write_time(entry, long_ago);
    ASSERT_TRUE(set_window_class(entry, program, "com.coach"));
    EXPECT_EQ(std::filesystem::last_write_time(entry), long_ago);
}

TEST_F(DesktopEntry, of_another_program_is_left_alone) {
    write("/bin/sh %u");
    const std::string before = text();
    EXPECT_EQ(set_window_class(entry, program, "com.coach").error().text,
              entry.string() + " points at /bin/sh %u, not this exe");
    EXPECT_EQ(text(), before);
}

}
}
