#pragma once
#include "broadcast/commentary/race_facts.h"
#include "broadcast/race_control/room.h"

#include <deque>

namespace commentary {

// The penalties that the stewards' room has given and that are still to be served, one a car.
class Stewards {
public:
    struct Penalty {
        std::string driver;
        std::uint16_t car = 0;
        PenaltyCode code = {};
        bool seen_on_track = false, being_served = false;
    };

    void penalty_published(const broadcast::PenaltyEvent& penalty);
    void penalties_polled(const broadcast::PollResponse& answer);

    void step(const RaceFacts& facts);
    [[nodiscard]] const std::vector<Penalty>& penalties() const { return penalties_; }
    void time_penalties_told();  // they are added at the end: there is no more to say of them
    void new_session() { penalties_.clear(); }

private:
    void give(const overlays::Car& car, PenaltyCode code);

    struct New {
        std::string race_number;
        PenaltyCode code = {};
    };
    std::deque<std::string> known_ids_;
    std::vector<New> new_;
    std::vector<Penalty> penalties_;
};

}
