/*
 * Works out, for each topic of coaching tips, how often it came up over a run of sessions and
 * whether that is rising or falling. The public functions pick the sessions, newest first and with
 * tip counts at zero, and hand them to one shared routine. That routine gives each topic its own
 * copy of the list and fills in the counts, so sessions without such a tip stay in it as zeros.
 * The direction depends on the order, since the front half is taken as the newer.
 */
#include "database/coaching/tip_trends.h"

#include "base/text.h"
#include "database/driving/car_models.h"
#include "database/driving/lap_rules.h"
#include "names/corner_words.h"

#include <algorithm>
#include <map>

namespace database {

namespace {

using MaybeText = std::optional<std::string>;
using Sessions = std::vector<SessionTipCount>;

// The two ends of a query for SessionTipCount without tips; a condition goes between them. Laps whose rows
// are gone, or were never written, still show in the numbers of the others and of the tips.
constexpr std::string_view select_sessions = R"sql(
    SELECT s.session_id, s.started_at, MAX((SELECT COUNT(*) FROM laps WHERE session_id = s.session_id),
        (SELECT IFNULL(MAX(lap_number) - MIN(lap_number) + 1, 0) FROM (
            SELECT lap_number FROM laps WHERE session_id = s.session_id
            UNION ALL SELECT lap_number FROM coaching_tips WHERE session_id = s.session_id))), 0, 0
    FROM (SELECT session_id, started_at FROM sessions s)sql";
// The limit sits in the inner query, so laps are counted only for the chosen sessions, and the
// order is repeated outside because a subquery's order is not guaranteed. ?1 is therefore the
// limit in each query, and conditions start at ?2. The lap count is the larger of the rows and the
// span of numbers: laps 3 and 4 with a tip in lap 7 give 5.
constexpr std::string_view newest_first =
    "ORDER BY started_at DESC, session_id DESC LIMIT ?1) s ORDER BY s.started_at DESC, s.session_id DESC";

// Gives a cause only for the three loop categories, judged by the text before the first colon, or
// the whole text if there is none.
MaybeText loop_cause(std::string_view category, const MaybeText& reason) {
    const std::string_view base = category.substr(0, category.find(':'));
    if (!reason || (base != "loop_action" && base != "loop_feedback" && base != "loop_summary"))
        return std::nullopt;
    // The first matching word wins, and only its part after the equals sign is kept, which still
    // begins with "loop.action.".
    for (const std::string_view word : words(*reason))
        if (word.starts_with("cause=loop.action.")) return std::string(word.substr(word.find('=') + 1));
    return std::nullopt;
}

// Tips a lap in the newer half of the sessions that had any, against the older half.
TrendDirection direction_of(const Sessions& sessions) {
    constexpr std::size_t fewest = 3;
    constexpr double noticeable = 0.1;
    std::vector<double> rates;
    // Sessions without a tip on the topic are skipped, not taken as a rate of 0. A session without
    // known laps counts as one lap, which avoids a division by zero.
    for (const SessionTipCount& session : sessions)
        if (session.total_tips > 0)
            rates.push_back(static_cast<double>(session.total_tips) / std::max(session.laps, 1));
    if (rates.size() < fewest) return TrendDirection::stable;
    const std::span<const double> all = rates;
    // With an odd number the middle session belongs to neither half. Rates of 0.5, 0.4, 0.3, 0.2,
    // 0.2 compare 0.45 with 0.2; the change of 0.25 means worsening, since more tips a lap count
    // as worse.
    const double change = mean(all.first(all.size() / 2)) - mean(all.last(all.size() / 2));
    if (change > noticeable) return TrendDirection::worsening;
    return change < -noticeable ? TrendDirection::improving : TrendDirection::stable;
}

// What is said of a corner is one topic, whatever the corner was called that day. Without its number the same
// is said of any: a fifth corner is another one on each track.
std::string topic_of(const std::string& category, bool join_turns) {
    // The corner is what follows the last colon, so the parts before it stay untouched.
    const auto colon = category.rfind(':');
    if (colon == category.npos) return category;
    const std::string corner = names::corner_in_english(std::string_view(category).substr(colon + 1));
    // Only digits may follow "Turn ", so "Turn 5" loses its number when turns are joined, while
    // "Turn 5a" or a named corner keeps its own topic.
    const bool is_number =
        corner.starts_with("Turn ") && corner.find_first_not_of("0123456789", 5) == corner.npos;
    return category.substr(0, colon) + (join_turns && is_number ? "" : ":" + corner);
}

// The cause is part of the key, so one topic with two causes gives two trends.
Result<std::vector<CategoryTrend>> trends_over(Database& db, const Sessions& sessions, LevelOfCategory level,
                                               bool join_turns = false) {
    std::map<std::pair<std::string, MaybeText>, Sessions> topics;
    for (std::size_t i = 0; i < sessions.size(); ++i) {
        // A line that was refused only because the coach talked too much was still called for
        const auto groups =
            TRY((db.rows<std::string, MaybeText, std::int32_t, std::int32_t>(R"sql(
            SELECT category, reason, COUNT(*), SUM(status = 'played') FROM coaching_tips
            WHERE session_id = ?1 AND category IS NOT NULL
                AND (status <> 'rejected' OR skip_reason = 'rate_limit_speech')
            GROUP BY category, reason)sql",
                                                                             sessions[i].session_id)));
        for (const auto& [category, reason, tips, played] : groups) {
            // Its corner is gone since they were learned anew: that nothing is said there is no progress.
            const bool is_of_no_corner =
                category.starts_with("loop_action:") && std::ranges::count(category, ':') == 1;
            // With turns joined, a line for "Turn 5" loses its corner too and falls into the same
            // topic, so these lines are kept there.
            if (is_of_no_corner && !join_turns) continue;
            const std::pair topic(topic_of(category, join_turns), loop_cause(category, reason));
            // The list of sessions is copied only when the topic is first met. Its order is
            // unchanged, so index i means the same session in each copy.
            Sessions& counts = topics.try_emplace(topic, sessions).first->second;
            // Added up, because several spellings of a corner or several reasons can end in the
            // same topic.
            counts[i].total_tips += tips;
            counts[i].played_tips += played;
        }
    }
    std::vector<CategoryTrend> trends;
    for (auto& [topic, counts] : topics) {
        CategoryTrend trend{.category = topic.first,
                            .loop_cause = topic.second,
                            .coaching_level = level(topic.first),
                            .trend = direction_of(counts)};
        // The counts may be moved only now, after the direction has been worked out from them; the
        // total is then summed from their new place.
        trend.per_session = std::move(counts);
        for (const SessionTipCount& session : trend.per_session) trend.total_tips += session.total_tips;
        trends.push_back(std::move(trend));
    }
    // Being stable, the sort leaves equal totals in the map's order, by topic and then cause.
    std::ranges::stable_sort(trends, std::greater(), &CategoryTrend::total_tips);
    return trends;
}

}

Result<std::vector<CategoryTrend>> get_coaching_tip_trends(Database& db, const TrackName& track,
                                                           const CarName& car, std::int64_t limit,
                                                           std::optional<std::string_view> game,
                                                           LevelOfCategory level,
                                                           std::optional<std::string_view> layout,
                                                           bool only_practices) {
    // A session of unknown game passes for any game, but an unknown layout counts as '' and fails
    // when another is asked for. With only practices wanted, a session without a type drops out,
    // as its comparison is NULL.
    const auto sessions = TRY(db.rows<SessionTipCount>(
        {select_sessions, "WHERE track_name = ?2 AND car_name", in_list_3,
         "AND (?4 IS NULL OR game IS NULL OR game = ?4)", "AND (?5 IS NULL OR IFNULL(", layout_of_session,
         ", '') = ?5) AND (NOT ?6 OR session_type < 4)", newest_first},
        at_most(limit), track.text, TRY(names_of_car(db, car.text)), game, layout, only_practices));
    return trends_over(db, sessions, level);
}

Result<std::vector<CategoryTrend>> get_coaching_tip_trends_aggregate(Database& db, std::int64_t limit,
                                                                     LevelOfCategory level, bool join_turns,
                                                                     bool only_practices) {
    // Tracks and cars are mixed here, so a bare turn number means different corners; joining the
    // turns merges them.
    const auto sessions = TRY(db.rows<SessionTipCount>(
        {select_sessions, "WHERE NOT ?2 OR session_type < 4", newest_first}, at_most(limit), only_practices));
    return trends_over(db, sessions, level, join_turns);
}

Result<std::vector<CategoryTrend>> get_coaching_tip_trends_aggregate_for_car(Database& db, const CarName& car,
                                                                             std::int64_t limit,
                                                                             LevelOfCategory level,
                                                                             bool join_turns,
                                                                             bool only_practices) {
    std::string letters = lower_ascii(car.display_name());  // as SQLite's LOWER
    // Must remove the same three characters as the query does, or the two sides would never be
    // equal: "Car_A-1" and "car a1" both become "cara1".
    std::erase_if(letters, [](char c) { return c == '_' || c == ' ' || c == '-'; });
    // Either test is enough: the same letters, or one of the car's known names. The brackets
    // around the OR make the session type apply to both.
    const auto sessions = TRY(db.rows<SessionTipCount>(
        {select_sessions, "WHERE (LOWER(REPLACE(REPLACE(REPLACE(car_name, '_', ''), ' ', ''), '-', '')) = ?2",
         "OR car_name", in_list_3, ") AND (NOT ?4 OR session_type < 4)", newest_first},
        at_most(limit), letters, TRY(names_of_car(db, car.text)), only_practices));
    return trends_over(db, sessions, level, join_turns);
}

}
