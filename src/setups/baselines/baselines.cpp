#include "setups/baselines/baselines.h"

#include "base/text.h"
#include "names/lmu_cars.h"
#include "names/track_keys.h"
#include "setups/baselines/acc_baseline.h"
#include "setups/tables.h"

namespace setups {
namespace {

using names::GameKind;

constexpr LogTarget baseline_log{"corvex_lumora_lib::setups::baseline_setups"};

template <class Value>
struct SetupMapEntry {
    std::string key;
    Value value;
    std::optional<CorvexMeta> meta;
};
template <class Value>
constexpr auto description(Of<SetupMapEntry<Value>>) {
    using E = SetupMapEntry<Value>;
    const auto key = field<&E::key>("Key", required), value = field<&E::value>("Value", required);
    if constexpr (std::same_as<Value, AcEvoSetup>)
        return record("EvoBaselineEntry", key, value, field<&E::meta>("CorvexMeta"));
    else
        return record("SetupMapEntry", key, value);
}

// "spa_safe"; in AC "Safe". None for an entry that is left out.
std::optional<BaselineKey> key_of(GameKind game, const std::string& car, std::string_view text) {
    for (const BaselinePreset preset :
         {BaselinePreset::safe, BaselinePreset::aggressive, BaselinePreset::wet}) {
        const std::string word = lower_ascii(name_of(preset));
        if (game == GameKind::AC) {
            if (lower_ascii(text) == word) return BaselineKey{car, "", preset};
        } else if (text.ends_with(word)) {
            text.remove_suffix(word.size());
            if (text.ends_with('_')) text.remove_suffix(1);
            return text.empty() ? std::nullopt : std::optional(BaselineKey{car, std::string(text), preset});
        }
    }
    return std::nullopt;
}

AccSetup acc_setup_from_baseline(const BundledSetupValue& value) {
    const BundledBasicSetup& basic = value.basic_setup;
    const BundledAdvancedSetup& advanced = value.advanced_setup;
    AccSetup setup{
        value.car_name,
        {basic.tyres, basic.alignment, basic.electronics, basic.strategy},
        {advanced.mechanical_balance, advanced.dampers, advanced.aero_balance, advanced.drivetrain},
        value.track_bop_type};
    setup.basic_setup.strategy.pit_strategy.assign(basic.strategy.stops.begin(), basic.strategy.stops.end());
    return setup;
}

template <class Value, class Setup, class Convert = std::identity>
Result<> read_into(BaselineTable<Setup>& table, GameKind game, std::string_view json, Convert convert = {}) {
    auto cars = from_json<std::map<std::string, std::vector<SetupMapEntry<Value>>>>(json);
    if (!cars) return tl::unexpected(cars.error());
    std::size_t car_count = 0;
    for (const auto& [car, entries] : *cars) {
        const std::size_t before = table.entries.size();
        for (const SetupMapEntry<Value>& entry : entries)
            if (auto key = key_of(game, car, entry.key))
                table.entries.insert_or_assign(std::move(*key), convert(entry.value));
        if (table.entries.size() == before) continue;
        ++car_count;
        write_log(LogLevel::debug, baseline_log.name,
                  fmt::format("[BASELINE] Loaded {} setups for {}", table.entries.size() - before, car));
    }
    baseline_log.info("[BASELINE] Loaded {} baseline setups for {} cars (embedded)", table.entries.size(),
                      car_count);
    return {};
}

Result<> read_table_of(GameKind game, std::string_view json, Baselines& into) {
    switch (game) {
        case GameKind::ACC:
            return read_into<BundledSetupValue>(into.acc, game, json, acc_setup_from_baseline);
        case GameKind::AC: return read_into<AcBaselineSetup>(into.ac, game, json);
        case GameKind::ACEvo: return read_into<AcEvoSetup>(into.ac_evo, game, json);
        case GameKind::RaceRoom: return read_into<RaceRoomBaselineSetup>(into.raceroom, game, json);
        case GameKind::LMU: return read_into<LmuBaselineSetup>(into.lmu, game, json);
        default: return {};
    }
}

// How a complaint names each table, in the order of GameKind
constexpr std::array<std::string_view, 5> table_names{"setups", "AC setups", "AC Evo setups",
                                                      "RaceRoom setups", "LMU setups"};

std::optional<names::LmuClass> lmu_class_of(std::string_view car, std::string_view class_text) {
    if (const auto known = names::lmu_car_class(car)) return known;
    if (lower_ascii(class_text).starts_with("hyper")) return names::LmuClass::hypercar;
    return names::lmu_car_class(fmt::format(":{}", class_text));
}

}

Result<Baselines> parse_baselines(GameKind game, std::string_view json) {
    Baselines baselines;
    if (const Result<> read = read_table_of(game, json, baselines); !read)
        return fail("Failed to parse embedded {}: {}", table_names[static_cast<std::size_t>(game)],
                    read.error().text);
    return baselines;
}

Baselines load_baselines(GameKind game) {
    if (static_cast<std::size_t>(game) >= table_names.size()) return {};
    return or_empty(asset(fmt::format("setups/{}_baselines.json", names::game(game).id))
                        .and_then([&](const std::string& json) { return parse_baselines(game, json); }),
                    game == GameKind::ACEvo ? "[BASELINE EVO] Failed to load embedded JSON"
                                            : "[BASELINE] Failed to load");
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

std::optional<std::int32_t> baseline_tc_level(const Baselines& baselines, std::string_view car,
                                              std::string_view track) {
    const AccSetup* setup = baseline_preset_with_fallback(baselines, car, names::canonical_track_key(track),
                                                          BaselinePreset::aggressive);
    return setup ? std::optional(setup->basic_setup.electronics.tc1) : std::nullopt;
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
