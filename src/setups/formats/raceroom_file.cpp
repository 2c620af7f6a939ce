/*
 * Puts the managed values of one variant into the sectioned setup that the caller hands over, and
 * returns it. Most values are clicks taken over as they are from `values_in(variant)`; fuel and
 * tyre pressures come from the variant itself and are turned into whole numbers here. A key that
 * is not set below keeps what `own_file` had, so the driver's other settings survive.
 */
#include "setups/formats/raceroom_file.h"

namespace setups {
namespace {

// Half a psi each, from 20
std::int32_t pressure_click(float psi) { return std::max(rounded((psi - 20) * 2), 0); }

}

SectionedSetup compose_raceroom_setup(const ManagedSetup& setup, VariantKey variant,
                                      SectionedSetup own_file) {
    const SetupValues values = setup.values_in(variant);
    SectionedSetup file = std::move(own_file);
    // The wheel goes before the key: "CamberSetting" of wheel 0 is written as "LFCamberSetting".
    // The prefixes have to stay in the order in which `Clicks` holds its wheels.
    const auto set_wheels = [&](std::string_view section, std::string_view key, const Clicks& clicks) {
        constexpr PerWheel<std::string_view> wheels{"LF", "RF", "LR", "RR"};
        for (std::size_t wheel = 0; wheel < wheels.size(); ++wheel)
            file.set(section, std::string(wheels[wheel]).append(key), clicks[wheel]);
    };
    // 27.5 psi gives (27.5 - 20) * 2 = 15 clicks; 20 psi or less gives 0. There is no upper limit
    // here.
    Clicks pressures{};
    std::ranges::transform(setup.variant(variant).tyre_pressures_psi, pressures.begin(), pressure_click);

    file.set("GENERAL", "TyreCompoundSetting", variant.wet ? 1 : 0);
    file.set("GENERAL", "FuelSetting", saturated<std::int32_t>(setup.variant(variant).fuel_l));
    file.set("AERO", "FrontWingSetting", values.front_wing);
    file.set("AERO", "RearWingSetting", values.rear_wing);
    file.set("SUSPENSION", "FrontAntiSwaySetting", values.front_arb);
    file.set("SUSPENSION", "RearAntiSwaySetting", values.rear_arb);
    file.set("SUSPENSION", "FrontSpringSetting", values.front_spring);
    file.set("SUSPENSION", "RearSpringSetting", values.rear_spring);
    file.set("SUSPENSION", "FrontRideHeightSetting", values.front_ride_height);
    file.set("SUSPENSION", "RearRideHeightSetting", values.rear_ride_height);
    set_wheels("ALIGNMENT", "CamberSetting", values.camber);
    set_wheels("ALIGNMENT", "ToeSetting", values.toe);
    set_wheels("ALIGNMENT", "PressureSetting", pressures);
    set_wheels("ADVANCED", "SlowBumpSetting", values.slow_bump);
    set_wheels("ADVANCED", "FastBumpSetting", values.fast_bump);
    set_wheels("ADVANCED", "SlowReboundSetting", values.slow_rebound);
    set_wheels("ADVANCED", "FastReboundSetting", values.fast_rebound);
    file.set("DRIVETRAIN", "DiffPreloadSetting", values.diff_preload);
    file.set("CONTROLS", "TCSetting", values.tc);
    file.set("CONTROLS", "ABSSetting", values.abs);
    // Any text under this key counts as present, even one that is not a number, and is then left
    // alone.
    if (!file.text("CONTROLS", "BrakePressureSetting"))  // which the game does not tell
        file.set("CONTROLS", "BrakePressureSetting", values.brake_pressure);
    return file;
}

}
