#pragma once
#include "base/result.h"

#include <filesystem>

namespace ai_coach {

// Entries whose names lead out of the folder are skipped. A file appears only when it is whole, so that one
// that a full disk cut short cannot pass for installed. The code of an error is a DownloadError.
[[nodiscard]] Result<> extract_zip(const std::filesystem::path& archive, const std::filesystem::path& folder);

}
