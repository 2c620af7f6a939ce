#pragma once
#include "base/clock.h"
#include "telemetry/lap_phase.h"

#include <cstdint>
#include <optional>

namespace loop {

// Tells when the game has begun another session. Going out on the first lap is taken for one, too: nothing
// that was gathered before is of use then.
class NewSession {
public:
    enum class Begun : std::uint8_t { nothing, first_lap, session };

    void reader_installed(Instant now);
    [[nodiscard]] Begun step(const telemetry::TelemetryData& frame, const telemetry::PhaseChange& phase,
                             Instant now);

private:
    struct Identity {
        std::uint8_t type;
        std::optional<std::int32_t> index;
        bool operator==(const Identity&) const = default;
    };
    std::optional<Identity> identity_;
    std::optional<Instant> connected_at_;
    std::int32_t last_lap_ = 0, max_lap_since_connect_ = 0, max_lap_in_session_ = 0;
};

}
