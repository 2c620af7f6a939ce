#pragma once
#include "driving/readings/hot_pressures.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

namespace driving {

// Of values that come one by one.
class RunningMean {
public:
    void add(float value) {
        sum_ += value;
        ++count_;
    }
    [[nodiscard]] std::optional<float> value() const {
        return count_ > 0 ? std::optional(sum_ / static_cast<float>(count_)) : std::nullopt;
    }

private:
    float sum_ = 0;
    std::uint32_t count_ = 0;
};

// How often something begins, in the mean of the laps that have been completed.
class TimesPerLap {
public:
    void observe(bool is_happening) {
        this_lap_ += is_happening && !was_happening_ ? 1 : 0;
        was_happening_ = is_happening;
    }
    void lap_done() {
        laps_.add(static_cast<float>(this_lap_));
        this_lap_ = 0;
    }
    [[nodiscard]] float value() const { return laps_.value().value_or(0); }

private:
    RunningMean laps_;
    std::uint32_t this_lap_ = 0;
    bool was_happening_ = false;
};

struct CornerLoss {
    std::uint8_t corner = 0;
    float loss = 0;  // s, in the mean, against the driver's best pass
};

// Why the car should come in, whether or not the driver has been told.
struct PitCall {
    enum class Kind : std::uint8_t { not_yet, never, window_open, critical, tyres, brakes };

    Kind kind = Kind::not_yet;
    float value = 0;  // laps that are left; for tyres s lost a lap; for brakes per cent of pad
    std::int32_t stint_laps = 0;
    bool by_energy = false;
};

// What the analyses have summed up, for a driver who asks. Absent: its analysis has not seen enough.
struct SessionFigures {
    struct ThrottleFaults {
        std::uint32_t spikes = 0, hesitations = 0, jerks = 0;  // of this lap
    };
    struct Coasts {
        std::uint32_t count = 0;
        float seconds = 0;
    };
    struct GearFaults {
        std::uint32_t low_rpm = 0, late_shifts = 0;
    };
    struct TyreSpread {  // °C
        float left_hotter = 0;
        std::optional<float> front_hotter;
    };
    struct TyreStint {
        std::string_view compound;
        std::int32_t laps = 0;
        std::optional<int> laps_left;
    };

    std::optional<float> dead_zone_m;  // between the brake and turning in, in the mean
    std::optional<ThrottleFaults> throttle;
    std::optional<Coasts> coasting;
    std::optional<GearFaults> gears;
    std::optional<float> corrections_per_corner;
    std::array<std::optional<CornerLoss>, 3> worst_corners;  // the worst first
    std::optional<float> grip_used;                          // share of the driver's best in each corner
    std::optional<float> tc_per_lap, abs_per_lap;            // none: not told
    float bottoming_per_lap = 0;
    std::optional<TyreSpread> tyre_spread;
    std::optional<PressureWindows> pressure_windows;
    std::optional<TyreStint> tyre_stint;
    PitCall pit_call;
};

}
