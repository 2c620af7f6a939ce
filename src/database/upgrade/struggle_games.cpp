/*
 * Works out the missing game and layout of stored struggles from the sessions in which each can
 * have been seen. The sessions are loaded once, the candidates of each struggle are picked from
 * that list, and a value is written just where all candidates agree on it. An unknown value
 * travels through as nullopt and ends as a NULL that stays in the row. Track names are compared
 * with their accents folded on both sides.
 */
#include "base/numbers.h"
#include "base/text.h"
#include "database/upgrade/steps.h"
#include "names/track_keys.h"

#include <algorithm>

namespace database {
namespace {

struct SessionSeen {
    std::string track;
    std::int64_t started_at = 0;
    // An empty layout is an answer too: the track is known to have none. It must not be mixed up
    // with nullopt.
    std::optional<std::string> game, layout;  // none: unknown
};

// Versions before 1.5.9 did not record layouts; a NULL of later ones means that the track has none.
bool records_layouts(const std::optional<std::string>& app_version) {
    const std::string version = app_version.value_or("");
    // Compared as integers from left to right, so 1.10.0 passes as {1, 10, 0} and 1.5.8 does not.
    // A missing version, a count of parts other than three or a part that is no number counts as
    // too old.
    std::array<int, 3> numbers{};
    const auto parts = split(version, '.');
    if (parts.size() != numbers.size()) return false;
    for (std::size_t i = 0; i < numbers.size(); ++i) {
        const auto number = number_from<int>(parts[i]);
        if (!number) return false;
        numbers[i] = *number;
    }
    return numbers >= std::array{1, 5, 9};
}

// The LEFT JOIN keeps sessions without laps. Their layout is unknown, but they still help to
// decide which session was running when a struggle was first detected.
Result<std::vector<SessionSeen>> sessions_seen(Database& db) {
    std::vector<SessionSeen> sessions;
    for (auto& [track, started_at, game, version, laps, layouts, layout, has_layout] :
         TRY(db.readable_rows<std::string, std::int64_t, std::optional<std::string>,
                              std::optional<std::string>, int, int, std::string, bool>(
             {"SELECT s.track_name, s.started_at, s.game, s.app_version, COUNT(l.lap_id),",
              "COUNT(DISTINCT IFNULL(l.track_layout, '')), MAX(IFNULL(l.track_layout, '')),",
              "MAX(l.track_layout IS NOT NULL)",
              "FROM sessions s LEFT JOIN laps l ON l.session_id = s.session_id GROUP BY s.session_id"}))) {
        SessionSeen seen{.track = names::fold_name_accents(track), .started_at = started_at};
        if (game && !game->empty()) seen.game = std::move(game);
        // NULL was counted as '' in the query, so laps with NULL and with "GP" make two layouts
        // and the session stays unknown. If all its laps hold NULL, the version decides whether
        // that is an answer.
        if (laps > 0 && layouts == 1 && (has_layout || records_layouts(version)))
            seen.layout = std::move(layout);
        sessions.push_back(std::move(seen));
    }
    return sessions;
}

// The value that all of them agree on.
std::optional<std::string> common(const std::vector<const SessionSeen*>& sessions,
                                  std::optional<std::string> SessionSeen::*value) {
    // No candidates means no answer. One unknown value among known ones is a disagreement as well,
    // so it also gives none.
    if (sessions.empty()) return std::nullopt;
    const auto& first = sessions.front()->*value;
    const bool agree =
        std::ranges::all_of(sessions, [&](const auto* session) { return session->*value == first; });
    return agree ? first : std::nullopt;
}

// The sessions in which a struggle can have been seen: the one that ran when it was first detected, if that
// was at its track, and the others at the track until it was last detected.
std::vector<const SessionSeen*> sessions_of_struggle(const std::vector<SessionSeen>& sessions,
                                                     const std::string& track, std::int64_t first,
                                                     std::int64_t last) {
    // The latest start up to `first`, at whatever track. With first = 100 and last = 300, sessions
    // here from 90 and 200 are both candidates; but if one elsewhere began at 95, the answer is
    // empty, although 200 is in the range.
    std::optional<std::int64_t> anchor;
    for (const SessionSeen& session : sessions)
        if (session.started_at <= first)
            anchor = std::max(anchor.value_or(session.started_at), session.started_at);
    std::vector<const SessionSeen*> candidates;
    // If no session began by then, nothing speaks against the track, and the sessions in the range
    // count on their own.
    bool anchor_was_here = !anchor;
    for (const SessionSeen& session : sessions) {
        if (session.track != track) continue;
        const bool is_anchor = session.started_at == anchor;
        anchor_was_here = anchor_was_here || is_anchor;
        // The pointers lead into `sessions`, which has to outlive the answer unchanged.
        if (is_anchor || (session.started_at >= first && session.started_at <= last))
            candidates.push_back(&session);
    }
    if (!anchor_was_here) candidates.clear();
    return candidates;
}

}

Result<> find_struggle_games(Upgrade& upgrade) {
    Database& db = upgrade.db;
    const auto sessions = TRY(sessions_seen(db));
    std::int64_t games = 0;
    std::int64_t layouts = 0;
    for (const auto& [id, track, first, last] :
         TRY(db.readable_rows<std::int64_t, std::string, std::int64_t, std::int64_t>(
             {"SELECT id, track_name, first_detected, last_detected FROM driver_struggle_areas",
              "WHERE game IS NULL OR layout IS NULL"}))) {
        const auto candidates = sessions_of_struggle(sessions, names::fold_name_accents(track), first, last);
        const auto game = common(candidates, &SessionSeen::game);
        // For acc the layout is the empty text whatever the sessions recorded, so it is filled
        // even where their layouts are unknown or differ.
        const auto layout =
            game == "acc" ? std::optional<std::string>("") : common(candidates, &SessionSeen::layout);
        // A row is picked when either value is NULL, so each update checks its own column again
        // and keeps what is set. OR IGNORE leaves a row as it was if the new value would collide
        // with a unique key, where a plain UPDATE would fail the upgrade.
        if (game)
            games += TRY(db.change(
                "UPDATE OR IGNORE driver_struggle_areas SET game = ?2 WHERE id = ?1 AND game IS NULL", id,
                game));
        if (layout)
            layouts += TRY(db.change(
                "UPDATE OR IGNORE driver_struggle_areas SET layout = ?2 WHERE id = ?1 AND layout IS NULL", id,
                layout));
    }
    upgrade.say(
        "[DB] CVX-6289 migration v47: struggles carry their sim and layout, {} game(s) and {} layout(s) "
        "backfilled, the rest left NULL and frozen (none deleted)",
        games, layouts);
    return {};
}

}
