#include "platform/process_lock.h"

#include <fmt/core.h>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>

namespace platform {
namespace {

TEST(ProcessLock, belongs_to_one_process_until_it_ends) {
    const auto file = std::filesystem::temp_directory_path() / fmt::format("lock-{}", getpid());
    const auto lock_in_another_process = [&] {
        const pid_t child = fork();
        if (child == 0) {
            const auto lock = lock_for_this_process(file);
            std::_Exit(!lock ? 2 : *lock ? 1 : 0);
        }
        int status = 0;
        waitpid(child, &status, 0);
        return WEXITSTATUS(status);
    };
    EXPECT_EQ(lock_in_another_process(), 1);
    EXPECT_EQ(lock_for_this_process(file), Result<bool>(true));
    EXPECT_EQ(lock_in_another_process(), 0);
    EXPECT_FALSE(lock_for_this_process("/nowhere/lock"));
}

}
}
