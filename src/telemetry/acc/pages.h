#pragma once
#include "telemetry/shared/page.h"
#include "telemetry/shared/physics_page.h"

// What Assetto Corsa Competizione publishes about the driver's own car.
namespace telemetry::acc {

enum GameStatus : std::int32_t { status_off, status_replay, status_live, status_pause };
enum PageFlag : std::int32_t { no_flag, blue_flag, yellow_flag, black_flag, white_flag, chequered_flag };

namespace graphics {

inline constexpr std::size_t size = 1588;
inline constexpr std::size_t most_cars = 60;

inline constexpr Field<std::int32_t> packet{0};
inline constexpr Field<std::int32_t> status{4};
inline constexpr Field<std::int32_t> session_type{8};  // 0 practice, 1 qualifying, 2 race
inline constexpr Field<std::int32_t> completed_laps{132};
inline constexpr Field<std::int32_t> position{136};
inline constexpr Field<std::int32_t> current_lap_time{140}, last_lap_time{144}, best_lap_time{148};  // ms
inline constexpr Field<float> session_time_left{152};                                                // ms
inline constexpr Flag in_pit{160};
inline constexpr Field<std::int32_t> sector{164};            // counting from 0
inline constexpr Field<std::int32_t> last_sector_time{168};  // ms; see SectorTimes
inline constexpr Utf16Text tyre_compound{176, 33};
inline constexpr Field<float> lap_fraction{248};
inline constexpr Field<std::int32_t> active_cars{252};
inline constexpr Field<std::array<Vec3, most_cars>> car_positions{256};        // m
inline constexpr Field<std::array<std::int32_t, most_cars>> car_indices{976};  // of each position above
inline constexpr Field<std::int32_t> player_car_index{1216};
inline constexpr Field<float> penalty_time{1220};  // s
inline constexpr Field<std::int32_t> flag{1224};
inline constexpr Field<std::int32_t> penalty{1228};
inline constexpr Flag ideal_line{1232};
inline constexpr Flag in_pit_lane{1236};
inline constexpr Field<float> surface_grip{1240};
inline constexpr Flag mandatory_stop_done{1244};
inline constexpr Field<float> wind_speed{1248}, wind_direction{1252};
inline constexpr Flag setup_menu_visible{1256};
inline constexpr Field<std::int32_t> display_page{1260}, second_display_page{1264};
inline constexpr Field<std::int32_t> tc_level{1268}, tc_cut_level{1272}, engine_map{1276}, abs_level{1280};
inline constexpr Field<float> fuel_per_lap{1284};  // l
inline constexpr Field<float> exhaust_temp{1300};
inline constexpr Field<std::int32_t> driver_time_left{1308}, stint_time_left{1312};  // ms
inline constexpr Field<std::int32_t> session_index{1320};
inline constexpr Field<float> used_fuel{1324};             // l
inline constexpr Field<std::int32_t> delta_to_best{1360};  // ms, without its sign
inline constexpr Flag delta_is_positive{1400};
inline constexpr Flag lap_is_valid{1408};
inline constexpr Field<float> laps_left_on_fuel{1412};
inline constexpr Field<std::int32_t> missing_mandatory_stops{1484};
inline constexpr Field<float> clock{1488};  // s
inline constexpr Flag global_yellow{1500};
inline constexpr Field<std::int32_t> chosen_tyre_set{1532};  // on the car's pit display, as the next two
inline constexpr Field<float> chosen_fuel{1536};             // l
inline constexpr Field<Wheels> chosen_pressures{1540};       // psi
inline constexpr Field<std::int32_t> track_grip{1556};
inline constexpr Field<std::int32_t> rain{1560}, rain_in_10min{1564}, rain_in_30min{1568};
inline constexpr Field<std::int32_t> tyre_set{1572}, strategy_tyre_set{1576};

}

namespace statics {

inline constexpr std::size_t size = 820;

inline constexpr Utf16Text memory_version{0, 15}, game_version{30, 15};
inline constexpr Utf16Text car{68, 33}, track{134, 33};
inline constexpr Utf16Text player_first_name{200, 33}, player_surname{266, 33};
inline constexpr Field<std::int32_t> sectors{400};
inline constexpr Field<std::int32_t> max_rpm{412};
inline constexpr Field<float> tank{416};  // l
inline constexpr Field<float> fuel_use_rate{468}, tyre_wear_rate{472};
inline constexpr Field<float> track_length{520};  // m; 0 in all versions known
inline constexpr Field<std::int32_t> pit_window_start{676}, pit_window_end{680};

}

struct Pages {
    explicit Pages(const platform::BlockSource& source)
        : graphics("acpmf_graphics", source, graphics::size),
          physics("acpmf_physics", source, physics_page::size),
          statics("acpmf_static", source, statics::size) {}

    Page graphics, physics, statics;
};

}
