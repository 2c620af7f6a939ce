#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <cstdint>
#include <optional>

namespace telemetry {

// For games in which the way out of the pits shares its number with the lap behind it. The lap's clock shows
// where that lap begins: it stands still until the line, or begins anew there. And it shows that the driver
// went back.
class LapWatch {
public:
    // How far he can, and is still in the same session.
    enum class GoesBack : std::uint8_t { never, to_lap_start, anywhere };
    explicit LapWatch(GoesBack goes_back) : goes_back_(goes_back) {}

    // Writes these signs into the frame, which has its session by then.
    void step(TelemetryData& frame);

private:
    struct Moment {
        std::optional<std::uint64_t> session;
        std::int32_t lap, clock_ms, last_lap_ms;
        bool in_pits;
    };
    [[nodiscard]] bool went_back(const Moment& before, const Moment& now) const;
    [[nodiscard]] bool begins_lap(const Moment& before, const Moment& now) const;

    GoesBack goes_back_;
    std::optional<Moment> before_;
    bool comes_to_line_ = false;  // on a way that has no time
    std::uint32_t laps_from_line_ = 0, times_gone_back_ = 0;
};

}
