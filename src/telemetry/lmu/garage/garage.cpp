/*
 * Keeps what is known about the one car somebody sits in, and the garage settings of cars by name.
 * A generation number marks each stay: a slow fetch carries it in its visit, and enter refuses the
 * answer if the number has moved on. Sitting down in another car or session, ending a session and
 * noting a vehicle all begin a new generation. Brake balance points go to bias_points only after
 * the lock on inside_ is released.
 */
#include "telemetry/lmu/garage/garage.h"

#include "base/text.h"
#include "names/lmu_cars.h"

#include <fmt/core.h>

#include <utility>

namespace telemetry::lmu {

// Only the name asked for is trimmed, since publish_identity stores names trimmed. An empty name
// matches no car, not even an empty one.
bool Garage::holds(const std::optional<Inside>& inside, std::string_view car) {
    return inside && !inside->car.name.empty() && inside->car.name == trim(car);
}

// Another session may have another setup; the car and where it is installed stay.
void Garage::begin_generation(Inside& inside) {
    // Counted in the garage and not in Inside, so a number does not come back after leave. What is
    // not named below, such as pressures, classes and fuel, is emptied; points waiting for a model
    // are in Inside and stay.
    inside.generation = ++last_generation_;
    inside.car = {.name = std::move(inside.car.name),
                  .scoring_class = std::move(inside.car.scoring_class),
                  .folder = std::move(inside.car.folder)};
}

void Garage::publish_identity(std::optional<Inside>& inside, std::string_view car,
                              std::string_view scoring_class) {
    car = trim(car);
    scoring_class = trim(scoring_class);
    // Another car drops everything, folder and waiting points included. The name is set before
    // begin_generation, which carries it over.
    if (!inside || inside->car.name != car) {
        inside.emplace();
        inside->car.name = car;
        begin_generation(*inside);
    }
    // No class and an empty class count as the same. A changed class does not begin a generation.
    if (inside->car.scoring_class.value_or("") == scoring_class) return;
    inside->car.scoring_class =
        scoring_class.empty() ? std::nullopt : std::optional(std::string(scoring_class));
}

std::optional<Garage::Seat> Garage::sit_down(std::string_view car, std::string_view scoring_class,
                                             std::int32_t session) {
    return inside_.try_with([&](std::optional<Inside>& inside) {
        publish_identity(inside, car, scoring_class);
        // A new car starts without a session, so its first call counts up twice; later calls with
        // the same car and session leave the number alone. The session is set afterwards, or this
        // comparison would find no change.
        if (inside->session != session) begin_generation(*inside);
        inside->session = session;
        return Seat{.generation = inside->generation,
                    .cold_pressures = inside->car.cold_pressures,
                    .fixed_setup = inside->car.fixed_setup_race == true};
    });
}

void Garage::end_session() {
    inside_.try_with([&](std::optional<Inside>& inside) {
        // The exchange gives back the old session, so a second call in a row finds none and does
        // not raise the generation again.
        if (inside && std::exchange(inside->session, std::nullopt)) begin_generation(*inside);
    });
}

void Garage::leave() { inside_.lock()->reset(); }

// Begins a generation even for the same car, so answers to an earlier visit are refused. As the
// session is cleared, the next sit_down begins another one.
GarageVisit Garage::note_vehicle_in(std::string_view car) {
    return inside_.with([&](std::optional<Inside>& inside) {
        publish_identity(inside, car, "");
        inside->session.reset();
        begin_generation(*inside);
        return GarageVisit{.car = std::string(car), .generation = inside->generation};
    });
}

bool Garage::is_current(std::uint64_t generation) const {
    const auto inside = inside_.lock();
    return *inside && (*inside)->generation == generation;
}

std::optional<LoadedCar> Garage::loaded(std::string_view car) const {
    const auto inside = inside_.lock();
    return holds(*inside, car) ? std::optional((*inside)->car) : std::nullopt;
}

// The gate for all that is stored under a visit. Check and change happen under one lock, so the
// car cannot be swapped between them.
bool Garage::enter(const GarageVisit& visit, const std::function<void(Inside&)>& change) {
    const auto inside = inside_.lock();
    if (!holds(*inside, visit.car) || (*inside)->generation != visit.generation) return false;
    change(**inside);
    return true;
}

bool Garage::store(const GarageVisit& visit, const std::function<void(LoadedCar&)>& change) {
    return enter(visit, [&](Inside& inside) { change(inside.car); });
}

bool Garage::store_setup_pair(const GarageVisit& visit, std::optional<GarageValue> balance,
                              std::optional<GarageValue> fuel) {
    // Puts the setup file form together again: current 14 and text "56.0:44.0" give
    // "14//56.0:44.0". This must come before balance is moved below.
    const auto point =
        balance ? parse_lmu_bias_value(fmt::format("{}//{}", balance->current, balance->text)) : std::nullopt;
    std::optional<std::string> model;
    const bool stored = enter(visit, [&](Inside& inside) {
        inside.car.brake_balance = std::move(balance);
        inside.car.fuel_level = std::move(fuel);
        if (inside.car.folder) model = names::lmu_car_model(*inside.car.folder);
        // Points are filed by model, which needs the folder. Until store_folder brings one, they
        // wait here.
        if (point && !model) inside.points_of_unknown_model.push_back(*point);
    });
    if (stored && point && model) bias_points.record(*model, {*point});
    return stored;
}

bool Garage::store_folder(std::string_view car, const std::string& folder) {
    const auto model = names::lmu_car_model(folder);
    std::vector<BrakeBiasPoint> waiting;
    {
        // The block ends the lock before record is called, which may write a file. waiting is
        // filled only with a known model, so *model below has a value.
        const auto inside = inside_.lock();
        if (!holds(*inside, car)) return false;
        (*inside)->car.folder = folder;
        if (model) waiting.swap((*inside)->points_of_unknown_model);
    }
    if (!waiting.empty()) bias_points.record(*model, waiting);
    return true;
}

void Garage::store_values(std::string_view car, GarageValues values) {
    // Copies the map, adds the car and puts the copy in its place, so readers keep a whole map.
    // This lock keeps two writers from starting with the same map and losing one entry.
    const auto storing = storing_values_.lock();
    Values cars = *values_.get();
    cars[std::string(trim(car))] = std::make_shared<const GarageValues>(std::move(values));
    values_.set(std::move(cars));
}

std::shared_ptr<const GarageValues> Garage::values_of(std::string_view car) const {
    const auto cars = values_.get();
    const std::string name(trim(car));
    // Tries the exact name, then lower case, then the class key, and the first hit wins. The
    // shared pointer keeps the settings alive even if they are replaced meanwhile.
    for (const std::string& key : {name, lower(name), names::car_class_key(name)})
        if (const auto found = cars->find(key); found != cars->end()) return found->second;
    return nullptr;
}

}
