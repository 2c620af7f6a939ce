#pragma once
#include "driving/analyses/radio/known_place.h"
#include "driving/analyses/radio/radio_calls.h"
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <limits>
#include <optional>
#include <string>
#include <string_view>

namespace driving {

// The race engineer on the radio: the final lap, places won and lost, what the pit wall wants to say and,
// every few laps, the gaps. At most one call at a time, with a long pause between those that can wait.
struct Radio {
    static bool is_on(const Tick& tick);
    void observe(const Tick& tick) { place_.observe(tick); }
    void judge(const Tick& tick, Lines& lines);

    // Somebody else has just told the driver how the race stands.
    void keep_quiet(double now) { pause_.start(now); }
    [[nodiscard]] const KnownPlace& place() const { return place_; }
    [[nodiscard]] static WhenHeard place_told(std::int32_t place);
    // He calls the places: who else has something to say of them lets him go first.
    [[nodiscard]] static bool calls_places(const Tick& tick);
    [[nodiscard]] static coaching::CoachingMessage place_line(const Tick& tick, std::string_view key,
                                                              std::int32_t place);
    // "2 laps to go": each number is told once, whoever has something to say with it.
    [[nodiscard]] bool are_laps_news(std::int32_t laps) const { return laps < told_laps_; }
    [[nodiscard]] static WhenHeard laps_told(std::int32_t laps);

private:
    using Line = std::optional<Remark>;
    Line find_call(const Tick& tick);
    Line final_lap(const Tick& tick);
    Line place_call(const Tick& tick);
    Line pit_wall_call(const Tick& tick);
    Line gap_call(const Tick& tick);
    [[nodiscard]] Line gaps(const Tick& tick) const;
    [[nodiscard]] std::string trend_phrase(const Tick& tick) const;

    KnownPlace place_;
    Cooldown pause_{45};
    std::int32_t told_laps_ = std::numeric_limits<std::int32_t>::max();
    std::int32_t final_lap_ = 0, gap_lap_ = 0;  // of the last such call
    std::optional<double> final_lap_since_;
    Cooldown final_lap_line_{3}, final_lap_told_{45};  // whose number the game may count a moment late
    Cooldown pit_wall_line_{3};                        // it is offered until there is room for it
    std::optional<coaching::CoachingMessage> told_call_;
    std::int32_t lap_ = 0;
    std::optional<double> crossed_at_;    // the line, until the figures of all cars are of the same lap
    std::optional<Neighbour> car_ahead_;  // when this lap began
};

}
