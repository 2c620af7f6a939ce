#pragma once
#include "driving/analyses/car/laps_here.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <deque>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace driving {

// Remembers where the front wheels nearly locked, where the rear ones spun more than usual on the way out,
// and where the driver braked longer than usual with the wheel turned, and warns there on the next lap.
struct SlipperyCorners {
    void observe(const Tick& tick);
    void judge(const Tick& tick, Lines& lines);
    void new_session();

    struct Exit {
        std::int32_t gear;
        double spinning;  // share of the time on the throttle
    };

private:
    // From the way in to a little behind the corner. Places lie in metres along the lap, times are seconds.
    struct Pass {
        names::CornerDefinition corner;
        float from, corner_start, to;
        bool crossed_finish_line = false;

        double near_lock = 0;
        bool locked = false;
        double on_throttle = 0, tc_at_work = 0;
        std::map<std::int32_t, double> in_gear = {};  // on the throttle
        struct Braking {
            double time;
            float steering;
        };
        std::vector<Braking> braking = {};
        float most_steering = 0;

        void add_way_in(const telemetry::TelemetryData& frame, double time);
        void add_way_out(const telemetry::TelemetryData& frame, double time);
        [[nodiscard]] std::optional<Exit> exit() const;
        [[nodiscard]] double braking_while_turning() const;
    };
    struct History {
        std::deque<Exit> exits;
        std::deque<double> braking_while_turning;           // s
        bool is_braked_for = false, nearly_locked = false;  // on the last pass
        bool knows_to_brake_straight = false;
    };
    struct Warning {
        std::string_view key;
        names::CornerDefinition corner;
        float from, useful_to;
        std::optional<std::int32_t> gear = {};
    };

    void follow_passes(const Tick& tick);
    void cross_finish_line();
    void learn(const Tick& tick, const Pass& pass);
    [[nodiscard]] bool slips_by_nature() const;

    LapsHere laps_;
    std::optional<double> last_time_;     // s, of the game's clock
    float last_distance_ = 0;             // m
    std::map<std::string, Pass> passes_;  // in progress, by the corner's name
    std::set<std::string> passed_;        // on this lap
    std::map<std::string, History> known_;
    std::vector<Warning> warnings_;  // for the next lap
    std::optional<Warning> ahead_;   // ... and the one whose corner is near
    std::optional<std::int32_t> last_warned_lap_;
};

}
