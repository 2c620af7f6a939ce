#pragma once
#include "driving/analyses/incidents/spin_watch.h"
#include "driving/state_of_mind/blows.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <optional>

namespace driving {

// What can upset a driver
enum class Mistake : std::uint8_t { contact, spin, off_track, lost_lap };

struct Mistakes {
    // The one that was made just now
    std::optional<Mistake> observe(const Tick& tick);

    [[nodiscard]] const std::optional<Blow>& blow() const { return blow_; }  // of this tick
    [[nodiscard]] std::optional<double> since_last(double now) const;        // s
    // Those that came without a quiet minute between them
    [[nodiscard]] int in_a_row(double now) const;

private:
    [[nodiscard]] bool count_trip(const Tick& tick);
    [[nodiscard]] bool count_lost_lap(const telemetry::TelemetryData& frame);

    SpinWatch spin_;
    Blows blows_;
    std::optional<Blow> blow_;
    std::optional<double> last_, off_since_;
    int in_a_row_ = 0;
    bool trip_counted_ = false, lap_counted_ = false;
};

}
