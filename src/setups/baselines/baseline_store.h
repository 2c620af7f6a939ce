#pragma once
#include "base/guarded.h"
#include "names/games.h"

#include <atomic>

class BlockingPool;

namespace setups {

struct Baselines;

// The baselines of one game at a time: ACC's alone are four thousand.
class BaselineStore {
public:
    BaselineStore();

    // Has them loaded on the pool. It must outlive that job.
    void choose(names::GameKind game, BlockingPool& pool);

    // For the loop: never waits. They are empty until they have been loaded.
    [[nodiscard]] std::shared_ptr<const Baselines> loaded(names::GameKind game) const;
    // For whoever may wait, whichever game is chosen.
    [[nodiscard]] std::shared_ptr<const Baselines> of(names::GameKind game);

private:
    struct OfGame {
        std::optional<names::GameKind> game;
        std::shared_ptr<const Baselines> baselines;
    };

    const std::shared_ptr<const Baselines> none_;
    std::atomic<names::GameKind> chosen_ = names::GameKind::ACC;
    Guarded<std::monostate> loading_;
    Snapshot<OfGame> published_;
};

}
