#pragma once
#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

namespace voice {

// Speech as it is cached and played: signed 16-bit samples, little-endian, left and right in turn.
using Clip = std::shared_ptr<const std::string>;

constexpr std::uint32_t clip_rate = 44'100;
constexpr std::size_t frame_bytes = 4;
constexpr std::size_t sentence_gap_frames = 13'230;
constexpr std::size_t largest_clip_bytes = 5'760'000;  // that the player takes: 32.6 s

[[nodiscard]] inline double seconds_of(const std::string& pcm) {
    return static_cast<double>(pcm.size()) / (clip_rate * frame_bytes);
}

// Samples from -1 to 1, the same on both sides.
[[nodiscard]] std::string pcm_of(std::span<const float> samples);
// From `rate` to clip_rate.
[[nodiscard]] Clip resampled(const Clip& clip, std::uint32_t rate);
// Pieces that the player takes, cut between two sentences where there are any. The silence there is left out:
// the player puts its own between two clips.
[[nodiscard]] std::vector<Clip> playable_pieces(const Clip& clip);

}
