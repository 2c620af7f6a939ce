#pragma once
#include "driving/tick/cooldown.h"
#include "driving/tick/gone_back.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <optional>

namespace driving {

// From the grid to the first corners, and again when a safety car has left: tyres that have to be warm, and
// who is around.
struct Formation {
    // The race runs. In a game that tells no phase, that is when the car is at speed.
    [[nodiscard]] static bool is_over(const Tick& tick);

    void observe(const Tick& tick);
    void judge(const Tick& tick, Lines& lines);

    [[nodiscard]] static bool matters(const Tick& tick);

private:
    enum class Stage : std::uint8_t { racing, grid, formation_lap, restart };
    using Line = std::optional<Remark>;
    void follow(const Tick& tick);
    void follow_way(const Tick& tick);
    [[nodiscard]] float metres_to_line(const Tick& tick) const;
    [[nodiscard]] bool is_start_near(const Tick& tick) const;
    Line about_launch(const Tick& tick);
    Line about_cold_tyres(const Tick& tick);
    Line about_warming_tyres(const Tick& tick);
    Line about_restart(const Tick& tick);

    GoneBack gone_back_;
    Stage stage_ = Stage::grid;
    bool has_told_launch_ = false, has_told_progress_ = false, has_seen_safety_car_ = false;
    // On the formation lap
    bool has_been_away_ = false;  // from the line
    float rolled_m_ = 0;
    double rolled_at_ = 0;

    std::optional<float> told_temperature_;  // °C
    double restarted_at_ = 0;
    Cooldown line_{8};
};

}
