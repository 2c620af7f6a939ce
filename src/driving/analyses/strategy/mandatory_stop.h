#pragma once
#include "driving/tick/tick.h"

#include <cstdint>
#include <optional>

namespace driving {

// A game may tell of the stop by its window alone.
[[nodiscard]] bool has_stop_window(const telemetry::SessionContext& session);
// The driver has still to make one, or his stint may not last as long as the race.
[[nodiscard]] bool owes_stop(const telemetry::SessionContext& session);

// The stop that the rules ask for, while it is still to come and its window is open. There is one at the end
// of the longest stint that they allow, too.
struct MandatoryStop {
    // On the named lap it counts for sure, and nobody knows whether it does on a later one.
    enum class Stage : std::uint8_t { none, open, closing, named_lap, last_lap };

    Stage stage = Stage::none;
    int chances = 0;           // ways into the pits before the window closes
    float start = 0, end = 0;  // s of the race
    float now = 0;
    bool ends_stint = false;  // it is due whether or not he has made the mandatory one
};
[[nodiscard]] std::optional<MandatoryStop> mandatory_stop(const Tick& tick);
// Its window has closed, and he has not made it.
[[nodiscard]] bool has_missed_stop(const Tick& tick);

// The laps at whose end he can make it, once its window is open. None: it is, or not known.
struct StopWindow {
    std::int32_t first_lap, last_lap;
};
[[nodiscard]] std::optional<StopWindow> stop_window_to_come(const Tick& tick);

}
