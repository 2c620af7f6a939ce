#pragma once
#include "database/coaching/tips.h"
#include "database/database.h"

namespace database {

// Whether the coach has to say a thing more often than before, or less.

enum class TrendDirection : std::uint8_t { improving, worsening, stable };
constexpr auto description(Of<TrendDirection>) {
    return enumeration("TrendDirection", "Improving", "Worsening", "Stable");
}

struct SessionTipCount {
    std::int64_t session_id = 0;
    std::int64_t started_at = 0;
    std::int32_t laps = 0;
    std::int32_t total_tips = 0;
    std::int32_t played_tips = 0;
};
constexpr auto description(Of<SessionTipCount>) {
    using R = SessionTipCount;
    return record("SessionTipCount", field<&R::session_id>(), field<&R::started_at>(), field<&R::laps>(),
                  field<&R::total_tips>(), field<&R::played_tips>());
}

struct CategoryTrend {
    std::string category;
    std::optional<std::string> loop_cause;  // of a line of the segment loop: "loop.action.lift_gently"
    std::int32_t coaching_level = 1;
    std::int32_t total_tips = 0;
    TrendDirection trend = TrendDirection::stable;
    std::vector<SessionTipCount> per_session;  // newest first, also those without such a tip
};
constexpr auto description(Of<CategoryTrend>) {
    using R = CategoryTrend;
    return record("CategoryTrend", field<&R::category>(), field<&R::loop_cause>(),
                  field<&R::coaching_level>(), field<&R::total_tips>(), field<&R::trend>(),
                  field<&R::per_session>());
}

// Over the last `limit` sessions; what was said most comes first. In races and qualifying the coach speaks
// little of corners: who wants to know whether a driver needs less advice there asks for `only_practices`.
Result<std::vector<CategoryTrend>> get_coaching_tip_trends(Database& db, const TrackName& track,
                                                           const CarName& car, std::int64_t limit,
                                                           std::optional<std::string_view> game,
                                                           LevelOfCategory level,
                                                           std::optional<std::string_view> layout = {},
                                                           bool only_practices = false);
// Of all tracks and cars. Each track has another "Turn 8": with `join_turns`, corners that have only a number
// are one topic, "loop_action:L1" in place of "loop_action:L1:Turn 8".
Result<std::vector<CategoryTrend>> get_coaching_tip_trends_aggregate(Database& db, std::int64_t limit,
                                                                     LevelOfCategory level,
                                                                     bool join_turns = false,
                                                                     bool only_practices = false);
// Of all tracks. Capitals, blanks, hyphens and underscores in the car's name do not matter.
Result<std::vector<CategoryTrend>> get_coaching_tip_trends_aggregate_for_car(Database& db, const CarName& car,
                                                                             std::int64_t limit,
                                                                             LevelOfCategory level,
                                                                             bool join_turns = false,
                                                                             bool only_practices = false);

}
