/*
 * Loads the car catalogue once and looks up cars by id, then uses their limits to convert brake
 * bias and cold pressure between what is stored and what is shown. An unknown car has no shown
 * bias, but its pressures still convert, from the usual minimum.
 */
#include "setups/cars/acc_catalogue.h"

#include "setups/tables.h"

#include <memory>

namespace setups {
namespace {

constexpr float psi_per_click = 0.1F;

struct Row {
    std::vector<std::string> ids;
    Clicks zero_toe;
    float brake_bias_offset;
    NamedRanges ranges;
    AccDisplayOffsets display;
    std::optional<std::array<std::int32_t, 2>> hidden_ride_heights;
    std::optional<std::array<float, 2>> axle_pressure_offsets;
};
constexpr auto description(Of<Row>) {
    return record("AccCar", field<&Row::ids>(required), field<&Row::zero_toe>(required),
                  field<&Row::brake_bias_offset>(required), field<&Row::ranges>(required),
                  field<&Row::display>(), field<&Row::hidden_ride_heights>(),
                  field<&Row::axle_pressure_offsets>());
}

using Catalogue = std::map<std::string, std::shared_ptr<const AccCar>, std::less<>>;

Result<Catalogue> read_catalogue() {
    Catalogue cars;
    for (const Row& row : TRY(read_table<std::vector<Row>>("acc_cars"))) {
        AccCar car{.limits = {.zero_toe = row.zero_toe, .brake_bias_offset = row.brake_bias_offset},
                   .display = row.display,
                   .hidden_ride_heights = row.hidden_ride_heights,
                   .axle_pressure_offsets = row.axle_pressure_offsets};
        TRY(set_ranges(car.limits, row.ranges));
        // All ids of a row share this one record, and emplace keeps the first car if an id turns
        // up again.
        const auto shared = std::make_shared<const AccCar>(car);
        for (const std::string& id : row.ids) cars.emplace(id, shared);
    }
    return cars;
}

}

const AccCar* acc_car_catalogue(std::string_view car) {
    // Filled on the first call and kept until the program ends, so the pointers handed out stay
    // valid.
    static const Catalogue cars = or_empty(read_catalogue(), "[SETUP] Failed to load acc_cars.json");
    const auto found = cars.find(car);
    return found == cars.end() ? nullptr : found->second.get();
}

std::optional<float> catalogue_value_delta(names::GameKind game, std::string_view car, float brake_bias) {
    if (game != names::GameKind::ACC) return brake_bias;
    const AccCar* known = acc_car_catalogue(car);
    if (!known || !known->limits.brake_bias_offset) return std::nullopt;
    return brake_bias - *known->limits.brake_bias_offset;
}

float brake_bias_from_shown(names::GameKind game, std::string_view car, float shown) {
    // The delta of 0 is minus the offset, so subtracting it adds the offset back. With an offset
    // of 15, a bias of 70 is shown as 55, and 55 - (-15) gives 70.
    return shown - catalogue_value_delta(game, car, 0).value_or(0);
}

float catalogue_min_pressure(std::string_view car) {
    const AccCar* known = acc_car_catalogue(car);
    const auto range = known ? known->limits[Slot::tyre_pressure] : std::nullopt;
    // The limit is in tenths of a psi: 203 means 20.3.
    return range && range->min ? static_cast<float>(*range->min) / 10 : usual_min_pressure;
}

float catalogue_pressure_from_clicks(std::string_view car, std::int32_t clicks) {
    return catalogue_min_pressure(car) + static_cast<float>(clicks) * psi_per_click;
}

std::int32_t catalogue_clicks_from_pressure(std::string_view car, float psi) {
    // Rounds, because the float quotient can fall just short of a whole click. From 20.3 psi, 26.0
    // is 57 clicks.
    return rounded((psi - catalogue_min_pressure(car)) / psi_per_click);
}

}
