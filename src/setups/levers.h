#pragma once
#include "base/record/describe.h"
#include "setups/cars/slot.h"

#include <algorithm>
#include <limits>

// What an engineer can turn on a car, and all that holds for a lever whatever the car.
namespace setups {

enum class SetupParameter : std::uint8_t {
    TcLevel,
    AbsLevel,
    BrakeBias,
    TirePressureFL,
    TirePressureFR,
    TirePressureRL,
    TirePressureRR,
    TirePressureFront,
    TirePressureRear,
    TirePressureAll,
    FuelLoad,
    FrontRideHeight,
    RearRideHeight,
    FrontArb,
    RearArb,
    WheelRateFront,
    WheelRateRear,
    FrontBumpStopRate,
    RearBumpStopRate,
    FrontBumpStopWindow,
    RearBumpStopWindow,
    FrontBumpDamper,
    RearBumpDamper,
    FrontBumpFastDamper,
    RearBumpFastDamper,
    RearWing,
    Splitter,
    DiffPreload,
    BrakeDuctFront,
    BrakeDuctRear,
    CamberFL,
    CamberFR,
    CamberRL,
    CamberRR,
    ToeFL,
    ToeFR,
    ToeRL,
    ToeRR,
};

// Places in the vector of 33 values by which two setups are compared.
struct Slots {
    std::uint8_t first = 0, count = 0;
};

enum class LeverPart : std::uint8_t { any, chassis, brake_ducts, bump_stops };

struct Lever {
    std::string_view name;    // in move keys and the log
    std::string_view json;    // in stored actions
    std::string_view label;   // of the value that it moves: applied changes, seed bands, display units
    std::string_view spoken;  // in a sentence of the log
    LeverPart part;           // not every game's files carry all (Garage::files)
    float ceiling;            // the largest step of one action
    int balance;              // what an increase does to oversteer
    Slot range;               // of an axle: that of its left wheel
    Slots slots;
};

inline constexpr float no_ceiling = std::numeric_limits<float>::infinity();

// clang-format off
inline constexpr std::array<Lever, 38> levers = [] {
    using enum LeverPart;
    return std::array<Lever, 38>{{
    {"TcLevel",             "tc_level",               "tc_level",               "traction control",          any,         2,          0,  Slot::tc,                   {}},
    {"AbsLevel",            "abs_level",              "abs_level",              "ABS",                       any,         2,          0,  Slot::abs,                  {}},
    {"BrakeBias",           "brake_bias",             "brake_bias",             "brake bias",                any,         2,          0,  Slot::brake_bias,           {}},
    {"TirePressureFL",      "tire_pressure_f_l",      "pressure_fl",            "front left tyre pressure",  any,         0.5F,       0,  Slot::tyre_pressure,        {}},
    {"TirePressureFR",      "tire_pressure_f_r",      "pressure_fr",            "front right tyre pressure", any,         0.5F,       0,  Slot::tyre_pressure + 1,    {}},
    {"TirePressureRL",      "tire_pressure_r_l",      "pressure_rl",            "rear left tyre pressure",   any,         0.5F,       0,  Slot::tyre_pressure + 2,    {}},
    {"TirePressureRR",      "tire_pressure_r_r",      "pressure_rr",            "rear right tyre pressure",  any,         0.5F,       0,  Slot::tyre_pressure + 3,    {}},
    {"TirePressureFront",   "tire_pressure_front",    "pressure_front",         "front tyre pressures",      any,         0.5F,       0,  Slot::tyre_pressure,        {}},
    {"TirePressureRear",    "tire_pressure_rear",     "pressure_rear",          "rear tyre pressures",       any,         0.5F,       0,  Slot::tyre_pressure + 2,    {}},
    {"TirePressureAll",     "tire_pressure_all",      "pressure_all",           "tyre pressures",            any,         0.5F,       0,  Slot::tyre_pressure,        {}},
    {"FuelLoad",            "fuel_load",              "",                       "fuel load",                 any,         no_ceiling, 0,  Slot::fuel,                 {}},
    {"FrontRideHeight",     "front_ride_height",      "ride_height_front",      "front ride height",         chassis,     2,          -1, Slot::ride_height,          {19, 1}},
    {"RearRideHeight",      "rear_ride_height",       "ride_height_rear",       "rear ride height",          chassis,     2,          +1, Slot::ride_height + 2,      {20, 1}},
    {"FrontArb",            "front_arb",              "arb_front",              "front anti-roll bar",       any,         2,          -1, Slot::arb_front,            {2, 1}},
    {"RearArb",             "rear_arb",               "arb_rear",               "rear anti-roll bar",        any,         2,          +1, Slot::arb_rear,             {3, 1}},
    {"WheelRateFront",      "wheel_rate_front",       "wheel_rate_front",       "front springs",             chassis,     2,          -1, Slot::wheel_rate,           {15, 2}},
    {"WheelRateRear",       "wheel_rate_rear",        "wheel_rate_rear",        "rear springs",              chassis,     2,          +1, Slot::wheel_rate + 2,       {17, 2}},
    {"FrontBumpStopRate",   "front_bump_stop_rate",   "bump_stop_rate_front",   "front bump stop rate",      bump_stops,  2,          0,  Slot::bump_stop_rate,       {}},
    {"RearBumpStopRate",    "rear_bump_stop_rate",    "bump_stop_rate_rear",    "rear bump stop rate",       bump_stops,  2,          0,  Slot::bump_stop_rate + 2,   {}},
    {"FrontBumpStopWindow", "front_bump_stop_window", "bump_stop_window_front", "front bump stop range",     bump_stops,  2,          0,  Slot::bump_stop_window,     {}},
    {"RearBumpStopWindow",  "rear_bump_stop_window",  "bump_stop_window_rear",  "rear bump stop range",      bump_stops,  2,          0,  Slot::bump_stop_window + 2, {}},
    {"FrontBumpDamper",     "front_bump_damper",      "bump_slow_front",        "front bump damping",        chassis,     3,          0,  Slot::bump_slow,            {21, 2}},
    {"RearBumpDamper",      "rear_bump_damper",       "bump_slow_rear",         "rear bump damping",         chassis,     3,          0,  Slot::bump_slow + 2,        {23, 2}},
    {"FrontBumpFastDamper", "front_bump_fast_damper", "bump_fast_front",        "front fast bump damping",   chassis,     3,          0,  Slot::bump_fast,            {29, 2}},
    {"RearBumpFastDamper",  "rear_bump_fast_damper",  "bump_fast_rear",         "rear fast bump damping",    chassis,     3,          0,  Slot::bump_fast + 2,        {31, 2}},
    {"RearWing",            "rear_wing",              "rear_wing",              "rear wing",                 any,         2,          -1, Slot::rear_wing,            {0, 1}},
    {"Splitter",            "splitter",               "splitter",               "front splitter",            any,         2,          +1, Slot::front_splitter,       {1, 1}},
    {"DiffPreload",         "diff_preload",           "diff_preload",           "differential preload",      any,         5,          0,  Slot::diff_preload,         {6, 1}},
    {"BrakeDuctFront",      "brake_duct_front",       "brake_duct_front",       "front brake ducts",         brake_ducts, 1,          0,  Slot::brake_duct_front,     {4, 1}},
    {"BrakeDuctRear",       "brake_duct_rear",        "brake_duct_rear",        "rear brake ducts",          brake_ducts, 1,          0,  Slot::brake_duct_rear,      {5, 1}},
    {"CamberFL",            "camber_f_l",             "camber_fl",              "front left camber",         any,         2,          0,  Slot::camber,               {7, 1}},
    {"CamberFR",            "camber_f_r",             "camber_fr",              "front right camber",        any,         2,          0,  Slot::camber + 1,           {8, 1}},
    {"CamberRL",            "camber_r_l",             "camber_rl",              "rear left camber",          any,         2,          0,  Slot::camber + 2,           {9, 1}},
    {"CamberRR",            "camber_r_r",             "camber_rr",              "rear right camber",         any,         2,          0,  Slot::camber + 3,           {10, 1}},
    {"ToeFL",               "toe_f_l",                "toe_front",              "front toe",                 chassis,     6,          0,  Slot::toe,                  {11, 2}},
    {"ToeFR",               "toe_f_r",                "toe_front",              "front toe",                 chassis,     6,          0,  Slot::toe + 1,              {11, 2}},
    {"ToeRL",               "toe_r_l",                "toe_rear",               "rear toe",                  chassis,     6,          0,  Slot::toe + 2,              {13, 2}},
    {"ToeRR",               "toe_r_r",                "toe_rear",               "rear toe",                  chassis,     6,          0,  Slot::toe + 3,              {13, 2}},
    }};
}();
// clang-format on

[[nodiscard]] constexpr const Lever& lever(SetupParameter parameter) { return row_for(levers, parameter); }

constexpr auto description(Of<SetupParameter>) {
    records::Names<levers.size()> described{"SetupParameter", {}};
    std::ranges::transform(levers, described.names.begin(), &Lever::json);
    return described;
}

[[nodiscard]] constexpr float max_step_for_parameter(SetupParameter parameter, float amount) {
    return std::clamp(amount, -lever(parameter).ceiling, lever(parameter).ceiling);
}

}
