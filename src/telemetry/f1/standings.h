#pragma once
#include "telemetry/f1/packets.h"
#include "telemetry/frame/telemetry_data.h"

namespace telemetry::f1 {

// The team's number, of which the last format has more.
[[nodiscard]] std::uint8_t team_of(const Entry& participant);
[[nodiscard]] std::int32_t milliseconds(const Entry& laps, const lap_data::SplitTime& time);

[[nodiscard]] SessionOpponents standings(const Packets& packets);

}
