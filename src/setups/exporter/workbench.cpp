/*
 * Keeps the exporter's picture of the driven car and publishes it as a snapshot. `prepare` starts
 * a car: it selects the game in the database, rebuilds the setup from its baseline if the game has
 * a garage, and publishes. `publish` later refreshes the same snapshot after an order has changed
 * something. Both end in `publish_with_what_changes`, which reads limits, levers, setup, slides
 * and learned pressures anew.
 */
#include "setups/exporter/workbench.h"

#include "setups/baselines/baseline_setup.h"
#include "setups/baselines/baseline_store.h"
#include "setups/baselines/name_match.h"
#include "setups/exporter/car_records.h"
#include "setups/garages/garage.h"
#include "setups/history/merged.h"
#include "setups/log_target.h"
#include "setups/pipeline/seeding.h"
#include "telemetry/lmu/garage/garage.h"

namespace setups {
namespace {

// `car` comes by value: what is not read anew here, such as `pressure_window` and `has_history`,
// is carried over from the caller's copy. The game is selected first because the reads below
// depend on it.
void publish_with_what_changes(Workbench& bench, PreparedCar car) {
    bench.turn_to(car.seat);
    car.limits = bench.limits_of(car.seat);
    car.levers = lever_history(bench.db, car.seat.stored_car(), car.seat.stored_track());
    car.setup = bench.setup_of(car.seat);
    const bool wet = car.setup.is_for_the_wet;
    CarRecords records(bench.db, car.seat);
    car.earlier_slides = records.slides_of_last_short_run(car.setup.values, wet);
    car.learned_pressures = records.reference(wet);
    bench.published.set(std::move(car));
}

}

std::vector<std::filesystem::path> Workbench::garages() const {
    std::vector<std::filesystem::path> folders;
    for (const names::Game& game : names::games)
        if (auto folder = setup_dir_for_game(parts.home, game.kind)) folders.push_back(std::move(*folder));
    return folders;
}

// Only a plain false counts as no, so a failed look-up is taken for yes.
bool Workbench::has_written_before() { return database::has_any_setup_snapshot(db) != false; }

Result<CarSetupLimits> Workbench::limits_of(const Seat& seat) {
    auto limits = param_range_for_car(seat.game, seat.car, parts.lmu_garage.values_of(seat.car).get());
    if (const auto& car = setup_of(seat).ac_car; car && limits) take_ranges(*limits, *car);
    return limits;
}

// The garage's flags decide which sources are asked; the others are passed on empty.
KnownCar Workbench::car_of(const Seat& seat) const {
    const Garage& garage = garage_or_none(seat.game);
    return known_car(seat.game, seat.car,
                     garage.tells_clicks ? lmu_car(parts.lmu_garage, seat.car) : LmuCar(),
                     garage.reads_car_files ? read_ac_car_data(parts.home, seat.car) : std::nullopt);
}

// The pointer returned leads to one record but shares ownership of the whole table, so the record
// lives as long as somebody holds it.
std::shared_ptr<const AcEvoSetup> Workbench::evo_baseline(const Seat& seat, bool wet) const {
    if (!garage_or_none(seat.game).changes_baseline) return nullptr;
    const auto table = parts.baselines.of(seat.game);
    return {table, find_ac_evo_baseline(*table, seat.car, seat.track, preset_for(wet)).found};
}

// Without a baseline it returns before `is_for_the_wet` and the race companion are touched.
bool Workbench::rebuild(ManagedSetup& setup, const Seat& seat, VariantKey variant, const KnownCar& car,
                        CarRecords& records) const {
    const auto table = parts.baselines.of(seat.game);
    if (!auto_populate_setup(setup, {*table, car, seat.track, variant.wet, seat.vehicle_class},
                             records.levers_already_moved()))
        return false;
    setup.is_for_the_wet = variant.wet;
    build_race_companion(setup, variant, records.driven(variant.wet), car,
                         evo_baseline(seat, variant.wet).get());
    return true;
}

void Workbench::prepare(const Seat& seat, VariantKey variant) {
    turn_to(seat);
    corners_are_judged = false;
    const KnownCar known = car_of(seat);
    if (garage_of(seat.game))
        if (CarRecords records(db, seat); rebuild(setup_of(seat), seat, variant, known, records))
            step_log.info("[SETUP] Auto-populated baseline for {}/{} in telemetry loop", seat.car,
                          seat.track_key);
    PreparedCar car;
    car.seat = seat;
    car.pressure_window = known.ac_window;
    // One that cannot be read may well exist.
    const auto history = load_setup_telemetry_history(db, {seat.stored_car(), seat.stored_track()}, "");
    car.has_history = !history || history->has_value();
    publish_with_what_changes(*this, std::move(car));
}

// `driven` holds on to the old snapshot while its copy is renewed and put in its place.
void Workbench::publish(const Seat& seat) {
    if (const auto driven = published.get(); driven->seat == seat) publish_with_what_changes(*this, *driven);
}

}
