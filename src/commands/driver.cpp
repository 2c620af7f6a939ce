#include "commands/all.h"
#include "driving/coaching_state.h"

namespace commands {

void add_driver(Commands& commands, const driving::CoachingState& driver) {
    commands.add(In::order, "get_focus_state", [&] { return driver.state_of_mind.load(); });
}

}
