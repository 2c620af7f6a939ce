/*
 * Registers three read-only commands about the driver. Each reads from the shared CoachingState
 * when called, and none of them changes it.
 */
#include "base/texts.h"
#include "commands/all.h"
#include "driving/analyses/laps/weakness_record.h"
#include "driving/coaching_state.h"
#include "driving/driving_snapshot.h"

namespace commands {

void add_driver(Commands& commands) {
    commands.add(In::order, "get_focus_state", [](const driving::CoachingState& coaching_state) {
        return coaching_state.state_of_mind.load();
    });
    commands.add(In::order, "get_laps_to_go", [](const driving::CoachingState& coaching_state) {
        return coaching_state.driving.get()->whole_laps_to_go();
    });
    commands.add(In::order, "get_top_weakness",
                 [](const driving::CoachingState& coaching_state, const Texts& texts) {
                     // The optional is copied out, so it stays valid while its record is made. No
                     // weakness gives an empty answer, not an error.
                     const auto weakness = coaching_state.driving.get()->top_weakness;
                     return weakness ? std::optional(driving::record_of(*weakness, texts)) : std::nullopt;
                 });
}

}
