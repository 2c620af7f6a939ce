#include "base/log.h"
#include "settings/temporary_settings.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <random>
#include <thread>

namespace settings {
namespace {

struct Killed : testing::Test, TemporarySettings {
    LogCapture log;
    std::unique_ptr<SettingsStore> settings = start();
};

TEST_F(Killed, a_start_reads_the_file_whenever_the_last_run_was_killed) {
    std::mt19937 random(1);
    float last = 0;
    for (int round = 0; round < 10; ++round) {
        const pid_t child = fork();
        if (child == 0) {
            for (int i = 1; i <= 200; ++i)
                (void)settings->change(
                    [&](Config& config) { config.audio.volume = last + static_cast<float>(i); });
            _exit(0);
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(20 + random() % 80));
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        settings = start();
        EXPECT_GE(settings->get()->audio.volume, last);
        last = settings->get()->audio.volume;
    }
    EXPECT_GT(last, 0);
    EXPECT_FALSE(log.has("[BACKUP]")) << log.text();
}

}
}
