#include "setups/pipeline/vote.h"

#include "base/row_for.h"
#include "setups/log_target.h"

namespace setups {
namespace {

constexpr int max_session_moves = 4;

// A bar has one vote, whoever asks for it.
std::string_view family_of(const Row& row) {
    if (row.moves(is_bar_lever)) return "bar";
    const auto* kind = database::setup_issue_kind(row.issue_type);
    return kind && !kind->family.empty() ? kind->family : row.issue_type;
}

// None: it says nothing of the balance in slow or in fast corners.
const database::SetupIssueKindRow* diagnosis_of(const Row& row) {
    if (!row.action || row.action->parameter == SetupParameter::FuelLoad
        || row.confidence < required_confidence)
        return nullptr;
    const auto* kind = database::setup_issue_kind(row.issue_type);
    return kind && !kind->band.empty() ? kind : nullptr;
}

class Ballot {
public:
    Ballot(const Rows& rows, const PassContext& context, Decision& decision)
        : context_(context), decision_(decision), bars_(decision.setup.values, context.car) {
        for (const Row* row : rows)
            if (row->action && !row->is_pending() && row->moved_the_lever
                && row->session_id == context.live_session)
                ++session_moves_[move_key(*row->action, bars_)];
        std::set<std::pair<SetupParameter, std::string_view>> has_voted;
        std::set<SetupParameter> decided;  // by the driver's last word
        Rows voters = rows;
        std::ranges::stable_partition(voters, &Row::is_drivers_word);
        for (const Row* row : voters) {
            if (!row->action || row->confidence < required_confidence || stopped(*row)) continue;
            const auto [parameter, direction] = move_key(*row->action, bars_);
            if (decided.contains(parameter)) continue;
            if (row->is_drivers_word()) decided.insert(parameter);
            if (sign_of(direction) != 0 && has_voted.emplace(parameter, family_of(*row)).second)
                demand(parameter) += std::abs(row->action->amount) * static_cast<float>(sign_of(direction));
        }
    }

    // Bars that can still move come first: they are the mildest cure for a balance.
    [[nodiscard]] int rank(const Row* row) const {
        if (!row->action || !bars_.has_room(*row->action)) return 0;
        return bars_.effective(*row->action) == *row->action ? -2 : -1;
    }

    void count(const Row& row, Vote& result) {
        if (const auto reason = objection_to(row)) return decision_.refuse(row, *reason);
        const auto key = row.action ? std::optional(move_key(*row.action, bars_)) : std::nullopt;
        const bool is_first = key ? levers_taken_.insert(key->first).second
                                  : kinds_taken_.insert(row.label() + "|" + row.category).second;
        if (!is_first) {
            if (key && row.is_pending()) result.duplicates[*key].push_back(&row);
            return decision_.refuse(row, SkipReason::duplicate_in_batch);
        }
        result.kept.push_back(&row);
        if (const auto* diagnosis = diagnosis_of(row)) verdicts_.emplace(diagnosis->band, diagnosis->verdict);
        if (key)
            decision_.owners.push_back(fmt::format("{}<-{}#{} {} (session {}{})", lever(key->first).name,
                                                   row.label(), row.id(), direction_name(key->second),
                                                   row.session_id,
                                                   row.is_pending() ? "" : ", applied earlier, skipped"));
    }

private:
    float& demand(SetupParameter parameter) { return row_for(net_demand_, parameter); }

    std::optional<SkipReason> stopped(const Row& row) {
        if (!row.action || !row.is_pending()) return std::nullopt;
        if (session_moves_[move_key(*row.action, bars_)] >= max_session_moves)
            return SkipReason::session_travel_exhausted;
        if (decision_.setup.variant(context_.variant).held_issues.contains(row.id()))
            return SkipReason::held_by_seed_band;
        return std::nullopt;
    }

    std::optional<SkipReason> objection_to(const Row& row) {
        if (!row.action) return std::nullopt;
        const auto* diagnosis = diagnosis_of(row);
        const auto newer = diagnosis ? verdicts_.find(diagnosis->band) : verdicts_.end();
        if (newer != verdicts_.end() && newer->second != diagnosis->verdict) {
            pipeline_log.info(
                "[SETUP] CVX-4198: skipping {} for {} - the {} band already has a more recent {} diagnosis; "
                "a car "
                "cannot do both",
                row.label(), variant_, newer->first, newer->second);
            return SkipReason::contradicted_by_newer_diagnosis;
        }
        if (row.is_pending() && row.confidence < required_confidence) {
            pipeline_log.info(
                "[SETUP] CVX-4294: skipping {} for {} - confidence {} is under the {} required to move {}",
                row.label(), variant_, row.confidence, required_confidence,
                lever(row.action->parameter).name);
            return SkipReason::below_threshold;
        }
        if (const auto reason = stopped(row)) {
            pipeline_log.info("[SETUP] CVX-5985: skipping {} for {} ahead of the net-demand vote - {}",
                              row.label(), variant_, kind_of(*reason).name);
            return reason;
        }
        const auto [parameter, direction] = move_key(*row.action, bars_);
        if (sign_of(direction) == 0 || demand(parameter) * static_cast<float>(sign_of(direction)) > 0)
            return std::nullopt;
        pipeline_log.info(
            "[SETUP] CVX-4081: skipping {} for {} - {} on {} is outvoted, net demand across detector "
            "families is "
            "{:+.1f}",
            row.label(), variant_, direction_name(direction), lever(parameter).name, demand(parameter));
        return SkipReason::outvoted_by_net_demand;
    }

    const PassContext& context_;
    Decision& decision_;
    const AntiRollBars bars_;
    const std::string variant_ = context_.variant.text();
    std::map<MoveKey, int> session_moves_;
    std::array<float, levers.size()> net_demand_{};
    std::map<std::string_view, std::string_view> verdicts_;  // by speed band
    std::set<SetupParameter> levers_taken_;
    std::set<std::string> kinds_taken_;  // by rows without an action
};

}

MoveKey move_key(const SetupAction& action, const AntiRollBars& bars) {
    return {bars.effective(action).parameter, action.direction};
}

Vote vote(Rows rows, const PassContext& context, Decision& decision) {
    Ballot ballot(rows, context, decision);
    std::ranges::stable_sort(rows, {}, [&](const Row* row) { return ballot.rank(row); });
    Vote result;
    for (const Row* row : rows) ballot.count(*row, result);
    return result;
}

}
