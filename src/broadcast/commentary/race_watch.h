#pragma once
#include "broadcast/commentary/race_facts.h"

#include <map>

// What can only be seen by watching the field from tick to tick.
namespace commentary {

// Tells when another session begins, the same one again included.
class SessionWatch {
public:
    bool step(const RaceFacts& facts);

private:
    std::optional<SessionKind> kind_;
    std::optional<std::int32_t> index_;
    std::string track_;
    std::optional<EventTime> time_;
    std::optional<std::uint8_t> phase_;
    bool was_over_ = false;
};

// Who has taken the chequered flag. Games only tell that the session is over, and go on counting places while
// the cars roll out or leave: a car has finished in the place that it had before the line.
class ChequeredFlag {
public:
    void step(const RaceFacts& facts);
    [[nodiscard]] const std::vector<GridEntry>& finished() const { return finished_; }

private:
    struct Seen {
        float lap_distance = 0;
        GridEntry car;
    };
    void cross(GridEntry car, const RaceFacts& facts);

    std::map<std::uint16_t, Seen> before_;
    std::optional<std::pair<Instant, GridEntry>> leader_passed_;  // while the race went on
    std::vector<GridEntry> finished_;
};

// A lap that stops counting while it is driven has gone beyond the track limits.
class TrackLimits {
public:
    // Answers the cars that have cut the track since the last step.
    std::vector<std::uint16_t> step(const RaceFacts& facts);

private:
    struct Lap {
        std::int32_t number = 0;
        bool valid = false;
    };
    std::map<std::uint16_t, Lap> laps_;
};

}
