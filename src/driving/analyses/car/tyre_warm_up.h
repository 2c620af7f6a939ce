#pragma once
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <deque>
#include <optional>

namespace driving {

enum class TyreWarmth : std::uint8_t { cold, warming, almost_ready, ready };

// Tells on the way out of the pits how the tyres come up to temperature: three lines at most, and in a race
// only when they are nearly there.
struct TyreWarmUp {
    static bool matters(const Tick& tick);
    void judge(const Tick& tick, Lines& lines);

    struct Sample {
        double time;        // s
        float temperature;  // °C, mean of the four
    };

private:
    struct PitVisit {
        bool visited = false, stopped = false;
        telemetry::Told<telemetry::Wheels> wear_before = {};
    };
    struct OutLap {
        bool after_pits = false, drove_through = false;
        std::deque<Sample> samples = {};  // of the last minute
        std::uint32_t seen = 0;
        int lines = 0;
        std::optional<TyreWarmth> told = {};
        bool ready_told = false;
    };

    void follow_pits(const Tick& tick);
    void begin_out_lap(const Tick& tick, bool has_driven);
    void add_sample(const Tick& tick, float temperature);
    std::optional<coaching::CoachingMessage> first_line(const Tick& tick, TyreWarmth warmth);
    [[nodiscard]] std::optional<coaching::CoachingMessage> next_line(const Tick& tick,
                                                                     TyreWarmth warmth) const;

    telemetry::LapPhase phase_ = telemetry::LapPhase::PreSession;
    PitVisit pits_;
    OutLap out_lap_;
    Cooldown rest_{35}, next_try_{10};  // behind a line that was heard, and behind one that was refused
};

}
