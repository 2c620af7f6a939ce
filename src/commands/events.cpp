#include "commands/events.h"

namespace commands {

std::vector<EventType> all_events() { return {}; }

}
