#include "driving/laps/lap_activity.h"

#include <fmt/core.h>

#include <algorithm>
#include <bit>
#include <cmath>

namespace driving {

void LapActivity::add(const telemetry::TelemetryData& frame) {
    const bool in_pits = frame.is_in_pit || frame.is_in_pit_lane;
    if (frame.sector_index >= 0 && frame.sector_index < 3) {
        const auto sector = static_cast<std::uint8_t>(1U << static_cast<unsigned>(frame.sector_index));
        sectors_ |= sector;
        if (in_pits) pit_sectors_ |= sector;
    }
    if (in_pits) return;
    const float wheel = std::fabs(frame.steer_angle);
    ++samples_;
    speed_sum_ += frame.speed;
    off_track_ += frame.is_off_track;
    const telemetry::Wheels* slip = frame.wheel_slip.if_told();
    drifting_ += frame.speed < 80 && slip && std::ranges::max(*slip) > 0.5F && wheel > 90;
    braking_ += frame.brake > 0.5F;
    full_throttle_ += frame.throttle > 0.9F;
    no_input_ += wheel < 2 && frame.brake < 0.05F && frame.throttle < 0.05F;
    standing_ += frame.speed < 5;
}

std::optional<LapSignals> LapActivity::signals() const {
    constexpr std::uint32_t fewest = 60;
    if (samples_ < fewest) return std::nullopt;
    const auto share = [&](std::uint32_t count) {
        return static_cast<float>(count) / static_cast<float>(samples_);
    };
    return LapSignals{.samples = samples_,
                      .off_track_fraction = share(off_track_),
                      .drift_fraction = share(drifting_),
                      .brake_event_fraction = share(braking_),
                      .full_throttle_fraction = share(full_throttle_),
                      .no_input_fraction = share(no_input_),
                      .stationary_fraction = share(standing_),
                      .avg_speed_kmh = static_cast<float>(speed_sum_ / samples_)};
}

std::uint8_t LapActivity::pit_sectors() const { return std::popcount(sectors_) > 1 ? pit_sectors_ : 0; }

std::string text_of(const std::optional<LapSignals>& signals) {
    if (!signals) return "none";
    const LapSignals& s = *signals;
    return fmt::format(
        "samples={} off_track={:.2f} drift={:.2f} brake={:.2f} throttle={:.2f} no_input={:.2f} "
        "stationary={:.2f} speed={:.0f}",
        s.samples, s.off_track_fraction, s.drift_fraction, s.brake_event_fraction, s.full_throttle_fraction,
        s.no_input_fraction, s.stationary_fraction, s.avg_speed_kmh);
}

}
