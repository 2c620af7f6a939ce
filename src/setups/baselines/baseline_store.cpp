#include "setups/baselines/baseline_store.h"

#include "base/threads.h"
#include "platform/free_memory.h"
#include "setups/baselines/baselines.h"
#include "setups/cars/limits.h"

namespace setups {

BaselineStore::BaselineStore() : none_(std::make_shared<const Baselines>()) {}

void BaselineStore::choose(names::GameKind game, BlockingPool& pool) {
    chosen_ = game;
    pool.run("baseline setups", [this] {
        const names::GameKind latest = chosen_;
        std::ignore =
            param_range_for_car(latest, "");  // read at their first use, which shall not be the loop's
        std::ignore = of(latest);
    });
}

std::shared_ptr<const Baselines> BaselineStore::loaded(names::GameKind game) const {
    const auto published = published_.get();
    return published->game == game ? published->baselines : none_;
}

std::shared_ptr<const Baselines> BaselineStore::of(names::GameKind game) {
    const auto loading = loading_.lock();
    if (const auto published = published_.get(); published->game == game) return published->baselines;
    auto baselines = std::make_shared<const Baselines>(load_baselines(game));
    platform::return_free_memory();  // reading ACC's table takes six times what it holds
    if (game == chosen_)
        published_.set(OfGame{game, baselines});  // not those of a game that was left meanwhile
    return baselines;
}

}
