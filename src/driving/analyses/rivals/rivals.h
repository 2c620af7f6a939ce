#pragma once
#include "driving/analyses/rivals/recent_laps.h"
#include "driving/standings/by_car.h"
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <optional>
#include <vector>

namespace driving {

// What the cars around do: who stops and comes back, who still has one to make, who is quicker or slower,
// and a train of cars ahead.
struct Rivals {
    static bool matters(const Tick& tick);
    void observe(const Tick& tick);
    void judge(const Tick& tick, Lines& lines, Analyses& all);

    // s a lap, of the laps since its last stop
    [[nodiscard]] std::optional<float> pace_of(std::int32_t car) const;
    // s a lap by which it is quicker than the driver; below 0: slower
    [[nodiscard]] std::optional<float> advantage_of(std::int32_t car) const;

private:
    struct Rival {
        RecentLaps laps;
        bool is_known = false, is_in_pits = false;
        bool has_stood = false;          // there
        std::optional<double> came_in;   // when it was seen to
        std::optional<double> ahead_at;  // of the driver, for the last time
        int stops = 0;                   // for service
        std::int32_t lap = 0, lap_of_stop = -10, lap_of_remark = -10;
        bool must_stop_told = false;
    };
    using Line = std::optional<coaching::CoachingMessage>;
    void follow_stop(Rival& rival, const telemetry::OpponentData& car, const Tick& tick);
    Line stop_line(const Tick& tick);
    Line must_stop_line(const Tick& tick);
    Line train_line(const Tick& tick);
    Line pace_line(const Tick& tick);

    ByCar<Rival> rivals_;
    RecentLaps own_;
    struct Stop {
        std::int32_t id;
        bool is_over;
        double at;
    };
    std::vector<Stop> stops_;  // of the last moment: later they are no news
    std::int32_t stops_required_ = 0;
    std::optional<double> stops_until_;  // s of the race; a game may tell the window until his own stop
    std::optional<double> train_seen_at_;
    Cooldown rest_{20};
};

}
