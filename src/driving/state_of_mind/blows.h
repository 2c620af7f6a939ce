#pragma once
#include "driving/tick/tick.h"

#include <optional>

namespace driving {

struct Blow {
    enum class Force : std::uint8_t { phantom, impact, major };

    Force force = Force::impact;
    std::optional<float> magnitude = {};  // none: only the damage has shown it
    float speed_drop = 0;                 // km/h
};

// Notices a hit that would upset a driver, whether it dents the car or not: by the game's own report, or
// where there is none by the damage.
class Blows {
public:
    [[nodiscard]] std::optional<Blow> step(const Tick& tick);

private:
    struct Before {
        double at;
        float speed;
        float damage;  // the most since the last stop
        double impact_time;
    };
    [[nodiscard]] std::optional<Blow> find(const Tick& tick) const;

    std::optional<Before> before_;  // a moment ago: a crash takes several frames
};

}
