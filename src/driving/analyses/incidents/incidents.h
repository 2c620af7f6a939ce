#pragma once
#include "driving/analyses/incidents/penalty_watch.h"
#include "driving/analyses/incidents/spin_watch.h"
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace driving {

// After a spin, a contact, a trip through the grass or with a penalty: a few calm words, one thing at a time.
struct Incidents {
    void observe(const Tick& tick);
    void watch(const Tick& tick, Lines& lines);
    void judge(const Tick& tick, Lines& lines);

    [[nodiscard]] static bool matter(const Tick& tick);

private:
    void watch_road(const Tick& tick);
    void look_at_contact(const Tick& tick);
    void look_at_damage(const Tick& tick);
    void look_at_repairs(const Tick& tick);
    void look_at_dirt(const Tick& tick);
    void look_at_penalty(const Tick& tick);
    void say_next(const Tick& tick, Lines& lines);
    void count_line();

    std::vector<coaching::CoachingMessage> waiting_;
    std::optional<double> last_line_at_;
    Cooldown pause_{5};
    std::string last_key_;
    int told_ = 0;  // lines of the few that a session may have

    bool has_begun_ = false;
    SpinWatch spin_;
    PenaltyWatch penalty_;
    std::int32_t told_penalty_lap_ = 0;  // on which he has last heard of it
    bool is_disqualified_ = false;
    std::optional<double> off_since_;
    bool has_told_road_ = false;  // ... that the driver has left
    int dirt_lines_left_ = 0;
    std::optional<double> left_road_at_;
    double told_contact_ = -1;
    float front_damage_ = 0, suspension_damage_ = 0;  // that the driver has been told of
    bool needs_front_wing_ = false;
    telemetry::Repairs repairs_ = telemetry::Repairs::none;
};

}
