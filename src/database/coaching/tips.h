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
    "WHERE later.session_id > ct.session_id AND ct.created_at >= later.started_at - 2))";

}
