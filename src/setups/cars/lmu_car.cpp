/*
 * Gathers what the garage, the loaded car and the remembered bias points tell into one LmuCar, and
 * fits clicks to its ranges. lmu_car() takes name, garage and loaded car first, since model and
 * bias points are worked out from them. The lookups then read that record alone, and
 * lmu_export_click() uses them to replace a click that is out of range.
 */
#include "setups/cars/lmu_car.h"

#include "base/text.h"
#include "names/lmu_cars.h"
#include "setups/log_target.h"

namespace setups {
namespace {

// A team's name may hide the model; the folder that the car is installed in does not, nor does a class that
// has only one. Among the several of LMP3 a guess would take another car's files for this one's.
std::string model_of(const std::string& name, const std::optional<telemetry::lmu::LoadedCar>& loaded) {
    if (loaded && loaded->folder)
        if (auto installed = names::lmu_car_model(*loaded->folder)) return std::move(*installed);
    if (auto named = names::lmu_car_model(name)) return std::move(*named);
    return loaded && loaded->scoring_class == "LMP2" ? "oreca_07_lmp2" : names::car_class_key(name);
}

}

std::optional<GarageValue> LmuCar::setting(std::string_view key) const {
    auto value = garage ? value_of(*garage, key) : std::nullopt;
    // A range with min above max counts as unknown, so callers can clamp to what they get.
    return value && value->min <= value->max ? value : std::nullopt;
}

std::optional<GarageValue> LmuCar::driven_with(std::string_view key) const {
    // Falls back key by key: one that the loaded settings lack is still looked up in the garage.
    const auto now = loaded && loaded->settings ? value_of(*loaded->settings, key) : std::nullopt;
    return now ? now : setting(key);
}

std::optional<BrakeBiasPoint> LmuCar::garage_bias() const {
    const auto balance =
        loaded && loaded->brake_balance ? loaded->brake_balance : setting(telemetry::lmu::brake_balance);
    if (!balance) return std::nullopt;
    // The parser takes click and text as one string, so click 12 goes in as "12//" followed by the
    // text.
    return telemetry::lmu::parse_lmu_bias_value(fmt::format("{}//{}", balance->current, balance->text));
}

LmuCar lmu_car(telemetry::lmu::Garage& garage, std::string_view name) {
    LmuCar car{
        .name = std::string(trim(name)), .garage = garage.values_of(name), .loaded = garage.loaded(name)};
    car.model = model_of(car.name, car.loaded);
    if (const auto reading = car.garage_bias()) car.bias_points.push_back(*reading);
    std::ranges::copy(garage.bias_points.of(car.name), std::back_inserter(car.bias_points));
    // With equal names the same points would be added twice.
    if (car.model != car.name)
        std::ranges::copy(garage.bias_points.of(car.model), std::back_inserter(car.bias_points));
    return car;
}

std::int32_t lmu_export_click(const LmuCar& car, std::string_view garage_key, std::int32_t click) {
    const auto range = car.setting(garage_key);
    if (!range) return click;
    const std::int32_t inside = clamp_param_index(click, *range);
    if (inside == click) return click;
    // In a range of 0..10 with the garage at 4, a click of 14 becomes 4, not 10. Were the garage
    // at 12, outside as well, the click would be clamped to 10.
    if (clamp_param_index(range->current, *range) == range->current) {
        setup_log.info(
            "[SETUP] CVX-5821: LMU export {} {} is outside {}..{} for {}, using the garage value {}",
            garage_key, click, range->min, range->max, car.name, range->current);
        return range->current;
    }
    setup_log.info("[SETUP] CVX-5610: LMU export {} {} clamped to {} ({}..{} for {})", garage_key, click,
                   inside, range->min, range->max, car.name);
    return inside;
}

std::int32_t lmu_export_click(const LmuCar& car, Slot slot, std::int32_t click) {
    // Both wheels of an axle share a toe key, so toe + 2 and toe + 3 end at VM_REAR_TOEIN, while
    // camber + 2 gets the key of wheel 2. A slot without a row keeps its click.
    for (const LmuSetting& setting : lmu_settings)
        for (std::size_t place = 0; place < setting.places; ++place)
            if (setting.slot + place == slot)
                return lmu_export_click(car, setting.garage_key_of(place), click);
    return click;
}

}
