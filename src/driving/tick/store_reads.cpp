#include "driving/tick/store_reads.h"

#include "database/database.h"

namespace driving {

void StoreReads::with_store(const std::function<void(database::Database&)>& query) const {
    const auto db = store->lock();
    // The pages share the handle, and go by the game that the user has chosen.
    struct Restore {
        database::Database& db;
        std::optional<std::string> game;
        ~Restore() { db.session_game = std::move(game); }
    } const restore{*db, std::exchange(db->session_game, std::string(game))};
    query(*db);
}

}
