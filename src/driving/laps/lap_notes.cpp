#include "driving/laps/lap_result.h"

#include <algorithm>

namespace driving {
namespace {

void keep(std::optional<std::int32_t>& extreme, std::optional<std::int32_t> value, auto&& better) {
    if (value) extreme = extreme ? better(*extreme, *value) : *value;
}

}

void LapNotes::add(const telemetry::TelemetryData& frame) {
    constexpr auto least = [](auto a, auto b) { return std::min(a, b); };
    constexpr auto most = [](auto a, auto b) { return std::max(a, b); };
    is_valid &= frame.is_valid_lap;
    was_neutralized |= frame.session.is_neutralized();
    if (!begins_at_ms) begins_at_ms = frame.current_lap_time_ms;
    keep(conditions.track_grip_min, frame.session.track_grip, least);
    keep(conditions.track_grip_max, frame.session.track_grip, most);
    keep(conditions.rain_intensity_max, frame.session.rain_intensity, most);
    if (frame.session.track_temp) conditions.track_temp = frame.session.track_temp;
    conditions.track_grip_is_surface |= frame.session.track_grip_is_surface;
    const bool is_wet = frame.is_wet();  // where the game tells no weather, rain tyres do
    if (is_wet || frame.session.tells_weather()) {
        conditions.weather_turned |= conditions.is_wet.value_or(is_wet) != is_wet;
        conditions.is_wet = conditions.is_wet.value_or(false) || is_wet;
    }
    activity.add(frame);
    chassis.add(frame);
}

std::optional<std::array<double, 3>> LapNotes::timed_sectors() const {
    std::array<double, 3> seconds{};
    for (const database::SectorTime& sector : sectors)
        if (const auto index = static_cast<std::size_t>(sector.index); index < seconds.size())
            seconds[index] = sector.time_ms / 1000.0;
    return std::ranges::min(seconds) > 0 ? std::optional(seconds) : std::nullopt;
}

}
