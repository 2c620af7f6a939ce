#pragma once
#include "base/clock.h"
#include "voice/clip.h"

#include <mutex>

namespace voice {

// What an output stream plays, one clip after the other. `fetch` is for the stream's thread.
class ClipQueue {
public:
    // Left and right go to the first two of the `channels`.
    ClipQueue(const Clock& clock, std::size_t channels, float volume)
        : clock_(clock), channels_(channels), volume_(volume) {}

    void append(Clip clip, std::size_t silent_frames_before = 0);
    void clear();
    void set_volume(float volume) { volume_ = volume; }
    // A device fetches ahead: a clip sounds for as long as it lasts, however soon all of it was fetched.
    [[nodiscard]] bool busy() const;
    [[nodiscard]] bool has_to_play(const Clip& clip) const;  // or what is left of it

    // Neither allocates nor frees.
    void fetch(std::span<std::int16_t> samples);

private:
    struct Entry {
        Clip clip;
        std::size_t silent_frames = 0;

        [[nodiscard]] std::size_t frames() const { return silent_frames + clip->size() / frame_bytes; }
    };

    const Clock& clock_;
    const std::size_t channels_;
    std::atomic<float> volume_;
    mutable std::mutex mutex_;
    std::vector<Entry> entries_;
    std::size_t playing_ = 0, frame_ = 0;  // which entry, and where in it
    Instant sounds_until_;
};

}
