#pragma once
#include "base/result.h"
#include "platform/file_handle.h"
#include "platform/processes.h"

namespace platform::wine {

struct Launch {
    std::vector<std::string> arguments;  // the first is the program's file
    std::vector<std::string> environment;
    const FileHandle &input, &output;
};

// The code of an error: nothing was started, because the container could not be entered.
inline constexpr int entering_refused = 1;

// Starts a program that is no child of ours: inside the container that `beside` runs in, if there is one, as
// there is under Steam; or, without `beside`, where we run.
Result<> launch(const Launch& what, const Process* beside);

[[nodiscard]] bool in_same_container(const Process& one, const Process& other);

}
