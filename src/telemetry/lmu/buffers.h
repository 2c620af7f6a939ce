#pragma once
#include "telemetry/shared/page.h"

#include <array>

// The blocks that the plug-in of Le Mans Ultimate publishes. Wheels stand in the order of the common frame.
// Axes: x, y (up), z; those of a car have z along it, and it drives towards their negative end.
namespace telemetry::lmu {

using Vector = std::array<double, 3>;
using Rotation = std::array<Vector, 3>;  // row by row

// Raised before and after the plug-in writes: a block in which they differ is half new.
inline constexpr Field<std::uint32_t> version_begin{0}, version_end{4};
inline constexpr std::size_t most_cars = 128;

// What every car does.
namespace motion {

inline constexpr std::size_t size = 241'680;
inline constexpr Field<std::int32_t> count{12};
inline constexpr Rows cars{16, 1888, most_cars};

inline constexpr Field<std::int32_t> id{0};
inline constexpr Field<double> time{12};        // s on the session's clock
inline constexpr Field<std::int32_t> laps{20};  // done
inline constexpr Field<double> lap_start{24};   // s
inline constexpr Utf8Text vehicle{32, 64};
inline constexpr Field<Vector> position{160}, velocity{184}, acceleration{208};  // m, m/s, m/s²
inline constexpr Field<Rotation> orientation{232};
inline constexpr Field<std::int32_t> gear{352};  // -1 reverse, 0 neutral
inline constexpr Field<double> rpm{356};
inline constexpr Field<double> water_temp{364}, oil_temp{372};  // °C
inline constexpr Field<double> throttle{388}, brake{396};       // 0 to 1, as the driver's feet have it
inline constexpr Field<double> applied_throttle{420}, applied_steering{436}, applied_clutch{444};
inline constexpr Field<double> drag{500}, front_downforce{508}, rear_downforce{516};
inline constexpr Field<double> fuel{524};  // l
inline constexpr Field<double> max_rpm{532};
inline constexpr Field<std::uint8_t> scheduled_stops{540}, overheating{541}, part_lost{542};
inline constexpr Field<std::array<std::uint8_t, 8>> dents{
    544};  // 0 to 2, front, left, rear, right, and between
inline constexpr Field<double> last_impact_time{552}, last_impact_magnitude{560};
inline constexpr Field<std::uint8_t> pit_limiter{604}, compound_index{606};
inline constexpr Field<double> tank{608};  // l
inline constexpr Utf8Text compound{620, 18};
inline constexpr Field<double> rear_brake_bias{664};  // 0 to 1
inline constexpr Field<double> turbo_boost{672};      // Pa
inline constexpr Field<float> steering_range{692};    // degrees from lock to lock
inline constexpr Field<double> battery{704};          // 0 to 1
inline constexpr Field<double> motor_torque{712};
inline constexpr Field<std::uint8_t> motor{744};  // ElectricMotor
inline constexpr Field<std::uint8_t> abs_acts{746}, tc_acts{747};
inline constexpr Rows wheels{848, 260, 4};

namespace wheel {
inline constexpr Field<double> deflection{0}, ride_height{8};  // m
inline constexpr Field<double> brake_temp{24};                 // see BrakeThermometer
inline constexpr Field<double> brake_pressure{32};
// m/s: of the rubber against the road, and of the wheel over the ground
inline constexpr Field<double> lateral_patch{48}, longitudinal_patch{56};
inline constexpr Field<double> lateral_ground{64}, longitudinal_ground{72};
inline constexpr Field<double> pressure{120};      // kPa
inline constexpr Field<Vector> surface_temp{128};  // K, from left to right
inline constexpr Field<double> tread_left{152};    // 0 to 1
inline constexpr Field<std::uint8_t> surface{176}, lost{178};
inline constexpr Field<Vector> inner_temp{212};  // K, from left to right
}

}

// The session, and where every car stands in it.
namespace scoring {

inline constexpr std::size_t size = 75'312;
inline constexpr Utf8Text track{12, 64};
// 0 test day, 1 to 4 practice, 5 to 8 qualifying, 9 warm-up, 10 to 13 race
inline constexpr Field<std::int32_t> session{76};
inline constexpr Field<double> now{80}, end{88};  // s
inline constexpr Field<std::int32_t> max_laps{96};
inline constexpr Field<double> lap_length{100};  // m
inline constexpr Field<std::int32_t> count{116};
inline constexpr Field<std::uint8_t> phase{120};                       // GamePhase
inline constexpr Field<std::int8_t> yellow{121};                       // shared/caution.h
inline constexpr Field<std::array<std::int8_t, 3>> sector_flags{122};  // 1: yellow
inline constexpr Field<std::uint8_t> in_real_time{127};
inline constexpr Field<double> clouds{224}, rain{232};              // 0 to 1
inline constexpr Field<double> ambient_temp{240}, track_temp{248};  // °C
inline constexpr Field<double> wind_x{256}, wind_z{272};            // m/s
inline constexpr Field<std::uint32_t> start_bits{340};              // a time, only ever compared
inline constexpr Field<double> wetness{344};                        // 0 to 1
inline constexpr Rows cars{560, 584, most_cars};

inline constexpr Field<std::int32_t> id{0};
inline constexpr Utf8Text driver{4, 32}, vehicle{36, 64};
inline constexpr Field<std::int16_t> laps{100};
inline constexpr Field<std::int8_t> sector{102};                                       // see sector_index
inline constexpr Field<std::int8_t> finish{103};                                       // FinishStatus
inline constexpr Field<double> lap_distance{104}, path_lateral{112}, track_edge{120};  // m
inline constexpr Field<double> best_lap{144};                                          // s, as those below
inline constexpr Field<double> last_sector_1{152}, last_sectors_1_2{160}, last_lap{168};
inline constexpr Field<double> sector_1{176}, sectors_1_2{184};
inline constexpr Field<std::int16_t> pit_stops{192}, penalties{194};
inline constexpr Field<std::uint8_t> is_player{196}, in_pits{198}, place{199};
inline constexpr Field<std::int8_t> control{
    197};  // who drives: 0 the player, 1 the computer, 2 somebody elsewhere
inline constexpr Utf8Text car_class{200, 32};
inline constexpr Field<std::array<std::uint8_t, 16>> class_bytes{200};
inline constexpr Field<double> behind_next{232}, behind_leader{244};
inline constexpr Field<std::int32_t> laps_behind_leader{252};
inline constexpr Field<double> lap_start{256};
inline constexpr Field<Vector> position{264}, velocity{288};
inline constexpr Field<Rotation> orientation{336};
inline constexpr Field<std::uint8_t> pit_state{457};  // 1 requested, 2 entering, 3 stopped, 4 leaving
inline constexpr Field<double> lap_time{464};
inline constexpr Field<std::uint8_t> flag{504};      // 0 green, 6 blue
inline constexpr Field<std::uint8_t> counting{506};  // 2: lap and time count
inline constexpr Field<std::uint8_t> in_garage{507};

}

namespace camera {
inline constexpr std::size_t size = 272;
inline constexpr Field<std::int32_t> car{136};  // id of the one that it follows
}

// `in_pits` covers the whole lane.
[[nodiscard]] inline bool is_in_box(const Fields& standing) {
    constexpr std::uint8_t stopped = 3;
    return standing[scoring::pit_state] == stopped || standing[scoring::in_garage] == 1;
}

inline constexpr std::int32_t first_race = 10;  // of the numbers of the sessions

enum GamePhase : std::uint8_t {
    before_session,
    reconnaissance,
    grid_walk,
    formation_lap,
    countdown,
    green_flag,
    full_course_yellow,
    session_stopped,  // by a red flag; the race goes on later
    session_over,
    paused
};
enum ElectricMotor : std::uint8_t { no_motor, idle, drives, recovers };
enum FinishStatus : std::int8_t { still_racing, finished, did_not_finish, disqualified };

struct Blocks {
    explicit Blocks(const platform::BlockSource& source)
        : motion("$rFactor2SMMP_Telemetry$", source, motion::size),
          scoring("$rFactor2SMMP_Scoring$", source, scoring::size),
          camera("$rFactor2SMMP_Graphics$", source, camera::size) {}

    Page motion, scoring, camera;
};

}
