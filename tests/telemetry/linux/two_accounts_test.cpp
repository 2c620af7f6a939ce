#include "platform/udp_socket.h"
#include "telemetry/stand_in/lock_step.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <fstream>

namespace {

bool sign_in(int account) {
    std::ofstream file("/proc/self/loginuid");
    return static_cast<bool>(file << account << std::flush);
}

// A program of this name, which somebody has started who signed in as that account
class Started {
public:
    Started(const std::string& program, int account) : id_(fork()) {
        if (id_ != 0) return;
        const std::string command = "exec -a '" + program + "' sleep 60";
        if (sign_in(account)) execlp("bash", "bash", "-c", command.c_str(), nullptr);
        _exit(1);
    }
    ~Started() {
        kill(id_, SIGKILL);
        waitpid(id_, nullptr, 0);
    }
    Started(const Started&) = delete;
    Started& operator=(const Started&) = delete;

private:
    pid_t id_;
};

// The one has left his program running, the other has come with a game and a program of his own.
TEST(TwoAccounts, each_hears_his_own_game) {
    if (!sign_in(1001)) GTEST_SKIP() << "only root may sign somebody in";
    for (const auto& [id, program] : {std::pair("f1", "F1_25.exe"), {"forza", "ForzaMotorsport.exe"}}) {
        LockStep game(id, {.cars = 2, .laps = 2});
        {
            const Started others(program, 1002);
            const auto connects = [&] { return game.connect().has_value(); };
            for (int i = 0; i < 50 && connects(); ++i) game.active.reset();
            EXPECT_FALSE(connects()) << id;
            const Started own(program, 1001);
            for (int i = 0; i < 500 && !connects(); ++i) usleep(10'000);
            EXPECT_TRUE(game.active) << id;
            game.active.reset();
        }
        EXPECT_TRUE(game.connect()) << id << " on a console";
    }
}

}
