#pragma once
#include "driving/analyses/rivals/rival_stops.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <deque>
#include <optional>

namespace driving {

struct PlaceChange {
    // What comes from a stop, the driver's or another's, or from a car that has gone home, is no merit and no
    // loss.
    enum class Cause : std::uint8_t { fight, own_stop, rival_stop, smaller_field, first_corners };

    std::int32_t from = 0, to = 0;
    Cause cause = Cause::fight;
    [[nodiscard]] bool is_gain() const { return to < from; }
};

// The driver's place, once it has settled: side by side through a corner, two cars swap it several times.
class PlaceChanges {
public:
    void observe(const Tick& tick);  // the stops
    // A flashback: he has again the place that he had then, and no stop behind him.
    void go_back(const Tick& tick);
    std::optional<PlaceChange> step(const Tick& tick);
    // Where the driver's own stop has left him, once, as soon as that has settled. The others may still stop.
    std::optional<std::int32_t> step_after_stop(const Tick& tick);
    // ... which was not until the end of a sector: he has long been back by then.
    [[nodiscard]] bool was_place_old() const { return was_place_old_; }
    [[nodiscard]] bool is_coming_out() const { return rejoined_.has_value(); }
    // A game that tells no places of the others may count anew only where a sector ends: until then it shows
    // the place from before the stop.
    [[nodiscard]] bool is_place_old() const { return part_of_old_place_.has_value(); }
    [[nodiscard]] std::int32_t place() const { return held_.position; }  // 0: not known yet
    [[nodiscard]] double held_s(double now) const { return now - held_.since; }

private:
    struct Place {
        std::int32_t position = 0;
        double since = 0;
        std::int32_t field = 0;  // cars
    };
    void follow_count(const Tick& tick);
    void follow_first_lap(const Tick& tick);
    [[nodiscard]] bool is_back_from_stop(double now) const;
    PlaceChange::Cause cause(std::int32_t from, std::int32_t cars_gone, const Tick& tick);

    Place held_, candidate_;
    std::deque<Place> held_before_;      // the last ones
    Place first_lap_;                    // as it is now there, however short
    std::int32_t first_lap_before_ = 0;  // the last one that was more than a moment
    std::int32_t lap_ = 0;
    double finish_line_crossed_ = -1;

    RivalStops rivals_;
    bool was_in_pits_ = false;
    bool has_driven_ = false;        // since then: a start from the pit lane is no stop
    std::optional<Place> rejoined_;  // until it is told
    std::int32_t shown_ = 0;         // place, as the game has it
    std::int32_t sector_ = -1;
    double in_sector_since_ = 0;
    bool is_counted_now_ = false;  // and not at the end of this sector
    std::optional<std::int32_t> part_of_old_place_;
    bool was_place_old_ = false;  // when he came out
    std::optional<double> back_since_;
};

}
