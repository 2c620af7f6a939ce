#pragma once
#include "broadcast/commentary/items.h"
#include "overlays/feed_table.h"

#include <span>

namespace commentary {

// What the booth can know of one tick. It looks into the tick's own records and lives no longer than they do.
struct RaceFacts {
    const overlays::Field& field;
    std::span<const telemetry::BroadcastEvent> events;
    Instant at;

    // A game that has just fallen silent still lists its cars for a while, but no session: none of these are
    // known then.
    std::optional<SessionKind> session;
    std::optional<std::int32_t> session_index;
    std::optional<EventTime> session_time;
    std::optional<std::uint8_t> phase;  // telemetry::session_phase
    bool result_is_final = false;
    WeatherRecord weather;

    std::string_view track;                  // as the game calls it; empty until it does
    std::optional<float> track_length;       // m
    std::optional<std::uint16_t> on_camera;  // a car of the field
    std::vector<std::uint16_t> stopped;      // cars that stand on track

    bool replay_is_playing = false;
    std::optional<std::pair<float, float>> replay_times;  // replay's session time and time left, ms

    [[nodiscard]] bool is_race() const { return session == SessionKind::race; }
};

[[nodiscard]] RaceFacts race_facts(const overlays::Moment& now, const overlays::Memory& memory);

// None for the driver's own car, which the games do not number.
[[nodiscard]] std::optional<std::uint16_t> number_of(const overlays::Car& car);
[[nodiscard]] CarList car_list(const overlays::Field& field);
[[nodiscard]] WeatherRecord weather_record_from_session(const telemetry::SessionContext& session);

}
