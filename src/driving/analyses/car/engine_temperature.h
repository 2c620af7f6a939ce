#pragma once
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <optional>

namespace driving {

// Warns when the engine gets too hot, again when it becomes hotter still, and asks once for care while it is
// still cold.
struct EngineTemperature {
    void judge(const Tick& tick, Lines& lines);

private:
    void tell_critical(const Tick& tick, Lines& lines);
    void tell_hot(const Tick& tick, Lines& lines);
    void tell_cold(const Tick& tick, Lines& lines);
    void cool_down(double now);

    Cooldown critical_line_{15}, hot_line_{45};
    // Said, and the engine has not cooled down since
    std::optional<float> told_excess_;  // °C beyond what it stands
    bool was_hot_ = false;
    std::optional<double> cool_since_;
    bool cold_said_ = false;
};

}
