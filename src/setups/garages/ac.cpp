// Assetto Corsa
#include "setups/baselines/fill.h"
#include "setups/baselines/name_match.h"
#include "setups/baselines/read_table.h"
#include "setups/cars/brake_bias.h"
#include "setups/formats/ac_file.h"
#include "setups/garages/tools.h"

namespace setups::ac {
namespace {

constexpr LogTarget log{"corvex_lumora_lib::setups::ac_baseline_setups"};

constexpr std::array<ClassWord, 6> classes{
    {{"gt3"}, {"gt4"}, {"gte"}, {"lmp"}, {"prototype", "lmp"}, {"formula"}}};

Result<std::string> compose(const SetupFileOrder& order, const OwnFile& file) {
    return ac_setup_text(order.setup.car,
                         compose_ac_setup(order.setup, order.variant, TRY(read_sections_or_none(file))));
}

// A file that names no model is taken for one of this car, since the car is then compared with
// itself. One that cannot be read gives an error instead of false, which lets the search log why
// it passes it over.
Result<bool> is_of_car(const fs::path& file, const ExportPlace& place, const LmuCar&) {
    const SectionedSetup setup = TRY(read_sectioned_template(file));
    return equal_ignoring_ascii_case(setup.text("CAR", "MODEL").value_or(place.car), place.car);
}

// Brings a baseline into the form of the game's own files, so that it can be laid under the
// driver's sections and the car's defaults, section by section.
SectionedSetup sections_of(const AcBaselineSetup& baseline) {
    SectionedSetup file;
    const auto set = [&](std::string_view section, auto value) {
        file.set(section, "VALUE", fmt::format("{}", value));
    };
    const auto set_wheels = [&](std::string_view name, float factor, const PerWheel<float>& values) {
        for (std::size_t i = 0; i < values.size(); ++i) set(ac_wheel_section(name, i), values[i] * factor);
    };
    const AcBaselineSetup& b = baseline;
    set("FUEL", b.fuel);
    // The four values have to come in the order LF, RF, LR, RR, because `ac_wheel_section` makes
    // the section's name from the index.
    set_wheels("PRESSURE", 1, {b.pressure_lf, b.pressure_rf, b.pressure_lr, b.pressure_rr});
    // Cambers are written in tenths of a degree: -3.2 becomes -32. `display` reads them back in
    // the same unit.
    set_wheels("CAMBER", 10, {b.camber_lf, b.camber_rf, b.camber_lr, b.camber_rr});
    set_wheels("TOE", 1, {b.toe_lf, b.toe_rf, b.toe_lr, b.toe_rr});
    set("ABS", b.abs);
    set("TRACTION_CONTROL", b.tc);
    set("ARB_FRONT", b.arb_front);
    set("ARB_REAR", b.arb_rear);
    set("BRAKE_POWER_MULT", b.brake_power);
    set("FRONT_BIAS", b.brake_bias);
    set("DIFF_POWER", b.diff_power);
    set("WING_1", b.wing_front);
    set("WING_2", b.wing_rear);
    return file;
}

// What the car's own files give as a start, in the form of a setup. A section without a usable
// default is left out, not set to zero.
SectionedSetup defaults_of(const AcCarData& car) {
    SectionedSetup file;
    // Pressures are held by axle: wheels 0 and 1 give index 0, the front, and wheels 2 and 3 give
    // index 1. The ranges follow after them, so a range for the same section has the last word.
    for (std::size_t wheel = 0; wheel < 4; ++wheel)
        if (const auto psi = car.static_pressure[wheel / 2])
            file.set(ac_wheel_section("PRESSURE", wheel), "VALUE", fmt::format("{}", *psi));
    for (const auto& [section, range] : car.ranges)
        if (const auto value = range.usable_default()) file.set(section, "VALUE", fmt::format("{}", *value));
    return file;
}

// The springs and dampers of his file stay, so its balance is where the setup starts, too.
SectionedSetup balance_of(const SectionedSetup& own_file) {
    // Compared with the start of a section's name, so "WING_" takes both WING_1 and WING_2.
    // Everything else in his file, such as fuel and pressures, is left out of the start.
    constexpr std::array<std::string_view, 5> balance{"ARB_", "WING_", "CAMBER_", "DIFF_POWER", "FRONT_BIAS"};
    SectionedSetup file;
    for (const auto& [section, keys] : own_file.sections)
        if (std::ranges::any_of(balance, [&](std::string_view name) { return section.starts_with(name); }))
            file.sections[section] = keys;
    return file;
}

// Where the setup starts becomes the default of what the car's files offer. The driver's file comes first;
// the car's own baseline comes before their defaults, another car's after them, and none leaves their ranges.
AcCarData started_from(AcCarData car, const SectionedSetup& baseline, bool is_borrowed,
                       const SectionedSetup& his) {
    constexpr float any_click = 1000;
    // Taken before the loop, which overwrites the defaults that these values come from.
    const SectionedSetup named = defaults_of(car);
    const auto value_in = [](const SectionedSetup& file, const std::string& section) {
        return number_from<float>(file.text(section, "VALUE").value_or(""));
    };
    for (auto& [section, range] : car.ranges) {
        const auto of_car = value_in(named, section), of_baseline = value_in(baseline, section);
        // The whole range is replaced, so fields not named here go back to their initial values.
        // The wide limits let the baseline's number through as it stands.
        if (range.show_clicks && of_baseline && !is_borrowed)  // its clicks have no range that we know
            range = {.default_value = of_baseline, .min = -any_click, .max = any_click};
        // A range that still counts in clicks keeps its default: neither a borrowed baseline nor
        // the driver's value is put in.
        if (range.show_clicks) continue;
        // The preferred source goes in first, and the other only if the range finds that one
        // unusable. With a borrowed baseline the car's own default is tried first, otherwise the
        // baseline.
        range.default_value = is_borrowed ? of_car : of_baseline;
        if (!range.usable_default()) range.default_value = is_borrowed ? of_baseline : of_car;
        // The driver's value comes last and so beats both, but is first fitted to the range by
        // `snapped`.
        if (const auto value = value_in(his, section)) range.default_value = range.snapped(*value);
    }
    return car;
}

// Looks for the preset of the weather, then for the safe one. Null means that the table has
// neither for this car and track, and the caller goes on to borrow.
const AcBaselineSetup* own_baseline(const BaselineQuestion& asked, const std::string& track) {
    const std::string& car = asked.car.name;
    if (const auto* own = ac_baseline_lookup(asked.baselines, car, track, preset_for(asked.wet))) return own;
    const auto* safe = ac_baseline_lookup(asked.baselines, car, track, BaselinePreset::safe);
    if (safe) log.info("[AC_BASELINE] Falling back to safe preset for {}/{}", car, track);
    return safe;
}

// Gives null for a car whose name tells no class, for a track that the table does not know and for
// a class without a match.
const AcBaselineSetup* borrowed_baseline(const BaselineQuestion& asked, const std::string& track) {
    const auto car_class = class_of(asked.car.name, classes);
    if (!car_class || !is_ac_baseline_track(track)) return nullptr;
    // Only safe presets are searched, so a car is not matched by way of a bolder setup. The
    // weather comes in at the end, when `lent` is asked for the match.
    const auto* other = best_name_match(asked.car.name, asked.baselines.ac, [&](const BaselineKey& key) {
        return key.preset == BaselinePreset::safe && names_word(key.car, *car_class);
    });
    if (!other) return nullptr;
    log.info(
        "[AC_BASELINE] No baseline for {}/{} - falling back to {} (same class: {}). Pressures/cambers may "
        "not "
        "match this car's tire model.",
        asked.car.name, track, other->first.car, *car_class);
    return asked.baselines.ac.lent(*other, asked.wet);
}

void normalize_pressures(ManagedSetup& setup) {
    // 27.5 psi becomes 25, while exactly 25 stays. `lowest` is `highest` less `offset`, so the
    // three belong together when one is changed. This may run only once for a setup: 27.6 becomes
    // 25.1, and a second time would make it 22.6.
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

// Lays the sources over each other in one file, each replacing whole sections of those before: the
// baseline, the driver's balance, then what the car's files offer. Only then is the file applied
// to the setup. The order matters, since a later source hides an earlier one.
bool start_from_baseline(const BaselineQuestion& asked, FoundBaseline& found) {
    ManagedSetup& setup = found.setup;
    const std::string track = ac_track_key(asked.track);
    const AcBaselineSetup* baseline = own_baseline(asked, track);
    // Set before borrowing, so a borrowed baseline counts as makeshift just as a start from the
    // car's files alone does.
    found.is_makeshift = !baseline;
    if (!baseline) baseline = borrowed_baseline(asked, track);
    // Without a baseline the data of the car's files is enough to start from; without either there
    // is no setup.
    if (!baseline && !asked.car.ac_data) return false;
    SectionedSetup file = baseline ? sections_of(*baseline) : SectionedSetup();
    const SectionedSetup his = balance_of(asked.car.own_file);
    found.is_drivers = !his.sections.empty();
    for (const auto& [section, keys] : his.sections) file.sections[section] = keys;
    if (asked.car.ac_data) {
        // His values are passed twice: within `file` as part of the baseline, and alone so that
        // they win over the car's defaults and are fitted to its ranges.
        setup.ac_car = std::make_shared<const AcCarData>(
            started_from(*asked.car.ac_data, file, found.is_makeshift, his));
        // Each section with a range is cleared before the defaults are filled in. Otherwise one
        // without a usable default would keep a baseline's number that does not fit this car.
        for (const auto& [section, range] : setup.ac_car->ranges) file.sections.erase(section);
        for (auto& [section, keys] : defaults_of(*setup.ac_car).sections) file.sections[section] = keys;
    }
    apply_ac_setup_ini(setup, file);
    // One set of pressures serves every variant. This has to come after the file is applied, which
    // gives the setup its values, and before they are normalized below.
    for (SetupVariant& variant : setup.variants)
        variant.tyre_pressures_psi = setup.variant(practice_dry).tyre_pressures_psi;
    // Pressures from the car's own files are already made for this game and are not lowered, nor
    // are those of a question for the wet.
    const bool are_the_cars_own =
        found.is_makeshift && setup.ac_car && setup.ac_car->static_pressure[front_axle];
    if (!are_the_cars_own && !asked.wet) normalize_pressures(setup);
    return true;
}

std::optional<float> bias_in_file(const ManagedSetup& setup, VariantKey variant, const LmuCar&) {
    return std::optional<float>(ac_front_bias(setup, variant));
}

// The first match decides. The diff's value is shown as a percentage under "diff_power", because
// `sections_of` writes the power setting of the diff for this game.
ValueDisplay display(std::string_view, std::string_view label, const StoredRange&) {
    if (label == "diff_preload") return {.unit = "pct", .part = "diff_power"};
    if (label.starts_with("camber_")) return tenths_of_a_degree;
    // Many a car has its bars in N/m.
    return label.starts_with("toe_") || label.starts_with("arb_") ? without_unit : ValueDisplay();
}

}

// `constinit` has the compiler refuse this object unless it is set up at compile time, so it is
// ready before any static object that is built at run time. Whatever is added here has to be a
// constant expression. Setting `read_own_file` is what makes `find_template_to_go_on` compare the
// driver's files with ours for this game.
constinit const Garage garage{
    .game = names::GameKind::AC,
    .label = "AC",
    .extension = "ini",
    .setups_dir =
        [](const fs::path& home) {
            return below_documents(home, names::GameKind::AC, {"Assetto Corsa", "setups"});
        },
    .folders = car_and_track,
    .compose = compose,
    .is_of_car = is_of_car,
    .read_own_file = read_sectioned_template,
    .limits_of = [](std::string_view,
                    const GarageValues*) { return std::optional(limits_of_any_car(names::GameKind::AC)); },
    .read_baselines = [](std::string_view json,
                         Baselines& into) { return read_baseline_table<AcBaselineSetup>(into.ac, json); },
    .start_from_baseline = start_from_baseline,
    .bias_in_file = bias_in_file,
    .psi_in_file = ac_psi_in_file,
    .display = display,
    // Most cars run below the usual window, the GT3 cars at about 18 psi.
    .move_dry_window = [](PressureTargets& targets,
                          std::string_view) { take_window(targets, limits_of_any_car(names::GameKind::AC)); },
    .files_chassis = false,
    .has_rain_tyres = false,
    .shows_file = ShowsFile::by_hot_pressures,
    .learns_pressures = true,
    .reads_car_files = true,
};

}
