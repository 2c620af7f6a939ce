/*
 * Makes and reshapes the 16-bit stereo bytes that a Clip holds: from float samples, from another
 * sample rate, or into pieces short enough to play. Sizes and offsets are in bytes, and a frame of
 * four bytes must stay whole, or left and right would swap.
 */
#include "voice/clip.h"

#include "base/numbers.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace voice {

std::string pcm_of(std::span<const float> samples) {
    std::string pcm(samples.size() * frame_bytes, '\0');
    char* out = pcm.data();
    for (const float sample : samples) {
        // Clamped before scaling, so 1.7 becomes 32767 like 1.0, and -1.0 becomes -32767.
        const auto value = saturated<std::int16_t>(std::clamp(sample, -1.0F, 1.0F) * 32767);
        const std::int16_t frame[] = {value, value};
        std::memcpy(out, frame, frame_bytes);
        out += frame_bytes;
    }
    return pcm;
}

Clip resampled(const Clip& clip, std::uint32_t rate) {
    if (rate == clip_rate) return clip;
    const std::size_t frames = clip->size() / frame_bytes;
    const auto sample = [&](std::size_t frame, std::size_t side) {
        std::int16_t value = 0;
        std::memcpy(&value, clip->data() + std::min(frame, frames - 1) * frame_bytes + side * 2, 2);
        return static_cast<double>(value);
    };
    std::string pcm(frames * clip_rate / rate * frame_bytes, '\0');
    for (std::size_t i = 0; i < pcm.size() / 2; ++i) {
        // Whole-number steps keep long clips from drifting. From 22050, output frame 3 gives place
        // 66150: before is 1, the rest 22050 and the share 0.5, halfway between input frames 1 and
        // 2.
        const std::size_t place = i / 2 * rate, before = place / clip_rate, side = i % 2;
        const double share = static_cast<double>(place % clip_rate) / clip_rate;
        const auto value =
            saturated<std::int16_t>(std::lerp(sample(before, side), sample(before + 1, side), share));
        std::memcpy(pcm.data() + i * 2, &value, 2);
    }
    return std::make_shared<const std::string>(std::move(pcm));
}

std::vector<Clip> playable_pieces(const Clip& clip) {
    if (clip->size() <= largest_clip_bytes) return {clip};
    std::vector<Clip> pieces;
    for (std::string_view rest = *clip; !rest.empty();) {
        std::size_t end = std::min(rest.size(), largest_clip_bytes), next = end;
        std::size_t silent = 0;
        // Walks back from the limit, so the last full gap wins and the piece is as long as it can
        // be. With a gap at frames 1,000,000 to 1,013,230, this piece ends at the first and the
        // rest starts at the second. Without a gap the cut falls at the limit and drops nothing.
        for (std::size_t at = end; end < rest.size() && at > frame_bytes && next == end;) {
            at -= frame_bytes;
            silent = rest.substr(at, frame_bytes).find_first_not_of('\0') == rest.npos ? silent + 1 : 0;
            if (silent < sentence_gap_frames) continue;
            end = at;
            next = at + silent * frame_bytes;
        }
        pieces.push_back(std::make_shared<const std::string>(rest.substr(0, end)));
        rest.remove_prefix(next);
    }
    return pieces;
}

}
