#include "setups/baselines/baseline_lookup.h"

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

}
