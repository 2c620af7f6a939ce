#include "setups/issues/lever_history.h"

#include "database/setups/issues.h"
#include "setups/log_target.h"
#include "setups/pipeline/applied_change.h"

namespace setups {

void LeverHistory::record(const SetupAction& action, bool was_applied) {
    if (action.direction == SetupDirection::NoChange) return;
    Moves& moves = moves_[{action.parameter, action.direction}];
    moves.applied += was_applied ? 1 : 0;
    moves.was_unachievable = !was_applied;
    moves.latest = ++recorded_;
}

LeverHistory::Moves LeverHistory::moves(SetupParameter parameter, SetupDirection direction) const {
    const auto found = moves_.find({parameter, direction});
    return found == moves_.end() ? Moves{} : found->second;
}

bool LeverHistory::already_moved(SetupParameter parameter, SetupDirection direction) const {
    return moves_.contains({parameter, direction});
}

bool LeverHistory::exhausted(SetupParameter parameter, SetupDirection direction) const {
    return moves(parameter, direction).was_unachievable;
}

std::uint32_t LeverHistory::times_applied(SetupParameter parameter, SetupDirection direction) const {
    return moves(parameter, direction).applied;
}

std::optional<SetupDirection> LeverHistory::latest_direction(SetupParameter parameter) const {
    const auto up = moves(parameter, SetupDirection::Increase).latest;
    const auto down = moves(parameter, SetupDirection::Decrease).latest;
    if (up == down) return std::nullopt;
    return up > down ? SetupDirection::Increase : SetupDirection::Decrease;
}

LeverHistory LeverHistory::with_bars_of(const LeverHistory& other) const {
    const auto is_of_bar = [](const auto& each) { return is_bar_lever(each.first.first); };
    LeverHistory mixed = *this;
    std::erase_if(mixed.moves_, is_of_bar);
    std::ranges::copy_if(other.moves_, std::inserter(mixed.moves_, mixed.moves_.end()), is_of_bar);
    return mixed;
}

LeverHistory lever_history(database::Database& db, const names::CarName& car, const names::TrackName& track) {
    const auto rows = database::get_applied_setup_actions(db, car, track);
    if (!rows) {
        setup_log.warning("[SETUP] CVX-4008: could not read lever history: {}", rows.error().text);
        return {};
    }
    LeverHistory history;
    for (const auto& row : *rows)
        if (const auto action = setup_action_from_json(row.action_json);
            action && (row.moved_the_lever || !row.applied_at))
            history.record(*action, row.applied_at.has_value());
    return history;
}

}
