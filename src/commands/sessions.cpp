/*
 * Registers the commands that list, measure, report on and delete stored sessions. A page's
 * arguments arrive as small structs, whose description gives the names used in the JSON. Bodies
 * that read go through the store's read handle; deletion takes the write handle and also tells the
 * live rows. The statistics command can fall back on the session being driven and measures its own
 * wait for the database.
 */
#include "coaching/queue/categories.h"
#include "commands/all.h"
#include "commands/reading.h"
#include "commands/timing.h"
#include "database/coaching/consistency.h"
#include "database/coaching/track_car_profile.h"
#include "database/driving/lap_traces.h"
#include "database/driving/session_history.h"
#include "database/open_at_start.h"
#include "database/reports/progression.h"
#include "database/reports/session_report.h"
#include "database/upkeep/delete_session.h"
#include "driving/live_rows.h"
#include "names/lmu_cars.h"

namespace commands {
namespace {

using database::Database;
using database::Store;

// A field the page leaves out stays empty here and gets its default in the command: no games
// becomes an empty list, a missing flag becomes false.
struct SessionChoice {
    std::optional<std::vector<std::string>> games;
    std::optional<bool> include_without_tips, to_practise;
};
constexpr auto description(Of<SessionChoice>) {
    return record("SessionChoice", field<&SessionChoice::games>(),
                  field<&SessionChoice::include_without_tips>("includeWithoutTips"),
                  field<&SessionChoice::to_practise>("toPractise"));
}

struct OfSessionOrLive {
    std::optional<std::int64_t> session_id;
};
constexpr auto description(Of<OfSessionOrLive>) {
    return record("OfSessionOrLive", field<&OfSessionOrLive::session_id>("sessionId"));
}

struct OfCar {
    std::string car;
};
constexpr auto description(Of<OfCar>) { return record("OfCar", field<&OfCar::car>()); }

// Takes the asked session or else the live one, then checks and reads it under one hold of the
// read handle. An empty answer is a success: it means that there is no session to ask about, or
// that its id is not stored.
Result<std::optional<database::SessionStats>> get_session_stats(const OfSessionOrLive& asked, Store& store,
                                                                const driving::LiveRows& live) {
    const auto session = asked.session_id ? asked.session_id : live.session.get();
    if (!session) return std::nullopt;
    const Instant start = Instant::clock::now();
    Instant locked;
    auto stats = store.read.with([&](Database& db) -> Result<std::optional<database::SessionStats>> {
        // Set first thing inside the callback, so start to locked is the wait for the handle and
        // locked to the end is the work in the database.
        locked = Instant::clock::now();
        // TRY leaves only the lambda, so a failed lookup ends up in stats and the timing below
        // still runs.
        if (!TRY(database::session_exists(db, *session))) return std::nullopt;
        return TRY(database::get_session_stats(db, *session));
    });
    // Also reached for an empty or failed answer, since a slow failure kept the page waiting as
    // well.
    report_slow_session_stats(start, locked, Instant::clock::now());
    return stats;
}

}

void add_sessions(Commands& commands) {
    commands.add<SessionChoice>(
        In::pool, "get_sessions_with_tips", [](const SessionChoice& choice, Store& store) {
            // The filter holds plain values, so the three optional fields are settled here, before
            // the read handle is taken.
            const database::SessionFilter filter{.games = choice.games.value_or(std::vector<std::string>()),
                                                 .without_tips = choice.include_without_tips.value_or(false),
                                                 .to_practise = choice.to_practise.value_or(false)};
            return store.read.with([&](Database& db) { return database::list_sessions(db, filter); });
        });
    commands.add(In::pool, "get_user_games",
                 [](Store& store) { return store.read.with(database::get_user_games); });
    // Works from the car's name alone and needs no database handle.
    commands.add<OfCar>(In::order, "get_lmu_car_name",
                        [](const OfCar& asked) { return names::lmu_car_name(asked.car); });
    commands.add<OfSessionOrLive>(In::pool, "get_session_stats", get_session_stats);
    add_query<OfSession>(commands, "get_session_lap_options", [](Database& db, const OfSession& asked) {
        return database::get_session_lap_options(db, asked.session_id);
    });
    add_query<OfSession>(commands, "get_session_report", [](Database& db, const OfSession& asked) {
        return database::get_session_report(db, asked.session_id, coaching::message_key_level);
    });
    add_query<OfSession>(commands, "get_consistency_metrics", [](Database& db, const OfSession& asked) {
        return database::get_consistency_metrics(db, asked.session_id);
    });
    add_query<OfComboOnLayout>(commands, "get_session_progression",
                               [](Database& db, const OfComboOnLayout& asked) {
                                   return database::get_session_progression(
                                       db, {asked.track_name}, {asked.car_name}, asked.game, asked.layout);
                               });
    add_query<OfComboInGame>(commands, "get_track_car_profile", [](Database& db, const OfComboInGame& asked) {
        return database::get_track_car_profile(db, {asked.track_name}, {asked.car_name}, asked.game);
    });
    add_query<LatestOfCombo>(commands, "get_consistency_trend", [](Database& db, const LatestOfCombo& asked) {
        return database::get_consistency_trend(db, {asked.track_name}, {asked.car_name}, asked.limit,
                                               asked.game, asked.layout);
    });
    commands.add<OfSession>(
        In::pool, "delete_session", [](const OfSession& asked, Store& store, driving::LiveRows& live) {
            // The row and the note to the live rows belong together, so both are done while the
            // write handle is held.
            return store.write.with([&](Database& db) -> Result<> {
                TRY(database::delete_session(db, asked.session_id));
                // Must follow the TRY: a failed delete returns before it, and the live side is not
                // told of a session that still exists.
                live.deleted_sessions.lock()->push_back(asked.session_id);  // it may be the one being driven
                return {};
            });
        });
}

}
