#include "commands/all.h"
#include "commands/reading.h"
#include "database/setups/plans.h"

namespace commands {

void add_setups(Commands& commands) {
    commands.add(In::pool, "get_setup_plans", [](database::Store& store) {
        constexpr std::size_t most_changes = 12;
        auto plans =
            store.read.with([](database::Database& db) { return get_setup_plans(db, most_changes); });
        if (!plans) log_warning("[SETUP] get_setup_plans failed: {}", plans.error().text);
        return plans;
    });
}

}
