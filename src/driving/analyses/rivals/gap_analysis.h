#pragma once
#include "driving/analyses/rivals/gap_history.h"
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <optional>

namespace driving {

// Who comes nearer, from behind or from the front, and whether the leader can be caught.
struct GapAnalysis {
    static bool is_on(const Tick& tick);
    void judge(const Tick& tick, Lines& lines, Analyses& all);

private:
    struct Call;
    void follow(const Tick& tick);
    [[nodiscard]] const Call* behind(const Tick& tick) const;
    [[nodiscard]] const Call* ahead(const Tick& tick) const;
    [[nodiscard]] const Call* leader(const Tick& tick) const;

    GapHistory ahead_, behind_, leader_;
    struct Told {
        std::int32_t car = 0;
        double at = 0;
        float gap = 0;  // s
    };
    [[nodiscard]] static bool is_news(const Call& call, const Neighbour& car, const Told& told, double now);
    std::optional<Told> told_ahead_, told_behind_;
    std::optional<double> lost_tow_at_, followed_at_;
    Cooldown up_to_speed_{10};
    Cooldown ahead_line_{30}, behind_line_{30}, leader_line_{60}, leader_sample_{1};
};

}
