#pragma once
#include "base/guarded.h"
#include "base/log.h"
#include "broadcast/commentary/items.h"
#include "voice/output/audio_command.h"

#include <deque>

namespace commentary {

inline constexpr LogTarget runtime_log{"corvex_lumora_lib::commentary::runtime"};

using Speaker = voice::CommentaryTurn::Speaker;

struct TranscriptLine {
    std::optional<std::uint16_t> car_index;  // that it is about
    std::int64_t created_at_ms = 0;          // since 1970
    EventTime event_time_ms = 0;
    Speaker speaker = Speaker::lead;
    std::string text, variant;         // the name of the item
    std::optional<std::string> voice;  // none: it was only written
};
constexpr auto description(Of<TranscriptLine>) {
    using L = TranscriptLine;
    return record("TranscriptLine", field<&L::car_index>(), field<&L::created_at_ms>(),
                  field<&L::event_time_ms>(), field<&L::speaker>(), field<&L::text>(), field<&L::variant>(),
                  field<&L::voice>());
}

// The last lines of the booth, for the stream's pages. From any thread.
class Transcript {
public:
    explicit Transcript(const Clock& clock) : clock_(clock) {}

    void append(TranscriptLine line);                            // which gets its time here
    [[nodiscard]] std::vector<TranscriptLine> snapshot() const;  // oldest first

private:
    const Clock& clock_;
    mutable Guarded<std::deque<TranscriptLine>> lines_;
};

}
