#pragma once
#include "telemetry/frame/session.h"

#include <cstdint>
#include <deque>
#include <optional>

namespace driving {

constexpr float worn_out_tyre = 80;  // per cent

// How fast the tyres on the car wear, and how long they will last
class TyreWear {
public:
    void add_lap(std::int32_t lap, const telemetry::Wheels& wear);

    [[nodiscard]] const telemetry::Wheels& wear() const { return laps_.back().wear; }
    [[nodiscard]] int laps() const { return laps_.back().number - first_lap_ + 1; }  // on this set
    [[nodiscard]] std::optional<float> per_lap() const;  // per cent, on average over the last two
    [[nodiscard]] std::optional<int> laps_left() const;  // until the first one is worn out
    [[nodiscard]] bool last(std::optional<float> laps_to_go) const;

private:
    struct Lap {
        std::int32_t number;
        telemetry::Wheels wear;
    };
    std::deque<Lap> laps_;  // the last ones
    std::int32_t first_lap_ = 0;
};

}
