#pragma once
#include "setups/conditions.h"
#include "setups/seat.h"

namespace setups {

class Exporter;

struct SeedOrder {
    Seat seat;
    std::int64_t session_id = 0;
    VariantKey variant = practice_dry;
    TyreCondition tyres = TyreCondition::dry;
    std::optional<std::uint8_t> session_type = {};
};
[[nodiscard]] SeedOrder seed_order(const Seat& seat, const telemetry::TelemetryData& frame,
                                   std::int64_t session_id);

// What earlier sessions have shown becomes findings of this one, so that its first file has them. Once for
// each session, after its car was prepared and before its export.
void post_history_seed(const Exporter& exporter, SeedOrder order);

}
