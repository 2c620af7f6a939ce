#pragma once
#include "base/result.h"

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

// Now and then the model breaks off the last word of a sentence. Other noise usually cures that.
namespace voice {

// How steeply the sound falls behind its last loud moment, in dB: infinite when it is loud to the end.
[[nodiscard]] float tts_tail_artifact_db(std::span<const float> samples);

// The first clean take of up to four, or else the least bad.
using MakeTake = std::function<Result<std::vector<float>>(std::uint64_t seed)>;
[[nodiscard]] Result<std::vector<float>> best_take(std::string_view sentence, const MakeTake& make);

}
