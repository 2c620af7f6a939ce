#pragma once
#include "coaching/line.h"
#include "setups/pipeline/applied_change.h"
#include "setups/seat.h"
#include "setups/setup_action.h"
#include "setups/variant_key.h"

#include <map>
#include <span>

// How the driver is told what has changed in the setup.
namespace setups {

// What the driver has been told in this session, so that nothing of the garage levers is told twice, and
// nobody is asked a third time for what he cannot or will not set in the car.
class AnnouncedTargets {
public:
    // One change a lever, counted from what was told last; none for a lever that stands where it was told to.
    std::vector<AppliedChange> news_of(std::span<const AppliedChange> changes, VariantKey variant);
    void has_asked_for(std::span<const AppliedChange> targets);

private:
    std::map<std::pair<std::size_t, std::string_view>, std::int32_t> told_;
    std::map<std::pair<SetupParameter, std::int32_t>, int> asked_;  // by the target, in tenths
};

// "front anti-roll bar"
[[nodiscard]] std::string spoken_lever(const Texts& texts, SetupParameter parameter);

// "front anti-roll bar minus 1, new tire pressures"; empty without a change that a file makes
[[nodiscard]] std::string spoken_steps(std::span<const SetupAction> actions, const Texts& texts);

// "rear wing plus 1", "front left tire pressure to 25.4"
[[nodiscard]] std::string spoken_change(const AppliedChange& change, const Seat& seat, const Texts& texts);
// The first three, and that there are more
[[nodiscard]] std::string listed_changes(std::vector<std::string> changes, const Texts& texts);

// The line "setup.updated_…"; none without a change. Garage levers are told by their step, all others by
// their target as the game shows it, and several pressures in a word.
[[nodiscard]] std::optional<coaching::CoachingMessage> describe_setup_change(
    std::span<const AppliedChange> changes, const Seat& seat, bool is_race, const Texts& texts);

}
