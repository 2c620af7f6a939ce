#pragma once
#include "setups/pipeline/decision.h"

// Which single row may move each lever.
namespace setups {

// The lever that would move, and the direction that was asked for. So a softening that is moved to the other
// bar stiffens that one, yet counts as its decrease: two cures for understeer can cancel each other that way.
using MoveKey = std::pair<SetupParameter, SetupDirection>;
[[nodiscard]] MoveKey move_key(const SetupAction& action, const AntiRollBars& bars);

struct Vote {
    Rows kept;                           // applied ones too: they hold their lever against older rows
    std::map<MoveKey, Rows> duplicates;  // pending, and refused as another row came first
};

// The others are refused in `decision`.
[[nodiscard]] Vote vote(Rows rows, const PassContext& context, Decision& decision);

}
