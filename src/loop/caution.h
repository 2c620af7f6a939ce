#pragma once
#include "telemetry/frame/telemetry_data.h"

#include <optional>

namespace loop {

// Writes down when a safety car or a yellow flag comes and goes.
class Caution {
public:
    void step(const telemetry::TelemetryData& frame);

private:
    struct Seen {
        std::optional<std::uint8_t> safety_car;
        std::optional<bool> yellow;
        bool operator==(const Seen&) const = default;
    };
    std::optional<Seen> last_;
};

}
