#pragma once
#include "driving/analyses/radio/place_calls.h"
#include "driving/analyses/radio/radio_calls.h"
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <limits>
#include <optional>
#include <string>

namespace driving {

// The race engineer on the radio: the final lap, places won and lost, what the pit wall wants to say and,
// every few laps, the gaps. At most one call at a time, with a long pause between those that can wait.
struct Radio {
    static bool is_on(const Tick& tick);
    void observe(const Tick& tick) { places_.observe(tick); }
    void judge(const Tick& tick, Lines& lines);

    // Somebody else has just told the driver how the race stands.
    void keep_quiet(double now) { pause_.start(now); }
    // He is just hearing of his place, or will behind his stop. Advice on it can wait.
    [[nodiscard]] bool has_place_news(double now) const {
        return places_.is_settling() || !place_call_.is_due(now);
    }
    // "2 laps to go": each number is told once, whoever has something to say with it.
    [[nodiscard]] bool are_laps_news(std::int32_t laps) const { return laps < told_laps_; }
    [[nodiscard]] static WhenHeard laps_told(std::int32_t laps);
    // The driver's place, when the radio has called it.
    [[nodiscard]] std::int32_t called_place() const { return called_place_; }

private:
    using Line = std::optional<Remark>;
    Line find_call(const Tick& tick);
    Line final_lap(const Tick& tick);
    Line pit_wall_call(const Tick& tick);
    Line gap_call(const Tick& tick);
    [[nodiscard]] Line gaps(const Tick& tick) const;
    [[nodiscard]] std::string trend_phrase(const Tick& tick) const;

    PlaceCalls places_;
    Cooldown pause_{45}, place_call_{10};
    std::int32_t told_laps_ = std::numeric_limits<std::int32_t>::max();
    std::int32_t final_lap_ = 0, gap_lap_ = 0;  // of the last such call
    std::optional<double> final_lap_since_;
    Cooldown final_lap_line_{3}, final_lap_told_{45};  // whose number the game may count a moment late
    Cooldown pit_wall_line_{3};                        // it is offered until there is room for it
    std::optional<coaching::CoachingMessage> told_call_;
    std::int32_t lap_ = 0;
    std::optional<double> crossed_at_;    // the line, until the figures of all cars are of the same lap
    std::optional<Neighbour> car_ahead_;  // when this lap began
    std::int32_t called_place_ = 0;
};

}
