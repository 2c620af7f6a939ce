#pragma once
#include "database/setups/electronics.h"
#include "setups/events.h"
#include "setups/pipeline/decision.h"
#include "setups/pipeline/driven_setups.h"
#include "setups/pipeline/live_values.h"
#include "setups/pipeline/pressures.h"
#include "setups/seat.h"

namespace setups {

// What the store has of one car on one track, for the length of one order: laps with their fuel are slow to
// read, and several rules ask for the same ones. What cannot be read is logged, and the order does without.
class CarRecords {
public:
    CarRecords(database::Database& db, const Seat& seat);

    // Again, now that an export has added one; `unrecorded` is its snapshot if that still waits for a
    // session.
    void read_snapshots(const std::optional<SetupSnapshot>& unrecorded = {});

    [[nodiscard]] DrivenSetups driven(bool wet);
    [[nodiscard]] std::optional<database::TirePressureReference> reference(bool wet);
    [[nodiscard]] PressureRecords pressures(bool wet);
    [[nodiscard]] std::optional<AidLevels> electronics_preference(VariantKey variant);
    [[nodiscard]] std::optional<float> brake_bias_preference(VariantKey variant);
    [[nodiscard]] std::set<SetupParameter> levers_already_moved();
    struct AppliedChange {
        std::int64_t issue_id;
        SetupAction action;
    };
    struct Regressed {
        std::vector<AppliedChange> changes;
        // Beyond all chance, and the driver was seen on them, not perhaps on a setup of his own.
        bool are_to_be_told = false;
    };
    // What built the newest setup of this variant, if it was slower than the one before.
    [[nodiscard]] Regressed changes_behind_a_regression(VariantKey variant);
    // Timed laps with these bars and this wing. None: no setup has any.
    [[nodiscard]] std::optional<std::size_t> laps_on_balance_of(const SetupValues& values, bool wet);

    // What lap times took back in the last two weeks and still speak against; those of `live_session` do not
    // count yet.
    [[nodiscard]] std::vector<SetupAction> slower_changes(bool wet, std::optional<std::int64_t> live_session);

    [[nodiscard]] EventCounts slides_of_last_short_run(const SetupValues& values, bool wet) const;

    // Completes `context`, and answers the rows to decide on.
    [[nodiscard]] std::vector<Row> read_for_pass(PassContext& context,
                                                 std::optional<std::int64_t> except_session);

private:
    using Laps = Result<std::vector<database::LapFuelRow>>;

    const Laps& clean_laps(std::int64_t session, bool wet, std::optional<std::int64_t> until = {});
    std::optional<std::int64_t> first_applied_export_after(const SetupSnapshot& snapshot,
                                                           std::int64_t session);
    void cut_at_mid_session_export(DrivenSetup& setup, std::int64_t session);
    // None: the driver never stopped for that file.
    std::optional<std::int64_t> loaded_at(const SetupSnapshot& mid_session, std::int64_t session);
    std::vector<SetupSnapshot> driven_since_when(std::span<const Row> rows);
    [[nodiscard]] std::size_t laps_on(const DrivenSetup& setup, bool wet);
    [[nodiscard]] bool was_found_slower(const SetupSnapshot& proposal) const;
    [[nodiscard]] std::vector<std::int64_t> sessions_set_up_as(std::int64_t session, bool wet,
                                                               SetupParameter parameter);
    std::optional<SymptomSupport> support_in(std::int64_t session, bool wet, const Row& row);
    void compare_with_evenings_before(Row& row, bool wet);
    void add_support(std::vector<Row>& rows, const PassContext& context);

    database::Database& db_;
    const Seat& seat_;
    const names::CarName car_;
    const names::TrackName track_;
    std::vector<SetupSnapshot> snapshots_;
    std::vector<database::ChangeTakenBack> taken_back_;
    std::array<std::optional<std::vector<DrivenSetup>>, 2> driven_;  // dry, wet
    std::map<std::tuple<std::int64_t, bool, std::optional<std::int64_t>>, Laps> laps_;
    std::map<std::tuple<std::int64_t, bool, std::string>, std::optional<SymptomSupport>> support_;
};

[[nodiscard]] database::PressureKey pressure_key(const Seat& seat, bool wet);
[[nodiscard]] database::ElectronicsKey electronics_key(const Seat& seat, VariantKey variant);

}
