#pragma once
#include "ai_coach/speech/filter_bank.h"

#include <cstdint>

// From a recording to what the speech model looks at.
namespace ai_coach {

inline constexpr std::uint32_t speech_rate = 16'000;  // Hz
inline constexpr std::size_t mel_frames = 3000;       // of 10 ms

[[nodiscard]] Result<std::vector<float>> resample_to_16k(std::vector<float> samples, std::uint32_t rate);

// Band after band, each with all frames: always of 30 s, whatever was said.
[[nodiscard]] std::vector<float> log_mel_spectrogram(std::span<const float> samples, const FilterBank& bank);

}
