/*
 * Writes the lines of the booth into the transcript, as long as the turn they were made for still
 * holds.
 */
#include "broadcast/commentary/output.h"

#include "base/log.h"
#include "base/record/json.h"

namespace commentary {

Result<> append_transcript_line(const Turn& turn, Transcript& transcript, const BoothLine& line,
                                std::optional<std::string> voice) {
    TranscriptLine written{.car_index = line.car,
                           .event_time_ms = line.event_time,
                           .speaker = line.speaker,
                           .text = line.text,
                           .variant = std::string(line.variant),
                           .voice = std::move(voice)};
    // When the turn does not run the append, the caller gets the error `cancelled`, and
    // WrittenOutput::speak then returns before it logs the line.
    if (turn.if_current([&] { transcript.append(std::move(written)); })) return {};
    return commentary_cancelled();
}

Result<> WrittenOutput::speak(const BoothLine& line) {
    TRY(append_transcript_line(turn_, transcript_, line, {}));
    runtime_log.info("[COMMENTARY] transcript += ({}) {}", line.variant, json_quoted(line.text));
    return {};
}

}
