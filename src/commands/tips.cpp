/*
 * Registers the commands that read coaching tips: those of a session, of a track and car, or of
 * all, together with their statistics and trends. Each body is a thin step from the page's
 * arguments to one database function, and none of them writes through the store. Optional flags
 * are settled here, while an optional game or layout is passed on as it is. Queries that must rank
 * categories get the level function from the coaching code.
 */
#include "coaching/queue/categories.h"
#include "commands/all.h"
#include "commands/reading.h"
#include "database/coaching/tip_trends.h"

namespace commands {
namespace {

using database::Database;
using database::Store;

// One constant for all queries below that take a level, so the tips of a session and the trends
// judge a category alike.
constexpr database::LevelOfCategory level = coaching::message_key_level;

// Both fields are plain values, unlike the optional flags further down, so the body passes them on
// without a fallback.
struct LatestTips {
    std::int64_t limit = 0;
    bool include_skipped = false;
};
constexpr auto description(Of<LatestTips>) {
    return record("LatestTips", field<&LatestTips::limit>(),
                  field<&LatestTips::include_skipped>("includeSkipped"));
}

// An empty game or layout reaches the query as empty, so the query decides what that means. Only
// the missing flag is replaced, by false, in the body.
struct TrendsOfCombo {
    std::string track_name;
    std::string car_name;
    std::int64_t limit = 0;
    std::optional<std::string> game;
    std::optional<std::string> layout;
    std::optional<bool> only_practices;
};
// The names in quotes are those the pages send. They change together with the pages, while the
// members can be renamed freely.
constexpr auto description(Of<TrendsOfCombo>) {
    using T = TrendsOfCombo;
    return record("TrendsOfCombo", field<&T::track_name>("trackName"), field<&T::car_name>("carName"),
                  field<&T::limit>(), field<&T::game>(), field<&T::layout>(),
                  field<&T::only_practices>("onlyPractices"));
}

// Names no track, car or game: the trends are gathered across them, and the limit is the page's
// choice.
struct LatestSessions {
    std::int64_t limit = 0;
    std::optional<bool> join_turns;
    std::optional<bool> only_practices;
};
constexpr auto description(Of<LatestSessions>) {
    return record("LatestSessions", field<&LatestSessions::limit>(),
                  field<&LatestSessions::join_turns>("joinTurns"),
                  field<&LatestSessions::only_practices>("onlyPractices"));
}

// Another OfCar stands in sessions.cpp with other fields. The two do not clash because each is in
// an unnamed namespace, so this one must not move out of it.
struct OfCar {
    std::string car;
    std::optional<bool> join_turns;
    std::optional<bool> only_practices;
};
constexpr auto description(Of<OfCar>) {
    return record("OfCar", field<&OfCar::car>(), field<&OfCar::join_turns>("joinTurns"),
                  field<&OfCar::only_practices>("onlyPractices"));
}

}

void add_tips(Commands& commands) {
    add_query<OfSession>(commands, "get_session_coaching_tips", [](Database& db, const OfSession& asked) {
        return database::get_session_coaching_tips(db, asked.session_id, level);
    });
    // Gets no level, unlike the list of tips above.
    add_query<OfSession>(commands, "get_coaching_tip_stats", [](Database& db, const OfSession& asked) {
        return database::get_coaching_tip_stats(db, asked.session_id);
    });
    add_query<OfComboInGame>(commands, "get_coaching_tips_for_track_car",
                             [](Database& db, const OfComboInGame& asked) {
                                 return database::get_coaching_tips_for_track_car(
                                     db, {asked.track_name}, {asked.car_name}, asked.game, level);
                             });
    add_query<LatestTips>(commands, "get_all_coaching_tips", [](Database& db, const LatestTips& asked) {
        return database::get_all_coaching_tips(db, asked.limit, asked.include_skipped, level);
    });
    // Takes no arguments, so the query function itself is handed to the read handle.
    commands.add(In::pool, "get_tracks_with_tips",
                 [](Store& store) { return store.read.with(database::get_tracks_with_tips); });
    add_query<LatestOfCombo>(
        commands, "get_top_problem_corners", [](Database& db, const LatestOfCombo& asked) {
            return database::get_top_problem_corners(db, {asked.track_name}, {asked.car_name}, asked.limit,
                                                     asked.game, asked.layout);
        });
    add_query<TrendsOfCombo>(
        commands, "get_coaching_tip_trends", [](Database& db, const TrendsOfCombo& asked) {
            // Track and car are both strings, and the braces turn each into the type of its
            // parameter. The order therefore matters: swapped, they would still compile and the
            // query would look for a track named like a car.
            return database::get_coaching_tip_trends(db, {asked.track_name}, {asked.car_name}, asked.limit,
                                                     asked.game, level, asked.layout,
                                                     asked.only_practices.value_or(false));
        });
    add_query<LatestSessions>(
        commands, "get_coaching_tip_trends_aggregate", [](Database& db, const LatestSessions& asked) {
            // A page that leaves out the flags gets turns that are not joined, and not only
            // practices.
            return database::get_coaching_tip_trends_aggregate(db, asked.limit, level,
                                                               asked.join_turns.value_or(false),
                                                               asked.only_practices.value_or(false));
        });
    add_query<OfCar>(
        commands, "get_coaching_tip_trends_aggregate_for_car", [](Database& db, const OfCar& asked) {
            // The page cannot choose this number: OfCar has no limit, unlike the two trend
            // commands above, which pass on the one they are given.
            constexpr std::int64_t sessions = 30;
            return database::get_coaching_tip_trends_aggregate_for_car(db, {asked.car}, sessions, level,
                                                                       asked.join_turns.value_or(false),
                                                                       asked.only_practices.value_or(false));
        });
}

}
