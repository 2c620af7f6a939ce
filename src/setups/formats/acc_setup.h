#pragma once
#include "base/record/describe.h"
#include "setups/clicks.h"

// A setup file of Assetto Corsa Competizione. Every whole number of a setting is a click; the game works the
// fractions out itself.
namespace setups {

struct TyreSetup {
    std::int32_t tyre_compound = 0;  // 0 dry, 1 wet
    Clicks tyre_pressure{};
};
constexpr auto description(Of<TyreSetup>) {
    using R = TyreSetup;
    return record("TyreSetup", field<&R::tyre_compound>("tyreCompound", required),
                  field<&R::tyre_pressure>("tyrePressure", required));
}

struct AlignmentSetup {
    Clicks camber{}, toe{};
    PerWheel<double> static_camber{}, toe_out_linear{};
    std::int32_t caster_lf = 0, caster_rf = 0, steer_ratio = 0;
};
constexpr auto description(Of<AlignmentSetup>) {
    using R = AlignmentSetup;
    return record("AlignmentSetup", field<&R::camber>(required), field<&R::toe>(required),
                  field<&R::static_camber>("staticCamber"), field<&R::toe_out_linear>("toeOutLinear"),
                  field<&R::caster_lf>("casterLF", required), field<&R::caster_rf>("casterRF", required),
                  field<&R::steer_ratio>("steerRatio", required));
}

struct ElectronicsSetup {
    std::int32_t tc1 = 0, tc2 = 0, abs = 0, ecu_map = 0, fuel_mix = 0, telemetry_laps = 0;
};
constexpr auto description(Of<ElectronicsSetup>) {
    using R = ElectronicsSetup;
    return record("ElectronicsSetup", field<&R::tc1>("tC1", required), field<&R::tc2>("tC2", required),
                  field<&R::abs>(required), field<&R::ecu_map>("eCUMap", required),
                  field<&R::fuel_mix>("fuelMix", required),
                  field<&R::telemetry_laps>("telemetryLaps", required));
}

struct PitStrategy {
    std::int32_t fuel_to_add = 0;
    TyreSetup tyres;
    std::int32_t tyre_set = 0, front_brake_pad_compound = 0, rear_brake_pad_compound = 0;
};
constexpr auto description(Of<PitStrategy>) {
    using R = PitStrategy;
    return record("PitStrategy", field<&R::fuel_to_add>("fuelToAdd", required), field<&R::tyres>(required),
                  field<&R::tyre_set>("tyreSet", required),
                  field<&R::front_brake_pad_compound>("frontBrakePadCompound", required),
                  field<&R::rear_brake_pad_compound>("rearBrakePadCompound", required));
}

struct StrategySetup {
    std::int32_t fuel = 0;  // in a file litres less 2, in a baseline litres
    std::int32_t pit_stops = 0, tyre_set = 0, front_brake_pad_compound = 0, rear_brake_pad_compound = 0;
    std::vector<PitStrategy> pit_strategy;
    double fuel_per_lap = 0;
};
constexpr auto description(Of<StrategySetup>) {
    using R = StrategySetup;
    return record("StrategySetup", field<&R::fuel>(required), field<&R::pit_stops>("nPitStops", required),
                  field<&R::tyre_set>("tyreSet", required),
                  field<&R::front_brake_pad_compound>("frontBrakePadCompound", required),
                  field<&R::rear_brake_pad_compound>("rearBrakePadCompound", required),
                  field<&R::pit_strategy>("pitStrategy"), field<&R::fuel_per_lap>("fuelPerLap"));
}

struct BasicSetup {
    TyreSetup tyres;
    AlignmentSetup alignment;
    ElectronicsSetup electronics;
    StrategySetup strategy;
};
constexpr auto description(Of<BasicSetup>) {
    using R = BasicSetup;
    return record("BasicSetup", field<&R::tyres>(required), field<&R::alignment>(required),
                  field<&R::electronics>(required), field<&R::strategy>(required));
}

struct MechanicalBalance {
    std::int32_t arb_front = 0, arb_rear = 0;
    Clicks wheel_rate{}, bump_stop_rate_up{}, bump_stop_rate_dn{}, bump_stop_window{};
    std::int32_t brake_torque = 0, brake_bias = 0;
};
constexpr auto description(Of<MechanicalBalance>) {
    using R = MechanicalBalance;
    return record("MechanicalBalance", field<&R::arb_front>("aRBFront", required),
                  field<&R::arb_rear>("aRBRear", required), field<&R::wheel_rate>("wheelRate", required),
                  field<&R::bump_stop_rate_up>("bumpStopRateUp", required),
                  field<&R::bump_stop_rate_dn>("bumpStopRateDn", required),
                  field<&R::bump_stop_window>("bumpStopWindow", required),
                  field<&R::brake_torque>("brakeTorque", required),
                  field<&R::brake_bias>("brakeBias", required));
}

struct DamperSetup {
    Clicks bump_slow{}, bump_fast{}, rebound_slow{}, rebound_fast{};
};
constexpr auto description(Of<DamperSetup>) {
    using R = DamperSetup;
    return record(
        "DamperSetup", field<&R::bump_slow>("bumpSlow", required), field<&R::bump_fast>("bumpFast", required),
        field<&R::rebound_slow>("reboundSlow", required), field<&R::rebound_fast>("reboundFast", required));
}

struct AeroBalance {
    Clicks ride_height{};  // the garage offers the first and the third
    PerWheel<double> rod_length{};
    std::int32_t splitter = 0, rear_wing = 0;
    std::array<std::int32_t, 2> brake_duct{};  // front, rear
};
constexpr auto description(Of<AeroBalance>) {
    using R = AeroBalance;
    return record("AeroBalance", field<&R::ride_height>("rideHeight", required),
                  field<&R::rod_length>("rodLength"), field<&R::splitter>(required),
                  field<&R::rear_wing>("rearWing", required), field<&R::brake_duct>("brakeDuct", required));
}

struct DrivetrainSetup {
    std::int32_t preload = 0;
};
constexpr auto description(Of<DrivetrainSetup>) {
    using R = DrivetrainSetup;
    return record("DrivetrainSetup", field<&R::preload>(required));
}

struct AdvancedSetup {
    MechanicalBalance mechanical_balance;
    DamperSetup dampers;
    AeroBalance aero_balance;
    DrivetrainSetup drivetrain;
};
constexpr auto description(Of<AdvancedSetup>) {
    using R = AdvancedSetup;
    return record("AdvancedSetup", field<&R::mechanical_balance>("mechanicalBalance", required),
                  field<&R::dampers>(required), field<&R::aero_balance>("aeroBalance", required),
                  field<&R::drivetrain>(required));
}

struct AccSetup {
    std::string car_name;
    BasicSetup basic_setup;
    AdvancedSetup advanced_setup;
    std::int32_t track_bop_type = 0;
};
constexpr auto description(Of<AccSetup>) {
    using R = AccSetup;
    return record(
        "AccSetup", field<&R::car_name>("carName", required), field<&R::basic_setup>("basicSetup", required),
        field<&R::advanced_setup>("advancedSetup", required), field<&R::track_bop_type>("trackBopType"));
}

}
