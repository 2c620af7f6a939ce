#pragma once
#include "names/games.h"

#include <string>

class Texts;
namespace telemetry {
struct TelemetryData;
}

// What the driver could read off the game's own signs, in his language. A game that does not tell it is named
// as the reason.
namespace ai_coach {

[[nodiscard]] std::string penalty_text(const telemetry::TelemetryData& frame, const names::Game& game,
                                       const Texts& texts);
[[nodiscard]] std::string damage_text(const telemetry::TelemetryData& frame, const names::Game& game,
                                      const Texts& texts);
[[nodiscard]] std::string rain_text(const telemetry::TelemetryData& frame, const Texts& texts);
[[nodiscard]] std::string temperatures_text(const telemetry::TelemetryData& frame, const Texts& texts);

}
