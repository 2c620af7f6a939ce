/*
 * Turns an export order into a setup file for one seat, and keeps store, book and workbench in
 * step with it. export_setup prepares the bench and lets a Road choose its route by the occasion.
 * The driven routes build a Draft, let decide() work the findings into it, and record rows,
 * snapshot and file in a single store write. Only after that does keep() register the export and
 * replace the stored setup. Companion files and the menu export skip this recording. Road carries
 * state between steps, above all the template file of the variant in hand, so the driven file has
 * to come before its companions.
 */
#include "setups/exporter/export_road.h"

#include "base/text.h"
#include "setups/cars/brake_ducts.h"
#include "setups/exporter/car_records.h"
#include "setups/exporter/learned_reference.h"
#include "setups/exporter/workbench.h"
#include "setups/formats/setup_file.h"
#include "setups/garages/garage.h"
#include "setups/log_target.h"
#include "setups/pipeline/pass.h"
#include "setups/pipeline/record.h"
#include "setups/pipeline/seeding.h"
#include "telemetry/frame/telemetry_data.h"

#include <fmt/ranges.h>

namespace setups {
namespace {

namespace fs = std::filesystem;
using database::Database;

// In degrees Celsius. It stands in for a missing air temperature in the file label, and in the
// learned pressures when the track temperature is missing as well.
constexpr std::int32_t usual_air_temp = 20;

// A setup on its way into a file, and what the store shall learn with it.
struct Draft {
    // A copy of the bench's setup, so a draft that fails on the way leaves the stored one as it
    // was.
    ManagedSetup setup;
    VariantKey variant;
    PressureOutcome pressures = PressureOutcome::plain;
    // Filled for a session or weather change only. These rows are kept out of the decision and
    // marked unachievable in the store.
    std::vector<CarRecords::AppliedChange> changes_that_lost_time = {};
    // Set when the live levels count as the driver's own choice; record_draft saves it. A
    // companion may set it too, but does not save it.
    std::optional<database::ElectronicsLevels> preference = {};
    // By the driver, now or in an earlier session
    bool has_chosen_levels = false, has_chosen_bias = false;
};

// The driver could not load a file there.
bool lmu_fixed_setup_session(const Seat& seat, const telemetry::lmu::Garage& garage) {
    // Either sign is enough: the garage's flag for the loaded setup, or the word "fixed" in any
    // letter case in the car's or track's name. If the garage has nothing loaded or does not know
    // the flag, the names decide alone.
    if (!garage_or_none(seat.game).has_fixed_setups) return false;
    const auto loaded = garage.loaded(seat.car);
    return (loaded && loaded->fixed_setup_race == true)
           || lower_ascii(seat.car + " " + seat.track).find("fixed") != std::string::npos;
}

// Serves one order and is then dropped. It holds references to bench and order, so both must
// outlive it.
class Road {
public:
    Road(Workbench& bench, const ExportOrder& order, fs::path setups_dir)
        : bench_(bench),
          order_(order),
          seat_(order.seat),
          place_{seat_.game, std::move(setups_dir), seat_.car, seat_.track, seat_.layout},
          car_(bench.car_of(seat_)),
          records_(bench.db, seat_) {
        // The template is looked up with car_.lmu, so the bias points are added first. The
        // garage's front bias then replaces the one that came with the order; live_ is a copy, and
        // the order keeps its own.
        if (garage_.tells_clicks) bench.lmu_setups.add_bias_points(car_.lmu, place_.setups_dir);
        take_own_file(order.variant);
        if (const auto garage = car_.lmu.garage_bias()) live_.brake_bias = garage->front;
    }

    // A race_garage order is served by a companion alone: the race file is written, but no row is
    // marked and the book gets no entry.
    Result<Exported> travel() {
        switch (order_.occasion) {
            case Occasion::session_change:
            case Occasion::weather_change: return for_a_session();
            case Occasion::mid_session:
            case Occasion::pressure_correction: return within_a_session();
            case Occasion::menus: return from_the_menus();
            case Occasion::race_garage: return companion(race_ahead(), order_.race, "", {});
        }
        return fail("no such order");
    }

    // True as soon as the store write has gone through, even if no file was wanted. export_setup
    // reads it to see whether the corrected reference still has to be learned.
    [[nodiscard]] bool has_committed() const { return has_committed_; }

private:
    // Sets the template for one variant, in own_file_ and car_.own_file together. companion()
    // calls it again for its own variant and does not restore the former, so nothing for the
    // driven variant may be composed after a companion.
    void take_own_file(VariantKey variant) {
        own_file_ = records_.driven(variant.wet).empty()
                        ? find_export_template(place_, car_.lmu, variant)
                        : find_template_to_go_on(place_, bench_.files, car_.lmu, variant);
        // Cleared first, or the values read for the previous variant would stay when this one has
        // no file that qualifies.
        car_.own_file = {};
        // One of another track says less of the car than the garage does.
        if (own_file_ && garage_.read_own_file
            && (!car_.lmu.garage || own_file_->parent_path() == export_folder(place_)))
            car_.own_file = garage_.read_own_file(*own_file_).value_or(SectionedSetup());
    }

    // ---- the orders

    Result<Exported> for_a_session() {
        // The draft is built afresh, without the changes that made the car slower. Old files go
        // only after the new one is written, because TRY leaves before that on a failure.
        const VariantKey variant = order_.variant;
        step_log.info(
            "[SETUP] Session/weather change detected in telemetry loop, auto-exporting variant: {} "
            "(ambient={}C, "
            "track={}C)",
            variant.text(), air_temp(), order_.track_temp.value_or(0));
        Draft draft = fresh_draft(variant, order_.race, "primary");
        auto [changes, are_to_be_told] = records_.changes_behind_a_regression(variant);
        draft.changes_that_lost_time = std::move(changes);
        Exported exported = TRY(apply_findings_and_write(draft));
        exported.has_gone_back = are_to_be_told && !draft.changes_that_lost_time.empty();
        const bool has_companion = variant.session != SessionKind::practice;
        // With a companion to come, the clean-up is held to the weather just written, and the
        // companion clears its own. For a dry race session this call passes false and the wet
        // companion passes true. Practice has no companion and passes no limit.
        remove_old(variant, *exported.path, has_companion ? std::optional(variant.wet) : std::nullopt);
        // A companion that fails is only logged, since the driven file is already in place and is
        // still reported as exported.
        if (has_companion)
            log_failure(companion({variant.session, !variant.wet}, order_.race,
                                  variant.wet ? "dry companion" : "wet companion", !variant.wet));
        write_race_ahead();
        return exported;
    }

    // Goes on from the stored setup instead of rebuilding it. An export without a path means that
    // a mid-session look found nothing to change: then no old file is removed and no race file
    // written.
    Result<Exported> within_a_session() {
        Draft draft = stored_draft();
        Exported exported = TRY(apply_findings_and_write(draft));
        if (!exported.path) return exported;
        if (!order_.correction.is_empty())
            step_log.info("[SETUP] Proactive correction exported to: {}", exported.path->string());
        std::vector<std::string> changes;
        std::ranges::transform(exported.changes, std::back_inserter(changes), &AppliedChange::text);
        step_log.info("[SETUP] CVX-2992 mid-session export {} -> {}: applied={}", order_.variant.text(),
                      exported.path->string(), changes);
        // Only this weather's files are replaced; the other weather's companion is still needed if
        // the weather turns.
        remove_old(order_.variant, *exported.path, order_.variant.wet);
        write_race_ahead();
        return exported;
    }

    // Has no findings and no store write: a rebuilt practice setup with fuel and the stored
    // preferences. It works on a copy, which becomes the stored setup only once the file is
    // written.
    Result<Exported> from_the_menus() {
        ManagedSetup setup = bench_.setup_of(seat_);
        bench_.rebuild(setup, seat_, practice_dry, car_, records_);
        plan_fuel(setup, practice_dry, {}, "");
        if (const auto levels = records_.electronics_preference(practice_dry))
            apply_electronics_preference(setup, practice_dry, *levels);
        take_preferred_bias(setup, practice_dry);
        const fs::path path = TRY(write_file(setup, practice_dry)).path;
        step_log.info("[SETUP] Menu pre-export: {} setup ready at {}", garage_.label, path.string());
        bench_.setup_of(seat_) = std::move(setup);
        remove_old(practice_dry, path, {});
        return Exported{path};
    }

    // A file for a session that is not being driven: it has the findings, but nothing counts as applied.
    Result<Exported> companion(VariantKey variant, const RaceFacts& race, std::string_view strategy_label,
                               std::optional<bool> replaces_only_wet) {
        // Must come before fresh_draft and write_file, which both use the template of the variant.
        take_own_file(variant);
        const Draft draft = fresh_draft(variant, race, strategy_label);
        PassContext context{.car = car_, .variant = variant, .live_session = order_.session_id};
        const std::vector<Row> rows = records_.read_for_pass(context, {});
        // Of the decision only the setup is used. Its applied rows are dropped here, so they stay
        // open for the session in which they are driven.
        const fs::path path =
            TRY(write_file(setup_to_load(decide(rows, draft.setup, context), variant), variant)).path;
        remove_old(variant, path, replaces_only_wet);
        return Exported{.path = path, .pressures = draft.pressures};
    }

    [[nodiscard]] VariantKey race_ahead() const { return {SessionKind::race, order_.variant.wet}; }

    // From qualifying the game may go straight into the race's garage.
    void write_race_ahead() {
        // In a race session the driven export is itself the race file, and a second one would
        // write over the same variant. Otherwise the race file gets the weather of the order and
        // empty race facts.
        if (!garage_.is_silent_before_race || order_.variant.session == SessionKind::race) return;
        step_log.info(
            "[SETUP] CVX-5827: writing the race companion ahead of the race for {}/{} ({}{} export)",
            seat_.car, seat_.track_key, order_.occasion == Occasion::mid_session ? "mid-session " : "",
            name_of(order_.variant.session));
        log_failure(companion(race_ahead(), {}, "", {}));
    }

    static void log_failure(const Result<Exported>& companion) {
        if (!companion)
            step_log.warning("[SETUP] Failed to write the companion setup: {}", companion.error().text);
    }

    // ---- the setup before the findings

    [[nodiscard]] std::int32_t air_temp() const { return order_.air_temp.value_or(usual_air_temp); }

    // The order of the steps counts. The rebuild lays the ground for fuel, pressures and
    // preferences, and the car's live values come last because they depend on the two has_chosen
    // flags set just before.
    Draft fresh_draft(VariantKey variant, const RaceFacts& race, std::string_view strategy_label) {
        Draft draft{bench_.setup_of(seat_), variant};
        bench_.rebuild(draft.setup, seat_, variant, car_, records_);
        plan_fuel(draft.setup, variant, race, garage_.files_pit_strategy ? strategy_label : "");
        const Temperatures day{order_.air_temp, order_.track_temp};
        // Air temperature comes first, then track, then the usual 20. With no air reading and a
        // track at 31, the learned pressures are taken for 31.
        const auto learned =
            learned_gain_cold_pressures(records_.pressures(variant.wet), car_, seat_.track_key, variant.wet,
                                        day.air.value_or(day.track.value_or(usual_air_temp)));
        draft.pressures = apply_baseline_pressures(draft.setup, variant, learned, car_, day);
        take_preferred_electronics(draft);
        draft.has_chosen_bias = take_preferred_bias(draft.setup, variant);
        take_what_the_car_shows(draft);
        return draft;
    }

    // Nothing is rebuilt here, so both has_chosen flags stay false and the live levels and bias
    // are passed on even from a car that stands. A stored setup of the other weather cannot be
    // continued and takes the way below.
    Draft stored_draft() {
        const VariantKey variant = order_.variant;
        Draft draft{bench_.setup_of(seat_), variant};
        if (draft.setup.is_for_the_wet != variant.wet) return draft_for_turned_weather(draft.setup);
        take_what_the_car_shows(draft);
        return draft;
    }

    // In a race no file has followed the weather. The one for it goes on from the companion, with the fuel
    // that the race began with.
    Draft draft_for_turned_weather(const ManagedSetup& begun) {
        // fresh_draft has planned fuel of its own; fuel, race length and stints are then
        // overwritten from the other weather's variant. If the race began dry with 60 litres and
        // it rains, the wet variant gets those 60.
        const VariantKey variant = order_.variant;
        Draft draft = fresh_draft(variant, order_.race, "");
        const SetupVariant& before = begun.variant({variant.session, !variant.wet});
        SetupVariant& now = draft.setup.variant(variant);
        now.fuel_l = before.fuel_l;
        now.race_length_s = before.race_length_s;
        now.stints = before.stints;
        return draft;
    }

    void take_preferred_electronics(Draft& draft) {
        const VariantKey variant = draft.variant;
        // The car's levels speak only for the variant being driven. For a companion of another
        // variant the stored preference is used.
        const bool is_driven = variant == order_.variant;
        if (is_driven && !tyres_suit(live_.tyres, variant.wet))
            step_log.info(
                "[SETUP] CVX-6033: not taking the live TC/ABS as the {} preference (the tyres on the car are "
                "the "
                "other weather's)",
                variant.weather());
        const AidLevels& live = live_.levels;
        const database::ElectronicsLevels levels{live.tc, live.tc2, live.abs, live.engine_map};
        if (is_driven && live_.shows_preference(variant.wet) && database::can_be_preferred(levels))
            draft.preference = levels;
        // Live levels that qualify win over the stored preference. All of them go into the setup,
        // while the record for the store holds just TC, TC2, ABS and engine map.
        const auto preferred = draft.preference ? live : records_.electronics_preference(variant);
        draft.has_chosen_levels = preferred.has_value();
        if (preferred) apply_electronics_preference(draft.setup, variant, *preferred);
    }

    // Where the garage tells clicks, it is the one that knows the bias.
    bool take_preferred_bias(ManagedSetup& setup, VariantKey variant) {
        // Where the garage tells clicks this returns false, so has_chosen_bias stays false: the
        // live bias is not cleared for a standing car, and no filed bias is saved.
        const auto bias = garage_.tells_clicks ? std::nullopt : records_.brake_bias_preference(variant);
        if (bias) setup.variant(variant).brake_bias = bias;
        return bias.has_value();
    }

    // Changes a copy of live_, so what is blanked for one draft is still there for the next.
    // Unknown tyres are taken to be those of the ordered weather.
    void take_what_the_car_shows(Draft& draft) const {
        LiveCar live = live_;
        if (live.tyres == telemetry::Tyre::unknown)
            live.tyres = order_.variant.wet ? telemetry::Tyre::wet : telemetry::Tyre::dry;
        // A car that stands has those of whatever setup the game has loaded.
        if (draft.has_chosen_levels && !live.is_driving) live.levels = {};
        if (draft.has_chosen_bias && !live.is_driving) live.brake_bias = 0;
        apply_live_electronics_to_variant(draft.setup, draft.variant, live);
        hold_bias_near_the_car(draft.setup, draft.variant);
        if (garage_.tells_clicks) seed_lmu_brake_ducts(draft.setup.values, car_.lmu, car_.own_file);
    }

    // ---- findings, rows and file

    // What he is told to dial in on the track is in the file that he loads afterwards, or it would take that
    // back. Only there: until he has done it, our setup has what the car shows.
    [[nodiscard]] ManagedSetup setup_to_load(const Decision& decision, VariantKey variant) const {
        // The driver's changes go into this copy and not into the decision. keep() stores the
        // decision's setup, so file and stored setup differ on purpose until the car shows the
        // change.
        ManagedSetup setup = decision.setup;
        if (order_.occasion != Occasion::mid_session) return setup;
        for (const AppliedChange& change : decision.changes)
            if (change.is_for_the_driver()) dial_in(setup, variant, change);
        return setup;
    }

    // Compares positions in the enum: an Occasion inserted ahead of weather_change would count as
    // the start of a session.
    [[nodiscard]] bool starts_a_session() const { return order_.occasion <= Occasion::weather_change; }
    // A mid-session export without a correction is worth a file only if the findings changed
    // something. On the other occasions the file is wanted anyway.
    [[nodiscard]] bool needs_a_change() const {
        return order_.occasion == Occasion::mid_session && order_.correction.is_empty();
    }

    // Has two ways out of a failure. If a row was applied meanwhile, everything is read and
    // decided once more from the same untouched draft; a second failure of that kind is returned.
    Result<Exported> apply_findings_and_write(const Draft& draft) {
        auto exported = decide_and_record(draft);
        if (!exported && exported.error().code == row_applied_meanwhile) {
            step_log.info("[SETUP] {}, deciding once more", exported.error().text);
            exported = decide_and_record(draft);
        }
        if (exported || exported.error().code != store_busy || needs_a_change()) return exported;
        step_log.info("[SETUP] CVX-2976: DB busy, falling through to plain export for {}/{}", seat_.car,
                      seat_.track_key);
        // With the store busy, the draft is written without findings. The decision names no
        // applied rows, so none is taken for done and they can be decided on later.
        return keep(draft, Decision{draft.setup}, TRY(write_file(draft.setup, draft.variant)), std::nullopt);
    }

    // Reads the rows, decides, and records the result and the file in one write. Until that write
    // succeeds it changes neither the book nor the stored setup, which is what makes a second
    // attempt possible.
    Result<Exported> decide_and_record(const Draft& draft) {
        PassContext context{.car = car_,
                            .variant = draft.variant,
                            .live_session = order_.session_id,
                            .pressures_only = order_.occasion == Occasion::pressure_correction,
                            .is_parked = live_.is_parked};
        if (order_.occasion == Occasion::mid_session)
            context.previous_export = bench_.book.exported_at_for(seat_, order_.session_id);
        std::vector<Row> rows =
            records_.read_for_pass(context, starts_a_session() ? order_.session_id : std::nullopt);
        // Taking the row out is not enough: the action goes into the context too, so that decide()
        // knows what has just been taken back.
        for (const auto& [id, action] : draft.changes_that_lost_time) {
            std::erase_if(rows, [id = id](const Row& row) { return row.id() == id; });
            context.taken_back.push_back(action);
        }
        context.balance_waits_for_laps = balance_waits_for_laps(draft);
        // Has to run before decide(), which must see these rows as applied. They join the
        // decision's applied rows afterwards, so that record_decision marks them as well.
        const std::vector<MarkedRow> overtaken = retire_corrected_wheels(rows, context.now);
        Decision decision = decide(rows, draft.setup, context);
        decision.applied.insert(decision.applied.end(), overtaken.begin(), overtaken.end());

        const bool wants_file = !needs_a_change() || !decision.changes.empty();
        WrittenSetup written{};
        std::optional<SetupSnapshot> snapshot;
        // The file is written last: a store step that fails returns before there is a file, and a
        // file that fails makes the whole write fail. Without a wanted file, draft and decision
        // are still recorded.
        TRY(bench_.writer.write([&](Database& db) -> Result<> {
            const InGame game(db, seat_.game);
            TRY(record_draft(db, draft));
            TRY(record_decision(db, decision, context));
            if (!wants_file) return {};
            if (draft.has_chosen_bias) TRY(keep_filed_bias(db, draft.variant, decision, rows));
            // Gets the pressures before and after the decision, so that what was learned can
            // follow the findings' change.
            TRY(move_learned_pressures(db, pressure_key(seat_, draft.variant.wet),
                                       draft.setup.variant(draft.variant),
                                       decision.setup.variant(draft.variant)));
            const ManagedSetup to_load = setup_to_load(decision, draft.variant);
            if (!is_as_good_as_loaded(decision))
                snapshot = TRY(record_snapshot(db, to_load, decision.changes, draft.variant));
            written = TRY(write_file(to_load, draft.variant));
            return {};
        }));
        // Reached only if the write went through, as TRY returns otherwise.
        has_committed_ = true;
        if (wants_file) return keep(draft, std::move(decision), written, std::move(snapshot));
        step_log.info("[SETUP] CVX-2992 mid-session: 0 applied for {}/{} (skipped: {})", seat_.car,
                      seat_.track_key, decision.skipped.size());
        // Even without a file the draft has taken in what the car shows, and that becomes the
        // stored setup. The empty Exported tells within_a_session that there is nothing to clean
        // up.
        bench_.setup_of(seat_) = std::move(decision.setup);
        return Exported();
    }

    // What lock-ups have changed is in the later files, too. Hot brakes get their ducts opened.
    Result<> keep_filed_bias(Database& db, VariantKey variant, const Decision& decision,
                             std::span<const Row> rows) const {
        // Runs only if the draft used a preferred bias. That preference is set again in later
        // drafts and would undo a filed change, so the new value replaces it. A change made to
        // relieve hot brakes is left out; one of an unknown issue kind is saved.
        for (const AppliedChange& change : decision.changes) {
            if (change.parameter != SetupParameter::BrakeBias || !change.filed) continue;
            const auto row = std::ranges::find(rows, change.issue_id, &Row::id);
            if (row == rows.end()) continue;
            const auto* kind = database::setup_issue_kind(row->issue_type);
            if (!kind || !database::relieves_hot_brakes(kind->kind))
                TRY(database::save_brake_bias_preference(db, electronics_key(seat_, variant), change.after));
        }
        return {};
    }

    [[nodiscard]] bool balance_waits_for_laps(const Draft& draft) {
        const SetupValues& values = draft.setup.values;
        const bool wet = draft.variant.wet;
        // Laps are counted only at the start of a session. If there is no count, laps_to_judge
        // stands in, the comparison is false, and the second condition decides alone.
        const auto laps = starts_a_session() ? records_.laps_on_balance_of(values, wet) : std::nullopt;
        return laps.value_or(laps_to_judge) < laps_to_judge
               || has_gone_far_for_nothing(records_.driven(wet), draft.setup, garage_);
    }

    // Their advice would come on top of the correction.
    std::vector<MarkedRow> retire_corrected_wheels(std::vector<Row>& rows, std::int64_t now) const {
        // Retires a row if it is pending, moves the pressure of a single wheel, and the correction
        // moved that same wheel. A correction of the front left leaves advice for the front right
        // standing, and advice for a whole axle too.
        std::vector<MarkedRow> retired;
        for (Row& row : rows) {
            const auto is_of_one_wheel = [](SetupParameter parameter) {
                // Relies on the enum's order: the levers for single wheels stand before
                // TirePressureFront.
                return is_pressure_lever(parameter) && parameter < SetupParameter::TirePressureFront;
            };
            if (!row.is_pending() || !row.moves(is_of_one_wheel)
                || !order_.correction
                        .moved[SlotRun{lever(row.action->parameter).range}.wheel_of(Slot::tyre_pressure)])
                continue;
            step_log.info(
                "[SETUP] CVX-4178: retired {} (issue {}) - the proactive correction already moved that wheel "
                "this "
                "export",
                row.label(), row.id());
            // Changes the row in memory, for decide(); the returned mark is for the store. It
            // carries no applied action, so keep() does not count the row among those that built
            // the file.
            row.applied_at = now;
            retired.push_back({row.id(), std::nullopt, true});
        }
        return retired;
    }

    Result<> record_draft(Database& db, const Draft& draft) const {
        for (const auto& [id, action] : draft.changes_that_lost_time)
            TRY(database::mark_issue_unachievable(db, id, database::slower_at_matching_fuel));
        if (draft.preference)
            TRY(database::save_electronics_preference(db, electronics_key(seat_, draft.variant),
                                                      *draft.preference));
        // Shares the write with the rows, so a committed export has its reference stored and
        // export_setup need not learn it again.
        return order_.correction.is_empty() ? Result<>() : store_learned_reference(db, order_);
    }

    // It has no session while it waits for the session's row.
    Result<std::optional<SetupSnapshot>> record_snapshot(Database& db, const ManagedSetup& setup,
                                                         std::span<const AppliedChange> changes,
                                                         VariantKey variant) const {
        SetupSnapshot snapshot = snapshot_of_export(setup, changes, variant, car_);
        snapshot.car = seat_.car;
        snapshot.track = seat_.track_key;
        snapshot.created_at = db.now();
        snapshot.is_proposal = !starts_a_session();
        // With a session the snapshot is inserted at once. Without one, a proposal is dropped,
        // while the snapshot of a session start is returned with an empty session_id and travels
        // on in the book's entry.
        if (order_.session_id) {
            snapshot.session_id = std::to_string(*order_.session_id);
            TRY(database::insert_setup_snapshot(db, snapshot));
            return snapshot;
        }
        if (snapshot.is_proposal) {
            pipeline_log.info(
                "[SETUP] CVX-4216: no live session id, so the export for {}/{} {} was not recorded",
                seat_.car, seat_.track_key, variant.text());
            return std::nullopt;
        }
        pipeline_log.info(
            "[SETUP] CVX-6030: no live session id yet, so the export for {}/{} {} is handed back to be "
            "recorded once "
            "the session row exists",
            seat_.car, seat_.track_key, variant.text());
        return snapshot;
    }

    // Who drives on the file before has the same setup but for a tenth or two of a psi.
    [[nodiscard]] bool is_as_good_as_loaded(const Decision& decision) const {
        // Holds only for a correction too small to be worth loading, with no findings applied, and
        // with an earlier export for this seat and session in the book. Ask before register_export
        // enters the new file, or that file could pass for the earlier one.
        return !order_.correction.is_empty() && decision.changes.empty()
               && !order_.correction.is_worth_loading()
               && bench_.book.exported_at_for(seat_, order_.session_id);
    }

    // The file stands and the rows are committed: only now does the changed copy become the stored setup.
    Exported keep(const Draft& draft, Decision decision, const WrittenSetup& written,
                  std::optional<SetupSnapshot> snapshot) {
        Exported exported{.path = written.path,
                          .changes = decision.changes,
                          .is_as_before = !written.changed,
                          .pressures = draft.pressures,
                          .is_as_good_as_loaded = is_as_good_as_loaded(decision)};
        ExportBook::Entry entry{.file = written.path,
                                .cold_psi = decision.setup.variant(draft.variant).tyre_pressures_psi,
                                .snapshot = snapshot,
                                .undo = {},
                                .built_by = {},
                                .is_as_good_as_loaded = exported.is_as_good_as_loaded};
        // Only changes to garage levers count as having built the file. Rows that were marked
        // without an applied action are passed over.
        for (const MarkedRow& row : decision.applied)
            if (row.as_applied && is_garage_lever(row.as_applied->parameter))
                entry.built_by.push_back(row.issue_id);
        // Kept for a session change that applied rows, with the setup before and after. It copies
        // decision.setup, so it must stay ahead of the move into the bench below.
        if (order_.occasion == Occasion::session_change && !decision.applied.empty()) {
            entry.undo = {seat_, draft.variant, order_.session_id, {}, draft.setup, decision.setup};
            std::ranges::transform(decision.applied, std::back_inserter(entry.undo->rows),
                                   &MarkedRow::issue_id);
        }
        bench_.book.register_export(order_, std::move(entry), *bench_.db.program().clock);
        bench_.setup_of(seat_) = std::move(decision.setup);
        // A snapshot with a session id is already in the store. Only one still waiting for its
        // session is handed to the records, which could not find it there.
        if (snapshot && !snapshot->session_id.empty()) snapshot.reset();
        records_.read_snapshots(snapshot);
        return exported;
    }

    Result<WrittenSetup> write_file(const ManagedSetup& setup, VariantKey variant) {
        // Keeps the bench's notice of an unsaved setup current: a written file clears it,
        // not_saved sets it, and other errors leave it as it is.
        Result<WrittenSetup> written = compose_and_write(setup, variant);
        if (written) bench_.unsaved.set(std::nullopt);
        if (written || written.error().code != not_saved) return written;
        const std::string& why = written.error().text;  // what the system says stands last
        // Takes what follows the last colon and space: "cannot save: access denied" becomes
        // "access denied".
        bench_.unsaved.set(UnsavedSetup{std::string(names::game(seat_.game).id), place_.setups_dir.string(),
                                        why.substr(why.rfind(": ") + 2)});
        return written;
    }

    Result<WrittenSetup> compose_and_write(const ManagedSetup& setup, VariantKey variant) {
        // Held in a local variable because the file order below gets only the bare pointer, which
        // must stay valid until the file is built.
        const auto evo_baseline = bench_.evo_baseline(seat_, variant.wet);
        const auto& stints = setup.variant(variant).stints;
        const SetupFileOrder file{seat_.game, setup,    variant,           own_file_,
                                  stints,     car_.lmu, evo_baseline.get()};
        // Checked before a path is made. The error code separates a garage that has not reported
        // yet, where a later try may succeed, from a baseline that is simply absent.
        if (const Result<> filled = has_baseline(file); !filled) {
            const bool waits_for_garage = garage_.tells_clicks && !car_.lmu.garage;
            return fail_with(waits_for_garage ? int{no_baseline_before_garage} : no_baseline,
                             filled.error().text);
        }
        // One stop fewer than stints: three stints put two stops in the label. Without a stint
        // plan the label gets none.
        const auto stops = stints ? std::optional(stints->stints - 1) : std::nullopt;
        const auto path = exported_setup_path(place_, export_label(variant, air_temp(), stops));
        if (!path)
            return fail_with(path.error().code, fmt::format("no folder for {}/{} variant={}: {}", seat_.car,
                                                            seat_.track, variant.text(), path.error().text));
        const WrittenSetup written = TRY(build_setup_file(bench_.files, *path, file));
        step_log.info("[SETUP] {}: {}",
                      written.changed ? "Auto-exported setup to" : "Setup unchanged, file left as it was",
                      path->string());
        return written;
    }

    // Clears files of the variant's session kind and names the one just written, so that it is
    // spared.
    void remove_old(VariantKey variant, const fs::path& written, std::optional<bool> only_wet) {
        bench_.files.remove_old_exports(place_, variant.session, {{written}}, only_wet);
    }

    Workbench& bench_;
    const ExportOrder& order_;
    const Seat& seat_;
    // Initialised from seat_, and members are initialised in the order of declaration, so it has
    // to stay below it.
    const Garage& garage_ = garage_or_none(seat_.game);
    const ExportPlace place_;
    KnownCar car_;
    LiveCar live_ = order_.live;
    CarRecords records_;
    // Belongs to the variant last given to take_own_file, which need not be the order's.
    std::optional<fs::path> own_file_;
    bool has_committed_ = false;
};

}

Result<Exported> export_setup(Workbench& bench, const ExportOrder& order) {
    const Seat& seat = order.seat;
    const bool corrects = !order.correction.is_empty();
    bench.turn_to(seat);
    // Comes before the check for fixed setups, so the old session is closed even if the new one
    // gets no file.
    if (order.occasion == Occasion::session_change) bench.book.end_session(bench);
    if (lmu_fixed_setup_session(seat, bench.parts.lmu_garage))
        return fail_with(fixed_setup,
                         fmt::format("CVX-2658: Skipping LMU auto-export for fixed-setup session ({}/{})",
                                     seat.car, seat.track));
    // Goes into the stored setup before the Road copies it, so each draft already contains the
    // correction.
    if (corrects) take_corrected_pressures(bench.setup_of(seat), order);

    Result<Exported> exported;
    // A correction has to be learned exactly once. If the Road commits, its write has done it. If
    // the store was busy, the folder is missing or the order is only for learning, learn_reference
    // does it below.
    bool owes_reference = corrects;
    if (!order.correction.is_only_learned) {
        if (auto folder = setup_dir_for_game(bench.parts.home, seat.game)) {
            Road road(bench, order, std::move(*folder));
            exported = road.travel();
            owes_reference &= !road.has_committed();
        } else {
            exported = fail_with(no_setup_folder, fmt::format("no setups dir for {} ({}/{})",
                                                              name_of(seat.game), seat.car, seat.track));
        }
    }
    if (owes_reference) learn_reference(bench.writer, order);
    // Done after a failed export too, since the bench may have changed all the same: corrected
    // pressures, a closed session, an unsaved file.
    bench.publish(seat);
    return exported;
}

}
