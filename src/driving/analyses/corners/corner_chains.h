#pragma once
#include "coaching/segments/fault_chains.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <map>
#include <string_view>
#include <vector>

namespace driving {

// Who brakes too late misses the apex and leaves the corner slowly. The lines about what merely followed are
// taken back, so that the driver works on the cause.
class CornerChains {
public:
    void note(std::uint8_t corner, coaching::FaultEvent event) {
        events_[corner].push_back(std::move(event));
    }

    void judge(const Tick& tick, Lines& lines, Analyses& all);
    void lap_done(const Tick&) { events_.clear(); }
    // When the queue is free, and has heard the lines of this tick
    void withdraw_lines(coaching::MessageQueue& queue);

private:
    struct Explained {
        std::uint8_t corner;
        std::string_view category;
    };
    void note_brake(const Tick& tick, float later_m);
    void explain(std::uint8_t corner);

    std::map<std::uint8_t, std::vector<coaching::FaultEvent>> events_;  // by corner, until it is left
    std::vector<Explained> explained_;
};

}
