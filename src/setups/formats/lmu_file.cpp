#include "setups/formats/lmu_file.h"

#include "base/text.h"
#include "names/lmu_cars.h"
#include "setups/cars/brake_bias.h"
#include "setups/cars/brake_ducts.h"
#include "setups/cars/lmu_clicks.h"
#include "setups/pipeline/chassis.h"
#include "setups/tables.h"

namespace setups {
namespace {

constexpr std::string_view bias_key = "RearBrakeSetting";

std::string generated_header(const LmuCar& car) {
    const auto classes = car.loaded ? car.loaded->garage_classes : std::nullopt;
    const std::string vehicle = replace_all(for_one_line(classes.value_or(car.name)), "\"", "");
    if (classes)
        setup_log.info("[SETUP] CVX-5831: LMU export header for {}: VehicleClassSetting=\"{}\"", car.name,
                       vehicle);
    return fmt::format("VehicleClassSetting=\"{}\"\nUpgradeSetting=(0,0,0,0)", vehicle);
}

SectionedSetup new_generated_svm(const LmuCar& car) {
    static const SectionedSetup generated =
        or_empty(asset("setups/lmu_generated.svm").and_then(parse_setup_sections),
                 "[SETUP] Failed to load lmu_generated.svm");
    return {.sections = generated.sections, .raw_header = generated_header(car), .vehicle = car.name};
}

// One export: each step sets its part of the file.
struct Export {
    const SetupValues values;
    const SetupVariant& variant;
    const LmuCar& car;
    const SectionedSetup& own_file;  // empty without one
    SectionedSetup file;

    [[nodiscard]] bool may_turn_front_wing() const {
        const auto wing = car.setting("VM_FRONT_WING");
        const std::string_view own = own_file.text("FRONTWING", "FWSetting").value_or("");
        const bool driver_has_one =
            own.substr(0, own.find("//")).find_first_of("0123456789") != std::string_view::npos;
        const bool is_fixed = wing ? wing->is_fixed : driver_has_one;
        if (is_fixed)
            setup_log.info(
                "[SETUP] CVX-5607: LMU export leaves FWSetting alone, the front wing is fixed on {}",
                car.name);
        return !is_fixed;
    }

    void chassis() {
        for (const LmuSetting& setting : lmu_settings) {
            const bool is_duct = setting.section == "BODYAERO";  // which counts the other way round
            if (is_duct || (setting.slot == Slot::front_splitter && !may_turn_front_wing())) continue;
            // A ride height is only turned on the left wheel of an axle.
            const bool is_of_axle = setting.slot == Slot::ride_height;
            for (std::size_t wheel = 0; wheel < (setting.is_of_each_wheel() ? 4 : 1); ++wheel) {
                const Slot slot = setting.slot + (is_of_axle ? wheel / 2 * 2 : wheel);
                file.set_click(setting.section_of(wheel), setting.file_key,
                               lmu_export_click(car, setting.garage_key_of(wheel), click_at(values, slot)));
            }
        }
    }

    void pressures() {
        const LmuWheelPressures wheels = per_wheel_setup_values(car);
        for (std::size_t i = 0; i < wheels.size(); ++i)
            file.set_click(lmu_wheel_sections[i], "PressureSetting",
                           wheels[i].click(variant.tyre_pressures_psi[i]));
    }

    // Each car has a scale of its own for them, so none is better than what the driver has set: in the car,
    // or in his file.
    void what_the_driver_turns() {
        for (const auto& [file_key, garage_key] : lmu_cockpit_settings)
            if (const auto now = car.driven_with(garage_key); now && !now->is_fixed)
                file.set_click("CONTROLS", file_key, now->current);
    }

    void set_bias(BrakeBiasPoint point) {
        file.set("CONTROLS", bias_key,
                 fmt::format("{}//{:.1f}:{:.1f}", point.click, point.front, 100 - point.front));
    }

    void bias_of_garage() {
        if (const auto reading = car.garage_bias()) {
            setup_log.info(
                "[SETUP] CVX-5822: LMU export {} has no template brake click, garage click {} ({:.1f}% "
                "front) written",
                car.name, reading->click, reading->front);
            return set_bias(*reading);
        }
        setup_log.info(
            "[SETUP] CVX-5822: LMU export {} has no template brake click and no garage reading, "
            "RearBrakeSetting left out",
            car.name);
    }

    void measured_bias() {
        std::vector<BrakeBiasPoint> points = car.bias_points;
        if (const auto own = lmu_bias_point(own_file)) points.push_back(*own);
        const auto fit = fit_clicks_to_percent(points);
        if (!fit)
            return setup_log.info(
                "[SETUP] CVX-5609: LMU bias map for {} rejected ({} points): {}, template click kept",
                car.name, points.size(), fit.error().text);
        if (!*fit)
            return setup_log.info(
                "[SETUP] CVX-5609: no LMU bias map for {} ({} points, need two distinct clicks), template "
                "click kept",
                car.name, points.size());
        if (!values.bias_measured)
            return setup_log.info(
                "[SETUP] CVX-5609: LMU bias map for {} found ({} points) but no measured bias yet, template "
                "click kept",
                car.name, points.size());
        const BiasScale& scale = **fit;
        const std::int32_t click = scale.click(values.brake_bias);
        setup_log.info(
            "[SETUP] CVX-5609: LMU bias map for {} from {} points (zero {:.2f}, step {:.3f}, max click {}): "
            "{:.1f}% -> click {} ({:.1f}%)",
            car.name, points.size(), scale.zero, scale.step, *scale.max_click, values.brake_bias, click,
            scale.percent(click));
        set_bias({click, scale.percent(click)});
    }

    void brakes() {
        if (!own_file.text("CONTROLS", bias_key)) bias_of_garage();
        measured_bias();
    }

    // The driver sets percent of energy, and the litres that go with each percent.
    void virtual_energy(const GarageValue& energy) {
        const auto level = car.loaded ? car.loaded->fuel_level : std::nullopt;
        const auto ratio = level ? number_from<float>(trim(level->text)) : std::nullopt;
        if (!ratio || !std::isfinite(*ratio) || *ratio <= 0)
            return setup_log.info(
                "[SETUP] CVX-5755: LMU export {} is a VE car without this session's fuel ratio, {}L not "
                "written, "
                "template fuel and VE kept",
                car.name, variant.fuel_l);
        const std::int32_t percent =
            std::min(std::max({rounded(variant.fuel_l / *ratio), energy.min, 1}), energy.max);
        setup_log.info(
            "[SETUP] CVX-5755: LMU export {} is a VE car: {}L -> {}% VE at the garage fuel ratio click {}",
            car.name, variant.fuel_l, percent, level->current);
        file.set_click("GENERAL", "FuelSetting", level->current);
        file.set_click("GENERAL", "VirtualEnergySetting", percent);
    }

    void fuel() {
        if (const auto energy = car.setting("VM_VIRTUAL_ENERGY"); energy && !energy->is_fixed)
            return virtual_energy(*energy);
        const auto car_class = car.loaded ? car.loaded->scoring_class : std::nullopt;
        if (!car.garage && (car_class == "Hyper" || car_class == "GT3"))
            return setup_log.info(
                "[SETUP] CVX-5756: LMU export {} has no setup overview this run but its class has virtual "
                "energy, "
                "{}L not written, template fuel and VE kept",
                car.name, variant.fuel_l);
        file.set_click("GENERAL", "FuelSetting", lmu_fuel_click(car, variant.fuel_l));
    }
};

}

SectionedSetup compose_lmu_setup(const ManagedSetup& setup, VariantKey variant, const LmuCar& car,
                                 const std::optional<SectionedSetup>& own_file) {
    const SectionedSetup none;
    Export steps{.values = setup.values_in(variant),
                 .variant = setup.variant(variant),
                 .car = car,
                 .own_file = own_file ? *own_file : none,
                 .file = own_file ? *own_file : new_generated_svm(car)};
    steps.file.set("GENERAL", "Notes", "\"\"");
    write_lmu_brake_ducts(steps.values, car, steps.own_file, steps.file);
    steps.file.set_click("GENERAL", "TireCompoundSetting", variant.wet ? 1 : 0);
    steps.chassis();
    steps.pressures();
    steps.what_the_driver_turns();
    steps.brakes();
    steps.fuel();
    return std::move(steps.file);
}

std::string lmu_setup_text(const SectionedSetup& file) {
    return fmt::format("{}\n\n{}", file.raw_header.value_or(""), file.sections_text());
}

bool lmu_setup_has_vehicle_header(const SectionedSetup& file) {
    return file.raw_header && file.raw_header->find("VehicleClassSetting=") != std::string::npos
           && file.raw_header->find("UpgradeSetting=") != std::string::npos;
}

bool lmu_setup_is_of_car(const SectionedSetup& file, const LmuCar& car) {
    if (!file.vehicle) return false;
    return names::lmu_car_model(*file.vehicle) == car.model
           || (car.loaded && car.loaded->garage_classes == file.vehicle);
}

std::optional<BrakeBiasPoint> lmu_bias_point(const SectionedSetup& file) {
    return telemetry::lmu::parse_lmu_bias_value(file.text("CONTROLS", bias_key).value_or(""));
}

}
