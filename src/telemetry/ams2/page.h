#pragma once
#include "telemetry/frame/session.h"
#include "telemetry/shared/fields.h"

// The one page that Automobilista 2 publishes, in a layout that it shares with an older game.
namespace telemetry::ams2 {

inline constexpr std::string_view page_name = "$pcars2$";
inline constexpr std::size_t page_size = 20'700;
inline constexpr std::uint32_t known_version = 14;
inline constexpr std::size_t most_cars = 64;

template <class T>
using PerCar = std::array<T, most_cars>;
using Count = std::uint32_t;

enum GameState : Count { playing = 2, paused = 3, time_running_in_menu = 4, restarting = 5, replay = 6 };
enum RaceState : Count {
    not_started = 1,
    racing = 2,
    finished = 3,
    disqualified = 4,
    retired = 5,
    did_not_finish = 6
};
enum PitMode : Count { no_pit, driving_in, in_pit, driving_out, in_garage, leaving_garage };
enum CarFlag : Count {
    engine_runs = 1 << 1,
    engine_too_hot = 1 << 2,
    pit_limiter = 1 << 3,
    traction_control_on = 1 << 6
};
enum DrsFlag : Count { drs_available = 1 << 3, drs_active = 1 << 4 };

namespace page {

inline constexpr Field<Count> version{0}, game_state{8}, session_state{12}, race_state{16};
inline constexpr Field<std::int32_t> viewed_car{20}, cars{24};
inline constexpr Rows participants{28, 100, most_cars};
inline constexpr Utf8Text car{6444, 64}, car_class{6508, 64};
inline constexpr Field<Count> laps_in_event{6572};
inline constexpr Utf8Text track{6576, 64}, track_variation{6640, 64};
inline constexpr Field<float> track_length{6704};  // m
inline constexpr Field<std::uint8_t> lap_is_invalid{6712};
inline constexpr Field<float> last_lap{6720}, time_left{6740};  // s
inline constexpr Field<float> lap_time{6724};                   // s; -1 in the garage and on the grid
inline constexpr Field<Vec3> sector_times{6752};                // s
inline constexpr Field<Count> flag{6800}, pit_mode{6808}, pit_schedule{6812}, car_flags{6816};
inline constexpr Field<float> oil_temp{6820}, water_temp{6828};
inline constexpr Field<float> fuel_level{6840}, fuel_capacity{6844};  // fraction, l
inline constexpr Field<float> speed{6848};                            // m/s
inline constexpr Field<float> rpm{6852}, max_rpm{6856};
inline constexpr Field<float> brake{6860}, throttle{6864}, clutch{6868}, steering{6872};
inline constexpr Field<std::int32_t> gear{6876};
inline constexpr Field<std::uint8_t> abs_acts{6888};
inline constexpr Field<float> last_impact{6896};
inline constexpr Field<float> heading{6912};            // rad
inline constexpr Field<Vec3> local_velocity{6920};      // m/s
inline constexpr Field<Vec3> local_acceleration{6956};  // m/s²
inline constexpr Field<std::array<std::int32_t, 4>> terrain{7008};
inline constexpr Field<Wheels> slip_speed{7056}, tyre_wear{7136}, suspension_damage{7168}, brake_temp{7184};
inline constexpr Field<float> aero_damage{7284}, engine_damage{7288};
inline constexpr Field<float> air_temp{7292}, track_temp{7296};
inline constexpr Field<float> rain{7300}, wind_speed{7304}, wind_x{7308}, wind_y{7312},
    cloud_brightness{7316};
inline constexpr Field<Count> sequence{7320};  // rises with every update; odd while the game writes
inline constexpr Field<Wheels> suspension_travel{7340}, tyre_pressure{7372};  // m

// Per participant
inline constexpr Field<PerCar<float>> fastest_laps{8944}, last_laps{9200};  // s
inline constexpr Field<PerCar<std::uint8_t>> laps_are_invalid{9456};
inline constexpr Field<PerCar<Count>> race_states{9520}, pit_modes{9776};
inline constexpr Field<std::int32_t> mandatory_stop_lap{19'248};  // 0 or -1: there is none
inline constexpr Field<PerCar<Vec3>> orientations{10'036};        // rad; the first is the heading
inline constexpr Field<PerCar<float>> speeds{10'800};             // m/s
inline constexpr Rows car_names{11'056, 64, most_cars}, car_classes{15'152, 64, most_cars};

inline constexpr Field<float> brake_bias{19'380}, turbo_boost{19'384};
inline constexpr Utf8Text tyre_compound{19'388, 40};
inline constexpr Field<std::int32_t> laps_after_zero{20'580};  // of a race by time
inline constexpr Field<Wheels> tread_left{20'584}, tread_centre{20'600}, tread_right{20'616};  // °C
inline constexpr Field<Count> drs{20'632};
inline constexpr Field<Wheels> ride_height{20'636};  // cm
inline constexpr Field<std::int32_t> hybrid_mode{20'668}, yellow_flag{20'688};

}
namespace participant {

inline constexpr Field<std::uint8_t> is_active{0};
inline constexpr Utf8Text name{1, 64};
inline constexpr Field<Vec3> position{68};       // m
inline constexpr Field<float> lap_distance{80};  // m
inline constexpr Field<Count> race_position{84}, laps_done{88}, lap{92};
inline constexpr Field<std::int32_t> sector{96};

}

inline constexpr std::string_view safety_cars_class = "SafetyCar";

[[nodiscard]] inline std::string class_of(Fields published, std::size_t car) {
    return published.row(page::car_classes, car)[Utf8Text{0, 64}];
}
// The safety car is one of the participants, but no competitor.
[[nodiscard]] inline bool takes_part(Fields published, std::size_t car) {
    return published.row(page::participants, car)[participant::is_active] != 0
           && class_of(published, car) != safety_cars_class;
}

// Whose eyes the game shows.
[[nodiscard]] inline std::size_t viewed_car(Fields published) {
    const std::int32_t car = published[page::viewed_car];
    return car >= 0 && car < static_cast<std::int32_t>(most_cars) ? static_cast<std::size_t>(car) : 0;
}

}
