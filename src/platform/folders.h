#pragma once
#include "base/result.h"

#include <filesystem>
#include <optional>

namespace platform {

// None when neither the environment nor the user database knows it.
[[nodiscard]] std::optional<std::filesystem::path> home_folder();
// Where the programs of this user keep what belongs to this machine.
[[nodiscard]] std::optional<std::filesystem::path> local_data_folder();
// What a company's user finds on each of its machines; on Linux the same as the one above.
[[nodiscard]] std::optional<std::filesystem::path> roaming_data_folder();
// For sockets and locks: no other user may look into it, and it goes with the session.
[[nodiscard]] Result<std::filesystem::path> private_runtime_folder();
// As it was called at the start, whatever lies there since an update.
[[nodiscard]] const std::filesystem::path& program_file();

}
