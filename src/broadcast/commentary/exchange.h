#pragma once
#include "broadcast/commentary/booth_memory.h"
#include "broadcast/commentary/lead_calls.h"
#include "broadcast/commentary/output.h"

#include <functional>

namespace commentary {

inline constexpr LogTarget booth_log{"corvex_lumora_lib::commentary::booth"};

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

    [[nodiscard]] std::chrono::milliseconds lasted() const { return generation + delivery; }
    [[nodiscard]] bool was_silent() const { return lead.status == TurnOutcome::Status::skipped; }
};

// What the two voices make of one item: the lead's call, the analyst's answer, the lead's last word.
struct Exchange {
    BoothMemory& memory;
    BoothOutput& output;
    const Clock& clock;
    LeadKnowledge knows;
    settings::BanterLevel banter = settings::BanterLevel::medium;
    bool analyst_can_speak = true;

    std::function<void(std::uint16_t car, std::uint16_t position)> finisher_called;
    std::function<FieldLooks()> newest_looks;  // a line takes seconds, and the race goes on
    // Asked before each line after the first: nothing more important waits. A crash may interrupt the last.
    std::function<bool(bool is_last_word)> may_continue;
    std::function<Result<std::string>(const Discussion&)> colour_line;

    [[nodiscard]] ExchangeResult run(const BoothItem& item);

private:
    [[nodiscard]] ExchangeResult speak_colour_line(const Discussion& talk) const;
    [[nodiscard]] std::optional<Phrase> lead_phrase(const BoothItem& item) const;
    [[nodiscard]] std::optional<Line> analysts_answer(const BoothItem& item, const Phrase& reply,
                                                      ExchangeResult& result);
    void lead_has_the_last_word(const BoothItem& item, bool may_agree, ExchangeResult& result);
    [[nodiscard]] TurnOutcome speak_booth_line(const BoothLine& line, ExchangeResult& result) const;
    void remember(const BoothItem& item);
};

}
