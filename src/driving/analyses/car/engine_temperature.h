#pragma once
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

namespace driving {

// Warns when the engine gets too hot, and asks once for care while it is still cold.
struct EngineTemperature {
    void judge(const Tick& tick, Lines& lines);
    void accepted(const coaching::CoachingMessage& line, double now);

private:
    void tell_critical(const Tick& tick, Lines& lines);
    void tell_hot(const Tick& tick, Lines& lines);
    void tell_cold(const Tick& tick, Lines& lines);

    Cooldown critical_line_{15}, hot_line_{45};
    // Said, and the engine has not cooled down since
    bool was_critical_ = false, was_hot_ = false;
    bool cold_said_ = false;
};

}
