#include "commands/events.h"

#include "settings/exchange.h"

namespace commands {

std::vector<EventType> all_events() { return {settings::coaching_config_changed}; }

}
