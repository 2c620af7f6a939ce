#include "commands/all.h"
#include "database/driving/lap_traces.h"
#include "database/driving/session_history.h"
#include "database/open_at_start.h"
#include "database/upkeep/delete_session.h"
#include "driving/live_rows.h"

namespace commands {
namespace {

using database::Database;
using database::Store;

struct SessionChoice {
    std::optional<std::vector<std::string>> games;
    std::optional<bool> include_without_tips;
};
constexpr auto description(Of<SessionChoice>) {
    return record("SessionChoice", field<&SessionChoice::games>(),
                  field<&SessionChoice::include_without_tips>("includeWithoutTips"));
}

struct OfSession {
    std::int64_t session_id = 0;
};
constexpr auto description(Of<OfSession>) {
    return record("OfSession", field<&OfSession::session_id>("sessionId"));
}

}

void add_sessions(Commands& commands) {
    commands.add<SessionChoice>(
        In::pool, "get_sessions_with_tips", [](const SessionChoice& choice, Store& store) {
            const database::SessionFilter filter{.games = choice.games.value_or(std::vector<std::string>()),
                                                 .without_tips = choice.include_without_tips.value_or(false)};
            return store.read.with([&](Database& db) { return database::list_sessions(db, filter); });
        });
    commands.add(In::pool, "get_user_games",
                 [](Store& store) { return store.read.with(database::get_user_games); });
    commands.add<OfSession>(In::pool, "get_session_lap_options", [](const OfSession& asked, Store& store) {
        return store.read.with(
            [&](Database& db) { return database::get_session_lap_options(db, asked.session_id); });
    });
    commands.add<OfSession>(
        In::pool, "delete_session", [](const OfSession& asked, Store& store, driving::LiveRows& live) {
            return store.write.with([&](Database& db) -> Result<> {
                TRY(database::delete_session(db, asked.session_id));
                live.deleted_sessions.lock()->push_back(asked.session_id);  // it may be the one being driven
                return {};
            });
        });
}

}
