#pragma once
#include "driving/standings/race_place.h"
#include "driving/tick/cooldown.h"

#include <cstdint>
#include <deque>
#include <optional>

namespace driving {

// How the gap to one car has gone lately. It begins anew with another car, when the gap jumps, and when
// nobody has followed it for a while: a car that has gone off, has come back or was in the pits tells nothing
// of the pace.
class GapHistory {
public:
    void follow(const Neighbour& car, double now, double window_s);

    [[nodiscard]] std::optional<float> latest() const;
    [[nodiscard]] double span_s() const;
    // s, positive when the gap grows; `pace`: of a lap
    [[nodiscard]] std::optional<float> change_per_lap(std::optional<float> pace) const;
    enum class Trend : std::uint8_t { closing, opening, stable };
    [[nodiscard]] std::optional<Trend> trend(std::optional<float> pace) const;
    // Whether the gap is what it has been on average
    [[nodiscard]] bool is_steady() const;
    // Of the five seconds up to then
    [[nodiscard]] std::optional<float> mean_at(double time) const;
    // Whose gaps these are
    [[nodiscard]] std::optional<std::int32_t> car() const {
        return samples_.empty() ? std::nullopt : std::optional(car_);
    }

private:
    struct Sample {
        double time;
        float gap;
    };
    [[nodiscard]] Sample mean(std::size_t from, std::size_t count) const;

    std::int32_t car_ = 0;
    std::deque<Sample> samples_;
    Cooldown jump_logged_{5};
};

}
