#pragma once
#include "database/database.h"

namespace database {

extern const Sql struggles_tables;

// What the driver keeps losing time with at a corner, until it is overcome.

enum class StruggleIssue : std::uint8_t {
    braking,
    entry_speed,
    apex_speed,
    exit_speed,
    consistency,
    racing_line,
    trail_braking,
    throttle_application,
    steering_smoothness,
    corner_technique
};
constexpr auto description(Of<StruggleIssue>) {
    return enumeration("StruggleIssueType", "Braking", "EntrySpeed", "ApexSpeed", "ExitSpeed", "Consistency",
                       "RacingLine", "TrailBraking", "ThrottleApplication",
                       "SteeringSmootness",  // so the pages and stored reports have it
                       "CornerTechnique");
}

struct StruggleArea {
    std::int64_t id = 0;
    std::string track_name;
    std::string corner_name;
    StruggleIssue issue_type = StruggleIssue::corner_technique;
    std::int32_t session_count = 0;
    std::int64_t first_detected = 0;  // seconds since 1970
    std::int64_t last_detected = 0;
    bool resolved = false;
    std::optional<std::string> notes;
    std::optional<std::string> game;    // unknown in rows of old files, as the layout
    std::optional<std::string> layout;  // "": the track has none
};
constexpr auto description(Of<StruggleArea>) {
    using S = StruggleArea;
    return record("StruggleArea", field<&S::id>(), field<&S::track_name>(), field<&S::corner_name>(),
                  field<&S::issue_type>(), field<&S::session_count>(), field<&S::first_detected>(),
                  field<&S::last_detected>(), field<&S::resolved>(), field<&S::notes>(), field<&S::game>(),
                  field<&S::layout>());
}

struct StrugglePlace {
    TrackName track;  // in whatever form
    std::optional<std::string> layout;
    std::string game;
};
struct StruggleKey {
    StrugglePlace place;
    std::string corner_name;
    StruggleIssue issue = StruggleIssue::corner_technique;
};

// The row of exactly this game and layout, else one of which they are not known.
Result<std::optional<StruggleArea>> find_struggle(Database& db, const StruggleKey& key);
// Counts one more session with it; one that had been overcome begins again.
Result<StruggleArea> record_struggle(Database& db, const StruggleKey& key,
                                     std::optional<std::string_view> notes = {});
Result<> resolve_struggle(Database& db, const StruggleKey& key);
// Those still open, the most stubborn first.
Result<std::vector<StruggleArea>> get_active_struggles(Database& db, const StrugglePlace& place);

// It goes by corners as they were numbered before, or by nobody knows which: it never changes again.
Result<bool> struggle_is_frozen(Database& db, const StruggleArea& struggle, const StrugglePlace& place);

}
