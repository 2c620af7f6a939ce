#include "voice/output/clip_queue.h"

#include "base/numbers.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace voice {

void ClipQueue::append(Clip clip, std::size_t silent_frames_before) {
    if (clip->size() < frame_bytes) return;
    std::vector<Entry> played;  // freed after the lock
    const std::lock_guard guard(mutex_);
    const auto playing = entries_.begin() + static_cast<std::ptrdiff_t>(std::exchange(playing_, 0));
    std::move(entries_.begin(), playing, std::back_inserter(played));
    entries_.erase(entries_.begin(), playing);
    entries_.push_back({std::move(clip), silent_frames_before});
}

void ClipQueue::clear() {
    std::vector<Entry> dropped;  // freed after the lock
    const std::lock_guard guard(mutex_);
    dropped.swap(entries_);
    playing_ = frame_ = 0;
    sounds_until_ = {};
}

bool ClipQueue::busy() const {
    const std::lock_guard guard(mutex_);
    return playing_ < entries_.size() || clock_.now() < sounds_until_;
}

bool ClipQueue::has_to_play(const Clip& clip) const {
    const std::lock_guard guard(mutex_);
    return std::find_if(entries_.begin() + static_cast<std::ptrdiff_t>(playing_), entries_.end(),
                        [&](const Entry& entry) { return entry.clip == clip; })
           != entries_.end();
}

void ClipQueue::fetch(std::span<std::int16_t> samples) {
    std::ranges::fill(samples, 0);
    const float volume = volume_;
    const std::lock_guard guard(mutex_);
    for (std::size_t at = 0; at + channels_ <= samples.size() && playing_ < entries_.size();
         at += channels_) {
        const Entry& entry = entries_[playing_];
        if (frame_ == 0)
            sounds_until_ = std::max(sounds_until_, clock_.now())
                            + std::chrono::microseconds(entry.frames() * 1'000'000 / clip_rate);
        if (frame_ >= entry.silent_frames) {
            std::int16_t sides[2];
            std::memcpy(sides, entry.clip->data() + (frame_ - entry.silent_frames) * frame_bytes,
                        frame_bytes);
            samples[at] = saturated<std::int16_t>(static_cast<float>(sides[0]) * volume);
            samples[at + 1] = saturated<std::int16_t>(static_cast<float>(sides[1]) * volume);
        }
        if (++frame_ < entry.frames()) continue;
        ++playing_;
        frame_ = 0;
    }
}

}
