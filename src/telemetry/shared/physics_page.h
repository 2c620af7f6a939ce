#pragma once
#include "telemetry/frame/telemetry_data.h"
#include "telemetry/shared/page.h"

// The page of a car's physics that Assetto Corsa, Assetto Corsa Competizione and Assetto Corsa EVO publish
// alike. Wheels stand in the order of the common frame.
namespace telemetry::physics_page {

inline constexpr std::size_t size = 800;
inline constexpr float steering_lock = 240;  // degrees to either side

inline constexpr Field<std::int32_t> packet{0};
inline constexpr Field<float> throttle{4}, brake{8};
inline constexpr Field<float> fuel{12};         // l
inline constexpr Field<std::int32_t> gear{16};  // 0 reverse, 1 neutral, 2 first
inline constexpr Field<std::int32_t> rpm{20};
inline constexpr Field<float> steering{24};     // -1 to 1
inline constexpr Field<float> speed{28};        // km/h
inline constexpr Field<Vec3> velocity{32};      // m/s along the axes of the world
inline constexpr Field<Vec3> acceleration{44};  // g: lateral, vertical, longitudinal
inline constexpr Field<Wheels> wheel_slip{56};
inline constexpr Field<Wheels> wheel_load{72};
inline constexpr Field<Wheels> tyre_pressure{88};  // psi
inline constexpr Field<Wheels> tyre_wear{120};
inline constexpr Field<Wheels> tyre_dirt{136};
inline constexpr Field<Wheels> tyre_core_temp{152};
inline constexpr Field<Wheels> suspension_travel{184};  // m
inline constexpr Field<float> traction_control{204};
inline constexpr Field<float> heading{208}, pitch{212}, roll{216};  // rad
inline constexpr Field<std::array<float, 5>> damage{224};           // front, rear, left, right, centre
inline constexpr Field<std::int32_t> wheels_off_track{244};
inline constexpr Flag pit_limiter{248};
inline constexpr Field<float> abs{252};
inline constexpr Field<float> hybrid_charge{256};
inline constexpr Flag automatic_gears{264};
inline constexpr Field<std::array<float, 2>> ride_height{268};  // m: front, rear
inline constexpr Field<float> turbo_boost{276};
inline constexpr Field<float> air_temp{288}, road_temp{292};
inline constexpr Field<float> performance_meter{312};
inline constexpr Field<std::int32_t> hybrid_mode{324};
inline constexpr Field<float> kinetic_energy{336};  // kJ
inline constexpr Flag drs_available{340}, drs_open{344};
inline constexpr Field<Wheels> brake_temp{348};
inline constexpr Field<float> clutch{364};
inline constexpr Field<Wheels> tyre_temp_inner{368}, tyre_temp_middle{384}, tyre_temp_outer{400};
inline constexpr Field<float> brake_bias{564};     // fraction to the front
inline constexpr Field<Vec3> local_velocity{568};  // m/s
inline constexpr Field<std::int32_t> push_to_pass_left{580};
inline constexpr Flag push_to_pass_active{584};
inline constexpr Field<std::int32_t> max_rpm{588};
inline constexpr Field<Wheels> lateral_force{624};
inline constexpr Field<Wheels> slip_ratio{640}, slip_angle{656};
inline constexpr Flag traction_control_acts{672}, abs_acts{676};
inline constexpr Field<Wheels> suspension_damage{680};
inline constexpr Field<Wheels> tyre_surface_temp{696};
inline constexpr Field<float> water_temp{712};
inline constexpr Field<Wheels> brake_pressure{716};
inline constexpr Field<std::int32_t> front_pad_compound{732}, rear_pad_compound{736};
inline constexpr Field<Wheels> pad_life{740}, disc_life{756};
inline constexpr Flag engine_runs{780};
inline constexpr Field<float> kerb_vibration{784};

// What all three mean alike.
void fill(TelemetryData& frame, const Page& physics);
// What Assetto Corsa writes no more: the rest of its page is 0.
void fill_newer_fields(TelemetryData& frame, const Page& physics);
// What Assetto Corsa Competizione leaves at 0: the chassis, and DRS, hybrid system and push-to-pass.
void fill_chassis(TelemetryData& frame, const Page& physics);

// Where the car moves to; `standing` while it does not.
[[nodiscard]] float heading_of(const Vec3& velocity, float standing);

}
