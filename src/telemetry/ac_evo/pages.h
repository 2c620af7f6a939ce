#pragma once
#include "telemetry/shared/page.h"
#include "telemetry/shared/physics_page.h"

// What Assetto Corsa EVO publishes. Its physics page is that of its elder sisters.
namespace telemetry::ac_evo {

enum GameStatus : std::int32_t { status_off, status_replay, status_live, status_pause };

using CarId = std::array<std::uint64_t, 2>;

namespace graphics {

inline constexpr std::size_t size = 4904;
inline constexpr std::size_t most_cars = 60;

inline constexpr Field<std::int32_t> packet{0}, status{4};
inline constexpr Field<CarId> shown_car{8}, players_car{24};
inline constexpr Field<std::int8_t> air_temp{117};
inline constexpr Field<float> oil_temp{120}, exhaust_temp{128};
inline constexpr Field<float> lateral_g{132}, longitudinal_g{136};
inline constexpr Field<std::int32_t> steering_degrees{156};
inline constexpr Field<std::int32_t> clock{168};                         // s
inline constexpr Field<std::int32_t> delta_to_best{184}, lap_time{188};  // ms
inline constexpr Field<float> fuel{196};                                 // l
inline constexpr Rows wheels{220, 256, 4};
inline constexpr Utf8Text tyre_compound{256, 33};  // of the first wheel
inline constexpr Field<float> lap_fraction{1244};
inline constexpr Field<std::array<float, 4>> damage{1260};  // front, rear, left, right
inline constexpr Field<std::int8_t> tc_level{1872}, tc_cut_level{1873}, abs_level{1874}, engine_map{1884};
inline constexpr Field<std::int32_t> completed_laps{2384}, position{2388}, cars{2392};
inline constexpr Field<std::int32_t> last_lap{2396}, best_lap{2400};  // ms
inline constexpr Field<std::int32_t> flag{2404}, yellow_flag{2408};
inline constexpr Field<std::uint8_t> is_last_lap{2421};
inline constexpr Utf8Text phase{2476, 33};
inline constexpr Field<std::int32_t> time_left{2524};  // ms
inline constexpr Field<std::int32_t> race_laps{2544};
inline constexpr Field<std::int32_t> session_ends{2564};  // not 0
inline constexpr Field<std::uint8_t> is_waiting{2588};    // for players, or after the finish
inline constexpr std::array<Utf8Text, 3> car_names{
    {{3020, 33}, {3053, 33}, {3086, 33}}};  // the last: its model
inline constexpr Field<std::uint8_t> in_pit{3119}, in_pit_lane{3120}, lap_is_valid{3121};
inline constexpr Field<std::array<Vec3, most_cars>> car_positions{3124};  // m
inline constexpr Field<float> gap_ahead{3844}, gap_behind{3848};          // s
inline constexpr Field<float> fuel_laps{3860}, tank{3928};                // l
// Whose each position is. Where they begin depends on how the game's compiler packed them.
inline constexpr std::array<Field<std::array<CarId, most_cars>>, 2> car_ids{{{3940}, {3944}}};

}
namespace wheel {

inline constexpr Field<float> brake_pressure{20};
inline constexpr Field<Vec3> tread{24};  // °C: left, centre, right

}
namespace statics {

inline constexpr std::size_t size = 208;

inline constexpr Utf8Text memory_version{0, 15}, game_version{15, 15};
inline constexpr Field<std::int32_t> session_index{32};
inline constexpr Utf8Text session_name{36, 33};
inline constexpr Field<std::uint8_t> event_id{69}, session_id{70};
inline constexpr Field<float> road_temp{80};
inline constexpr Field<std::uint8_t> is_by_time{85};  // of a race
inline constexpr Field<std::uint8_t> is_online{86};
inline constexpr Utf8Text track{136, 33}, layout{169, 33};
inline constexpr Field<float> track_length{204};  // m

}

struct Pages {
    explicit Pages(const platform::BlockSource& source)
        : graphics("acevo_pmf_graphics", source, graphics::size),
          physics("acevo_pmf_physics", source, physics_page::size),
          statics("acevo_pmf_static", source, statics::size),
          newest_statics("acevo_pmf_static", source, statics::size) {}

    Page graphics, physics;
    Page statics;         // as they last were filled
    Page newest_statics;  // empty at times
};

// The game fills its static page some time after the others.
[[nodiscard]] inline bool is_filled(const Page& statics) { return !statics[statics::track].empty(); }

}
