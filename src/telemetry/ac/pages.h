#pragma once
#include "telemetry/shared/page.h"
#include "telemetry/shared/physics_page.h"

// What Assetto Corsa publishes. The names of the pages are those of Assetto Corsa Competizione.
namespace telemetry::ac {

enum GameStatus : std::int32_t { status_off, status_replay, status_live, status_pause };

namespace graphics {

inline constexpr std::size_t size = 296;

inline constexpr Field<std::int32_t> packet{0};
inline constexpr Field<std::int32_t> status{4};
inline constexpr Field<std::int32_t> session_type{8};  // 0 practice, 1 qualifying, 2 race, and four more
inline constexpr Field<std::int32_t> completed_laps{132};
inline constexpr Field<std::int32_t> position{136};
inline constexpr Field<std::int32_t> current_lap_time{140}, last_lap_time{144}, best_lap_time{148};  // ms
inline constexpr Field<float> session_time_left{152};  // ms; below 0 behind the end, or without a limit
inline constexpr Flag in_pit{160};
inline constexpr Field<std::int32_t> sector{164};            // counting from 0
inline constexpr Field<std::int32_t> last_sector_time{168};  // ms
inline constexpr Field<std::int32_t> race_laps{172};         // 0: by time
inline constexpr Utf16Text tyre_compound{176, 33};
inline constexpr Field<float> lap_fraction{248};
inline constexpr Field<Vec3> car_position{252};  // m
inline constexpr Field<float> penalty_time{264};
inline constexpr Field<std::int32_t> flag{268};
inline constexpr Flag ideal_line{272};
inline constexpr Flag in_pit_lane{276};
inline constexpr Field<float> surface_grip{280};
inline constexpr Flag mandatory_stop_done{284};
inline constexpr Field<float> wind_speed{288}, wind_direction{292};  // km/h, degrees

}

namespace statics {

inline constexpr std::size_t size = 688;

inline constexpr Utf16Text memory_version{0, 15}, game_version{30, 15};
inline constexpr Field<std::int32_t> cars{64};  // in the session
inline constexpr Utf16Text car{68, 33}, track{134, 33}, layout{524, 33};
inline constexpr Field<std::int32_t> sectors{400};
inline constexpr Field<std::int32_t> max_rpm{412};
inline constexpr Field<float> tank{416};                    // l
inline constexpr Field<Wheels> max_suspension_travel{420};  // m
inline constexpr Field<float> track_length{520};            // m; 0 on some tracks that people have made
// Only online
inline constexpr Flag one_more_lap{600};  // a race by time goes on for a lap behind 0
inline constexpr Field<std::int32_t> pit_window_start{676}, pit_window_end{680};  // minutes, or laps

}

struct Pages {
    explicit Pages(const platform::BlockSource& source)
        : graphics("acpmf_graphics", source, graphics::size),
          physics("acpmf_physics", source, physics_page::size),
          statics("acpmf_static", source, statics::size) {}

    Page graphics, physics, statics;
};

// The game fills its static page some time after the others.
[[nodiscard]] inline bool is_filled(const Page& statics) { return statics[statics::tank] > 0; }

}
