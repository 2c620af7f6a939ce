#pragma once
#include "broadcast/commentary/output.h"
#include "voice/announce.h"

#include <atomic>

namespace commentary {

// What all exchanges share of the air
struct OnAir {
    const Clock& clock;
    Transcript& transcript;
    Sender<voice::AudioCommand> audio;
    std::function<Result<voice::Clip>(const voice::Announcement&)> synthesize;

    // When the newest line ends. Cleared by whoever stops the sound, or will not wait for its end.
    std::atomic<Instant> until = Instant{};
};

// Speaks the lines, one after the other with a short pause, and writes them into the transcript as they
// begin. Those that cannot be spoken are at least written.
class SpokenOutput final : public BoothOutput {
public:
    struct Voices {
        std::string lead, analyst;
    };
    SpokenOutput(OnAir& air, Turn turn, Voices voices) : air_(air), turn_(turn), voices_(std::move(voices)) {}

    Result<> speak(const BoothLine& line) override;

private:
    [[nodiscard]] Result<> wait_for_line_on_air(Instant::duration length) const;
    [[nodiscard]] Result<> send(const BoothLine& line, const voice::Clip& clip) const;
    [[nodiscard]] bool sounds_to_its_end(Instant::duration length) const;

    OnAir& air_;
    const Turn turn_;
    const Voices voices_;
};

// A surname in capitals is a name, and no abbreviation: "RACER" is to be spoken as "Racer".
[[nodiscard]] std::string without_shouting(std::string_view text);

}
