#pragma once
#include "database/setups/issues.h"
#include "setups/issues/lever_history.h"
#include "setups/pipeline/apply_action.h"
#include "setups/pipeline/chassis.h"

// What goes into the pass over the stored findings, and what comes out of it.
namespace setups {

inline constexpr std::uint8_t required_confidence = 55;

inline constexpr std::size_t laps_to_judge = 5;
inline constexpr std::int64_t two_weeks_s = 14 * 86'400;

// In how many runs of five clean laps a symptom showed.
struct SymptomSupport {
    std::size_t clean_laps = 0, passes = 0, passes_with_symptom = 0;
    // Against the evenings before, on the same balance
    bool is_late_surprise = false, is_beyond_chance = false;

    SymptomSupport& operator+=(const SymptomSupport& other) {
        clean_laps += other.clean_laps;
        passes += other.passes;
        passes_with_symptom += other.passes_with_symptom;
        return *this;
    }
};

// A stored finding with its texts read.
struct Row : database::SetupIssueRecord {
    std::optional<SetupAction> action;
    // Of its evidence
    std::optional<bool> measured_wet;
    std::optional<float> target_psi, cold_psi, air_temp;
    std::optional<float> aid_level;         // of TC or ABS
    std::optional<SymptomSupport> support;  // none: it is not judged on clean laps

    [[nodiscard]] std::int64_t id() const { return issue_id.value_or(-1); }
    [[nodiscard]] bool is_pending() const { return !applied_at; }
    [[nodiscard]] bool is_drivers_word() const { return source == "driver"; }
    [[nodiscard]] bool moves(bool (*kind_of_lever)(SetupParameter)) const {
        return action && kind_of_lever(action->parameter);
    }
    [[nodiscard]] std::string label() const { return issue_type + "|" + affected_area; }
};
using Rows = std::vector<const Row*>;  // the newest first

struct LearnedReference {
    PerWheel<float> cold_psi{};
    float air_temp = 0;
    std::int64_t calibrated_at = 0;
};

struct PassContext {
    const KnownCar& car;
    VariantKey variant = practice_dry;
    std::int64_t now = 0;
    std::optional<std::int64_t> live_session = {};
    std::optional<std::int64_t> previous_export = {};  // its time, if this session has had one
    bool pressures_only = false;
    bool is_parked = false;

    // Of this car on this track
    std::vector<SetupSnapshot> snapshots = {};  // that were driven, by when that began; the newest first
    std::optional<std::vector<std::int64_t>> driven_sessions =
        std::vector<std::int64_t>();  // none: unreadable
    std::optional<std::vector<std::int64_t>> driven_in_this_weather = {};
    std::optional<PerWheel<float>> brake_temps = {};  // the history's, in this weather
    std::optional<LearnedReference> reference = {};
    std::vector<SetupAction> not_driven_yet = {};  // applied; the newest first
    std::vector<SetupAction> taken_back = {};      // by lap times, in the last two weeks
    bool balance_waits_for_laps = false;           // none speak for a further step yet
    LeverHistory levers = {};
    std::optional<SetupSnapshot> best_pace = {};

    // By a session with a timed lap, other than the live one.
    [[nodiscard]] bool was_followed(std::int64_t session, bool in_this_weather = false) const {
        const auto& sessions = in_this_weather ? driven_in_this_weather : driven_sessions;
        return sessions && std::ranges::any_of(*sessions, [&](std::int64_t later) {
                   return later > session && later != live_session;
               });
    }
};

struct SkippedRow {
    const Row* row;
    SkipReason reason;
    bool is_written = row->is_pending();  // an applied row is refused only in the log
};

struct MarkedRow {
    std::int64_t issue_id;
    std::optional<SetupAction> as_applied;
    bool is_shadow = false;  // it asked for the same as the one that moved the lever
};

// It points into the rows that it was made from.
struct Decision {
    ManagedSetup setup;
    std::vector<AppliedChange> changes = {};
    std::vector<MarkedRow> applied = {};
    std::vector<SkippedRow> skipped = {};
    std::vector<std::int64_t> superseded = {}, evaluated = {};
    std::vector<std::string> owners = {};  // for the log: which row had each lever

    void refuse(const Row& row, SkipReason reason) { skipped.push_back({&row, reason}); }
};

}
