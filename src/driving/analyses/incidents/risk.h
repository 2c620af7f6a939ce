#pragma once
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <optional>
#include <string_view>

namespace driving {

// What may cost the race: a hit, a damaged car, a tyre unlike the others, laps lost to track limits.
struct Risk {
    void judge(const Tick& tick, Lines& lines);

    [[nodiscard]] static bool matters(const Tick& tick);
    // One contact, one line: whoever else would speak of it leaves it to this one.
    [[nodiscard]] static bool tells_contacts(const Tick& tick);
    // In a practice TrackLimits counts the lost laps in one line with its own, when both are wanted.
    [[nodiscard]] static bool leaves_lost_laps(const Tick& tick);
    // The damage costs more than the stop does, or the game asks for it.
    [[nodiscard]] static bool calls_in_for_repairs(const Tick& tick);
    // He has to come in anyway, and loses time on every lap until he does.
    [[nodiscard]] static bool calls_in_for_front_wing(const Tick& tick);
    static constexpr std::string_view topic = "level6_risk_assessment";

private:
    using Line = std::optional<Remark>;
    Line contact_line(const Tick& tick);
    Line damage_line(const Tick& tick);
    Line track_limits_line(const Tick& tick);

    double told_contact_ = -1;
    Cooldown contact_line_{5}, car_line_{15};
    float told_damage_ = 0;          // seconds of repair
    std::optional<bool> was_valid_;  // the lap
    bool repairs_later_ = false;     // at the stop that he has before him, as far as he knows
    int lost_laps_ = 0;
};

}
