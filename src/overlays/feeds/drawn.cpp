#include "overlays/feeds/drawn.h"

#include <algorithm>
#include <cmath>

namespace overlays {
namespace {

// In steps of so many a unit. What is not 0 does not become it: the sign gives the colour.
float in_steps(float value, float steps) {
    const float rounded = std::round(value * steps) / steps;
    return rounded != 0 || value == 0 ? rounded : std::copysign(0.001F, value);
}

// A page that has just opened, or has slept, waits two seconds at most for the rest.
template <class... Series>
void keep_latest(std::uint32_t end, Series&... series) {
    constexpr std::uint32_t whole_every = 60, between_messages = 4;  // samples
    constexpr std::ptrdiff_t latest = 15;
    if (end % whole_every < between_messages || (is_flat(series) && ...)) return;
    (series.erase(series.begin(), series.end() - std::min(std::ssize(series), latest)), ...);
}

}

// The driver, and three on either side
void keep_what_is_drawn(StandingsData& data) {
    constexpr std::ptrdiff_t beside = 3;
    const auto focused = std::ranges::find(data.rows, true, &StandingsRow::focused);
    const auto own = focused == data.rows.end() ? data.rows.begin() : focused;
    data.rows.erase(own + std::min(data.rows.end() - own, beside + 1), data.rows.end());
    data.rows.erase(data.rows.begin(), own - std::min(own - data.rows.begin(), beside));
    const float steps = data.on_best_laps ? 1000 : 10;
    for (StandingsRow& row : data.rows)
        if (row.gap_to_player) row.gap_to_player = in_steps(*row.gap_to_player, steps);
}

void keep_what_is_drawn(LiveDeltaData& data) {
    data.delta_ms = static_cast<std::int32_t>(
        std::lround(in_steps(static_cast<float>(data.delta_ms) / 1000, 100) * 1000));
    data.current_lap_ms = 0;
    for (DeltaPoint& point : data.points) point.y = in_steps(point.y, 100);
}

void keep_what_is_drawn(FuelData& data) {
    // An odd part of a tenth: rounded to tenths on the screen, it shows the same digit as before.
    constexpr float steps = 30;
    for (auto* amount : {&data.litres, &data.needed})
        if (*amount) *amount = in_steps(**amount, steps);
    data.laps_left = in_steps(data.laps_left, steps);
    if (data.laps_short) data.laps_short = in_steps(*data.laps_short, steps);
    if (data.stints_short) data.stints_short = in_steps(*data.stints_short, 10);
    if (data.share) data.share = in_steps(*data.share, 100);
}

void keep_what_is_drawn(InputTraceData& data) {
    data.clutch.clear();
    keep_latest(data.end, data.throttle, data.brake, data.steering);
}

void keep_what_is_drawn(OversteerTraceData& data) {
    data.g_lat.clear();
    data.front_slip.clear();
    data.rear_slip.clear();
    keep_latest(data.end, data.steering, data.balance);
}

void keep_what_is_drawn(telemetry::Wheels& slip) {
    for (float& wheel : slip) wheel = in_steps(wheel, 50);
}

}
