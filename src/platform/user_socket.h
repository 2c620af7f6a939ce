#pragma once
#include "base/result.h"

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <thread>

namespace platform {

// Short messages between programs of the same user, over a socket in a private folder.

enum class Delivery : std::uint8_t { unheard, unanswered, answered };
// Unanswered: somebody is there, but has not dealt with it within the limit.
Delivery send_message(const std::filesystem::path& socket, std::string_view message,
                      std::chrono::milliseconds limit);

// `hear` gets each whole message on the thread that this starts, and `answer` is called by whoever has dealt
// with it. Another user's, a longer one than 64 kB, or one that takes more than 5 s is dropped.
using Hear = std::function<void(std::string message, std::function<void()> answer)>;
[[nodiscard]] Result<std::jthread> hear_messages(const std::filesystem::path& socket, Hear hear);

}
