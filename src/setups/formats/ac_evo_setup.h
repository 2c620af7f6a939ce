/*
 * Holds a complete car setup as plain values, grouped into nested structs. Beside each struct
 * stands a `description` that lists its members for the record library, with a name of its own
 * where the stored spelling differs from the member's. Every field is marked as required. A new
 * member therefore needs an entry in both places. ac_evo_file.cpp copies such a record, changes
 * some of its values and leaves the others as they came.
 */
#pragma once
#include "base/record/describe.h"
#include "setups/clicks.h"

// A whole setup of Assetto Corsa EVO, in physical values, as the baseline table holds it.
namespace setups {

// The length of `arbs` is not fixed, so users have to check it before they index. The brake bias
// is used unrounded, while steering ratio, brake torque and preload are rounded to whole settings.
// `diff_power` and `diff_coast` only travel along with the copy.
struct AcEvoMechanicalBalance {
    std::vector<float> arbs;  // front, rear
    float steer_ratio = 0, front_brake_bias = 0, brake_torque_multiplier = 0, diff_power = 0, diff_coast = 0,
          diff_preload = 0;
};
constexpr auto description(Of<AcEvoMechanicalBalance>) {
    using R = AcEvoMechanicalBalance;
    return record("AcEvoMechanicalBalance", field<&R::arbs>(required),
                  field<&R::steer_ratio>("steerRatio", required),
                  field<&R::front_brake_bias>("frontBrakeBias", required),
                  field<&R::brake_torque_multiplier>("brakeTorqueMultiplier", required),
                  field<&R::diff_power>("diffPower", required), field<&R::diff_coast>("diffCoast", required),
                  field<&R::diff_preload>("diffPreload", required));
}

// `bump_stop_up_range` is in metres: the setup shows 0.015 as 15 mm. Of the bump stops only the
// upward values become settings; the downward ones and the helper spring stay those of the
// baseline.
struct AcEvoSuspension {
    float wheel_rate = 0, bump_stop_up_range = 0, bump_stop_up_rate = 0, bump_stop_down_range = 0,
          bump_stop_down_rate = 0, helper_rate = 0, helper_range = 0;
};
constexpr auto description(Of<AcEvoSuspension>) {
    using R = AcEvoSuspension;
    return record("AcEvoSuspension", field<&R::wheel_rate>("wheelRate", required),
                  field<&R::bump_stop_up_range>("bumpStopUpRange", required),
                  field<&R::bump_stop_up_rate>("bumpStopUpRate", required),
                  field<&R::bump_stop_down_range>("bumpStopDownRange", required),
                  field<&R::bump_stop_down_rate>("bumpStopDownRate", required),
                  field<&R::helper_rate>("helperRate", required),
                  field<&R::helper_range>("helperRange", required));
}

// Physical values, not clicks. They can be turned into clicks only with the limits of the car,
// which are looked up for each wheel.
struct AcEvoDampers {
    float slow_bump = 0, fast_bump = 0, slow_rebound = 0, fast_rebound = 0;
};
constexpr auto description(Of<AcEvoDampers>) {
    using R = AcEvoDampers;
    return record("AcEvoDampers", field<&R::slow_bump>("slowBump", required),
                  field<&R::fast_bump>("fastBump", required),
                  field<&R::slow_rebound>("slowRebound", required),
                  field<&R::fast_rebound>("fastRebound", required));
}

// The pressure goes into the setup in psi without conversion. Camber is turned into tenths and toe
// into hundredths there. Caster is read from the first two wheels only, the front ones.
struct AcEvoAlignment {
    float pressure = 0, camber = 0, toe = 0, caster = 0, static_camber = 0, toe_out_linear = 0, compound = 0;
};
constexpr auto description(Of<AcEvoAlignment>) {
    using R = AcEvoAlignment;
    return record("AcEvoAlignment", field<&R::pressure>(required), field<&R::camber>(required),
                  field<&R::toe>(required), field<&R::caster>(required),
                  field<&R::static_camber>("staticCamber", required),
                  field<&R::toe_out_linear>("toeOutLinear", required), field<&R::compound>(required));
}

// Levels are stored as floats but read as whole numbers. Only `tc1`, `tc2`, `abs` and `engine_map`
// are exchanged with the setup, the rest keeps its baseline value.
struct AcEvoElectronics {
    float tc1 = 0, tc2 = 0, abs = 0, esc = 0, ebb = 0, engine_map = 0, telemetry_laps_to_record = 0,
          turbo_boost_lv = 0, ers_deployment_map = 0, ers_recharge_lv = 0, ers_heat_charging = 0;
};
constexpr auto description(Of<AcEvoElectronics>) {
    using R = AcEvoElectronics;
    return record("AcEvoElectronics", field<&R::tc1>(required), field<&R::tc2>(required),
                  field<&R::abs>(required), field<&R::esc>(required), field<&R::ebb>(required),
                  field<&R::engine_map>("engineMap", required),
                  field<&R::telemetry_laps_to_record>("telemetryLapsToRecord", required),
                  field<&R::turbo_boost_lv>("turboBoostLv", required),
                  field<&R::ers_deployment_map>("ersDeploymentMap", required),
                  field<&R::ers_recharge_lv>("ersRechargeLv", required),
                  field<&R::ers_heat_charging>("ersHeatCharging", required));
}

// Collars 0 and 1 belong to the front axle, 2 and 3 to the rear. A setup takes its ride height
// from the target heights, but a change of it is written to the collars, and the targets stay as
// they were.
struct AcEvoAero {
    std::vector<float> collar_positions_mm;  // by wheel
    float front_target_height = 0, rear_target_height = 0, front_wing_angle = 0, rear_wing_angle = 0;
};
constexpr auto description(Of<AcEvoAero>) {
    using R = AcEvoAero;
    return record("AcEvoAero", field<&R::collar_positions_mm>("collarPositionsMm", required),
                  field<&R::front_target_height>("frontTargetHeight", required),
                  field<&R::rear_target_height>("rearTargetHeight", required),
                  field<&R::front_wing_angle>("frontWingAngle", required),
                  field<&R::rear_wing_angle>("rearWingAngle", required));
}

// Owns all its parts by value, so a copy can be changed without touching the baseline it came
// from. The arrays by wheel share one order, with the front wheels at 0 and 1 and the rear ones at
// 2 and 3.
struct AcEvoSetup {
    std::string car_name;
    AcEvoMechanicalBalance mechanical_balance;
    PerWheel<AcEvoSuspension> suspensions;
    PerWheel<AcEvoDampers> dampers;
    PerWheel<AcEvoAlignment> alignments;
    AcEvoElectronics electronics;
    AcEvoAero aero;
    float fuel = 0;
    std::string final_state;
};
constexpr auto description(Of<AcEvoSetup>) {
    using R = AcEvoSetup;
    return record(
        "AcEvoSetup", field<&R::car_name>("carName", required),
        field<&R::mechanical_balance>("mechanicalBalance", required), field<&R::suspensions>(required),
        field<&R::dampers>(required), field<&R::alignments>(required), field<&R::electronics>(required),
        field<&R::aero>(required), field<&R::fuel>(required), field<&R::final_state>("finalState", required));
}

}
