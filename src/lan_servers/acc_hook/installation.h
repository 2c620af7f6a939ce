#pragma once
#include "base/result.h"

#include <filesystem>
#include <mutex>

namespace lan_servers {

// Where Steam has installed Assetto Corsa Competizione below this home. What Steam's lists hold becomes part
// of a path that is written to: only a folder that really stands among the library's games is answered.
[[nodiscard]] Result<std::filesystem::path> find_acc(const std::filesystem::path& home);

// The same, looked for once: the first who asks searches, the others wait for what is found.
class AccInstallation {
public:
    explicit AccInstallation(std::filesystem::path home) : home_(std::move(home)) {}
    [[nodiscard]] const Result<std::filesystem::path>& folder() const;

private:
    std::filesystem::path home_;
    mutable std::once_flag searched_;
    mutable Result<std::filesystem::path> folder_;
};

}
