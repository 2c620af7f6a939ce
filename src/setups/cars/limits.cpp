/*
 * Maps the names that tables use for settings to runs of slots, and fills a CarSetupLimits through
 * them. set_ranges() writes the ranges and set_available() the missing marks; neither touches what
 * the other writes. limits_of_any_car() hands out the record of a game with every slot marked as a
 * guess, while param_range_for_car() asks the game's garage about one car.
 */
#include "setups/cars/limits.h"

#include "setups/garages/garage.h"
#include "setups/tables.h"

namespace setups {
namespace {

using names::GameKind;

// A name covers `places` slots in a row from `slot`, so the table depends on the order of Slot.
// Toe is split by axle, with toe_rear two slots after toe_front.
struct Setting {
    std::string_view name;
    Slot slot;
    std::size_t places;
};
constexpr std::array settings{
    Setting{"rear_wing", Slot::rear_wing, 1},
    Setting{"front_splitter", Slot::front_splitter, 1},
    Setting{"ride_height", Slot::ride_height, 4},
    Setting{"brake_duct_front", Slot::brake_duct_front, 1},
    Setting{"brake_duct_rear", Slot::brake_duct_rear, 1},
    Setting{"camber", Slot::camber, 4},
    Setting{"toe_front", Slot::toe, 2},
    Setting{"toe_rear", Slot::toe + 2, 2},
    Setting{"caster", Slot::caster_left, 2},
    Setting{"steer_ratio", Slot::steer_ratio, 1},
    Setting{"arb_front", Slot::arb_front, 1},
    Setting{"arb_rear", Slot::arb_rear, 1},
    Setting{"wheel_rate", Slot::wheel_rate, 4},
    Setting{"bump_stop_rate", Slot::bump_stop_rate, 4},
    Setting{"bump_stop_window", Slot::bump_stop_window, 4},
    Setting{"bump_slow", Slot::bump_slow, 4},
    Setting{"rebound_slow", Slot::rebound_slow, 4},
    Setting{"bump_fast", Slot::bump_fast, 4},
    Setting{"rebound_fast", Slot::rebound_fast, 4},
    Setting{"diff_preload", Slot::diff_preload, 1},
    Setting{"tyre_pressure", Slot::tyre_pressure, 4},
    Setting{"tc", Slot::tc, 1},
    Setting{"tc2", Slot::tc2, 1},
    Setting{"abs", Slot::abs, 1},
    Setting{"ecu_map", Slot::ecu_map, 1},
    Setting{"brake_torque", Slot::brake_torque, 1},
    Setting{"brake_bias", Slot::brake_bias, 1},
    Setting{"brake_pads", Slot::brake_pads, 1},
    Setting{"fuel", Slot::fuel, 1},
    Setting{"tyre_set", Slot::tyre_set, 1},
};

// For the simulators that publish no ranges of their cars: one record each, by the game's id.
using GameLimits = std::map<std::string, CarSetupLimits, std::less<>>;
// One bad name or count fails the whole table, not just the record of that game.
Result<GameLimits> read_game_limits() {
    GameLimits read;
    for (const auto& [game, ranges] : TRY(read_table<std::map<std::string, NamedRanges>>("game_limits")))
        TRY(set_ranges(read[game], ranges));
    return read;
}

}

Result<> set_ranges(CarSetupLimits& limits, const NamedRanges& ranges) {
    for (const auto& [name, given] : ranges) {
        const auto setting = std::ranges::find(settings, name, &Setting::name);
        // The count has to divide the places: 1, 2 or 4 ranges fit four wheels, 3 do not. Empty is
        // ruled out first, as a remainder by 0 is undefined. After a failure the ranges set before
        // it stay.
        if (setting == settings.end() || given.empty() || setting->places % given.size() != 0)
            return fail("no setting `{}` with {} ranges", name, given.size());
        // Spreads the ranges evenly: for two over four places the index runs 0, 0, 1, 1.
        for (std::size_t place = 0; place < setting->places; ++place)
            limits[setting->slot + place] = given[place * given.size() / setting->places];
    }
    return {};
}

Result<> set_available(CarSetupLimits& limits, const std::vector<std::string>& available) {
    // After an unknown name only the settings listed before it are left as available.
    limits.missing.set();
    for (const std::string& name : available) {
        // Only settings of four places have halves; toe_front and brake_duct_front are found by
        // their full names.
        const auto is_half = [&](const Setting& each, std::string_view axle) {
            return each.places == 4 && name == fmt::format("{}{}", each.name, axle);
        };
        const auto setting = std::ranges::find_if(settings, [&](const Setting& each) {
            return name == each.name || is_half(each, "_front") || is_half(each, "_rear");
        });
        if (setting == settings.end()) return fail("no setting `{}`", name);
        // "camber_rear" clears places 2 and 3, "camber_front" 0 and 1, "camber" all four.
        const std::size_t first = is_half(*setting, "_rear") ? 2 : 0;
        const std::size_t end = is_half(*setting, "_front") ? 2 : setting->places;
        for (std::size_t place = first; place < end; ++place)
            limits.missing.reset(static_cast<std::size_t>(setting->slot + place));
    }
    return {};
}

CarSetupLimits limits_of_any_car(GameKind game) {
    // Read on the first call and kept, so a change of the file counts only after a restart.
    static const GameLimits table = or_empty(read_game_limits(), "[SETUP] Failed to load game_limits.json");
    const auto found = table.find(names::game(game).id);
    CarSetupLimits limits = found == table.end() ? CarSetupLimits() : found->second;
    limits.guessed.set();
    return limits;
}

Result<CarSetupLimits> param_range_for_car(GameKind game, std::string_view car, const GarageValues* told) {
    const Garage* garage = garage_of(game);
    if (!garage)
        return fail_with(game_unsupported, fmt::format("No setup-limits table for {}", name_of(game)));
    // The codes of the two errors let a caller tell a game without a garage from a car that its
    // garage does not know.
    if (auto limits = garage->limits_of(car, told)) return std::move(*limits);
    return fail_with(car_unknown,
                     fmt::format("Car '{}' missing from {} setup-limits table", car, name_of(game)));
}

bool lever_is_fixed(const Result<CarSetupLimits>& limits, SetupParameter parameter) {
    if (!limits) return false;
    const auto& range = (*limits)[parameter];
    // The missing mark is asked apart from the range, because set_available() leaves the ranges in
    // place.
    return limits->missing[static_cast<std::size_t>(lever(parameter).range)] || (range && range->is_fixed());
}

}
