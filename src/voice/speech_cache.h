#pragma once
#include "voice/clip.h"

#include <filesystem>
#include <string_view>

// What has been spoken once lies on disk, named by all that shaped it. Nothing here can fail: without its
// folder, speech is merely made anew.
namespace voice {

constexpr std::string_view speech_cache_generation = "supertonic3";  // the name of its folder

struct Utterance {
    std::string text, voice, language;
    float speed = 1.1F;
    float expression = 0;  // how much livelier than the average voice, up to 2.5
};

[[nodiscard]] std::filesystem::path speech_cache_path(const std::filesystem::path& folder,
                                                      const Utterance& normalised);
// Null when there is none; a damaged one is deleted.
[[nodiscard]] Clip read_cached_speech(const std::filesystem::path& file);
// Removes older generations, and the oldest clips beyond the budget.
void prune_speech_cache(const std::filesystem::path& folder);

}
