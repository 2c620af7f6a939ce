#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <unordered_map>
#include <vector>

namespace telemetry {

// The time between two cars, from the moments at which each of them passed the same points of the same lap,
// however long ago the one ahead was there. Times are seconds on the session's clock.
class GapTracker {
public:
    void update(std::uint16_t car, float lap_fraction, std::uint16_t lap, double now);

    // How much later `a` came by than `b`: positive when `a` is behind.
    [[nodiscard]] std::optional<float> gap(std::uint16_t a, std::uint16_t b, double now) const;
    // None when its sign contradicts the hint; a hint of 0 knows nothing.
    [[nodiscard]] std::optional<float> gap_checked(std::uint16_t a, std::uint16_t b, float hint,
                                                   double now) const;
    // ms. The difference of two gaps to the leader is none: they are measured at different moments, in which
    // he gains on a slower class.
    [[nodiscard]] std::optional<std::int32_t> gap_to_front_ms(std::uint16_t car, std::uint16_t front,
                                                              double now) const;
    void reset() { *this = {}; }

private:
    static constexpr std::uint16_t buckets = 50;  // that the lap is divided into

    struct Crossing {
        double time;
        std::uint16_t lap;
    };
    using Crossings = std::vector<Crossing>;  // of one point, by lap
    struct Car {
        std::uint16_t bucket = 0;
        float lap_fraction = 0;
        double told_at = 0;
        std::optional<double> crossed_at, interval;  // the last crossing, and the time since the one before
        std::array<Crossings, buckets> crossings;
    };
    static void add(Crossings& crossings, const Crossing& crossing);
    [[nodiscard]] const Car* fresh(std::uint16_t car, double now) const;

    std::unordered_map<std::uint16_t, Car> cars_;
};

}
