#pragma once
#include "broadcast/commentary/transcript.h"
#include "broadcast/commentary/turn.h"

namespace commentary {

struct BoothLine {
    enum class Delivery : std::uint8_t { calm, even, excited };

    std::string text;
    Speaker speaker = Speaker::lead;
    std::string_view variant;  // the name of the item
    EventTime event_time = 0;
    std::optional<std::uint16_t> car = {};
    Delivery delivery = Delivery::even;
};

// The code of an error of `speak`, where the booth must tell it apart.
enum Unheard : std::uint8_t { cancelled = 1, no_room };

[[nodiscard]] inline tl::unexpected<Error> commentary_cancelled() {
    return fail_with(cancelled, "Commentary cancelled");
}

// Where the lines of one exchange go
class BoothOutput {
public:
    virtual ~BoothOutput() = default;
    // Returns when the line has been heard or written, or will not be.
    [[nodiscard]] virtual Result<> speak(const BoothLine& line) = 0;
};

// Writes them into the transcript, and no more.
class WrittenOutput final : public BoothOutput {
public:
    WrittenOutput(Turn turn, Transcript& transcript) : turn_(turn), transcript_(transcript) {}
    Result<> speak(const BoothLine& line) override;

private:
    Turn turn_;
    Transcript& transcript_;
};

[[nodiscard]] Result<> append_transcript_line(const Turn& turn, Transcript& transcript, const BoothLine& line,
                                              std::optional<std::string> voice);

}
