#pragma once
#include "names/stored_names.h"
#include "setups/setup_action.h"

namespace database {
class Database;
}

namespace setups {

// What was done to each lever of a car on a track, or tried in vain.
class LeverHistory {
public:
    // In the order of time.
    void record(const SetupAction& action, bool was_applied);

    // Applied or tried, ever.
    [[nodiscard]] bool already_moved(SetupParameter parameter, SetupDirection direction) const;
    // The latest try that way found the lever at its limit.
    [[nodiscard]] bool exhausted(SetupParameter parameter, SetupDirection direction) const;
    [[nodiscard]] std::uint32_t times_applied(SetupParameter parameter, SetupDirection direction) const;
    [[nodiscard]] std::optional<SetupDirection> latest_direction(SetupParameter parameter) const;

    // These moves, but of the anti-roll bars those of `other`.
    [[nodiscard]] LeverHistory with_bars_of(const LeverHistory& other) const;

private:
    struct Moves {
        std::uint32_t applied = 0;
        bool was_unachievable = false;
        std::uint32_t latest = 0;  // its place in the order of time
    };
    [[nodiscard]] Moves moves(SetupParameter parameter, SetupDirection direction) const;

    std::map<std::pair<SetupParameter, SetupDirection>, Moves> moves_;
    std::uint32_t recorded_ = 0;
};

// Empty when it cannot be read, which is logged.
[[nodiscard]] LeverHistory lever_history(database::Database& db, const names::CarName& car,
                                         const names::TrackName& track);

}
