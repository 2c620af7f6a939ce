#pragma once
#include "base/result.h"
#include "names/corner.h"

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

// The line that the drivers of Assetto Corsa's own races follow: what a track is like that nobody has corner
// data for. Metres in the plane of the ground, speeds in metres per second.
namespace tracks {

struct AiLinePoint {
    float x = 0;
    float z = 0;
    float distance = 0;  // along the line, from its first point
    float speed = 0;
};

struct AiLine {
    std::vector<AiLinePoint> points;  // at least 3
    bool closed = false;
};

// The whole content of a fast_lane.ai or pit_lane.ai.
[[nodiscard]] Result<AiLine> read_ai_line(std::string_view file);

// How far along the line a place lies; none when it is more than 15 m off.
[[nodiscard]] std::optional<float> project_onto_ai_line(const AiLine& line, float x, float z);

// Which way round the track's own description says that it is driven.
enum class RunDirection : std::uint8_t { anticlockwise, clockwise, unknown };

// Wherever the line bends with a radius under 150 m for more than 15 m.
[[nodiscard]] std::vector<names::CornerDefinition> corners_of_ai_line(const AiLine& line, RunDirection run);

}
