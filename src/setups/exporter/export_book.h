#pragma once
#include "base/guarded.h"
#include "setups/exporter/last_export.h"
#include "setups/pipeline/chassis.h"
#include "setups/pipeline/driven_setups.h"

#include <filesystem>

namespace setups {

struct ExportOrder;
struct Workbench;

// The files of the session that is being driven: which is the newest, which was the fastest, and what has to
// be taken back if the driver never gets to drive it.
class ExportBook {
public:
    explicit ExportBook(Snapshot<LastExport>& published) : published_(published) {}

    // What a change of session has done to setup and rows.
    struct Undo {
        Seat seat;
        VariantKey variant;
        std::optional<std::int64_t> session_id;
        std::vector<std::int64_t> rows;
        ManagedSetup before, after;
    };
    struct Entry {
        std::filesystem::path file;
        PerWheel<float> cold_psi;
        std::optional<SetupSnapshot> snapshot;  // not stored while there is no session to file it under
        std::optional<Undo> undo;
        std::vector<std::int64_t> built_by;  // the rows that changed something in it
        bool is_as_good_as_loaded = false;   // by who drives on the one before
    };
    void register_export(const ExportOrder& order, Entry entry, const Clock& clock);

    [[nodiscard]] std::optional<std::int64_t> exported_at_for(const Seat& seat,
                                                              std::optional<std::int64_t> session) const;

    // ---- what only the frames show; `number` names the export that the loop meant

    void session_has_row(Workbench& bench, std::uint64_t number, std::int64_t session_id);
    void driver_is_on_it(Workbench& bench, std::uint64_t number, std::int32_t lap);
    void driver_is_on_another(Workbench& bench, std::uint64_t number);
    void driver_may_be_on_another(Workbench& bench, std::uint64_t number, std::int32_t lap);
    void compare_with_car(Workbench& bench, std::uint64_t number);
    void lap_was_driven(std::int32_t lap);
    void add_slides(Workbench& bench, const database::Slides& slides) const;  // of a clean lap
    // Freezes the session if the newest file is clearly slower than an earlier one, of which a copy is kept.
    void check_pace(Workbench& bench, std::uint64_t number, std::int32_t lap);
    void end_session(Workbench& bench);

private:
    struct Run {
        std::filesystem::path file;
        std::string bytes;
        std::vector<std::int64_t> built_by;
        std::vector<database::LapFuelRow> laps = {};
    };

    [[nodiscard]] bool loads_our_files(database::Database& db, std::int64_t days) const;
    void note_whether_ignored(Workbench& bench, bool is_ignored);
    void take_back(Workbench& bench, const Undo& undo);
    void freeze_if_slower(Workbench& bench);
    void freeze(Workbench& bench, const Run& best, const Duel& duel);
    void retire_what_built_the_newest(Workbench& bench) const;

    Snapshot<LastExport>& published_;
    LastExport last_;
    std::uint64_t exports_ = 0;
    std::optional<Run> newest_;
    std::array<std::vector<Run>, 2> earlier_;  // dry, wet
    std::optional<SetupSnapshot> snapshot_;    // of the newest
    std::optional<std::int64_t> driven_file_;  // when the one was written that he is on
    std::optional<Undo> undo_;
};

}
