#include "commands/all.h"
#include "driving/coaching_state.h"

namespace commands {

void add_driver(Commands& commands) {
    commands.add(In::order, "get_focus_state", [](const driving::CoachingState& coaching_state) {
        return coaching_state.state_of_mind.load();
    });
}

}
