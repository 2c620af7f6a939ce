#pragma once
#include "base/record/describe.h"

#include <cstdint>
#include <optional>
#include <string>

namespace names {

// One corner of a track, wherever it comes from: the built-in table, the driver's own laps, section data or
// an AI line. Distances are metres along the lap from the start/finish line, speeds km/h.

enum class CornerType : std::uint8_t { slow, medium, fast, chicane };
constexpr auto description(Of<CornerType>) {
    return enumeration("CornerType", "slow", "medium", "fast", "chicane");
}

enum class CornerDirection : std::uint8_t { left, right };
constexpr auto description(Of<CornerDirection>) { return enumeration("CornerDirection", "left", "right"); }

struct CornerDefinition {
    std::optional<std::int64_t> corner_id;  // once it is stored in `corners`
    std::int64_t track_id = 0;
    std::uint8_t corner_number = 0;  // from 1
    std::string corner_name;
    std::uint32_t distance_entry = 0;
    std::uint32_t distance_apex = 0;
    std::uint32_t distance_exit = 0;
    float typical_entry_speed = 0;
    float typical_apex_speed = 0;
    std::uint32_t typical_brake_point = 0;  // 0: none of its own
    CornerType corner_type = CornerType::medium;
    CornerDirection direction = CornerDirection::right;
    std::uint8_t gear_at_apex = 0;
    std::uint32_t entry_tolerance = 0;

    std::optional<float> peak_speed;  // the highest on the approach, where the source knows it

    // Only in memory
    bool direction_trusted = false;  // confirmed by the track's own data
    std::optional<std::string> section_name;
    std::optional<float> section_time_s;
    std::optional<bool> cuttable;
    std::optional<bool> overtaking_zone;
    std::optional<bool> no_strict_when_wet;
};
// In the order of the columns of `corners`
constexpr auto description(Of<CornerDefinition>) {
    using C = CornerDefinition;
    return record("CornerDefinition", field<&C::corner_id>(), field<&C::track_id>(),
                  field<&C::corner_number>(), field<&C::corner_name>(), field<&C::distance_entry>(),
                  field<&C::distance_apex>(), field<&C::distance_exit>(), field<&C::typical_entry_speed>(),
                  field<&C::typical_apex_speed>(), field<&C::typical_brake_point>(), field<&C::corner_type>(),
                  field<&C::direction>(), field<&C::gear_at_apex>(), field<&C::entry_tolerance>(),
                  field<&C::peak_speed>());
}

}
