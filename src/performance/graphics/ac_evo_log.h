#pragma once
#include "base/result.h"

#include <filesystem>
#include <map>
#include <optional>
#include <string>

// Assetto Corsa EVO tells its video settings only in its log, as a block of lines like those of JSON.
namespace performance {

// "graphics.upscaling.mode" and its value
using VideoSettings = std::map<std::string, std::string, std::less<>>;

// The first block; none when the log has none. The log may be of any length: it is searched piece by piece.
[[nodiscard]] Result<std::optional<VideoSettings>> read_video_settings(const std::filesystem::path& log);

}
