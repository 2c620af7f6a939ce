#pragma once
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <deque>
#include <map>
#include <optional>

namespace driving {

// Which traction control would be quicker: less of it when the rear tyres are far from sliding, or when it
// holds the engine back for too long in one corner.
struct TcLevel {
    static bool matters(const Tick& tick);
    void observe(const Tick& tick);
    void judge(const Tick& tick, Lines& lines);
    void lap_done(const Tick& tick, Lines& lines);
    void new_session();  // what is known of the cars stays

private:
    struct Sample {
        double time;  // s
        float slip;
    };
    // The slip at which a level has cut in, as the game measures it
    struct Limit {
        float sum = 0;
        std::uint32_t count = 0;
    };
    struct Corner {
        std::uint8_t number = 0;
        float tc_at_work = 0;  // share of the time
    };
    [[nodiscard]] std::optional<float> limit_of(std::int32_t level) const;
    [[nodiscard]] std::int32_t better_than(std::int32_t level, float slip) const;

    std::map<std::pair<std::string, std::int32_t>, Limit> limits_;  // by car and level
    std::string car_;
    bool was_at_work_ = false;
    std::deque<Sample> samples_;  // on the throttle, of the last moment
    Cooldown slip_line_{120};

    std::optional<Corner> busiest_;  // of this lap
    Cooldown lap_line_{300};
};

}
