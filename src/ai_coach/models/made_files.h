#pragma once
#include "base/result.h"

#include <filesystem>

// What the models need and the hub does not have. The code of an error is a DownloadError.
namespace ai_coach {

// The twenty voices F12 to M45, each the mean of two of the ten plain ones.
[[nodiscard]] Result<> make_voice_blends(const std::filesystem::path& voice_folder);
[[nodiscard]] Result<> make_mel_filters(const std::filesystem::path& speech_folder);

}
