/*
 * Turns the sections of a circuit, whose places are fractions of the lap, into corner definitions
 * in metres. corners_of walks the sections in their stored order and numbers the corners from 1.
 * Each definition takes its speeds from a single class of cars, and the apex speed among them then
 * helps to decide the corner's type and gear.
 */
#include "tracks/section_corners.h"

#include "base/numbers.h"
#include "tracks/corner_names.h"
#include "tracks/corner_position.h"

namespace tracks {
namespace {

// The classes stand in the order of their names, so that the answer is always the same one.
ClassSpeeds speeds_of(const RawSection& section) {
    if (const auto generic = section.speeds.find("Generic"); generic != section.speeds.end())
        return generic->second;
    if (!section.speeds.empty()) return section.speeds.begin()->second;
    // With no class at all, braking is put a twentieth of the entry's place before it: in = 0.40
    // gives 0.38 of the lap.
    return {.brake_at = section.in * 0.95F,
            .peak_speed = 200,
            .entry_speed = 150,
            .apex_speed = 100,
            .section_time = 5};
}

// The name goes before the speed, so a chicane stays one however fast it is. Otherwise 79 km/h is
// slow, 80 is medium and 140 is fast.
names::CornerType type_of(const RawSection& section, float apex_speed) {
    if (is_chicane_name(section.name)) return names::CornerType::chicane;
    if (apex_speed < 80) return names::CornerType::slow;
    return apex_speed < 140 ? names::CornerType::medium : names::CornerType::fast;
}

}

names::CornerDefinition corner_definition_from_section(const RawSection& section, std::size_t index,
                                                       float track_length) {
    const ClassSpeeds speeds = speeds_of(section);
    // A fraction of 0.25 on a lap of 4000 m becomes 1000.
    const auto metres = [&](float fraction) { return saturated<std::uint32_t>(fraction * track_length); };
    return {.corner_number = static_cast<std::uint8_t>(index + 1),
            .corner_name = section.name,
            .distance_entry = metres(section.in),
            .distance_apex = metres((section.in + section.out) * 0.5F),
            .distance_exit = metres(section.out),
            .typical_entry_speed = speeds.entry_speed,
            .typical_apex_speed = speeds.apex_speed,
            .typical_brake_point = metres(speeds.brake_at),
            .corner_type = type_of(section, speeds.apex_speed),
            .direction = names::CornerDirection::right,
            .gear_at_apex = speed_band(speeds.apex_speed),
            .entry_tolerance = 80,
            .peak_speed = speeds.peak_speed,
            .section_name = section.name,
            .section_time_s = speeds.section_time,
            .cuttable = section.cuttable,
            .overtaking_zone = section.overtaking_zone,
            .no_strict_when_wet = section.no_strict_when_wet};
}

std::vector<names::CornerDefinition> corners_of(const TrackSections& track) {
    std::vector<names::CornerDefinition> corners;
    // The size is read before the corner is added, so it is the section's index.
    for (const RawSection& section : track.sections)
        corners.push_back(corner_definition_from_section(section, corners.size(), track.length));
    return corners;
}

}
