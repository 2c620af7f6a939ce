#pragma once
#include "base/clock.h"

#include <atomic>
#include <cstdint>

namespace coaching {

// What the queue, the loop, the tasks of single lines and the audio output tell each other without the
// queue's lock.
struct VoiceLink {
    // Nothing is playing. Whoever hands a line over clears it; the audio output sets it when it has run dry,
    // and a task whose line will never play sets it in its place.
    std::atomic<bool> idle = true;
    std::atomic<bool> line_in_flight = false;   // a line's task is still running
    std::atomic<std::uint64_t> generation = 0;  // of the last line handed over
    std::atomic<std::uint64_t> delivery_epoch =
        0;                                        // raised when what is on its way must not be heard any more
    std::atomic<Instant> last_sound = Instant();  // the epoch: none yet
};

}
