#pragma once
#include "published_block.h"
#include "telemetry/f1/layout.h"

// The datagrams of the F1 games, as long as the games send them, and what of them the program does not read.
namespace simulator {

namespace f1_only {

using telemetry::Field, telemetry::Wheels;
using Byte = Field<std::uint8_t>;

// Of packets that have no other use here
enum PacketId : std::uint8_t { event = 3, setups = 5, tyre_sets = 12, lap_positions = 15 };

namespace header {
inline constexpr Byte year{2}, major_version{3}, packet_version{5}, second_player{28};
inline constexpr Field<std::uint32_t> overall_frame{23};  // a flashback does not turn it back
}
namespace session {
inline constexpr Byte pit_speed{42}, is_paused{43}, marshal_zones{47};
inline constexpr Field<float> second_sector{745}, third_sector{749};  // m
}
namespace lap {
inline constexpr Field<float> total_distance{24};
inline constexpr Byte grid_position{43}, driver_status{44};
enum DriverStatus : std::uint8_t { in_garage, flying_lap, in_lap, out_lap, on_track };
}
inline constexpr Byte cars{29};  // how many drive: before the entries of participants and results
namespace participant {
inline constexpr Byte is_computer{0};
}
namespace status {
inline constexpr Byte fuel_mix{2}, gears{21};
inline constexpr Field<std::uint16_t> idle_rpm{19};
inline constexpr Field<float> engine_power{29}, hybrid_power{33}, harvested{42};  // W, W, J
}
namespace setup {
inline constexpr Byte front_wing{0}, rear_wing{1}, brake_pressure{26}, brake_bias{27};
inline constexpr Field<Wheels> tyre_pressure{29};
inline constexpr Field<float> fuel{46};
}
namespace motion {
inline constexpr Field<telemetry::Vec3> velocity{12};
}
namespace motion_ex {
inline constexpr Field<Wheels> wheel_speed{77};  // m/s
inline constexpr Field<telemetry::Vec3> angular_velocity{173};
}
namespace history_entry {
inline constexpr Byte laps{30}, stints{31};
inline constexpr Byte valid{13};  // of a lap
}

}

class F1Packet {
public:
    using Format = telemetry::f1::Format;

    F1Packet(std::uint8_t id, Format format);
    F1Packet(telemetry::f1::PacketId id, Format format) : F1Packet(static_cast<std::uint8_t>(id), format) {}

    [[nodiscard]] WrittenFields fields() { return WrittenFields(bytes); }
    [[nodiscard]] WrittenFields car(std::size_t index);

    Format format;
    std::vector<std::byte> bytes;
};

}
