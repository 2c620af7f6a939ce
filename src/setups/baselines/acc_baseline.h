/*
 * Reads a setup of the baseline table into the structs that an AccSetup uses, although the table
 * has its own keys for the values. A type derived from such a struct brings a description that
 * binds the inherited members to those keys; only the strategy adds a member as well. The types
 * are nested up to BundledSetupValue, which stands for one whole setup. A missing required key
 * makes the record unreadable, while another one leaves its member at the default.
 */
#pragma once
#include "setups/baselines/table.h"
#include "setups/formats/acc_setup.h"

// The values of an AccSetup under the keys of the baseline table. Only its loader needs these.
namespace setups {

// Empty, so a conversion to AlignmentSetup loses nothing. It has to be a type of its own because
// description is chosen by type.
struct BundledAlignmentSetup : AlignmentSetup {};
constexpr auto description(Of<BundledAlignmentSetup>) {
    using R = BundledAlignmentSetup;
    // A member added to AlignmentSetup is not read from the table until it is listed here.
    // StaticCamber and ToeOutLinear may be missing.
    return record("BundledAlignmentSetup", field<&R::camber>("Camber", required),
                  field<&R::toe>("Toe", required), field<&R::static_camber>("StaticCamber"),
                  field<&R::toe_out_linear>("ToeOutLinear"), field<&R::caster_lf>("CasterLF", required),
                  field<&R::caster_rf>("CasterRF", required), field<&R::steer_ratio>("SteerRatio", required));
}

struct BundledElectronicsSetup : ElectronicsSetup {};
constexpr auto description(Of<BundledElectronicsSetup>) {
    using R = BundledElectronicsSetup;
    // FuelMix and TelemetryLaps may be missing; the other four may not.
    return record("BundledElectronicsSetup", field<&R::tc1>("TC1", required), field<&R::tc2>("TC2", required),
                  field<&R::abs>("ABS", required), field<&R::ecu_map>("ECUMap", required),
                  field<&R::fuel_mix>("FuelMix"), field<&R::telemetry_laps>("TelemetryLaps"));
}

struct BundledPitStrategy : PitStrategy {};
constexpr auto description(Of<BundledPitStrategy>) {
    using R = BundledPitStrategy;
    // The keys mix two spellings, FuelToAdd beside tyreSet, and have to stay as the table writes
    // them.
    return record("BundledPitStrategy", field<&R::fuel_to_add>("FuelToAdd", required),
                  field<&R::tyres>("Tyres", required), field<&R::tyre_set>("tyreSet"),
                  field<&R::front_brake_pad_compound>("frontBrakePadCompound"),
                  field<&R::rear_brake_pad_compound>("rearBrakePadCompound"));
}

// Unlike its neighbours it adds a member: the stops have to be of type BundledPitStrategy for the
// description above to apply to them. A conversion to StrategySetup drops this list, so it has to
// be carried over separately.
struct BundledStrategySetup : StrategySetup {
    std::vector<BundledPitStrategy> stops;
};
constexpr auto description(Of<BundledStrategySetup>) {
    using R = BundledStrategySetup;
    // nPitStops and pitStrategy are read independently: both may be missing, and neither is worked
    // out from the other here. Only Fuel is required.
    return record("BundledStrategySetup", field<&R::fuel>("Fuel", required),
                  field<&R::pit_stops>("nPitStops"), field<&R::tyre_set>("tyreSet"),
                  field<&R::front_brake_pad_compound>("frontBrakePadCompound"),
                  field<&R::rear_brake_pad_compound>("rearBrakePadCompound"), field<&R::stops>("pitStrategy"),
                  field<&R::fuel_per_lap>("FuelPerLap"));
}

struct BundledBasicSetup {
    // TyreSetup is used directly and so keeps the keys of its own description.
    TyreSetup tyres;
    BundledAlignmentSetup alignment;
    BundledElectronicsSetup electronics;
    BundledStrategySetup strategy;
};
constexpr auto description(Of<BundledBasicSetup>) {
    using R = BundledBasicSetup;
    // A setup without a Strategy is refused, although that part needs no more than its Fuel.
    return record("BundledBasicSetup", field<&R::tyres>("Tyres", required),
                  field<&R::alignment>("Alignment", required),
                  field<&R::electronics>("Electronics", required), field<&R::strategy>("Strategy", required));
}

struct BundledMechanicalBalance : MechanicalBalance {};
constexpr auto description(Of<BundledMechanicalBalance>) {
    using R = BundledMechanicalBalance;
    return record("BundledMechanicalBalance", field<&R::arb_front>("ARBFront", required),
                  field<&R::arb_rear>("ARBRear", required), field<&R::wheel_rate>("WheelRate", required),
                  field<&R::bump_stop_rate_up>("BumpStopRateUp", required),
                  field<&R::bump_stop_rate_dn>("BumpStopRateDn", required),
                  field<&R::bump_stop_window>("BumpStopWindow", required),
                  field<&R::brake_torque>("BrakeTorque", required),
                  field<&R::brake_bias>("BrakeBias", required));
}

struct BundledDamperSetup : DamperSetup {};
constexpr auto description(Of<BundledDamperSetup>) {
    using R = BundledDamperSetup;
    return record("BundledDamperSetup", field<&R::bump_slow>("BumpSlow", required),
                  field<&R::bump_fast>("BumpFast", required),
                  field<&R::rebound_slow>("ReboundSlow", required),
                  field<&R::rebound_fast>("ReboundFast", required));
}

struct BundledAeroBalance : AeroBalance {};
constexpr auto description(Of<BundledAeroBalance>) {
    using R = BundledAeroBalance;
    // RodLength is the one key of this group that may be missing.
    return record("BundledAeroBalance", field<&R::ride_height>("RideHeight", required),
                  field<&R::rod_length>("RodLength"), field<&R::splitter>("Splitter", required),
                  field<&R::rear_wing>("RearWing", required), field<&R::brake_duct>("BrakeDuct", required));
}

struct BundledDrivetrainSetup : DrivetrainSetup {};
constexpr auto description(Of<BundledDrivetrainSetup>) {
    using R = BundledDrivetrainSetup;
    return record("BundledDrivetrainSetup", field<&R::preload>("Preload", required));
}

struct BundledAdvancedSetup {
    BundledMechanicalBalance mechanical_balance;
    BundledDamperSetup dampers;
    BundledAeroBalance aero_balance;
    BundledDrivetrainSetup drivetrain;
};
constexpr auto description(Of<BundledAdvancedSetup>) {
    using R = BundledAdvancedSetup;
    // The groups are required here and their keys in their own descriptions, so a Drivetrain
    // without Preload is refused just like a missing Drivetrain.
    return record("BundledAdvancedSetup", field<&R::mechanical_balance>("MechanicalBalance", required),
                  field<&R::dampers>("Dampers", required), field<&R::aero_balance>("AeroBalance", required),
                  field<&R::drivetrain>("Drivetrain", required));
}

struct BundledSetupValue {
    std::string car_name;
    BundledBasicSetup basic_setup;
    BundledAdvancedSetup advanced_setup;
    // Also 0 when the table gives no TrackBopType, so the two cases look the same afterwards.
    std::int32_t track_bop_type = 0;
    std::optional<CorvexMeta> corvex_meta;
};
constexpr auto description(Of<BundledSetupValue>) {
    using R = BundledSetupValue;
    return record("BundledSetupValue", field<&R::car_name>("CarName", required),
                  field<&R::basic_setup>("BasicSetup", required),
                  field<&R::advanced_setup>("AdvancedSetup", required),
                  field<&R::track_bop_type>("TrackBopType"), field<&R::corvex_meta>("CorvexMeta"));
}

}
