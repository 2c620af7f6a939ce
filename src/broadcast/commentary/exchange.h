#pragma once
#include "broadcast/commentary/booth_memory.h"
#include "broadcast/commentary/lead_calls.h"
#include "broadcast/commentary/output.h"

#include <functional>

namespace commentary {

enum class CommentaryErrorKind : std::uint8_t {
    model_load_failed,
    model_load_task_failed,
    generation_failed,
    voice_unavailable,
    voice_failed,
    timeout,
    task_failed
};
constexpr auto description(Of<CommentaryErrorKind>) {
    return enumeration("CommentaryErrorKind", "model_load_failed", "model_load_task_failed",
                       "generation_failed", "voice_unavailable", "voice_failed", "timeout", "task_failed");
}

struct TurnOutcome {
    enum class Status : std::uint8_t { spoken, no_line, voice_failed, skipped };

    Status status = Status::spoken;
    std::string text = {};  // why it was not spoken
};

struct ExchangeResult {
    TurnOutcome lead;
    std::chrono::milliseconds generation{}, delivery{}, analyst_delivery{};
    std::optional<CommentaryErrorKind> analyst_error;
};

// What the two voices make of one item: the lead's call, the analyst's answer, the lead's last word.
struct Exchange {
    BoothMemory& memory;
    BoothOutput& output;
    const Clock& clock;
    LeadKnowledge knows;
    std::function<void(std::uint16_t car, std::uint16_t position)> finisher_called;

    [[nodiscard]] ExchangeResult run(const BoothItem& item);

private:
    [[nodiscard]] std::optional<Phrase> lead_phrase(const BoothItem& item) const;
    [[nodiscard]] TurnOutcome speak_booth_line(BoothLine line, ExchangeResult& result) const;
    void remember(const CommentaryJob& job);
};

}
