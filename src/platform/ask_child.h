#pragma once
#include "base/result.h"

#include <chrono>
#include <functional>
#include <string>
#include <string_view>

// For a question whose asking may crash or hang: a second process of this program asks it.
namespace platform {

enum ChildFailure : std::uint8_t { child_not_started = 1, child_failed };  // the code of an error

// Starts the program with this argument, at which it calls `answer_parent`. The patience counts from there:
// a cold disk is not the question's fault.
[[nodiscard]] Result<std::string> ask_child(std::string_view argument, std::chrono::seconds patience);

[[noreturn]] void answer_parent(const std::function<std::string()>& find_answer);

}
