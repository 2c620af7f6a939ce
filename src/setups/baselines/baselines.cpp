#include "setups/baselines/baselines.h"

#include "base/text.h"
#include "names/lmu_cars.h"
#include "names/track_keys.h"
#include "setups/baselines/read_table.h"
#include "setups/garages/garage.h"
#include "setups/tables.h"

namespace setups {
namespace {

using names::GameKind;

std::optional<names::LmuClass> lmu_class_of(std::string_view car, std::string_view class_text) {
    if (const auto known = names::lmu_car_class(car)) return known;
    if (lower_ascii(class_text).starts_with("hyper")) return names::LmuClass::hypercar;
    return names::lmu_car_class(fmt::format(":{}", class_text));
}

}

Result<Baselines> parse_baselines(GameKind game, std::string_view json) {
    Baselines baselines;
    const Garage* garage = garage_of(game);
    if (const Result<> read =
            garage && garage->read_baselines ? garage->read_baselines(json, baselines) : Result<>();
        !read)
        return fail("Failed to parse embedded {} setups: {}", garage->label, read.error().text);
    return baselines;
}

Baselines load_baselines(GameKind game) {
    const Garage* garage = garage_of(game);
    if (!garage || !garage->read_baselines) return {};
    return or_empty(asset(fmt::format("setups/{}_baselines.json", names::game(game).id))
                        .and_then([&](const std::string& json) { return parse_baselines(game, json); }),
                    "[BASELINE] Failed to load");
}

const AccSetup* baseline_preset_with_fallback(const Baselines& baselines, std::string_view car,
                                              std::string_view track_key, BaselinePreset preset) {
    if (const AccSetup* asked = baselines.acc.find(car, track_key, preset)) return asked;
    for (const BaselinePreset other : {BaselinePreset::aggressive, BaselinePreset::safe})
        if (const AccSetup* found = baselines.acc.find(car, track_key, other)) {
            baseline_log.info("[BASELINE] Falling back to {} preset for {}/{}", lower_ascii(name_of(other)),
                              car, track_key);
            return found;
        }
    return nullptr;
}

std::optional<float> baseline_fuel_per_lap(const Baselines& baselines, std::string_view car,
                                           std::string_view track) {
    const AccSetup* setup = baseline_preset_with_fallback(baselines, car, names::canonical_track_key(track),
                                                          BaselinePreset::safe);
    const float litres = setup ? static_cast<float>(setup->basic_setup.strategy.fuel_per_lap) : 0;
    return std::isfinite(litres) && litres > 0 ? std::optional(litres) : std::nullopt;
}

bool is_ac_baseline_track(std::string_view track_key) {
    constexpr std::array<std::string_view, 15> tracks{
        "barcelona",     "brands_hatch",   "imola",
        "laguna_seca",   "magione",        "monza",
        "mugello",       "nurburgring_gp", "nurburgring_nordschleife",
        "red_bull_ring", "road_america",   "silverstone",
        "spa",           "vallelunga",     "zandvoort"};
    return std::ranges::count(tracks, track_key) > 0;
}

const AcBaselineSetup* ac_baseline_lookup(const Baselines& baselines, std::string_view car,
                                          std::string_view track_key, BaselinePreset preset) {
    return is_ac_baseline_track(track_key) ? baselines.ac.find(car, "", preset) : nullptr;
}

const LmuBaselineSetup* lmu_class_fallback(const Baselines& baselines, std::string_view car,
                                           std::string_view class_text, bool wet) {
    const std::string model = names::car_class_key(car);
    const auto car_class = lmu_class_of(car, class_text);
    const LmuBaselineSetup* of_class = nullptr;
    for (const auto& entry : baselines.lmu.entries) {
        const BaselineKey& key = entry.first;
        if (key.preset != BaselinePreset::safe) continue;
        if (key.car == model) return baselines.lmu.lent(entry, wet);
        if (!of_class && car_class && names::lmu_car_class(key.car) == car_class)
            of_class = baselines.lmu.lent(entry, wet);
    }
    return of_class;
}

}
