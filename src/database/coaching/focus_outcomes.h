#pragma once
#include "database/database.h"

#include <limits>

// What the corner coach has practised with the driver, and where each session lost its time.
namespace database {

extern const Sql focus_outcomes_tables;

struct PracticeKey {
    std::int64_t session_id = 0;
    std::string car;    // display name
    std::string track;  // folded
    std::optional<std::string> layout;

    bool operator==(const PracticeKey&) const = default;
};
constexpr auto description(Of<PracticeKey>) {
    using K = PracticeKey;
    return record("PracticeKey", field<&K::session_id>(), field<&K::car>(), field<&K::track>(),
                  field<&K::layout>());
}

// ---- how a focus ended ------------------------------------------------------------------------------------

struct FocusOutcomeRow {
    PracticeKey session;
    std::int64_t segment = 0;  // the corner's number
    std::string corner_name, cause_kind, source, action_key;
    std::optional<std::string> action_args_json;
    std::int64_t heard_tries = 0, no_gain_tries = 0;
    std::optional<double> before_mean_s;
    std::int64_t before_count = 0;
    std::optional<double> after_mean_s;
    std::int64_t after_count = 0;
    double noise_s = 0.05;
    std::optional<double> reference_delta_before_s, reference_delta_after_s;
    double measured_loss_s = 0;
    std::int64_t fault_before_count = 0, fault_after_count = 0;
    std::optional<std::int64_t> reference_lap_id;
    std::string outcome;
    std::int64_t opened_lap = 0, closed_lap = 0;
    double opened_at = 0;  // s since 1970, as the next two
    std::optional<double> first_heard_at;
    double closed_at = 0;
    std::int64_t reference_revision = 0;
    bool reference_censored = false;
    bool corner_removed = false;
};
constexpr auto description(Of<FocusOutcomeRow>) {
    using R = FocusOutcomeRow;
    return record("FocusOutcomeRow", field<&R::segment>(), field<&R::corner_name>(), field<&R::cause_kind>(),
                  field<&R::source>(), field<&R::action_key>(), field<&R::action_args_json>(),
                  field<&R::heard_tries>(), field<&R::no_gain_tries>(), field<&R::before_mean_s>(),
                  field<&R::before_count>(), field<&R::after_mean_s>(), field<&R::after_count>(),
                  field<&R::noise_s>(), field<&R::reference_delta_before_s>(),
                  field<&R::reference_delta_after_s>(), field<&R::measured_loss_s>(),
                  field<&R::fault_before_count>(), field<&R::fault_after_count>(),
                  field<&R::reference_lap_id>(), field<&R::outcome>(), field<&R::opened_lap>(),
                  field<&R::closed_lap>(), field<&R::opened_at>(), field<&R::first_heard_at>(),
                  field<&R::closed_at>(), field<&R::reference_revision>(), field<&R::reference_censored>());
}
// Marks it when its corners were learned anew while it was open, or since.
Result<> insert_focus_outcome(Database& db, const FocusOutcomeRow& row);

struct FocusCredit {
    std::string cause_kind;
    std::string outcome;  // also "censored", and "worked" whenever the times say so
    std::uint32_t no_gain_tries = 0;
    std::int64_t session_id = 0;
};
constexpr auto description(Of<FocusCredit>) {
    using C = FocusCredit;
    return record("FocusCredit", field<&C::cause_kind>(), field<&C::outcome>(), field<&C::no_gain_tries>(),
                  field<&C::session_id>());
}
// Of all tracks and cars, the oldest first
Result<std::vector<FocusCredit>> load_focus_history(Database& db);

// ---- where a session lost its time ------------------------------------------------------------------------

struct CauseLossRow {
    std::int64_t segment = 0;
    std::string corner_name, cause_kind;
    double measured_loss_s = 0;  // of the corner, whatever the cause; so is the next
    std::int64_t pass_count = 0;
    std::int64_t ranked_first_count = 0, heard_tries = 0;
    std::int64_t cause_order = std::numeric_limits<std::int32_t>::max();  // its best place among the causes
    std::string source;
    std::optional<std::string> action_args_json;
    std::optional<std::int64_t> geometry_epoch;
};
constexpr auto description(Of<CauseLossRow>) {
    using R = CauseLossRow;
    return record("CauseLossRow", field<&R::segment>(), field<&R::corner_name>(), field<&R::cause_kind>(),
                  field<&R::measured_loss_s>(), field<&R::pass_count>(), field<&R::ranked_first_count>(),
                  field<&R::heard_tries>(), field<&R::cause_order>(), field<&R::source>(),
                  field<&R::action_args_json>(), field<&R::geometry_epoch>());
}
Result<> upsert_session_cause_loss(Database& db, const PracticeKey& session, const CauseLossRow& row);
// The session was coached, be it without any loss.
Result<> ensure_session_loss_context(Database& db, const PracticeKey& session);

// Habits that cost time in the last dry session before this one which is like it and was driven on the
// corners as they are known now: the dearest corner first, each with its commonest cause.
Result<std::vector<CauseLossRow>> load_last_session_losses(Database& db, const PracticeKey& session);
// ... and those of this one, since it is as wet as now. None of them: the last laps were not.
Result<std::vector<CauseLossRow>> load_session_losses(Database& db, std::int64_t session_id,
                                                      std::optional<bool> is_wet = {});

}
