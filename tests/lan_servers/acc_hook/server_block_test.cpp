#include "lan_servers/acc_hook/server_block.h"

#include "base/log.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <optional>

namespace lan_servers {
namespace {

namespace fs = std::filesystem;

std::string zeros(std::size_t count) { return std::string(count, '\0'); }
std::string header(char count) { return std::string("SLXC\1\0\0\0", 8) + count + zeros(7); }

struct Block : testing::Test {
    std::string folder = (fs::temp_directory_path() / "lan-servers").string();
    std::string file = folder + "/CorvexLumoraServers";
    LogCapture log;
    platform::GameBlocks games;
    std::optional<ServerBlock> block;

    Block() {
        fs::create_directories(folder);
        block.emplace(games, folder);
    }
    ~Block() override { fs::remove_all(folder); }

    // What the hook sees.
    [[nodiscard]] std::string bytes(std::size_t from = 0, std::size_t count = std::string::npos) const {
        std::ifstream content(file, std::ios::binary);
        return std::string(std::istreambuf_iterator(content), {}).substr(from, count);
    }
    static std::vector<LanServerEntry> servers(std::size_t count) {
        return std::vector<LanServerEntry>(count, {"Server", "192.168.1.20", 9'600});
    }
};

TEST_F(Block, holds_what_the_hook_expects) {
    EXPECT_EQ(block->write({}).error().text, "Shared memory not initialized");
    EXPECT_FALSE(fs::exists(file));
    ASSERT_TRUE(block->open());
    EXPECT_TRUE(bytes() == header(0) + zeros(104'000));
    EXPECT_EQ(fs::status(file).permissions(), fs::perms(0600));

    const std::string longest(1023, 'n');
    ASSERT_TRUE(block->write({{longest, "192.168.1.20", 0x2580}, {"Spa", "0.0.0.255", 1}}));
    EXPECT_EQ(bytes(0, 16), header(2));
    EXPECT_EQ(bytes(16, 1040), longest + zeros(1) + "\xC0\xA8\x01\x14\x80\x25" + zeros(10));
    EXPECT_EQ(bytes(1056, 1040), "Spa" + zeros(1021) + std::string("\0\0\0\xFF\1\0", 6) + zeros(10));
    EXPECT_TRUE(bytes(2096) == zeros(std::size_t{98} * 1040));
}

TEST_F(Block, a_refused_list_changes_nothing) {
    ASSERT_TRUE(block->open());
    ASSERT_TRUE(block->write(servers(100)));
    const std::string before = bytes();
    EXPECT_EQ(before.substr(0, 16), header(100));
    EXPECT_EQ(block->write(servers(101)).error().text, "Too many servers (max 100)");

    std::vector<LanServerEntry> refused{{"Other", "10.0.0.1", 1}, {std::string(1024, 'n'), "10.0.0.1", 1}};
    EXPECT_EQ(block->write(refused).error().text, "Server name too long (max 1023 bytes)");
    for (const char* address : {"localhost", "::1", "10.0.0.01", "10.0.0.256", "10.0.0", "10.0.0.1.",
                                " 10.0.0.1", "10.0.0.-1", ""}) {
        refused[1] = {"Other", address, 1};
        EXPECT_EQ(block->write(refused).error().text, std::string("Invalid IP address: ") + address);
    }
    EXPECT_TRUE(bytes() == before);

    ASSERT_TRUE(block->write({}));
    EXPECT_TRUE(bytes() == header(0) + zeros(104'000));
}

TEST_F(Block, the_next_start_takes_it_over_with_an_empty_list) {
    ASSERT_TRUE(block->open());
    ASSERT_TRUE(block->write(servers(2)));
    const std::string slots = bytes(16);
    ASSERT_TRUE(block->open());
    EXPECT_TRUE(bytes() == header(2) + slots) << "the same program opens it only once";
    block.emplace(games, folder);
    EXPECT_FALSE(block->is_open());
    ASSERT_TRUE(block->open());
    EXPECT_TRUE(bytes() == header(0) + slots);
}

TEST_F(Block, is_written_through_no_link) {
    const std::string precious = folder + "/precious";
    std::ofstream(precious) << "precious";
    fs::create_symlink(precious, file);
    EXPECT_EQ(block->open().error().text,
              "Failed to create shared memory: Too many levels of symbolic links");
    EXPECT_FALSE(block->is_open());
    EXPECT_EQ(fs::file_size(precious), 8U);
    fs::remove(file);
    EXPECT_TRUE(block->open()) << "a later call tries again";
}

}
}
