/*
 * Holds baseline setups as plain values, whose members start at zero or as empty text. Beside each
 * struct stands a constexpr description that gives the record its name and lists the members by
 * pointer, in the order of their declaration. `required` marks what an entry must give; only the
 * track and variant of two of the records go without it. The structs convert nothing and check no
 * range, so their user has to know the unit, which differs between the simulators: a pressure can
 * be a float in psi or a whole number.
 */
#pragma once
#include "base/record/describe.h"

// One baseline setup of each simulator whose files are sections of text.
namespace setups {

// Has no track member, unlike the other two setups, because one entry serves its car on every
// track. Pressure, camber and toe have a separate member for each wheel.
struct AcBaselineSetup {
    std::string car;
    std::int32_t fuel = 0, tyre_compound = 0;
    float pressure_lf = 0, pressure_rf = 0, pressure_lr = 0, pressure_rr = 0;  // psi
    float camber_lf = 0, camber_rf = 0, camber_lr = 0, camber_rr = 0;          // degrees
    float toe_lf = 0, toe_rf = 0, toe_lr = 0, toe_rr = 0;
    std::int32_t abs = 0, tc = 0, arb_front = 0, arb_rear = 0, brake_power = 0;
    // A float, so a fraction of the bias survives; the other two setups keep theirs as a whole
    // number.
    float brake_bias = 0;
    std::int32_t diff_power = 0, diff_coast = 0, wing_front = 0, wing_rear = 0;
};
// A member added to the struct must be listed here as well, or the record knows nothing of it. All
// are required, so that a forgotten number does not pass for a real zero.
constexpr auto description(Of<AcBaselineSetup>) {
    using R = AcBaselineSetup;
    return record(
        "AcBaselineSetup", field<&R::car>(required), field<&R::fuel>(required),
        field<&R::tyre_compound>(required), field<&R::pressure_lf>(required),
        field<&R::pressure_rf>(required), field<&R::pressure_lr>(required), field<&R::pressure_rr>(required),
        field<&R::camber_lf>(required), field<&R::camber_rf>(required), field<&R::camber_lr>(required),
        field<&R::camber_rr>(required), field<&R::toe_lf>(required), field<&R::toe_rf>(required),
        field<&R::toe_lr>(required), field<&R::toe_rr>(required), field<&R::abs>(required),
        field<&R::tc>(required), field<&R::arb_front>(required), field<&R::arb_rear>(required),
        field<&R::brake_power>(required), field<&R::brake_bias>(required), field<&R::diff_power>(required),
        field<&R::diff_coast>(required), field<&R::wing_front>(required), field<&R::wing_rear>(required));
}

// One nested shape for the settings that LmuBaselineSetup keeps for each wheel: seven of them with
// four values each, so 28 numbers share this one description.
struct LmuBaselineWheelSettings {
    std::int32_t front_left = 0, front_right = 0, rear_left = 0, rear_right = 0;
};
constexpr auto description(Of<LmuBaselineWheelSettings>) {
    using R = LmuBaselineWheelSettings;
    // Each wheel is required in its own right, so a setting cannot leave one out and rely on the
    // zero of the initialiser.
    return record("LmuBaselineWheelSettings", field<&R::front_left>(required),
                  field<&R::front_right>(required), field<&R::rear_left>(required),
                  field<&R::rear_right>(required));
}

// In clicks, but for the litres of fuel
struct LmuBaselineSetup {
    std::string car;
    std::int32_t fuel = 0, tyre_compound = 0, tc = 0, abs = 0, brake_bias = 0, brake_pressure = 0;
    std::int32_t diff_power = 0, diff_coast = 0, diff_preload = 0, engine_map = 0, arb_front = 0,
                 arb_rear = 0;
    LmuBaselineWheelSettings spring, ride_height, camber, toe, pressure, slow_bump, slow_rebound;
    std::int32_t front_wing = 0, rear_wing = 0;
    // Not required in the description, so both can be empty in a valid entry. Test for that before
    // using them.
    std::string track, variant;
};
constexpr auto description(Of<LmuBaselineSetup>) {
    using R = LmuBaselineSetup;
    return record("LmuBaselineSetup", field<&R::car>(required), field<&R::fuel>(required),
                  field<&R::tyre_compound>(required), field<&R::tc>(required), field<&R::abs>(required),
                  field<&R::brake_bias>(required), field<&R::brake_pressure>(required),
                  field<&R::diff_power>(required), field<&R::diff_coast>(required),
                  field<&R::diff_preload>(required), field<&R::engine_map>(required),
                  field<&R::arb_front>(required), field<&R::arb_rear>(required), field<&R::spring>(required),
                  field<&R::ride_height>(required), field<&R::camber>(required), field<&R::toe>(required),
                  field<&R::pressure>(required), field<&R::slow_bump>(required),
                  field<&R::slow_rebound>(required), field<&R::front_wing>(required),
                  field<&R::rear_wing>(required), field<&R::track>(), field<&R::variant>());
}

// Flat, with no nested record: `arb`, spring and ride height have one value for each axle, while
// camber, toe and pressure have one for each wheel.
struct RaceRoomBaselineSetup {
    std::string car, track, variant;
    std::int32_t fuel = 0, tyre_compound = 0, arb_front = 0, arb_rear = 0;
    std::int32_t spring_front = 0, spring_rear = 0, ride_height_front = 0, ride_height_rear = 0;
    std::int32_t camber_lf = 0, camber_rf = 0, camber_lr = 0, camber_rr = 0;
    std::int32_t toe_lf = 0, toe_rf = 0, toe_lr = 0, toe_rr = 0;
    // Whole numbers, where AcBaselineSetup has psi as floats, so the two cannot be assigned to
    // each other without a conversion.
    std::int32_t pressure_lf = 0, pressure_rf = 0, pressure_lr = 0, pressure_rr = 0;
    std::int32_t front_wing = 0, rear_wing = 0, radiator = 0, brake_duct = 0;
    std::int32_t diff_power = 0, diff_coast = 0, diff_preload = 0;
    std::int32_t tc = 0, abs = 0, brake_bias = 0, brake_pressure = 0, engine_map = 0;
};
constexpr auto description(Of<RaceRoomBaselineSetup>) {
    using R = RaceRoomBaselineSetup;
    // The track and variant come second and third here, and last in LmuBaselineSetup, but in both
    // they are the only members that an entry may omit.
    return record(
        "RaceRoomBaselineSetup", field<&R::car>(required), field<&R::track>(), field<&R::variant>(),
        field<&R::fuel>(required), field<&R::tyre_compound>(required), field<&R::arb_front>(required),
        field<&R::arb_rear>(required), field<&R::spring_front>(required), field<&R::spring_rear>(required),
        field<&R::ride_height_front>(required), field<&R::ride_height_rear>(required),
        field<&R::camber_lf>(required), field<&R::camber_rf>(required), field<&R::camber_lr>(required),
        field<&R::camber_rr>(required), field<&R::toe_lf>(required), field<&R::toe_rf>(required),
        field<&R::toe_lr>(required), field<&R::toe_rr>(required), field<&R::pressure_lf>(required),
        field<&R::pressure_rf>(required), field<&R::pressure_lr>(required), field<&R::pressure_rr>(required),
        field<&R::front_wing>(required), field<&R::rear_wing>(required), field<&R::radiator>(required),
        field<&R::brake_duct>(required), field<&R::diff_power>(required), field<&R::diff_coast>(required),
        field<&R::diff_preload>(required), field<&R::tc>(required), field<&R::abs>(required),
        field<&R::brake_bias>(required), field<&R::brake_pressure>(required),
        field<&R::engine_map>(required));
}

}
