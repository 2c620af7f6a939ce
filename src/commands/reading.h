#pragma once
#include "commands/registry.h"
#include "database/open_at_start.h"

// What the commands that read the store have in common.
namespace commands {

struct OfSession {
    std::int64_t session_id = 0;
};
constexpr auto description(Of<OfSession>) {
    return record("OfSession", field<&OfSession::session_id>("sessionId"));
}

struct OfCombo {
    std::string track_name;
    std::string car_name;
};
constexpr auto description(Of<OfCombo>) {
    return record("OfCombo", field<&OfCombo::track_name>("trackName"), field<&OfCombo::car_name>("carName"));
}

struct OfComboInGame {
    std::string track_name;
    std::string car_name;
    std::optional<std::string> game;
};
constexpr auto description(Of<OfComboInGame>) {
    return record("OfComboInGame", field<&OfComboInGame::track_name>("trackName"),
                  field<&OfComboInGame::car_name>("carName"), field<&OfComboInGame::game>());
}

struct OfComboOnLayout {
    std::string track_name;
    std::string car_name;
    std::optional<std::string> game;
    std::optional<std::string> layout;  // none: on all; empty: that of a game which has none
};
constexpr auto description(Of<OfComboOnLayout>) {
    return record("OfComboOnLayout", field<&OfComboOnLayout::track_name>("trackName"),
                  field<&OfComboOnLayout::car_name>("carName"), field<&OfComboOnLayout::game>(),
                  field<&OfComboOnLayout::layout>());
}

struct LatestOfCombo {
    std::string track_name;
    std::string car_name;
    std::int64_t limit = 0;
    std::optional<std::string> game;
    std::optional<std::string> layout;  // as above
};
constexpr auto description(Of<LatestOfCombo>) {
    return record("LatestOfCombo", field<&LatestOfCombo::track_name>("trackName"),
                  field<&LatestOfCombo::car_name>("carName"), field<&LatestOfCombo::limit>(),
                  field<&LatestOfCombo::game>(), field<&LatestOfCombo::layout>());
}

// A command that is one query: `query(Database&, const Arguments&)`. The read handle serves all pages, so it
// is let go before the answer is written.
template <class Arguments, class Query>
void add_query(Commands& commands, std::string_view name, Query query) {
    commands.add<Arguments>(In::pool, name, [query](const Arguments& asked, database::Store& store) {
        return store.read.with([&](database::Database& db) { return query(db, asked); });
    });
}

}
