#pragma once
#include "base/row_for.h"
#include "telemetry/frame/session.h"
#include "telemetry/shared/fields.h"

#include <algorithm>
#include <string_view>

// The datagrams of the F1 games, in the three formats that they may send. Most fields stand in the same place
// in all of them. Wheels stand as rear left, rear right, front left, front right.
namespace telemetry::f1 {

enum class Format : std::uint8_t { f1_24, f1_25, f1_26 };
inline constexpr std::array<std::uint16_t, 3> format_numbers{2024, 2025, 2026};
inline constexpr std::array<std::size_t, 3> cars_of_format{22, 22, 24};
inline constexpr std::size_t most_cars = 24;

// What a format has, by its number
template <class T>
using ByFormat = std::array<T, 3>;
template <class T>
constexpr T in(Format format, const ByFormat<T>& values) {
    return row_for(values, format);
}

// One that moved from format to format
template <class T>
struct MovedField {
    ByFormat<std::size_t> offsets;
    [[nodiscard]] constexpr Field<T> in(Format format) const { return {f1::in(format, offsets)}; }
};

namespace header {

inline constexpr std::size_t size = 29;

inline constexpr Field<std::uint16_t> format{0};
inline constexpr Field<std::uint8_t> packet_id{6};
inline constexpr Field<std::uint64_t> session{7};
inline constexpr Field<float> session_time{15};  // s
inline constexpr Field<std::uint32_t> frame{19};
inline constexpr Field<std::uint8_t> player{27};  // index of the player's car; 255: he only watches

}

enum class PacketId : std::uint8_t {
    motion = 0,
    session = 1,
    lap_data = 2,
    event = 3,
    participants = 4,
    car_telemetry = 6,
    car_status = 7,
    final_classification = 8,  // once, behind the last line
    car_damage = 10,
    session_history = 11,  // of one car after the other
    motion_ex = 13
};

// The first two formats may be longer than they say, the last one has exactly its size.
struct PacketType {
    PacketId id;
    std::string_view name, title;
    ByFormat<std::size_t> size;
    std::size_t first_car = 0;            // where its entry begins
    ByFormat<std::size_t> car_size = {};  // 0: it has no entries
};
inline constexpr std::array packet_types{
    PacketType{PacketId::motion, "motion", "Motion packet", {1349, 1349, 1325}, 29, {60, 60, 54}},
    PacketType{PacketId::session, "session", "Session data packet", {48, 48, 926}},
    PacketType{PacketId::lap_data, "lap data", "Lap data packet", {1285, 1285, 1399}, 29, {57, 57, 57}},
    PacketType{
        PacketId::participants, "participants", "Participants packet", {1350, 1284, 1470}, 30, {60, 57, 60}},
    PacketType{
        PacketId::car_telemetry, "car telemetry", "Telemetry packet", {1352, 1352, 1448}, 29, {60, 60, 59}},
    PacketType{PacketId::car_status, "car status", "Car status packet", {1239, 1239, 1445}, 29, {55, 55, 59}},
    PacketType{PacketId::final_classification,
               "final classification",
               "Final classification packet",
               {1020, 1042, 1134},
               30,
               {45, 46, 46}},
    PacketType{PacketId::car_damage, "car damage", "Car damage packet", {953, 1041, 1133}, 29, {42, 46, 46}},
    PacketType{PacketId::session_history, "session history", "Session history packet", {1460, 1460, 1460}},
    PacketType{PacketId::motion_ex, "motion ex", "MotionEx packet", {217, 217, 273}},
};
constexpr const PacketType* packet_type(std::uint8_t id) {
    const auto* type = std::ranges::find(packet_types, static_cast<PacketId>(id), &PacketType::id);
    return type == packet_types.end() ? nullptr : type;
}

namespace motion {

inline constexpr Field<Vec3> position{0};                                  // m
inline constexpr Field<float> lateral_g{36}, longitudinal_g{40};           // the first two formats
inline constexpr Field<std::int16_t> lateral_mg{36}, longitudinal_mg{38};  // the last one, thousandths of g
inline constexpr MovedField<float> yaw{{48, 48, 42}};                      // rad

}
namespace session_history {

inline constexpr Field<std::uint8_t> car{29}, best_lap{32};  // which lap that is, counting from 1; 0: none
inline constexpr Rows laps{36, 14, 100};
inline constexpr Field<std::uint32_t> lap_time{0};  // ms
inline constexpr Rows stints{1436, 3, 8};           // the present one, too
inline constexpr Field<std::uint8_t> visual_compound{2};

}
namespace event {

inline constexpr Utf8Text code{29, 4};
inline constexpr std::string_view session_ended = "SEND";

}
namespace lap_data {

inline constexpr Field<std::uint32_t> last_lap{0}, lap_time{4};  // ms
// A time is minutes and the rest in ms.
struct SplitTime {
    Field<std::uint16_t> ms;
    Field<std::uint8_t> minutes;
};
inline constexpr SplitTime first_sector{{8}, {10}}, second_sector{{11}, {13}};
inline constexpr SplitTime to_front{{14}, {16}}, to_leader{{17}, {19}};
// m into the lap. Below 0 on the way to the line behind which the first one begins, out of the garage or from
// the grid.
inline constexpr Field<float> distance{20};
// The lap's number rises at its end, but not at that of a race. The way out of the garage shares its number
// with the lap behind it.
inline constexpr Field<std::uint8_t> position{32}, lap{33};
inline constexpr Field<std::uint8_t> pit_status{34};  // 0 none, 1 pitting or in the garage, 2 in the pit area
inline constexpr Field<std::uint8_t> pit_stops{35}, sector{36}, is_invalid{37};
inline constexpr Field<std::uint8_t> penalties{38};  // s
inline constexpr Field<std::uint8_t> warnings{39}, drive_throughs{41}, stop_gos{42};
inline constexpr Field<std::uint8_t> driver_status{44};  // 0 in the garage
inline constexpr Field<std::uint8_t> result{45};         // 2 active, 3 finished
inline constexpr Field<std::uint8_t> pit_lane_timer{46};

}
namespace participants {

inline constexpr Field<std::uint8_t> team{3};        // the first two formats
inline constexpr Field<std::uint16_t> wide_team{5};  // the last one
inline constexpr MovedField<std::uint8_t> number{{5, 5, 8}};
inline constexpr ByFormat<Utf8Text> name{{{7, 48}, {7, 32}, {10, 32}}};

}
namespace car_telemetry {

inline constexpr Field<std::uint16_t> speed{0};  // km/h
inline constexpr Field<float> throttle{2}, steering{6}, brake{10};
inline constexpr Field<std::uint8_t> clutch{14};  // %
inline constexpr Field<std::int8_t> gear{15};
inline constexpr Field<std::uint16_t> rpm{16};
inline constexpr Field<std::uint8_t> drs_open{18};
inline constexpr Field<std::uint8_t> shift_lights{19};                // %
inline constexpr Field<std::array<std::uint16_t, 4>> brake_temp{22};  // °C
inline constexpr Field<std::array<std::uint8_t, 4>> tyre_surface_temp{30}, tyre_core_temp{34};
inline constexpr Field<std::uint16_t> engine_temp{38};            // the first two formats
inline constexpr Field<std::uint8_t> short_engine_temp{38};       // the last one
inline constexpr MovedField<Wheels> tyre_pressure{{40, 40, 39}};  // psi

}
namespace car_status {

inline constexpr Field<std::uint8_t> traction_control{0}, abs{1};
inline constexpr Field<std::uint8_t> brake_bias{3};  // % to the front
inline constexpr Field<std::uint8_t> pit_limiter{4};
inline constexpr Field<float> fuel{5}, tank{9}, fuel_laps{13};  // kg
inline constexpr Field<std::uint16_t> max_rpm{17};
inline constexpr Field<std::uint8_t> drs_allowed{22};
inline constexpr Field<std::uint16_t> drs_distance{23};  // m
inline constexpr Field<std::uint8_t> compound{25}, visual_compound{26}, tyre_age{27};
inline constexpr Field<std::int8_t> flag{28};     // 0 none, 1 green, 2 blue, 3 yellow
inline constexpr Field<float> hybrid_charge{37};  // J
inline constexpr Field<std::uint8_t> hybrid_mode{41};
inline constexpr MovedField<float> hybrid_deployed{{50, 50, 54}};  // J in this lap

}
namespace final_classification {

inline constexpr Field<std::uint8_t> position{0}, laps{1}, result{5};
inline constexpr MovedField<std::uint32_t> best_lap{{6, 7, 7}};     // ms
inline constexpr MovedField<double> race_time{{10, 11, 11}};        // s, without the penalties
inline constexpr MovedField<std::uint8_t> penalties{{18, 19, 19}};  // s

}
namespace car_damage {

inline constexpr Field<Wheels> tyre_wear{0};  // %
// %: left front wing, right front wing, rear wing, floor, diffuser, sidepod
inline constexpr MovedField<std::array<std::uint8_t, 6>> body{{24, 28, 28}};

}
namespace motion_ex {

inline constexpr Field<Wheels> suspension{29};  // mm
inline constexpr Field<Wheels> slip_ratio{93}, slip_angle{109};
inline constexpr Field<Vec3> local_velocity{161};  // m/s

}
namespace session {

inline constexpr Field<std::uint8_t> weather{29};                  // 0 clear to 5 storm
inline constexpr Field<std::int8_t> track_temp{30}, air_temp{31};  // °C
inline constexpr Field<std::uint8_t> laps{32};
inline constexpr Field<std::uint16_t> track_length{33};  // m
inline constexpr Field<std::uint8_t> type{35}, track{36};
inline constexpr Field<std::uint16_t> time_left{38}, duration{40};  // s
inline constexpr Field<std::uint8_t> is_watched{44}, watched_car{45};
inline constexpr Field<std::uint8_t> safety_car{153};  // 0 none, 1 full, 2 virtual
inline constexpr std::uint8_t formation_lap = 3;       // ... and this
inline constexpr Field<std::uint8_t> forecasts{155};   // how many there are, also of the sessions to come
inline constexpr Rows forecast{156, 8, 64};

}
namespace forecast {

inline constexpr Field<std::uint8_t> session_type{0}, minutes{1}, weather{2};  // 0 minutes: now

}

}
