#include "setups/exporter/workbench.h"

#include "setups/history/merged.h"
#include "telemetry/lmu/garage/garage.h"

namespace setups {
namespace {

void publish_with_what_changes(Workbench& bench, PreparedCar car) {
    bench.turn_to(car.seat);
    car.limits = bench.limits_of(car.seat);
    car.levers = lever_history(bench.db, car.seat.stored_car(), car.seat.stored_track());
    car.setup = bench.setup_of(car.seat);
    bench.published.set(std::move(car));
}

}

Result<CarSetupLimits> Workbench::limits_of(const Seat& seat) const {
    return param_range_for_car(seat.game, seat.car, parts.lmu_garage.values_of(seat.car).get());
}

void Workbench::prepare(const Seat& seat) {
    turn_to(seat);
    PreparedCar car;
    car.seat = seat;
    const auto ac_car =
        seat.game == names::GameKind::AC ? read_ac_car_data(parts.home, seat.car) : std::nullopt;
    car.pressure_window = ac_pressure_window(seat.game, seat.car, ac_car ? &*ac_car : nullptr);
    // One that cannot be read may well exist.
    const auto history = load_setup_telemetry_history(db, {seat.stored_car(), seat.stored_track()}, "");
    car.has_history = !history || history->has_value();
    publish_with_what_changes(*this, std::move(car));
}

void Workbench::publish(const Seat& seat) {
    if (const auto driven = published.get(); driven->seat == seat) publish_with_what_changes(*this, *driven);
}

}
