#pragma once
#include "driving/tick/cooldown.h"
#include "driving/tick/gone_back.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <optional>

namespace driving {

struct DrivingSnapshot;

// Behind a safety car a stop costs little: whether to take it, and when the race goes on.
struct SafetyCar {
    void observe(const Tick& tick);
    void judge(const Tick& tick, Lines& lines);
    void publish(const Tick& tick, DrivingSnapshot& snapshot) const;

    [[nodiscard]] static bool matters(const Tick& tick);

private:
    enum class Period : std::uint8_t { none, virtual_car, full };
    using Line = std::optional<Remark>;
    static Period period_of(const Tick& tick);
    Line about_change(const Tick& tick, Period before);
    Line about_stop(const Tick& tick);
    Line about_restart(const Tick& tick);
    [[nodiscard]] bool has_stopped(const Tick& tick) const { return tick.own_pits.stops > stops_before_; }
    void follow_end(const Tick& tick);
    [[nodiscard]] bool nears_restart(const Tick& tick) const;

    GoneBack gone_back_;
    Period period_ = Period::none;
    double since_ = 0;
    std::int32_t first_lap_ = 0, stops_before_ = 0;
    bool is_stop_praised_ = false, is_restart_told_ = false;
    bool is_stop_wise_ = true;                        // as it was when he came in
    bool was_closed_ = false, had_pit_rule_ = false;  // of the pit lane, in this period
    std::optional<std::int32_t> last_stop_lap_;  // once it is ending: who comes in later stops under green
    Cooldown advice_{30};
};

}
