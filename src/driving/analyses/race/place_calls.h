#pragma once
#include "driving/analyses/race/rival_stops.h"
#include "driving/step/cooldown.h"
#include "driving/step/lines.h"
#include "driving/step/tick.h"

#include <cstdint>
#include <optional>

namespace driving {

// Calls a place won or lost, once it has settled. What comes from a stop, his own or another's, is no merit
// and no loss, and is told as what it is.
class PlaceCalls {
public:
    void observe(const Tick& tick);
    std::optional<coaching::CoachingMessage> step(const Tick& tick);
    // The last place that he was told, or that he knows of anyway.
    [[nodiscard]] std::int32_t told() const { return told_; }

private:
    struct Place {
        std::int32_t position = 0;
        double since = 0;
        std::int32_t field = 0;  // cars
    };
    struct Change {
        std::int32_t from, to;
        std::int32_t cars_gone;  // meanwhile
        [[nodiscard]] bool is_gain() const { return to < from; }
    };
    enum class Direction : std::uint8_t { none, gained, lost };

    [[nodiscard]] bool is_back_from_stop(double now) const;
    std::optional<Change> settled_change(const Tick& tick);
    std::optional<coaching::CoachingMessage> call(const Change& change, const Tick& tick);
    std::optional<coaching::CoachingMessage> call_after_stop(const Change& change);
    std::optional<coaching::CoachingMessage> call_fight(const Change& change, double now);

    Place held_, candidate_;
    std::int32_t told_ = 0;
    Direction last_ = Direction::none;
    Cooldown last_call_{15};

    std::int32_t lap_ = 0;
    double line_crossed_ = -1;

    RivalStops rivals_;
    bool was_in_pits_ = false, told_after_stop_ = false;
    std::optional<double> back_since_;  // his own stop
};

}
