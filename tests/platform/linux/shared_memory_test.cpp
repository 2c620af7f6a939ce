#include "platform/shared_memory.h"

#include "platform/processes.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <thread>

namespace {

namespace fs = std::filesystem;

struct SharedMemory : testing::Test {
    std::string folder = fs::temp_directory_path() / "blocks";
    SharedMemory() { fs::create_directories(folder); }
    ~SharedMemory() override { fs::remove_all(folder); }
    void publish(const std::string& name, const std::string& content) const {
        fs::remove(folder + "/" + name);  // a publisher that starts again makes a new file
        std::ofstream(folder + "/" + name) << content;
    }
    static std::string text(const std::array<std::byte, 8>& bytes) {
        return {reinterpret_cast<const char*>(bytes.data()), 4};
    }
};

TEST_F(SharedMemory, follows_its_publisher) {
    platform::SharedBlock block("Local\\page", folder);
    std::array<std::byte, 8> bytes{};
    EXPECT_FALSE(block.copy(bytes));
    publish("page", "abcd");
    EXPECT_TRUE(block.copy(bytes));
    EXPECT_EQ(text(bytes), "abcd");
    EXPECT_EQ(bytes[4], std::byte{0});
    EXPECT_TRUE(block.copy(bytes, 2));
    EXPECT_EQ(text(bytes), std::string_view("cd\0\0", 4));
    EXPECT_FALSE(block.copy(bytes, 4090));
    EXPECT_FALSE(block.copy(bytes, std::string::npos));
    publish("page", "efgh");
    EXPECT_TRUE(block.copy(bytes));
    EXPECT_EQ(text(bytes), "efgh");
    fs::remove(folder + "/page");
    EXPECT_FALSE(block.copy(bytes));
}

TEST_F(SharedMemory, refuses_what_is_too_small_or_no_plain_file) {
    publish("page", "abcd");
    std::vector<std::byte> more(4097);
    EXPECT_FALSE(platform::SharedBlock("page", folder).copy(more));
    fs::create_symlink(folder + "/page", folder + "/link");
    EXPECT_EQ(platform::SharedBlock("link", folder).size(), 0U);
    fs::create_directory(folder + "/folder");
    EXPECT_EQ(platform::SharedBlock("folder", folder).size(), 0U);
}

TEST_F(SharedMemory, a_block_of_a_program_that_has_gone_is_not_in_use) {
    publish("page", "abcd");
    EXPECT_FALSE(platform::shared_block_in_use("page", folder));
    const pid_t game = fork();
    if (game == 0) {
        const std::string command = "exec -a 'C:\\games\\acs.exe' sleep 60 < " + folder + "/page";
        execlp("bash", "bash", "-c", command.c_str(), nullptr);
        _exit(1);
    }
    const auto runs = [] {
        const std::vector<std::string> programs = platform::running_programs();
        return std::ranges::find(programs, "acs.exe") != programs.end();
    };
    for (int i = 0; i < 500 && !runs(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    EXPECT_TRUE(runs());
    EXPECT_TRUE(platform::shared_block_in_use("page", folder));
    kill(game, SIGKILL);
    waitpid(game, nullptr, 0);
    EXPECT_FALSE(platform::shared_block_in_use("page", folder));
}

}
