#pragma once
#include "base/result.h"

#include <chrono>
#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <thread>

namespace platform {

// Short messages between programs of the same user, over a socket in a private folder.

// False: nobody listens there, or not in time.
bool send_message(const std::filesystem::path& socket, std::string_view message,
                  std::chrono::milliseconds limit);

// `hear` gets each whole message on the thread that this starts. Another user's, a longer one than 64 kB, or
// one that takes more than 5 s is dropped.
[[nodiscard]] Result<std::jthread> hear_messages(const std::filesystem::path& socket,
                                                 std::function<void(std::string)> hear);

}
