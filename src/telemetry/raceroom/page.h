#pragma once
#include "telemetry/frame/session.h"
#include "telemetry/shared/fields.h"

#include <optional>

// The one page that RaceRoom publishes.
namespace telemetry::raceroom {

inline constexpr std::string_view page_name = "$R3E";
inline constexpr std::size_t page_size = 43'996;
inline constexpr std::size_t most_cars = 128;
inline constexpr std::int32_t driver_size = 328;

using Whole = std::int32_t;
using WideVec3 = std::array<double, 3>;

// The first is the countdown of a race with others, which they spend in their garages.
enum SessionPhase : Whole { before_race = 1, grid_walk, formation, countdown, green_flag, chequered_flag };

// How long a race is. By time and a lap: it goes on for another one after the leader's first crossing behind
// 0.
enum SessionLength : Whole { by_time, by_laps, by_time_and_a_lap };

// Of the mandatory stop
enum PitWindow : Whole { no_window, window_closed, window_open, in_window_stop, stop_done };
enum PitStopStatus : Whole { owes_two_tyres, owes_four_tyres, has_served };

enum SessionType : Whole { practice, qualifying, race, warm_up };
enum FinishStatus : Whole { still_racing, finished };  // and some ways not to

// Who drives the car that the page shows. The computer drives the driver's own, too: into its box, and behind
// the flag.
enum Control : Whole { by_driver, by_computer, by_somebody_else, by_replay };

enum PitState : Whole { no_stop, stop_requested, entering, stopped, leaving };

// -1 stands for "not available", except where a number has a sign.
namespace page {

inline constexpr Field<Whole> major_version{0}, minor_version{4}, driver_data_size{12};
inline constexpr Field<Whole> is_paused{20}, is_in_menus{24}, is_in_replay{28}, is_in_garage{36};
inline constexpr Field<double> simulation_time{48};           // s
inline constexpr Field<WideVec3> position{56}, velocity{80};  // m and m/s along the axes of the world
inline constexpr Field<WideVec3> local_velocity{104}, local_acceleration{152};
inline constexpr Field<double> battery{360};                                                 // percent
inline constexpr Field<std::array<double, 4>> suspension_deflection{392}, ride_height{488};  // m

inline constexpr Utf8Text track{600, 64}, layout{664, 64};
inline constexpr Field<float> layout_length{736};      // m
inline constexpr Field<Whole> session_type{780};       // 0 practice, 1 qualifying, 2 race, 3 warm-up
inline constexpr Field<Whole> session_iteration{784};  // counts within one kind
inline constexpr Field<Whole> session_length{788}, session_phase{796}, session_laps{812};
inline constexpr Field<float> session_duration{816}, session_time_left{820};  // s
inline constexpr Field<Whole> pit_window{836}, pit_window_begin{840},
    pit_window_end{844};  // minutes, or laps
inline constexpr Field<Whole> is_in_pit_lane{848}, pit_state{904};
inline constexpr Field<Whole> yellow_flag{932}, blue_flag{964}, chequered{976};
inline constexpr Field<std::array<Whole, 3>> sector_yellows{948};

inline constexpr Field<Whole> player_position{988}, player_class_position{992}, finish_status{996};
inline constexpr Field<Whole> drive_through{1004}, stop_and_go{1008},
    pit_stop{1012};                                // to be served; below 0: none
inline constexpr Field<Whole> added_time{1016};    // above 0: some; the same field, whole in some versions
inline constexpr Field<float> penalty_time{1016};  // s
inline constexpr Field<Whole> penalties{1024}, completed_laps{1028}, lap_is_valid{1032};
inline constexpr Field<Whole> sector{1036};                                    // 1, 2, and 0 for the third
inline constexpr Field<float> lap_distance{1040};                              // m
inline constexpr Field<float> best_lap{1068}, last_lap{1084}, lap_time{1100};  // s
// s from the start of the lap: the third is the whole one
inline constexpr Field<Vec3> last_sectors{1088}, sectors{1104};
inline constexpr Field<float> gap_to_leader{1116}, delta_to_best{1132};  // s
inline constexpr Utf8Text car{1196, 64}, player_name{1324, 64};
inline constexpr Field<Whole> player_number{1260}, player_class{1264}, player_slot{1288};

inline constexpr Field<Whole> control{1388};
inline constexpr Field<float> speed{1392};                                                           // m/s
inline constexpr Field<float> engine_speed{1396}, max_engine_speed{1400}, shift_engine_speed{1404};  // rad/s
inline constexpr Field<Whole> gear{1408};
inline constexpr Field<Vec3> acceleration{1440};  // m/s²: lateral, vertical, backwards
inline constexpr Field<float> fuel{1456}, fuel_capacity{1460}, fuel_per_lap{1464};  // l
inline constexpr Field<float> water_temp{1480}, oil_temp{1484}, turbo_pressure{1496};
inline constexpr Field<float> throttle{1500}, brake{1508}, clutch{1516};
inline constexpr Field<float> steering{1524};                     // -1 to 1
inline constexpr Field<Whole> steering_lock{1532};                // degrees from end to end
inline constexpr Field<Whole> abs{1536}, traction_control{1540};  // 0 off, 1 on, 5 while it acts
inline constexpr Field<Whole> abs_level{1616}, traction_control_level{1936};
inline constexpr Field<Whole> drs_available{1560}, drs_engaged{1568}, pit_limiter{1572};
inline constexpr Field<Whole> push_to_pass_available{1576}, push_to_pass_engaged{1580},
    push_to_pass_left{1584};
inline constexpr Field<float> rear_brake_bias{1596};  // fraction
inline constexpr Field<Wheels> tyre_speed{1648};      // m/s at the tread
inline constexpr Field<Wheels> tyre_grip{1664}, tyre_condition{1680}, tyre_pressure{1712}, tyre_dirt{1728};
// Left, centre, right, then the best, a cold and a hot one
inline constexpr Field<std::array<std::array<float, 6>, 4>> tyre_temps{1744};
inline constexpr Field<Whole> tyre_type{1840}, tyre_subtype{1848};  // of the front
// The present one, then the best, a cold and a hot one
inline constexpr Field<std::array<std::array<float, 4>, 4>> brake_temps{1856};
inline constexpr Field<Wheels> brake_pressure{1920};
inline constexpr Field<std::array<Whole, 4>> surfaces{1952};
// Conditions, from 1 for intact: engine, transmission, aerodynamics, suspension
inline constexpr Field<float> engine{1984};
inline constexpr Field<float> transmission{1988}, aerodynamics{1992}, suspension{1996};

inline constexpr Field<Whole> cars{2008};
inline constexpr Rows drivers{2012, driver_size, most_cars};

}
namespace driver {

inline constexpr Utf8Text name{0, 64};
inline constexpr Field<Whole> number{64}, car_class{68}, model{72}, team{76}, slot{92};
inline constexpr Field<Whole> finish_status{128}, position{132}, class_position{136};
inline constexpr Field<float> lap_distance{140};  // m
inline constexpr Field<Vec3> world_position{148};
inline constexpr Field<Whole> sector{160}, completed_laps{164}, lap_is_valid{168};
inline constexpr Field<float> lap_time{172};                          // s
inline constexpr Field<Vec3> last_sectors{188}, best_sectors{200};    // as those of the page
inline constexpr Field<float> gap_to_front{212}, gap_to_behind{216};  // s, negative when there is none
inline constexpr Field<Whole> mandatory_stop{220};                    // PitStopStatus
inline constexpr Field<Whole> is_in_pit_lane{224}, pit_stops{228};
inline constexpr Field<float> penalty_time{244}, speed{252};  // s, m/s
inline constexpr Field<Whole> tyre_type{256}, tyre_subtype{264}, engine_state{300};

}

// Counting from 0; none for what is no sector.
[[nodiscard]] constexpr std::optional<std::int32_t> sector_index(Whole sector) {
    if (sector < 0 || sector > 2) return std::nullopt;
    return (sector + 2) % 3;
}

}
