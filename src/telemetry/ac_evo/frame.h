#pragma once
#include "telemetry/ac_evo/pages.h"
#include "telemetry/frame/telemetry_data.h"

#include <optional>

namespace telemetry::ac_evo {

// Some versions of the game publish fields that never move. These are believed once they have moved three
// frames in a row.

class CoreTemps {
public:
    Told<Wheels> update(const Wheels& published);

private:
    std::optional<Wheels> first_;
    int moves_ = 0;
};

class SteeringDegrees {
public:
    // The angle as the game says it; until then what the steering input comes to. Both in degrees.
    float update(std::int32_t published, float by_input);

private:
    std::optional<std::int32_t> first_;
    int frames_ = 0, moves_ = 0;
    bool is_alive_ = false;
};

struct CarMemory {
    CoreTemps core_temps;
    SteeringDegrees steering;
};

// All but the state of the session.
[[nodiscard]] TelemetryData car_frame(const Pages& pages, CarMemory& memory);
[[nodiscard]] SessionContext session_context(const Pages& pages);

}
