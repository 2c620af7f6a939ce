#include "setups/baselines/baseline_lookup.h"

#include "setups/baselines/baseline_store.h"
#include "setups/baselines/name_match.h"
#include "setups/garages/garage.h"

namespace setups {

std::optional<FoundBaseline> look_up_baseline(const BaselineQuestion& question) {
    const Garage* garage = garage_of(question.car.game);
    FoundBaseline found{build_setup_variant_set(question.car.name, setup_track_key(question.track))};
    if (!garage || !garage->start_from_baseline(question, found)) return std::nullopt;
    found.setup.values.filled = true;
    return found;
}

bool is_without_baseline(BaselineStore& store, names::GameKind game, const std::optional<std::string>& car,
                         const std::optional<std::string>& track) {
    if (!garage_or_none(game).may_lack_baseline) return false;
    const auto baselines = store.of(game);
    if (baselines->ac_evo.entries.empty() && baselines->raceroom.entries.empty()) return true;
    return car && track && !look_up_baseline({*baselines, known_car(game, *car), *track});
}

}
