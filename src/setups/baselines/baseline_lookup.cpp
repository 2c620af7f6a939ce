#include "setups/baselines/baseline_lookup.h"

#include "base/record/json.h"
#include "base/reports.h"
#include "names/lmu_cars.h"
#include "names/track_keys.h"
#include "setups/baselines/name_match.h"
#include "setups/cars/acc_catalogue.h"
#include "setups/cars/brake_bias.h"
#include "setups/cars/brake_ducts.h"
#include "setups/formats/ac_evo_file.h"
#include "setups/formats/ac_file.h"
#include "setups/log_target.h"
#include "setups/pipeline/chassis.h"

#include <fmt/ranges.h>

namespace setups {
namespace {

constexpr LogTarget ac_log{"corvex_lumora_lib::setups::ac_baseline_setups"},
    raceroom_log{"corvex_lumora_lib::setups::raceroom_baseline_setups"},
    lmu_log{"corvex_lumora_lib::setups::lmu_baseline_setups"};

struct ClassWord {
    std::string_view word, car_class = word;
};
constexpr std::array<ClassWord, 6> ac_classes{
    {{"gt3"}, {"gt4"}, {"gte"}, {"lmp"}, {"prototype", "lmp"}, {"formula"}}};
constexpr std::array<ClassWord, 5> raceroom_classes{{{"gt3"}, {"gt4"}, {"gt2"}, {"tcr"}, {"dtm"}}};
// clang-format off
constexpr std::array<ClassWord, 14> lmu_classes{{
    {"hypercar"}, {"963", "hypercar"}, {"gr010", "hypercar"}, {"499p", "hypercar"}, {"9x8", "hypercar"},
    {"v_series", "hypercar"}, {"m_hybrid", "hypercar"}, {"a424", "hypercar"}, {"sc63", "hypercar"},
    {"genesis", "hypercar"}, {"gmr", "hypercar"}, {"lmp2"}, {"oreca", "lmp2"}, {"gt3", "lmgt3"}}};
// clang-format on

bool names_word(std::string_view car, std::string_view word) {
    return lower(car).find(word) != std::string::npos;
}

std::optional<std::string_view> class_of(std::string_view car, std::span<const ClassWord> classes) {
    for (const auto& [word, car_class] : classes)
        if (names_word(car, word)) return car_class;
    return std::nullopt;
}

void set_springs(SetupValues& values, const Clicks& clicks) {
    values.wheel_rate = clicks;
    values.front_spring = clicks[0];
    values.rear_spring = clicks[2];
}

void set_ride_heights(SetupValues& values, const Clicks& clicks) {
    values.ride_height_wheel = clicks;
    values.front_ride_height = clicks[0];
    values.rear_ride_height = clicks[2];
}

// `psi` takes a wheel and its click.
template <class ToPsi>
PerWheel<float> pressures_of(const Clicks& clicks, ToPsi psi) {
    return {psi(0, clicks[0]), psi(1, clicks[1]), psi(2, clicks[2]), psi(3, clicks[3])};
}

// ---- Assetto Corsa Competizione

void fill_chassis(SetupValues& values, const AdvancedSetup& advanced) {
    const MechanicalBalance& mechanics = advanced.mechanical_balance;
    values.front_arb = mechanics.arb_front;
    values.rear_arb = mechanics.arb_rear;
    set_springs(values, mechanics.wheel_rate);
    values.bump_stop_rate = mechanics.bump_stop_rate_up;
    values.bump_stop_rate_down = mechanics.bump_stop_rate_dn;
    values.bump_stop_range_mm = mechanics.bump_stop_window;
    // A click above 80 %, or the percent itself
    const std::int32_t torque = mechanics.brake_torque;
    values.brake_pressure = std::clamp(torque <= 20 ? 80 + torque : torque, 80, 100);
    values.slow_bump = advanced.dampers.bump_slow;
    values.fast_bump = advanced.dampers.bump_fast;
    values.slow_rebound = advanced.dampers.rebound_slow;
    values.fast_rebound = advanced.dampers.rebound_fast;
    const AeroBalance& aero = advanced.aero_balance;
    set_ride_heights(values, aero.ride_height);
    values.rear_wing = aero.rear_wing;
    values.front_wing = aero.splitter;
    values.brake_duct_front = aero.brake_duct[0];
    values.brake_duct_rear = aero.brake_duct[1];
    values.diff_preload = advanced.drivetrain.preload;
}

bool from_acc(const BaselineQuestion& asked, FoundBaseline& found) {
    const AccSetup* baseline = baseline_preset_with_fallback(
        asked.baselines, asked.car.name, names::canonical_track_key(asked.track), preset_for(asked.wet));
    if (!baseline) return false;
    ManagedSetup& setup = found.setup;
    SetupValues& values = setup.values;
    const BasicSetup& basic = baseline->basic_setup;
    fill_chassis(values, baseline->advanced_setup);
    values.camber = basic.alignment.camber;
    values.toe = basic.alignment.toe;
    values.caster_lf = basic.alignment.caster_lf;
    values.caster_rf = basic.alignment.caster_rf;
    values.steer_ratio = basic.alignment.steer_ratio;
    values.front_brake_pads = basic.strategy.front_brake_pad_compound;
    values.rear_brake_pads = basic.strategy.rear_brake_pad_compound;
    values.engine_map = basic.electronics.ecu_map;
    values.tc2 = basic.electronics.tc2;
    for (SetupVariant& variant : setup.variants) variant.tc2 = values.tc2;
    setup.set_tc(basic.electronics.tc1);
    setup.set_abs(basic.electronics.abs);

    SetupVariant& practice = setup.variant(practice_dry);
    practice.brake_bias = values.brake_bias =
        acc_bias_scale(setup.car).percent(baseline->advanced_setup.mechanical_balance.brake_bias);
    practice.tyre_pressures_psi = pressures_of(basic.tyres.tyre_pressure, [&](int, std::int32_t click) {
        return catalogue_pressure_from_clicks(setup.car, click);
    });
    practice.fuel_l = static_cast<float>(basic.strategy.fuel);
    return true;
}

// ---- Assetto Corsa

SectionedSetup build_ac_baseline_sections(const AcBaselineSetup& baseline) {
    SectionedSetup file;
    const auto set = [&](std::string_view section, auto value) {
        file.set(section, "VALUE", fmt::format("{}", value));
    };
    const auto set_wheels = [&](std::string_view name, float factor, const PerWheel<float>& values) {
        for (std::size_t i = 0; i < values.size(); ++i) set(ac_wheel_section(name, i), values[i] * factor);
    };
    const AcBaselineSetup& b = baseline;
    set("FUEL", b.fuel);
    set_wheels("PRESSURE", 1, {b.pressure_lf, b.pressure_rf, b.pressure_lr, b.pressure_rr});
    set_wheels("CAMBER", 10, {b.camber_lf, b.camber_rf, b.camber_lr, b.camber_rr});
    set_wheels("TOE", 1, {b.toe_lf, b.toe_rf, b.toe_lr, b.toe_rr});
    set("ABS", b.abs);
    set("TC", b.tc);
    set("ARB_FRONT", b.arb_front);
    set("ARB_REAR", b.arb_rear);
    set("BRAKE_POWER_MULT", b.brake_power);
    set("BRAKE_BIAS", b.brake_bias);
    set("DIFF_POWER", b.diff_power);
    set("WING_1", b.wing_front);
    set("WING_2", b.wing_rear);
    return file;
}

SectionedSetup defaults_of(const AcCarData& car) {
    SectionedSetup file;
    for (const auto& [section, range] : car.ranges)
        if (const auto value = range.usable_default()) file.set(section, "VALUE", fmt::format("{}", *value));
    return file;
}

const AcBaselineSetup* own_ac_baseline(const BaselineQuestion& asked, const std::string& track) {
    const std::string& car = asked.car.name;
    if (const auto* own = ac_baseline_lookup(asked.baselines, car, track, preset_for(asked.wet))) return own;
    const auto* safe = ac_baseline_lookup(asked.baselines, car, track, BaselinePreset::safe);
    if (safe) ac_log.info("[AC_BASELINE] Falling back to safe preset for {}/{}", car, track);
    return safe;
}

const AcBaselineSetup* borrowed_ac_baseline(const BaselineQuestion& asked, const std::string& track) {
    const auto car_class = class_of(asked.car.name, ac_classes);
    if (!car_class || !is_ac_baseline_track(track)) return nullptr;
    const auto* other = best_name_match(asked.car.name, asked.baselines.ac, [&](const BaselineKey& key) {
        return key.preset == BaselinePreset::safe && names_word(key.car, *car_class);
    });
    if (!other) return nullptr;
    ac_log.info(
        "[AC_BASELINE] No baseline for {}/{} - falling back to {} (same class: {}). Pressures/cambers may "
        "not "
        "match this car's tire model.",
        asked.car.name, track, other->first.car, *car_class);
    return asked.baselines.ac.lent(*other, asked.wet);
}

void normalize_ac_pressures(ManagedSetup& setup) {
    constexpr float highest = 25, offset = 2.5F, lowest = 22.5F;
    bool changed = false;
    for (SetupVariant& variant : setup.variants)
        for (float& psi : variant.tyre_pressures_psi)
            if (psi > highest) {
                psi = std::max(psi - offset, lowest);
                changed = true;
            }
    if (changed)
        pipeline_log.info(
            "[SETUP] Normalized AC cold pressures (-{:.1f} PSI): baselines are ACC-derived and run too hot "
            "in "
            "AC's tire model",
            offset);
}

bool from_ac(const BaselineQuestion& asked, FoundBaseline& found) {
    ManagedSetup& setup = found.setup;
    const std::string track = ac_track_key(asked.track);
    const AcBaselineSetup* baseline = own_ac_baseline(asked, track);
    found.is_makeshift = !baseline;
    if (!baseline) baseline = borrowed_ac_baseline(asked, track);
    if (!baseline && !asked.car.ac_data) return false;
    if (!baseline) setup.ac_car = asked.car.ac_data;
    apply_ac_setup_ini(setup, baseline ? build_ac_baseline_sections(*baseline) : defaults_of(*setup.ac_car));
    if (asked.car.is_ac_without_window())
        for (SetupVariant& variant : setup.variants)
            variant.tyre_pressures_psi = setup.variant(practice_dry).tyre_pressures_psi;
    if (!asked.wet) normalize_ac_pressures(setup);
    return true;
}

// ---- Assetto Corsa EVO

void report_unknown_evo_car(const BaselineQuestion& asked, const EvoBaselineSearch& search) {
    const std::string& car = asked.car.name;
    const std::set<std::string> known = asked.baselines.ac_evo.all(&BaselineKey::car);
    if (known.empty()) return;  // there are none for any car
    const auto is_known = [&](const std::string& id) { return known.contains(id); };
    if (std::ranges::any_of(search.tried_cars, is_known) || !first_time("evo baseline " + lower(trim(car))))
        return;
    const auto listed = [](const auto& names) { return json_quoted(fmt::to_string(fmt::join(names, ", "))); };
    file_report(Report{Report::Level::warning, fmt::format("AC Evo: no baseline car match for '{}'", car)}
                    .tag("game", "ac_evo")
                    .tag("car_display", car)
                    .extra("car_raw", json_quoted(car))
                    .extra("track_raw", json_quoted(asked.track))
                    .extra("tried_cars", listed(search.tried_cars))
                    .extra("tried_tracks", listed(search.tried_tracks)));
}

bool from_ac_evo(const BaselineQuestion& asked, FoundBaseline& found) {
    const std::string& car = asked.car.name;
    const BaselinePreset preset = preset_for(asked.wet);
    const EvoBaselineSearch search = find_ac_evo_baseline(asked.baselines, car, asked.track, preset);
    if (!search.found) {
        pipeline_log.info(
            "[SETUP] AC Evo baseline miss: car_raw={} tried_cars={} track_raw={} tried_tracks={} preset={} — "
            "no "
            "baseline applied (car id or track key doesn't match the kspkg-derived DB)",
            car, search.tried_cars, asked.track, search.tried_tracks, name_of(preset));
        report_unknown_evo_car(asked, search);
        return false;
    }
    pipeline_log.info(
        "[SETUP] AC Evo baseline matched: car_raw={} car_key={} track_raw={} track_key={} preset={}", car,
        search.car_key, asked.track, search.track_key, name_of(preset));
    fill_setup_from_record(found.setup, *search.found, evo_setup_limits_table().of(car));
    return true;
}

// ---- RaceRoom and Le Mans Ultimate

template <class Baseline>
void fill_what_both_have(ManagedSetup& setup, const Baseline& baseline, const PerWheel<float>& pressures) {
    SetupValues& values = setup.values;
    values.front_arb = baseline.arb_front;
    values.rear_arb = baseline.arb_rear;
    values.brake_pressure = baseline.brake_pressure;
    values.diff_preload = baseline.diff_preload;
    values.front_wing = baseline.front_wing;
    values.rear_wing = baseline.rear_wing;
    setup.set_tc(baseline.tc);
    setup.set_abs(baseline.abs);
    setup.variant(practice_dry).fuel_l = static_cast<float>(baseline.fuel);
    for (SetupVariant& variant : setup.variants) variant.tyre_pressures_psi = pressures;
}

const RaceRoomBaselineSetup* raceroom_baseline(const BaselineQuestion& asked) {
    const auto& table = asked.baselines.raceroom;
    const std::string car = raceroom_car_key(asked.car.name);
    const auto track = raceroom_track_key(asked.track, table.all(&BaselineKey::track));
    if (!track) {
        raceroom_log.info("[RACEROOM_BASELINE] No baseline track for {} (car {} -> {})", asked.track,
                          asked.car.name, car);
        return nullptr;
    }
    if (const auto* own = table.find(car, *track, preset_for(asked.wet))) return own;
    if (const auto* safe = table.find(car, *track, BaselinePreset::safe)) {
        raceroom_log.info("[RACEROOM_BASELINE] Falling back to safe preset for {}/{}", car, *track);
        return safe;
    }
    const auto car_class = class_of(asked.car.name, raceroom_classes);
    const auto* other = best_name_match(car, table, [&](const BaselineKey& key) {
        return car_class && key.preset == BaselinePreset::safe && key.track == track
               && names_word(key.car, *car_class);
    });
    if (!other) {
        raceroom_log.info("[RACEROOM_BASELINE] No baseline for {} (key {}) at {}", asked.car.name, car,
                          *track);
        return nullptr;
    }
    raceroom_log.info("[RACEROOM_BASELINE] Falling back from {} to {} (same class: {})", car,
                      other->first.car, *car_class);
    return table.lent(*other, asked.wet);
}

bool from_raceroom(const BaselineQuestion& asked, FoundBaseline& found) {
    const RaceRoomBaselineSetup* b = raceroom_baseline(asked);
    if (!b) return false;
    const auto psi = [](int, std::int32_t click) { return 20 + 0.5F * static_cast<float>(click); };
    fill_what_both_have(found.setup, *b,
                        pressures_of({b->pressure_lf, b->pressure_rf, b->pressure_lr, b->pressure_rr}, psi));
    SetupValues& values = found.setup.values;
    set_springs(values, by_axle(b->spring_front, b->spring_rear));
    set_ride_heights(values, by_axle(b->ride_height_front, b->ride_height_rear));
    values.camber = {b->camber_lf, b->camber_rf, b->camber_lr, b->camber_rr};
    values.toe = {b->toe_lf, b->toe_rf, b->toe_lr, b->toe_rr};
    return true;
}

const LmuBaselineSetup* lmu_baseline(const BaselineQuestion& asked) {
    const Baselines& baselines = asked.baselines;
    const std::string &name = asked.car.name, &model = asked.car.lmu.model;
    if (const auto* own = baselines.lmu.find(model, lmu_track_key(asked.track), preset_for(asked.wet)))
        return own;
    if (const auto* near = lmu_class_fallback(baselines, names::lmu_car_model(model) ? model : name,
                                              asked.class_text, asked.wet))
        return near;
    const auto car_class = class_of(name, lmu_classes);
    for (const std::string& other : baselines.lmu.all(&BaselineKey::car))
        if (car_class && class_of(other, lmu_classes) == car_class) {
            lmu_log.info("[LMU_BASELINE] Falling back from {} to {} (same class: {})", name, other,
                         *car_class);
            return lmu_class_fallback(baselines, other, {}, asked.wet);
        }
    return nullptr;
}

// The baseline is only a guess for the class, and each car has a scale of its own.
bool take_own_lmu_clicks(SetupValues& values, const KnownCar& car) {
    bool has_taken = false;
    for (const LmuSetting& setting : lmu_settings)
        for (std::size_t place = 0; place < setting.places && setting.section != "BODYAERO"; ++place) {
            const auto own = car.own_file.click(setting.section_of(place), setting.file_key);
            const auto shown = car.lmu.setting(setting.garage_key_of(place));
            if (!own && !shown) continue;
            const Slot slot = setting.slot + place;
            set_click_at(values, slot, lmu_export_click(car.lmu, slot, own ? *own : shown->current));
            has_taken = true;
        }
    return has_taken;
}

void trim_wing_for_le_mans(SetupValues& values, const KnownCar& car) {
    const auto lowest = car.range(Slot::rear_wing).value_or(ParamRange()).min;
    if (!lowest)
        return pipeline_log.info(
            "[SETUP] CVX-5607: no wing range for {}, Le Mans keeps baseline rear wing {}", car.name,
            values.rear_wing);
    pipeline_log.info("[SETUP] CVX-5607: {} at Le Mans starts on its lowest rear wing {} (baseline {})",
                      car.name, *lowest, values.rear_wing);
    values.rear_wing = *lowest;
}

bool from_lmu(const BaselineQuestion& asked, FoundBaseline& found) {
    const LmuBaselineSetup* baseline = lmu_baseline(asked);
    if (!baseline) return false;
    const auto wheels = [](const LmuBaselineWheelSettings& of) {
        return Clicks{of.front_left, of.front_right, of.rear_left, of.rear_right};
    };
    const auto axles = [](const LmuBaselineWheelSettings& of) {
        return by_axle(saturating_sum(of.front_left, of.front_right) / 2,
                       saturating_sum(of.rear_left, of.rear_right) / 2);
    };
    const LmuWheelPressures scales = per_wheel_setup_values(asked.car.lmu);
    const auto psi = [&](std::size_t wheel, std::int32_t click) { return scales[wheel].psi(click); };
    fill_what_both_have(found.setup, *baseline, pressures_of(wheels(baseline->pressure), psi));
    SetupValues& values = found.setup.values;
    seed_lmu_brake_ducts(values, asked.car.lmu, asked.car.own_file);
    set_springs(values, axles(baseline->spring));
    set_ride_heights(values, axles(baseline->ride_height));
    values.camber = wheels(baseline->camber);
    values.toe = by_axle(baseline->toe.front_left, baseline->toe.rear_left);
    values.slow_bump = wheels(baseline->slow_bump);
    values.slow_rebound = wheels(baseline->slow_rebound);
    found.is_drivers = take_own_lmu_clicks(values, asked.car);
    const bool has_own_wing = asked.car.own_file.click("REARWING", "RWSetting").has_value();
    if (!asked.wet && is_le_mans_track(asked.track) && !has_own_wing)
        trim_wing_for_le_mans(values, asked.car);
    return true;
}

// In the order of GameKind
constexpr std::array fillers{from_acc, from_ac, from_ac_evo, from_raceroom, from_lmu};

}

std::optional<FoundBaseline> look_up_baseline(const BaselineQuestion& question) {
    const auto game = static_cast<std::size_t>(question.car.game);
    FoundBaseline found{build_setup_variant_set(question.car.name, setup_track_key(question.track))};
    if (game >= fillers.size() || !fillers[game](question, found)) return std::nullopt;
    found.setup.values.filled = true;
    return found;
}

}
