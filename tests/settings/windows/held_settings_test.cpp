/*
 * Checks what the settings store does while another handle denies it the file. The fixture saves a
 * volume of 0.25 and then opens the file with sharing denied. Each test starts a store, lets go of
 * the file sooner or later, and looks at what the store read and what is on the disk.
 */
#include "base/threads.h"
#include "settings/temporary_settings.h"

#include <gtest/gtest.h>
#include <share.h>

#include <cstdio>

namespace settings {
namespace {

using namespace std::chrono_literals;
namespace fs = std::filesystem;

// As a backup may do: nobody else reads, moves or replaces the file meanwhile.
struct HeldSettings : testing::Test, TemporarySettings {
    using Hold = std::unique_ptr<std::FILE, decltype(&std::fclose)>;

    HeldSettings() {
        EXPECT_TRUE(start()->change([](Config& config) { config.audio.volume = 0.25F; }));
        // This handle only reads, but _SH_DENYRW refuses others both reading and writing.
        hold = Hold(_wfsopen(fs::path(path).c_str(), L"rb", _SH_DENYRW), &std::fclose);
        EXPECT_TRUE(hold);
    }
    std::vector<std::string> backups() const {
        std::vector<std::string> found;
        for (const auto& entry : fs::directory_iterator(folder))
            if (entry.path().string().find(".backup.") != std::string::npos)
                found.push_back(content(entry.path().string()));
        return found;
    }

    // As a member it is destroyed before the base TemporarySettings, so the file is closed by the
    // time the folder is deleted; Windows would refuse to delete it while it is held.
    Hold hold{nullptr, &std::fclose};
};

TEST_F(HeldSettings, for_a_moment_are_waited_for) {
    const auto other = start_thread("backup", [&](const std::stop_token&) {
        std::this_thread::sleep_for(200ms);
        hold.reset();
    });
    const auto store = start();
    EXPECT_EQ(store->get()->audio.volume, 0.25F);
    EXPECT_FALSE(store->unusable_file());
}

TEST_F(HeldSettings, for_longer_are_kept_beside_the_new_ones) {
    const auto store = start();
    EXPECT_TRUE(store->unusable_file());
    // The change is reported as failed but stays in memory: the imperial units reach the file with
    // the next change that succeeds.
    EXPECT_FALSE(store->change([](Config& config) { config.ui.units = DisplayUnits::imperial; }));
    hold.reset();
    const std::string before = file();
    // Two changes leave one backup: the unread file is put aside once, before it is first
    // replaced.
    for (const float volume : {0.5F, 0.6F})
        EXPECT_TRUE(store->change([&](Config& config) { config.audio.volume = volume; }));
    EXPECT_EQ(backups(), std::vector{before});
    const auto next = start()->get();
    EXPECT_EQ(next->audio.volume, 0.6F);
    EXPECT_EQ(next->ui.units, DisplayUnits::imperial);
}

}
}
