#pragma once
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <optional>
#include <string_view>

namespace driving {

// Close behind another car the front grips less in the corners, and the straights go quicker.
struct DirtyAir {
    void observe(const Tick& tick) {
        if (tick.in_pits) forget();
    }
    void judge(const Tick& tick, Lines& lines);

    [[nodiscard]] static bool matters(const Tick& tick);

private:
    enum class Severity : std::uint8_t { clear, light, moderate, severe };
    struct Call {
        std::string_view key;
        coaching::Priority priority;
    };
    void forget();
    std::optional<Call> leave(const Tick& tick);
    std::optional<Call> follow(const Tick& tick, float gap);

    bool is_behind_ = false, has_told_ = false;  // since the air was last clean
    bool is_known_ = false;                      // he has just been there, and heard of it
    Cooldown news_{240};
    std::optional<double> missing_since_;  // nobody seems to be ahead
    std::optional<double> since_;
    Severity told_ = Severity::clear;
    int repeats_ = 0;
    Cooldown pause_{45};
};

}
