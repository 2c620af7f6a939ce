#pragma once
#include <filesystem>
#include <string>
#include <string_view>

// A speech model that speaks by spelling: a character lasts 20 ms, and the value of its samples is its code,
// plus 0 to 4 for the voices M1 to M5. F5 is loud to its last sample.
namespace simulator {

// `takes_its_time`: 60 ms, about what a person takes.
void write_voice_model(const std::filesystem::path& folder, bool takes_its_time = false);
// Which text reached the model; silence is left out.
[[nodiscard]] std::string read_speech(std::string_view pcm, int voice_offset = 0);

}
