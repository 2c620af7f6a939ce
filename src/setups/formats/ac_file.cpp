#include "setups/formats/ac_file.h"

#include "setups/cars/ac_car_files.h"
#include "setups/cars/brake_bias.h"

namespace setups {
namespace {

constexpr std::string_view value_key = "VALUE";

std::optional<float> real(const SectionedSetup& file, std::string_view section) {
    const auto value = number_from<float>(file.text(section, value_key).value_or(""));
    return value && std::isfinite(*value) ? value : std::nullopt;
}

std::optional<PerWheel<float>> all_wheels(const SectionedSetup& file, std::string_view name) {
    PerWheel<float> values{};
    for (std::size_t wheel = 0; wheel < values.size(); ++wheel) {
        const auto value = real(file, ac_wheel_section(name, wheel));
        if (!value) return std::nullopt;
        values[wheel] = *value;
    }
    return values;
}

// One of our clicks would be the softest bar that such a car has.
bool is_left_to_driver(const SectionedSetup& own_file, std::string_view section, std::int32_t ours) {
    return section.starts_with("ARB_") && !is_in_newtons(ours)
           && is_in_newtons(own_file.whole(section, value_key));
}

// The game does not tell on which levels the aids stand, so a baseline's would only undo his.
bool is_set_by_driver(const SectionedSetup& own_file, std::string_view section) {
    constexpr std::array<std::string_view, 3> his{"ABS", "TRACTION_CONTROL", "BRAKE_POWER_MULT"};
    return std::ranges::count(his, section) > 0 && own_file.whole(section, value_key).has_value();
}

// The game takes nothing but whole numbers. None: the car does not let one change it.
std::optional<std::int32_t> number_in_file(const ManagedSetup& setup, std::string_view section, float value) {
    if (!setup.ac_car) return rounded(value);
    if (!ac_param_is_adjustable(*setup.ac_car, section)) return std::nullopt;
    return rounded(setup.ac_car->range(section)->snapped(value));
}

}

std::int32_t click_size(const ManagedSetup& setup, Slot slot) {
    const auto section = std::ranges::find(ac_sections, slot, &AcSection::slot);
    const AcSetupRange* range =
        setup.ac_car && section != ac_sections.end() ? setup.ac_car->range(section->name) : nullptr;
    return range && !range->show_clicks ? std::max(rounded(range->step), 1) : 1;
}

void apply_ac_setup_ini(ManagedSetup& setup, const SectionedSetup& file) {
    const auto whole = [&](std::string_view section) { return file.whole(section, value_key); };
    SetupValues& values = setup.values;
    SetupVariant& practice = setup.variant(practice_dry);
    if (const auto fuel = whole("FUEL")) practice.fuel_l = static_cast<float>(*fuel);
    if (const auto pressures = all_wheels(file, "PRESSURE")) practice.tyre_pressures_psi = *pressures;
    if (const auto camber = all_wheels(file, "CAMBER"))
        std::ranges::transform(*camber, values.camber.begin(), rounded);
    if (const auto toe = all_wheels(file, "TOE"))
        std::ranges::transform(*toe, values.toe.begin(),
                               [](float degrees) { return saturated<std::int32_t>(degrees * 100); });
    if (const auto abs = whole("ABS")) setup.set_abs(*abs);
    for (const std::string_view name : {"TC", "TRACTION_CONTROL"})  // the later one holds
        if (const auto tc = whole(name)) setup.set_tc(*tc);
    for (const std::string_view name : {"BRAKE_BIAS", "FRONT_BIAS"})
        if (const auto bias = real(file, name)) practice.brake_bias = bias;
    for (const auto& [section, slot, value] : ac_sections)
        values.*value = whole(section).value_or(values.*value);
    values.filled = true;
}

SectionedSetup compose_ac_setup(const ManagedSetup& setup, VariantKey variant, SectionedSetup own_file) {
    const SetupValues values = setup.values_in(variant);
    SectionedSetup file = std::move(own_file);
    const auto set = [&](std::string_view section, auto value) {
        if (is_set_by_driver(file, section)) return;
        if (const auto number = number_in_file(setup, section, static_cast<float>(value)))
            file.set(section, value_key, *number);
    };
    set("FUEL", setup.variant(variant).fuel_l);
    for (std::size_t wheel = 0; wheel < 4; ++wheel) {
        set(ac_wheel_section("PRESSURE", wheel), setup.variant(variant).tyre_pressures_psi[wheel]);
        set(ac_wheel_section("CAMBER", wheel), values.camber[wheel]);
    }
    set("ABS", values.abs);
    set("TRACTION_CONTROL", values.tc);
    for (const auto& [section, slot, value] : ac_sections)
        if (!is_left_to_driver(file, section, values.*value)) set(section, values.*value);
    if (const auto bias = ac_front_bias(setup, variant)) file.set("FRONT_BIAS", value_key, *bias);
    return file;
}

float ac_psi_in_file(const ManagedSetup& setup, std::size_t wheel, float psi) {
    return static_cast<float>(number_in_file(setup, ac_wheel_section("PRESSURE", wheel), psi).value_or(0));
}

std::string ac_setup_text(std::string_view car, SectionedSetup file) {
    file.sections.erase("CAR");
    return fmt::format("[CAR]\nMODEL={}\n\n{}", for_one_line(car), file.sections_text());
}

}
