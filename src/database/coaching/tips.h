#pragma once
#include "database/database.h"

namespace database {

extern const Sql tips_tables;

// A line of the coach, and what became of it.
struct CoachingTipRow {
    std::int64_t tip_id = 0;
    std::int64_t session_id = 0;
    std::optional<std::int32_t> lap_number;
    std::optional<std::string> category;
    std::int32_t coaching_level = 1;
    std::int32_t priority = 0;  // 0 critical to 3 low
    std::string text;
    std::optional<std::string> reason;
    std::optional<std::string> evidence;  // of the corner coach: stored as the reason, and shown nowhere
    std::optional<std::string> corner_label;
    std::int64_t fingerprint = 0;
    std::string status = "queued";  // then played, skipped or rejected
    std::optional<std::string> skip_reason;
    double enqueue_time = 0;  // on the queue's clock
    std::optional<double> played_time;
    std::int64_t created_at = 0;
};
constexpr auto description(Of<CoachingTipRow>) {
    using T = CoachingTipRow;
    return record("CoachingTipRow", field<&T::tip_id>(), field<&T::session_id>(), field<&T::lap_number>(),
                  field<&T::category>(), field<&T::coaching_level>(), field<&T::priority>(),
                  field<&T::text>(), field<&T::reason>(), field<&T::corner_label>("corner_id"),
                  field<&T::fingerprint>(), field<&T::status>(), field<&T::skip_reason>(),
                  field<&T::enqueue_time>(), field<&T::played_time>(), field<&T::created_at>());
}

// Answers the tip with its id and its time.
Result<CoachingTipRow> insert_coaching_tip(Database& db, CoachingTipRow tip);
// With the text as it was spoken.
Result<> mark_tip_played(Database& db, std::int64_t tip_id, double played_time, std::string_view text);
Result<> mark_tip_skipped(Database& db, std::int64_t tip_id, std::string_view reason);

// That a tip `ct` is shown with its session: it was not refused, and not written when the next one had begun.
inline constexpr std::string_view tip_is_shown =
    "(ct.status <> 'rejected' AND NOT EXISTS (SELECT 1 FROM sessions later "
    "JOIN sessions own ON own.session_id = ct.session_id "
    "WHERE later.session_id > ct.session_id AND ct.created_at >= later.started_at - 2 "
    "AND later.started_at >= own.started_at))";  // otherwise the computer's clock was behind in the later one

// ---- reading; track and car by the names as the sessions have them, and sessions without a game count for
// every game

// The coaching level of a category as it is today, whatever it was when the tip was stored.
using LevelOfCategory = int (*)(std::string_view category);

// In the order in which they were queued.
Result<std::vector<CoachingTipRow>> get_session_coaching_tips(Database& db, std::int64_t session_id,
                                                              LevelOfCategory level);
// The newest 200.
Result<std::vector<CoachingTipRow>> get_coaching_tips_for_track_car(Database& db, const TrackName& track,
                                                                    const CarName& car,
                                                                    std::optional<std::string_view> game,
                                                                    LevelOfCategory level);

struct CoachingTipWithContext {
    std::int64_t tip_id = 0;
    std::int64_t session_id = 0;
    std::optional<std::int32_t> lap_number;
    std::optional<std::string> category;
    std::int32_t coaching_level = 1;
    std::int32_t priority = 0;
    std::string text;
    std::optional<std::string> reason;
    std::optional<std::string> corner_label;
    std::string status;
    std::int64_t created_at = 0;
    std::string track_name;  // of its session, as the next two
    std::string car_name;
    std::int64_t started_at = 0;
};
constexpr auto description(Of<CoachingTipWithContext>) {
    using R = CoachingTipWithContext;
    return record("CoachingTipWithContext", field<&R::tip_id>(), field<&R::session_id>(),
                  field<&R::lap_number>(), field<&R::category>(), field<&R::coaching_level>(),
                  field<&R::priority>(), field<&R::text>(), field<&R::reason>(),
                  field<&R::corner_label>("corner_id"), field<&R::status>(), field<&R::created_at>(),
                  field<&R::track_name>(), field<&R::car_name>(), field<&R::started_at>());
}
// The newest of all that were spoken.
Result<std::vector<CoachingTipWithContext>> get_all_coaching_tips(Database& db, std::int64_t limit,
                                                                  bool include_skipped,
                                                                  LevelOfCategory level);

// Track, car and game; only the game may be missing. The last driven first.
using TrackCarGame = std::array<std::optional<std::string>, 3>;
Result<std::vector<TrackCarGame>> get_tracks_with_tips(Database& db);

// Refused tips do not count.
struct CoachingTipStats {
    std::int32_t total_tips = 0;
    std::int32_t played_count = 0;
    std::int32_t skipped_count = 0;
    std::int32_t queued_count = 0;
    std::vector<JsonText> by_category;  // the ten most frequent: [base category, tips, distinct categories]
};
constexpr auto description(Of<CoachingTipStats>) {
    using R = CoachingTipStats;
    return record("CoachingTipStats", field<&R::total_tips>(), field<&R::played_count>(),
                  field<&R::skipped_count>(), field<&R::queued_count>(), field<&R::by_category>());
}
Result<CoachingTipStats> get_coaching_tip_stats(Database& db, std::int64_t session_id);

struct TopProblemCorner {
    std::string corner_id;  // its label
    std::int32_t tip_count = 0;
    std::optional<std::string> top_category;
};
constexpr auto description(Of<TopProblemCorner>) {
    using R = TopProblemCorner;
    return record("TopProblemCorner", field<&R::corner_id>(), field<&R::tip_count>(),
                  field<&R::top_category>());
}
// Of the last ten sessions in which the coach spoke of corners: what was hard before may be so no more.
Result<std::vector<TopProblemCorner>> get_top_problem_corners(Database& db, const TrackName& track,
                                                              const CarName& car, std::int64_t limit,
                                                              std::optional<std::string_view> game,
                                                              std::optional<std::string_view> layout = {});

}
