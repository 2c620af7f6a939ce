#include "tracks/ac_ai_line.h"

#include "base/log.h"
#include "base/numbers.h"
#include "tracks/corner_position.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>
#include <span>

namespace tracks {
namespace {

constexpr float sharp_curvature = 1.F / 150;  // per metre
constexpr float shortest_corner = 15;         // metres; also the longest gap inside one

// ---- the file: little-endian numbers of 32 bits ----------------------------------------------------------

class File {
public:
    explicit File(std::string_view bytes) : bytes_(bytes) {}

    template <class T>
    [[nodiscard]] Result<T> at(std::uint64_t offset) const {
        TRY(holds(offset + sizeof(T)));
        T value;
        std::memcpy(&value, bytes_.data() + offset, sizeof value);
        return value;
    }
    [[nodiscard]] Result<> holds(std::uint64_t size) const {
        if (size <= bytes_.size()) return {};
        return fail("fast_lane.ai truncated ({} bytes)", bytes_.size());
    }

private:
    std::string_view bytes_;
};

// ---- the line as straight pieces from point to point ------------------------------------------------------

struct Segments {
    std::vector<float> heading;     // radians
    std::vector<double> length_to;  // of all segments before this one; one entry more than there are segments

    [[nodiscard]] std::size_t count() const { return heading.size(); }
    // Of `span` segments from `start`, which may go on at the first again.
    [[nodiscard]] float length(std::size_t start, std::size_t span) const {
        const std::size_t end = start + span;
        const double whole = length_to.back();
        const double to_end = end <= count() ? length_to[end] : whole + length_to[end - count()];
        return static_cast<float>(to_end - length_to[start]);
    }
};

std::size_t segment_count(const AiLine& line) { return line.points.size() - (line.closed ? 0 : 1); }

const AiLinePoint& next_point(const AiLine& line, std::size_t i) {
    return line.points[(i + 1) % line.points.size()];
}

Segments segments_of(const AiLine& line) {
    Segments segments{.length_to = {0}};
    for (std::size_t i = 0; i < segment_count(line); ++i) {
        const AiLinePoint &from = line.points[i], &to = next_point(line, i);
        segments.heading.push_back(std::atan2(to.z - from.z, to.x - from.x));
        segments.length_to.push_back(segments.length_to.back() + std::hypot(to.x - from.x, to.z - from.z));
    }
    return segments;
}

float wrapped(float angle) {
    constexpr float pi = 3.1415927F, full_turn = 6.2831855F;
    float turned = std::fmod(angle + pi, full_turn);
    if (turned < 0) turned += full_turn;
    return turned - pi;
}

// Signed, for each point, over about 6 m to either side.
std::vector<float> curvatures(const AiLine& line, const Segments& segments) {
    const std::size_t count = segments.count();
    const double mean_length = segments.length_to.back() / static_cast<double>(count);
    const auto half_window =
        std::max<std::size_t>(std::min(saturated<std::size_t>(std::round(6 / mean_length)), count / 4), 1);
    std::vector<float> curvatures;
    for (std::size_t i = 0; i < line.points.size(); ++i) {
        const std::size_t first =
            line.closed ? (i + count - half_window) % count : i - std::min(i, half_window);
        const std::size_t span = line.closed ? 2 * half_window : std::min(count - 1, i + half_window) - first;
        const float turn = wrapped(segments.heading[(first + span) % count] - segments.heading[first]);
        const float length = segments.length(first, span);
        curvatures.push_back(length > 0 ? turn / length : 0);
    }
    return curvatures;
}

// ---- corners ----------------------------------------------------------------------------------------------

struct CornerSpan {
    std::size_t start, end;  // points, both included
    bool positive;           // to the right
};

std::vector<CornerSpan> corner_spans(const AiLine& line, std::span<const float> curvature) {
    std::vector<CornerSpan> spans;
    const auto metres = [&](std::size_t from, std::size_t to) {
        return line.points[to].distance - line.points[from].distance;
    };
    for (std::size_t i = 0; i < line.points.size(); ++i) {
        if (!(std::abs(curvature[i]) > sharp_curvature)) continue;
        const bool positive = curvature[i] > 0;
        if (!spans.empty() && spans.back().positive == positive
            && (spans.back().end + 1 == i || metres(spans.back().end, i) < shortest_corner))
            spans.back().end = i;
        else
            spans.push_back({i, i, positive});
    }
    std::erase_if(spans, [&](const CornerSpan& s) { return !(metres(s.start, s.end) > shortest_corner); });
    return spans;
}

// Whether the track's description and the line agree on the way round, so that left and right are certain.
bool is_direction_certain(const AiLine& line, const Segments& segments, RunDirection run) {
    if (!line.closed || run == RunDirection::unknown) return false;
    float turning = 0;
    for (std::size_t i = 0; i < segments.count(); ++i)
        turning += wrapped(segments.heading[(i + 1) % segments.count()] - segments.heading[i]);
    const bool clockwise = turning > 0, said_clockwise = run == RunDirection::clockwise;
    if (clockwise != said_clockwise)
        log_warning(
            "[AC_SPLINE] ui_track.json says clockwise={} but the line integrates to clockwise={}; corner "
            "directions are not trusted",
            said_clockwise, clockwise);
    return clockwise == said_clockwise;
}

float kmh(const AiLinePoint& point) { return point.speed * 3.6F; }

float lowest_speed(std::span<const AiLinePoint> points) {
    float lowest = std::numeric_limits<float>::max();
    for (const AiLinePoint& point : points) lowest = std::fmin(lowest, kmh(point));
    return lowest;
}

float highest_speed(std::span<const AiLinePoint> points) {
    float highest = 0;
    for (const AiLinePoint& point : points) highest = std::fmax(highest, kmh(point));
    return highest;
}

std::size_t sharpest_point(const CornerSpan& span, std::span<const float> curvature) {
    std::size_t sharpest = span.start;
    for (std::size_t i = span.start; i <= span.end; ++i)
        if (std::abs(curvature[i]) >= std::abs(curvature[sharpest])) sharpest = i;
    return sharpest;
}

names::CornerDefinition corner_of(const AiLine& line, const CornerSpan& span, std::size_t previous_end,
                                  std::size_t apex) {
    const std::span points(line.points);
    const auto metres = [&](std::size_t i) { return saturated<std::uint32_t>(points[i].distance); };
    const std::uint32_t entry = metres(span.start), exit = std::max(metres(span.end), entry + 2);
    const float apex_speed = lowest_speed(points.subspan(span.start, span.end - span.start + 1));
    return {.distance_entry = entry,
            .distance_apex = std::clamp(metres(apex), entry + 1, exit - 1),
            .distance_exit = exit,
            .typical_entry_speed = kmh(points[span.start]),
            .typical_apex_speed = apex_speed,
            .typical_brake_point = entry - std::min(entry, 100U),
            .corner_type = apex_speed < 80    ? names::CornerType::slow
                           : apex_speed < 140 ? names::CornerType::medium
                                              : names::CornerType::fast,
            .direction = span.positive ? names::CornerDirection::right : names::CornerDirection::left,
            .gear_at_apex = speed_band(apex_speed),
            .entry_tolerance = 30,
            .peak_speed = highest_speed(points.subspan(previous_end, span.start - previous_end + 1))};
}

}

Result<AiLine> read_ai_line(std::string_view bytes) {
    const File file(bytes);
    if (const auto version = TRY(file.at<std::int32_t>(0)); version != 7)
        return fail("fast_lane.ai version {} not supported", version);
    const auto count = TRY(file.at<std::int32_t>(4));
    if (count < 3) return fail("fast_lane.ai point count {}", count);
    const auto n = static_cast<std::uint64_t>(count);
    if (const auto extra = TRY(file.at<std::int32_t>(16 + 20 * n)); extra != count)
        return fail("fast_lane.ai extra count {} != {}", extra, count);
    TRY(file.holds(20 + 92 * n));

    AiLine line;
    line.points.reserve(n);
    for (std::uint64_t i = 0; i < n; ++i) {
        AiLinePoint point{.x = TRY(file.at<float>(16 + 20 * i)),
                          .z = TRY(file.at<float>(16 + 20 * i + 8)),
                          .speed = TRY(file.at<float>(20 + 20 * n + 72 * i))};
        if (!std::isfinite(point.x) || !std::isfinite(point.z))
            return fail("fast_lane.ai holds non-finite positions");
        if (!line.points.empty()) {
            const AiLinePoint& last = line.points.back();
            point.distance = last.distance + std::hypot(point.x - last.x, point.z - last.z);
        }
        line.points.push_back(point);
    }
    const AiLinePoint &first = line.points.front(), &last = line.points.back();
    line.closed = std::hypot(last.x - first.x, last.z - first.z) < 50;
    return line;
}

std::optional<float> project_onto_ai_line(const AiLine& line, float x, float z) {
    constexpr float farthest = 15;
    float nearest = std::numeric_limits<float>::infinity(), along = 0;
    for (std::size_t i = 0; i < segment_count(line); ++i) {
        const AiLinePoint &from = line.points[i], &to = next_point(line, i);
        const float dx = to.x - from.x, dz = to.z - from.z, squared = dx * dx + dz * dz;
        const float t =
            squared > 0 ? std::clamp(((x - from.x) * dx + (z - from.z) * dz) / squared, 0.F, 1.F) : 0.F;
        const float away = std::hypot(x - (from.x + t * dx), z - (from.z + t * dz));
        if (away >= nearest) continue;
        nearest = away;
        along = from.distance + std::sqrt(squared) * t;
    }
    return nearest <= farthest ? std::optional(along) : std::nullopt;
}

std::vector<names::CornerDefinition> corners_of_ai_line(const AiLine& line, RunDirection run) {
    const Segments segments = segments_of(line);
    const std::vector<float> curvature = curvatures(line, segments);
    const bool certain = is_direction_certain(line, segments, run);
    std::vector<names::CornerDefinition> corners;
    std::size_t previous_end = 0;
    for (const CornerSpan& span : corner_spans(line, curvature)) {
        names::CornerDefinition& corner =
            corners.emplace_back(corner_of(line, span, previous_end, sharpest_point(span, curvature)));
        corner.corner_number = saturated<std::uint8_t>(static_cast<double>(corners.size()));
        corner.corner_name = fmt::format("Turn {}", corners.size());
        corner.direction_trusted = certain;
        previous_end = span.end;
    }
    return corners;
}

}
