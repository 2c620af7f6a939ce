#pragma once
#include "database/open_at_start.h"
#include "names/games.h"

#include <functional>
#include <vector>

namespace setups {

// The handle that writes files pressures under the game of its last session, which an order need not be for.
class InGame {
public:
    InGame(database::Database& db, names::GameKind game)
        : db_(db), recorded_(std::exchange(db.session_game, std::string(names::game(game).id))) {}
    InGame(const InGame&) = delete;
    InGame& operator=(const InGame&) = delete;
    ~InGame() { db_.session_game = std::move(recorded_); }

private:
    database::Database& db_;
    std::optional<std::string> recorded_;
};

// How the exporter changes the store: in one transaction, and without keeping the handle from the loop for
// long.
class StoreWriter {
public:
    using Work = std::function<Result<>(database::Database&)>;

    StoreWriter(database::Store& store, const Clock& clock) : store_(store), clock_(clock) {}

    // All of it or nothing. `store_busy` (orders.h) when the handle is not to be had in two seconds.
    [[nodiscard]] Result<> write(const Work& work);
    // For what may not get lost: tried five more times, five seconds apart.
    void write_or_retry(std::string label, Work work);

    [[nodiscard]] bool has_retries() const { return !retries_.empty(); }
    void retry_what_is_due();

private:
    struct Retry {
        std::string label;
        Work work;
        Instant due;
        int attempts = 0;
    };

    database::Store& store_;
    const Clock& clock_;
    std::vector<Retry> retries_;
};

}
