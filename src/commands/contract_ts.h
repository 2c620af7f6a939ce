#pragma once
#include "commands/events.h"
#include "commands/registry.h"

#include <span>

namespace commands {

// What the pages may call and hear, as the types of ui/src/bridge/contract.ts. Refuses a name that two have.
[[nodiscard]] Result<std::string> contract_ts(const Commands& commands, std::span<const EventType> events);

// How tracks, cars and games are written for people, by their ids: ui/src/bridge/names.ts.
[[nodiscard]] std::string names_ts();
// ui/src/bridge/overlays.ts: each overlay with its edition and natural size.
[[nodiscard]] std::string overlays_ts();

}
