/*
 * Keeps the booth's last 50 lines under one lock: append stamps a line and drops the oldest when
 * full, snapshot copies them out.
 */
#include "broadcast/commentary/transcript.h"

namespace commentary {

void Transcript::append(TranscriptLine line) {
    constexpr std::size_t most = 50;
    const auto since_1970 =
        std::chrono::duration_cast<std::chrono::milliseconds>(clock_.wall_now().time_since_epoch());
    // A clock before 1970 gives 0.
    line.created_at_ms = std::max<std::int64_t>(since_1970.count(), 0);
    const auto lines = lines_.lock();
    if (lines->size() >= most) lines->pop_front();
    lines->push_back(std::move(line));
}

std::vector<TranscriptLine> Transcript::snapshot() const {
    const auto lines = lines_.lock();
    return {lines->begin(), lines->end()};
}

}
