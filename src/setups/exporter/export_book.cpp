/*
 * Keeps track of the newest export while a session runs: whether the driver is on it, whether it
 * is slower than earlier exports, and whether its changes may stay applied. register_export
 * numbers each export, and reports about the driver carry that number, so a late one about an
 * older file is dropped. A confirmed lap opens the way for check_pace, which may freeze the car
 * for the session. A pending undo lasts until lap_was_driven drops it or end_session carries it
 * out. State lives in last_, whose changes go out through published_, and database writes are
 * queued with their own copies of the data.
 */
#include "setups/exporter/export_book.h"

#include "platform/read_file.h"
#include "setups/cars/acc_catalogue.h"
#include "setups/cars/lmu_car.h"
#include "setups/exporter/car_records.h"
#include "setups/exporter/orders.h"
#include "setups/exporter/workbench.h"
#include "setups/garages/garage.h"
#include "setups/log_target.h"
#include "setups/pipeline/record.h"

namespace setups {
namespace {

using database::Database;

// Rounds each pressure to the nearest one the garage can show, by going to clicks and back. Games
// that don't count in clicks keep theirs, and so does a wheel at zero or below.
PerWheel<float> on_the_games_clicks(PerWheel<float> psi, const Seat& seat) {
    if (garage_or_none(seat.game).counting == Counting::clicks)
        for (float& each : psi)
            if (each > 0)
                each =
                    catalogue_pressure_from_clicks(seat.car, catalogue_clicks_from_pressure(seat.car, each));
    return psi;
}

// The next session starts from the newest snapshot, which must not hold changes whose rows are pending.
Result<> rewind_session_snapshot(Database& db, const ExportBook::Undo& undo) {
    // Without a session id no stored snapshot can be matched, so there is nothing to rewind.
    if (!undo.session_id) return {};
    const auto snapshots =
        TRY(database::get_setup_snapshots(db, undo.seat.stored_car(), undo.seat.stored_track()));
    // A proposal may share session and variant with the export but was not what the driver got, so
    // it must not be overwritten with the old values.
    const auto stored = std::ranges::find_if(snapshots, [&](const SetupSnapshot& each) {
        return each.session_id == std::to_string(*undo.session_id) && each.setup_hash == undo.variant.text()
               && !each.is_proposal;
    });
    if (stored == snapshots.end()) return {};
    SetupSnapshot rewound = snapshot_of(undo.before, undo.variant);
    // Only the setup itself goes back. Car, track, session and creation time stay those of the
    // stored record, so its age against other snapshots, which is_on_an_earlier_file compares,
    // does not change.
    rewound.car = stored->car;
    rewound.track = stored->track;
    rewound.session_id = stored->session_id;
    rewound.created_at = stored->created_at;
    rewound.applied_fingerprint = "";
    return database::insert_setup_snapshot(db, rewound);
}

// Pressures and brake bias outlast the way back to the baseline, and would take their step twice.
void restore_what_is_kept(ManagedSetup& stored, const ExportBook::Undo& undo) {
    // A value goes back only if it is still what the export set. With 26.0 before and 26.3 after,
    // a present 26.3 becomes 26.0, but a present 26.5 came later and stays. Brake bias and
    // pressures are judged separately, and the calibrated flag follows the pressures.
    for (const VariantKey key : variant_keys) {
        SetupVariant& now = stored.variant(key);
        const SetupVariant &before = undo.before.variant(key), &after = undo.after.variant(key);
        if (now.brake_bias == after.brake_bias) now.brake_bias = before.brake_bias;
        if (now.tyre_pressures_psi != after.tyre_pressures_psi) continue;
        now.tyre_pressures_psi = before.tyre_pressures_psi;
        now.pressures_calibrated = before.pressures_calibrated;
    }
}

// Le Mans Ultimate tells where the settings of the car stand. None: as in the file, or not told
std::int32_t clicks_from(const SetupSnapshot& file, const telemetry::lmu::Garage& garage) {
    // Adds up how far bars and rear wing stand from the file. With the front bar at 5 instead of 3
    // and the wing at 6 instead of 7, the answer is 3. Zero also means that the game told nothing,
    // so it is no proof of a match.
    const auto car = garage.loaded(file.car);
    std::int32_t clicks = 0;
    if (!car || !car->settings) return clicks;
    for (const LmuSetting& setting : lmu_settings) {
        if (std::ranges::count(std::array{Slot::arb_front, Slot::arb_rear, Slot::rear_wing}, setting.slot)
            == 0)
            continue;
        const auto shown = value_of(*car->settings, setting.garage_key);
        const auto filed = click_at(file, setting.slot);
        // A filed click outside the range that the car shows would count as a difference the
        // driver never made, so such a setting is left out.
        if (shown && filed && clamp_param_index(*filed, *shown) == *filed)
            clicks += std::abs(shown->current - *filed);
    }
    return clicks;
}

// Then he has not loaded the newest, however little has changed since.
bool is_on_an_earlier_file(Database& db, const Seat& seat, const SetupSnapshot& newest,
                           const telemetry::lmu::Garage& garage) {
    // Because zero clicks can also mean not told, the caller asks this only after the newest file
    // has given more than zero. A failed read counts as no earlier file.
    const auto files = database::get_setup_snapshots(db, seat.stored_car(), seat.stored_track());
    return files && std::ranges::any_of(*files, [&](const SetupSnapshot& each) {
               return each.weather == newest.weather && each.created_at < newest.created_at
                      && clicks_from(each, garage) == 0;
           });
}

}

void ExportBook::register_export(const ExportOrder& order, Entry entry, const Clock& clock) {
    // Must be read before last_ is replaced below, as must the confirmation lap and the flags that
    // a repeated export of the same setup carries on.
    const bool goes_on = last_.is_for(order.seat, order.session_id);
    const bool is_same_setup = goes_on && entry.is_as_good_as_loaded;
    const auto driven_since = is_same_setup ? last_.confirmation_lap : std::nullopt;
    // Runs are compared only within one seat and session. The same setup again stays one run with
    // the rows that built it, while a different one sends the previous run, if it has laps, to the
    // earlier ones, under the weather still held in last_.
    if (!goes_on)
        earlier_ = {};
    else if (is_same_setup && newest_)
        entry.built_by = std::move(newest_->built_by);
    else if (newest_ && !newest_->laps.empty())
        earlier_[last_.wet].push_back(std::move(*newest_));
    newest_.reset();
    // The bytes are kept because the file may be overwritten later, and freeze needs the content
    // as it was exported. If it cannot be read there is no run, and pace is not judged.
    if (auto bytes = platform::read_file(entry.file))
        newest_ = Run{entry.file, std::move(*bytes), std::move(entry.built_by)};
    // driven_file_ is left alone here: until the driver is seen on the new file, slides still
    // belong to the one he was on.
    if (!is_same_setup) snapshot_ = std::move(entry.snapshot);

    // An export without an undo of its own leaves an earlier one waiting for the same lap as
    // before.
    const auto waiting_since = entry.undo ? std::optional(order.lap_number) : last_.rows_wait_for_lap_after;
    if (entry.undo) undo_ = std::move(entry.undo);
    last_ = {.number = ++exports_,
             .seat = order.seat,
             .session_id = order.session_id,
             .exported_at = clock.now(),
             .exported_at_unix = std::chrono::system_clock::to_time_t(clock.wall_now()),
             .cold_psi = on_the_games_clicks(entry.cold_psi, order.seat),
             .wet = order.variant.wet,
             .was_in_pits = order.live.in_pits,
             .confirmation_lap = driven_since,
             .is_ignored = is_same_setup && last_.is_ignored,
             .rows_wait_for_lap_after = waiting_since};
    published_.set(last_);
}

std::optional<std::int64_t> ExportBook::exported_at_for(const Seat& seat,
                                                        std::optional<std::int64_t> session) const {
    return last_.is_for(seat, session) ? std::optional(last_.exported_at_unix) : std::nullopt;
}

// An export made during a session change has no session id yet. Once the row exists, the id goes
// to last_, the snapshot and the pending undo, which needs it to find the snapshot again. Later
// calls do nothing.
void ExportBook::session_has_row(Workbench& bench, std::uint64_t number, std::int64_t session_id) {
    if (number != last_.number || last_.session_id) return;
    last_.session_id = session_id;
    published_.set(last_);
    if (!snapshot_) return;
    snapshot_->session_id = std::to_string(session_id);
    if (undo_ && !undo_->session_id) undo_->session_id = session_id;
    bench.writer.write_or_retry(
        "CVX-6030 record of the export", [snapshot = *snapshot_](Database& db) -> Result<> {
            TRY(database::insert_setup_snapshot(db, snapshot));
            step_log.info(
                "[SETUP] CVX-6030: recorded the {}/{} {} export made during the session change under session "
                "{}",
                snapshot.car, snapshot.track, snapshot.setup_hash, snapshot.session_id);
            return {};
        });
}

void ExportBook::note_whether_ignored(Workbench& bench, bool is_ignored) {
    if (!snapshot_ || std::exchange(snapshot_->is_ignored, is_ignored) == is_ignored) return;
    last_.is_ignored = is_ignored;
    published_.set(last_);
    // Without a session the flag stays in memory, and session_has_row writes it along with the
    // snapshot.
    if (snapshot_->session_id.empty()) return;
    bench.writer.write_or_retry("whether the setup is ignored", [snapshot = *snapshot_](Database& db) {
        return database::insert_setup_snapshot(db, snapshot);
    });
}

// Who always sets his own pressures before anybody looks is on a file by chance at most, and ignores none.
bool ExportBook::loads_our_files(Database& db, std::int64_t days) const {
    const auto snapshots =
        database::get_setup_snapshots(db, last_.seat.stored_car(), last_.seat.stored_track());
    std::size_t seen = 0, driven = 0;
    for (const SetupSnapshot& each : snapshots.value_or(std::vector<SetupSnapshot>())) {
        // The window ends at the last export, not at the present time.
        if (each.created_at <= last_.exported_at_unix - days * 86'400) continue;
        seen += each.slides.laps > 0 ? 1 : 0;
        driven += each.total_laps > 0 ? 1 : 0;
    }
    // Slides are stored only for a file the driver was taken to be on, so they mark the snapshots
    // he loaded. A third is enough: 4 of 12 driven ones pass, 4 of 13 do not. A failed read leaves
    // zero and answers no.
    return seen > 0 && 3 * seen >= driven;
}

void ExportBook::driver_is_on_another(Workbench& bench, std::uint64_t number) {
    if (number != last_.number || last_.confirmation_lap || !loads_our_files(bench.db, 14)) return;
    step_log.info("[SETUP] the driver has left the pits on another setup than the exported one for {}/{}",
                  last_.seat.car, last_.seat.track_key);
    note_whether_ignored(bench, true);
}

// Or he has set his own pressures. Whoever begins to do so must not wait for long.
void ExportBook::driver_may_be_on_another(Workbench& bench, std::uint64_t number, std::int32_t lap) {
    if (number != last_.number || last_.confirmation_lap) return;
    // The shorter window lets a new habit show sooner. driver_is_on_another then asks its own
    // fourteen days too, so both must speak for our files before the export counts as ignored.
    if (loads_our_files(bench.db, 7)) return driver_is_on_another(bench, number);
    driver_is_on_it(bench, number, lap);
    driven_file_.reset();  // these laps don't show that he loads our files
}

void ExportBook::driver_is_on_it(Workbench& bench, std::uint64_t number, std::int32_t lap) {
    if (number != last_.number || last_.confirmation_lap) return;
    note_whether_ignored(bench, false);
    // The creation time names the snapshot that add_slides writes to.
    driven_file_ = snapshot_ ? std::optional(snapshot_->created_at) : std::nullopt;
    step_log.info("[SETUP] CVX-5952 the driver is on the exported setup for {}/{} from lap {}",
                  last_.seat.car, last_.seat.track_key, lap);
    last_.confirmation_lap = lap;
    published_.set(last_);
}

void ExportBook::compare_with_car(Workbench& bench, std::uint64_t number) {
    if (number != last_.number || !snapshot_) return;
    constexpr std::int32_t own_touch = 2;
    const telemetry::lmu::Garage& garage = bench.parts.lmu_garage;
    const std::int32_t clicks = clicks_from(*snapshot_, garage);
    // An exact match with an earlier file counts as ignoring even one click away from the newest.
    // Otherwise up to two clicks pass as the driver's own touch, and more count as ignoring only
    // if he usually loads our files.
    const bool is_earlier = clicks > 0 && is_on_an_earlier_file(bench.db, last_.seat, *snapshot_, garage);
    const bool is_another = is_earlier || clicks > own_touch;
    driven_file_ = is_another ? std::nullopt : std::optional(snapshot_->created_at);
    note_whether_ignored(bench, is_earlier || (is_another && loads_our_files(bench.db, 14)));
}

void ExportBook::lap_was_driven(std::int32_t lap) {
    // The current lap must be past the one of the export: exported on lap 5, the rows stay applied
    // once lap 6 is reached, as lap 5 is then complete.
    if (!undo_ || !(lap > last_.rows_wait_for_lap_after)) return;
    step_log.info(
        "[SETUP] CVX-5951 lap {} completed on the {} session-change export for {}/{}, its {} row(s) stay "
        "applied",
        lap - 1, undo_->variant.text(), undo_->seat.car, undo_->seat.track_key, undo_->rows.size());
    undo_.reset();
    last_.rows_wait_for_lap_after.reset();
    published_.set(last_);
}

void ExportBook::add_slides(Workbench& bench, const database::Slides& slides) const {
    if (!driven_file_ || !last_.session_id) return;
    bench.writer.write_or_retry("slides of a lap",
                                [=, session = *last_.session_id, file = *driven_file_](Database& db) {
                                    return database::add_slides(db, session, file, slides);
                                });
}

void ExportBook::check_pace(Workbench& bench, std::uint64_t number, std::int32_t lap) {
    if (number != last_.number || !last_.session_id || !last_.confirmation_lap || last_.frozen) return;
    // The lower bound is exclusive, hence the minus one: confirmed on lap 10, reading starts after
    // 9 and includes 10. All laps are read again each time and replace those of the run.
    auto laps = database::get_session_lap_fuel(
        bench.db, *last_.session_id, {.after = *last_.confirmation_lap - 1, .up_to = lap, .wet = last_.wet});
    if (!laps)
        return step_log.info("[SETUP] CVX-5955 lap read failed for session {}: {}", *last_.session_id,
                             laps.error().text);
    // Where there are no pits, as in a hotlap, his tires are as old as the run.
    for (database::LapFuelRow& each : *laps)
        each.laps_since_pits = std::min(each.laps_since_pits, each.lap_number - *last_.confirmation_lap);
    if (newest_) {
        newest_->laps = std::move(*laps);
        freeze_if_slower(bench);
    }
    last_.pace_checked_on_lap = lap;
    published_.set(last_);
}

void ExportBook::freeze_if_slower(Workbench& bench) {
    constexpr double standard_errors = 3;  // by the end of a session it was asked some ten times
    const Run* best = nullptr;
    Duel lost;
    // Only runs in the same weather are compared. Among those that clearly beat the newest, the
    // one with the widest gap wins, and in the duel it is a while the newest is b.
    for (const Run& earlier : earlier_[last_.wet]) {
        const auto duel = at_matching_fuel(earlier.laps, newest_->laps);
        if (!duel || !duel->a_wins(standard_errors) || (best && duel->gap() <= lost.gap())) continue;
        best = &earlier;
        lost = *duel;
    }
    if (best) freeze(bench, *best, lost);
}

void ExportBook::freeze(Workbench& bench, const Run& best, const Duel& duel) {
    constexpr std::string_view ours = "Corvex ";
    // Stops further pace checks of this export; check_pace publishes it afterwards.
    last_.frozen = true;
    retire_what_built_the_newest(bench);
    std::string name = best.file.filename().string(), kept_at = "nowhere (write failed)";
    if (const auto at = name.find(ours); at != std::string::npos) {
        const auto copy = best.file.parent_path() / name.replace(at, ours.size(), "Corvex-Best ");
        // Written from the bytes kept at export, so the copy holds the faster setup even if its
        // file has changed since. A name without the prefix gets no copy.
        const auto written = bench.files.write_if_changed(copy, best.bytes);
        if (written) kept_at = copy.string();
        if (!written)
            step_log.warning("[SETUP] CVX-5955 could not keep the best setup at {}: {}", copy.string(),
                             written.error().text);
    }
    step_log.info(
        "[SETUP] CVX-5955 freezing {}/{} for the rest of session {}: the export confirmed on lap {} runs "
        "{:.3f}s "
        "median over {} laps, meaningfully slower than the session's best {:.3f}s over {} laps; best file "
        "kept at {}",
        last_.seat.car, last_.seat.track_key, *last_.session_id, *last_.confirmation_lap, duel.b.median,
        duel.b.count, duel.a.median, duel.a.count, kept_at);
}

// Else the next session would go on from the slower file, or make the same step anew.
void ExportBook::retire_what_built_the_newest(Workbench& bench) const {
    bench.writer.write_or_retry(
        "CVX-5955 rows behind a slower file", [rows = newest_->built_by](Database& db) -> Result<> {
            for (const std::int64_t id : rows)
                TRY(database::mark_issue_unachievable(db, id, database::slower_at_matching_fuel));
            return {};
        });
}

void ExportBook::take_back(Workbench& bench, const Undo& undo) {
    // The setup in memory goes back first, and the rows, the snapshot and the learned pressures
    // follow in the queued write. That write holds its own copy of the undo, since the one in
    // end_session is gone by a later retry.
    restore_what_is_kept(bench.setup_of(undo.seat), undo);
    const std::string label =
        fmt::format("CVX-5951 snapshot rewind for {}/{}", undo.seat.car, undo.seat.track_key);
    bench.writer.write_or_retry(label, [undo](Database& db) -> Result<> {
        int returned = 0;
        for (const std::int64_t id : undo.rows) returned += TRY(database::clear_issue_applied(db, id, {}));
        const InGame game(db, undo.seat.game);
        TRY(rewind_session_snapshot(db, undo));
        TRY(move_learned_pressures(db, pressure_key(undo.seat, undo.variant.wet),
                                   undo.after.variant(undo.variant), undo.before.variant(undo.variant)));
        step_log.info(
            "[SETUP] CVX-5951 the {} session for {}/{} ended before a lap on its file: {} of {} applied "
            "row(s) back "
            "to pending",
            undo.variant.text(), undo.seat.car, undo.seat.track_key, returned, undo.rows.size());
        return {};
    });
    bench.publish(undo.seat);
}

void ExportBook::end_session(Workbench& bench) {
    // An undo still here means that no lap was completed on the export. It is emptied before use,
    // so it cannot be carried out twice.
    if (const auto undo = std::exchange(undo_, std::nullopt)) take_back(bench, *undo);
    last_ = {};
    newest_.reset();
    earlier_ = {};
    snapshot_.reset();
    driven_file_.reset();
    published_.set(last_);
}

}
