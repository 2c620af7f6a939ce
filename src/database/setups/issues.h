#pragma once
#include "database/database.h"
#include "database/setups/issue_kinds.h"

namespace database {

extern const Sql issues_tables;

// What was found wrong with a setup, and what became of it: pending, then applied, unachievable or
// superseded. No function here begins a transaction, so that an export can do all its writing in one.

struct SetupIssueRecord {
    std::optional<std::int64_t> issue_id;
    std::int64_t session_id = 0;
    std::optional<std::int64_t> setup_id;
    std::string issue_type;  // "front_arb_too_stiff"
    std::string severity;
    std::string category;
    std::string affected_area;
    std::string description;  // in the language of that day, as the next
    std::string recommendation;
    std::optional<std::string> telemetry_evidence;
    std::int64_t created_at = 0;
    bool acknowledged = false;
    std::uint8_t confidence = 0;
    std::optional<std::int32_t> lap_number;
    std::optional<std::int64_t> applied_at;
    std::optional<std::string> applied_to_setup;
    std::string source = "telemetry";  // or history, or driver
    std::optional<std::string> action_json;
    std::optional<std::int64_t> session_type;  // of its session; only read, as the next
    bool moved_the_lever = false;              // an applied one may only have asked for what another did
    bool is_of_another_setup = false;          // its session was driven on one that is not ours
};
constexpr auto description(Of<SetupIssueRecord>) {
    using R = SetupIssueRecord;
    return record("SetupIssueRecord", field<&R::issue_id>(), field<&R::session_id>(), field<&R::setup_id>(),
                  field<&R::issue_type>(), field<&R::severity>(), field<&R::category>(),
                  field<&R::affected_area>(), field<&R::description>(), field<&R::recommendation>(),
                  field<&R::telemetry_evidence>(), field<&R::created_at>(), field<&R::acknowledged>(),
                  field<&R::confidence>(), field<&R::lap_number>(), field<&R::applied_at>(),
                  field<&R::applied_to_setup>(), field<&R::source>(), field<&R::action_json>(),
                  field<&R::session_type>(), field<&R::moved_the_lever>(), field<&R::is_of_another_setup>());
}

// ---- its life; false where the issue was not in a state for it

// The new id; 0 when the same was filed in the same five laps of the session.
Result<std::int64_t> insert_setup_issue(Database& db, const SetupIssueRecord& issue);
// One that the driver has asked for is never ignored: it adds its amount to the same request of these five
// laps and of like evidence, while that is pending, and takes it off one for the opposite.
Result<> file_driver_request(Database& db, SetupIssueRecord request);
// An export has looked at them. The number of those for which it was the first.
Result<std::int64_t> mark_issues_evaluated(Database& db, std::span<const std::int64_t> issue_ids);
// An export refused it, for now.
Result<bool> record_issue_skip(Database& db, std::int64_t issue_id, std::string_view reason);
// The same without counting it.
Result<bool> set_issue_skip_reason(Database& db, std::int64_t issue_id, std::string_view reason);

struct IssueApplication {
    std::string to_setup;
    std::optional<std::int64_t> session_id;
    std::optional<std::string> action_json;  // as it was applied
};
constexpr auto description(Of<IssueApplication>) {
    using R = IssueApplication;
    return record("IssueApplication", field<&R::to_setup>(), field<&R::session_id>(),
                  field<&R::action_json>());
}
Result<bool> mark_issue_applied(Database& db, std::int64_t issue_id, const IssueApplication& applied);

struct AppliedChange {
    std::string parameter;
    float before = 0, after = 0;
    bool clamped = false;
    std::optional<std::array<float, 2>> range;  // least, most
    bool filed = false;
};
constexpr auto description(Of<AppliedChange>) {
    using R = AppliedChange;
    return record("AppliedChange", field<&R::parameter>(), field<&R::before>(), field<&R::after>(),
                  field<&R::clamped>(), field<&R::range>(), field<&R::filed>());
}
Result<> record_applied_change(Database& db, std::int64_t issue_id, const AppliedChange& change);
// Pending again. With a session: only if it was applied in that one.
Result<bool> clear_issue_applied(Database& db, std::int64_t issue_id, std::optional<std::int64_t> session_id);
// The parameter stands at its limit, or lap times have taken an applied one back: see below.
Result<bool> mark_issue_unachievable(Database& db, std::int64_t issue_id, std::string_view reason);
// It was filed on a setup that the car no longer runs.
Result<bool> supersede_issue(Database& db, std::int64_t issue_id);
// The driver has done himself what he had asked for in this weather. The number of requests that waited.
Result<std::int64_t> settle_driver_requests(Database& db, const CarName& car, const TrackName& track,
                                            bool wet, std::string_view parameter, std::string_view direction);

// ---- reading; car and track in whatever form, in the game that is driven (Database::last_game)

// Those that can be acted on or were in the last 30 days, the newest first. Of `live_session` only the
// applied ones and those from the history.
Result<std::vector<SetupIssueRecord>> get_setup_issues(Database& db, const CarName& car,
                                                       const TrackName& track,
                                                       std::optional<std::int64_t> live_session);

struct AppliedAction {
    std::string action_json;
    std::optional<std::int64_t> applied_at;  // none: it was unachievable
    bool moved_the_lever = false;            // else it only asked for what another one did
};
constexpr auto description(Of<AppliedAction>) {
    using R = AppliedAction;
    return record("AppliedAction", field<&R::action_json>(), field<&R::applied_at>(),
                  field<&R::moved_the_lever>());
}
// The oldest first.
Result<std::vector<AppliedAction>> get_applied_setup_actions(Database& db, const CarName& car,
                                                             const TrackName& track);
// Applied, but no later session has a timed lap yet. The newest first.
Result<std::vector<std::string>> get_unproven_applied_actions(Database& db, const CarName& car,
                                                              const TrackName& track);

// Why a change was taken back.
inline constexpr std::string_view slower_at_matching_fuel = "slower_at_matching_fuel";
struct ChangeTakenBack {
    std::string action_json;
    std::optional<std::int64_t> session_id;  // in which it was applied; old rows name none
    std::int64_t applied_at = 0, taken_back_at = 0;
    bool is_wet = false;
};
constexpr auto description(Of<ChangeTakenBack>) {
    using R = ChangeTakenBack;
    return record("ChangeTakenBack", field<&R::action_json>(), field<&R::session_id>(),
                  field<&R::applied_at>(), field<&R::taken_back_at>(), field<&R::is_wet>());
}
Result<std::vector<ChangeTakenBack>> get_changes_taken_back(Database& db, const CarName& car,
                                                            const TrackName& track);

Result<std::vector<std::string>> get_history_issue_evidence(Database& db, const CarName& car,
                                                            const TrackName& track, std::string_view category,
                                                            std::int64_t except_session);

struct IssueAction {
    std::int64_t issue_id = 0;
    std::optional<std::string> action_json;
};
constexpr auto description(Of<IssueAction>) {
    using R = IssueAction;
    return record("IssueAction", field<&R::issue_id>(), field<&R::action_json>());
}
struct TimeSpan {
    std::int64_t after = 0, until = 0;
};
constexpr auto description(Of<TimeSpan>) {
    return record("TimeSpan", field<&TimeSpan::after>(), field<&TimeSpan::until>());
}
// What was applied then to a setup for this weather, and has not been taken back.
Result<std::vector<IssueAction>> get_issue_actions_applied_in(Database& db, const CarName& car,
                                                              const TrackName& track, const TimeSpan& span,
                                                              bool wet);

struct AppliedSetupIssue {
    std::int64_t issue_id = 0;
    std::int64_t session_id = 0;
    std::string car_name, car_model;
    std::string track_name;
    std::optional<std::string> session_type;  // practice, qualifying or race
    std::int64_t applied_at = 0;
    std::string issue_type;
    std::string category;
    std::string affected_area;
    std::string description;
    std::string recommendation;
    std::optional<std::string> action_json;
    std::optional<std::string> telemetry_evidence;
    std::uint8_t confidence = 0;
    std::optional<std::string> applied_to_setup;
    std::optional<std::int32_t> lap_number;
    std::string issue_title;  // for whoever shows it to fill, as the display data
    std::optional<std::string> applied_parameter;
    std::optional<float> applied_before, applied_after;
    std::optional<bool> applied_clamped;
    std::optional<std::array<float, 2>> applied_range;
    std::optional<std::string> game;
    float display_scale = 1;
    float display_offset = 0;
    std::string display_unit;
    std::uint8_t display_decimals = 0;
    std::optional<std::string> display_part;
    bool taken_back = false;            // the laps with it were slower
    std::optional<bool> applied_filed;  // not for the pages
};
constexpr auto description(Of<AppliedSetupIssue>) {
    using R = AppliedSetupIssue;
    return record("AppliedSetupIssue", field<&R::issue_id>(), field<&R::session_id>(), field<&R::car_name>(),
                  field<&R::car_model>(), field<&R::track_name>(), field<&R::session_type>(),
                  field<&R::applied_at>(), field<&R::issue_type>(), field<&R::category>(),
                  field<&R::affected_area>(), field<&R::description>(), field<&R::recommendation>(),
                  field<&R::action_json>(), field<&R::telemetry_evidence>(), field<&R::confidence>(),
                  field<&R::applied_to_setup>(), field<&R::lap_number>(), field<&R::issue_title>(),
                  field<&R::applied_parameter>(), field<&R::applied_before>(), field<&R::applied_after>(),
                  field<&R::applied_clamped>(), field<&R::applied_range>(), field<&R::game>(),
                  field<&R::display_scale>(), field<&R::display_offset>(), field<&R::display_unit>(),
                  field<&R::display_decimals>(), field<&R::display_part>(), field<&R::taken_back>());
}
// The newest of all cars and tracks.
Result<std::vector<AppliedSetupIssue>> list_applied_setup_issues(Database& db, std::int64_t limit);

Result<std::optional<std::int64_t>> first_applied_at_after(Database& db, std::int64_t session_id,
                                                           std::int64_t time);

struct IssueKind {
    std::string_view issue_type;
    std::string_view affected_area;
};
// In which runs of five laps the telemetry showed it.
Result<std::vector<std::int32_t>> get_issue_pass_indexes(Database& db, std::int64_t session_id,
                                                         const IssueKind& kind);

}
