#pragma once
#include "overlays/feeds/moment.h"

// The session's clock, weather and flags.
namespace overlays {

struct WeatherData {
    std::optional<std::uint8_t> ambient_temp, track_temp;
    std::optional<float> rain_level, wetness, clouds, wind_speed, wind_direction;
    std::optional<std::int32_t> rain_intensity, rain_in_10min, rain_in_30min, track_grip;
};
constexpr auto description(Of<WeatherData>) {
    using R = WeatherData;
    return record("WeatherData", field<&R::ambient_temp>(), field<&R::track_temp>(), field<&R::rain_level>(),
                  field<&R::wetness>(), field<&R::clouds>(), field<&R::wind_speed>(),
                  field<&R::wind_direction>(), field<&R::rain_intensity>(), field<&R::rain_in_10min>(),
                  field<&R::rain_in_30min>(), field<&R::track_grip>());
}

struct EnduranceTimerData {
    std::string elapsed, remaining;
    std::int32_t lap_number = 0;
    std::optional<std::int32_t> total_laps;
};
constexpr auto description(Of<EnduranceTimerData>) {
    using R = EnduranceTimerData;
    return record("EnduranceTimerData", field<&R::elapsed>(), field<&R::remaining>(), field<&R::lap_number>(),
                  field<&R::total_laps>());
}

struct RaceProgressData {
    std::optional<float> elapsed_ms, remaining_ms;
    std::int32_t leader_lap = 0;
    std::optional<std::int32_t> total_laps;
    std::optional<float> fraction;
    std::optional<std::int32_t> laps_to_begin;
    bool is_over = false;       // the winner is home
    std::uint32_t session = 0;  // as the tower has it, also while nobody has a place
};
constexpr auto description(Of<RaceProgressData>) {
    using R = RaceProgressData;
    return record("RaceProgressData", field<&R::elapsed_ms>(), field<&R::remaining_ms>(),
                  field<&R::leader_lap>(), field<&R::total_laps>(), field<&R::fraction>(),
                  field<&R::laps_to_begin>(), field<&R::is_over>(), field<&R::session>());
}

struct FlagStatusData {
    std::optional<std::uint8_t> flag, safety_car;
    std::optional<bool> global_yellow;
};
constexpr auto description(Of<FlagStatusData>) {
    using R = FlagStatusData;
    return record("FlagStatusData", field<&R::flag>(), field<&R::safety_car>(), field<&R::global_yellow>());
}

// That the leader of a race still has before him: 0 on his last one, which ends it for everybody. None: it is
// not known, or there is no race.
[[nodiscard]] std::optional<std::int32_t> laps_to_begin(const Field& field,
                                                        const telemetry::SessionContext& session);

[[nodiscard]] std::optional<WeatherData> weather(const Moment& now);
[[nodiscard]] std::optional<EnduranceTimerData> endurance_timer(const Moment& now);
[[nodiscard]] std::optional<RaceProgressData> race_progress(const Moment& now);
[[nodiscard]] std::optional<FlagStatusData> flag_status(const Moment& now);

}
