#include "platform/ask_child.h"

#include "platform/file_handle.h"
#include "platform/folders.h"

#include <poll.h>
#include <spawn.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <csignal>
#include <cstring>
#include <thread>

namespace platform {
namespace {

using namespace std::chrono_literals;

// Not standard output: libraries print there.
constexpr int answer_file = 3;
// The child sends one byte when it begins, and another behind a whole answer.
constexpr char begun = '\x02', done = '\x03';

Result<pid_t> start_child(std::string argument, const FileHandle& answer) {
    std::string program = program_file();
    const std::array<char*, 3> arguments{program.data(), argument.data(), nullptr};
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_adddup2(&files, answer.get(), answer_file);
    posix_spawn_file_actions_addclosefrom_np(&files, answer_file + 1);
    pid_t child = 0;
    const int error = posix_spawn(&child, "/proc/self/exe", &files, nullptr, arguments.data(), environ);
    posix_spawn_file_actions_destroy(&files);
    if (error != 0) return fail_with(child_not_started, std::strerror(error));
    return child;
}

Result<std::string> listen(const FileHandle& pipe, std::chrono::seconds patience) {
    constexpr std::chrono::seconds time_to_start = 30s;
    std::string heard;
    while (!heard.ends_with(done)) {
        const auto limit = heard.empty() ? time_to_start : patience;
        pollfd waiting{.fd = pipe.get(), .events = POLLIN};
        if (TEMP_FAILURE_RETRY(poll(&waiting, 1, static_cast<int>(limit / 1ms))) <= 0)
            return fail_with(child_failed, fmt::format("no answer within {} s", limit.count()));
        std::array<char, 4096> block;
        const ssize_t got = TEMP_FAILURE_RETRY(read(pipe.get(), block.data(), block.size()));
        if (got <= 0)
            return fail_with(heard.empty() ? child_not_started : child_failed, "the process crashed");
        heard.append(block.data(), static_cast<std::size_t>(got));
    }
    return heard.substr(1, heard.size() - 2);
}

// One that is stuck inside a kernel driver does not even die. It is left to itself.
void end_child(pid_t child) {
    kill(child, SIGKILL);
    for (int i = 0; i < 500 && waitpid(child, nullptr, WNOHANG) == 0; ++i) std::this_thread::sleep_for(2ms);
}

void tell_parent(std::string_view text) {
    while (!text.empty()) {
        const ssize_t written = TEMP_FAILURE_RETRY(write(answer_file, text.data(), text.size()));
        if (written < 0) _exit(1);
        text.remove_prefix(static_cast<std::size_t>(written));
    }
}

}

Result<std::string> ask_child(std::string_view argument, std::chrono::seconds patience) {
    auto pipe = make_pipe();
    if (!pipe) return fail_with(child_not_started, pipe.error().text);
    const pid_t child = TRY(start_child(std::string(argument), pipe->write));
    pipe->write = {};
    auto answer = listen(pipe->read, patience);
    end_child(child);
    return answer;
}

void answer_parent(const std::function<std::string()>& find_answer) {
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    const rlimit no_core_file{};
    setrlimit(RLIMIT_CORE, &no_core_file);
    tell_parent({&begun, 1});
    tell_parent(find_answer() + done);
    _exit(0);
}

}
