#pragma once
#include "driving/state_of_mind/handling.h"
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <deque>
#include <optional>
#include <string>

namespace driving {

// Whether the driver has found the rhythm: even laps, calm hands and feet, and the same line each time.
class Flow {
public:
    void observe(const Tick& tick);
    void judge(const Tick& tick, Lines& lines);

private:
    enum class State : std::uint8_t { none, emerging, flow, deep };
    struct Lap {
        float time;  // s
        bool is_valid;
        std::optional<float> calmness;
        std::optional<float> racing_line_offset;  // m, on average, from the line of the best lap
    };
    struct RacingLineKept {
        float off = 0;  // m
        bool is_even = false;
    };
    [[nodiscard]] std::optional<RacingLineKept> racing_line_kept() const;
    [[nodiscard]] State state_of_laps() const;
    void tell(State before, const Tick& tick, Lines& lines);
    [[nodiscard]] std::string praise_of_racing_line(const Texts& texts) const;

    std::deque<Lap> laps_;  // the last ten
    Handling handling_;
    double racing_line_offset_sum_ = 0;  // of this lap
    int racing_line_samples_ = 0;
    State state_ = State::none;
    bool has_been_in_flow_ = false;
    Cooldown found_{90}, lost_{60};
};

}
