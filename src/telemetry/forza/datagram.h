#pragma once
#include "telemetry/frame/session.h"
#include "telemetry/shared/fields.h"

// What the game sends as its "Data Out". Wheels stand in the order of the common frame.
namespace telemetry::forza::datagram {

inline constexpr std::size_t size = 331;
inline constexpr std::size_t sister_games_size = 324;

inline constexpr std::uint8_t reverse_gear = 0, between_gears = 11;  // any other is the gear itself

inline constexpr Field<std::int32_t> is_race_on{0};
inline constexpr Field<std::uint32_t> timestamp{4};  // ms
inline constexpr Field<float> max_rpm{8}, rpm{16};
inline constexpr Field<Vec3> acceleration{20}, velocity{32};        // m/s² and m/s: right, up, forward
inline constexpr Field<float> yaw{56};                              // rad
inline constexpr Field<Wheels> slip_ratio{84}, combined_slip{180};  // 1: all grip is used
inline constexpr Field<std::array<std::int32_t, 4>> is_on_rumble_strip{116};
inline constexpr Field<Wheels> puddle_depth{132};       // 0 to 1
inline constexpr Field<Wheels> suspension_travel{196};  // m
inline constexpr Field<std::int32_t> car{212}, car_class{216};
inline constexpr Field<Vec3> position{232};     // m
inline constexpr Field<float> speed{244};       // m/s
inline constexpr Field<Wheels> tyre_temp{256};  // °F
inline constexpr Field<float> boost{272};
inline constexpr Field<float> fuel{276};                // fraction of the tank
inline constexpr Field<float> distance_travelled{280};  // m
inline constexpr Field<float> best_lap{284}, last_lap{288}, lap_time{292}, race_time{296};  // s
inline constexpr Field<std::uint16_t> lap{300};                                             // from 0
inline constexpr Field<std::uint8_t> race_position{302};
inline constexpr Field<std::uint8_t> throttle{303}, brake{304}, clutch{305};  // 0 to 255
inline constexpr Field<std::uint8_t> gear{307};                               // 0 reverse
inline constexpr Field<std::int8_t> steering{308};                            // -127 to 127
inline constexpr Field<Wheels> tyre_wear{311};                                // fraction
inline constexpr Field<std::int32_t> track{327};

}
