#pragma once
#include "broadcast/commentary/items.h"
#include "overlays/feed_table.h"
#include "telemetry/frame/session_codes.h"

namespace commentary {

// What the booth can know of one tick. It looks into the tick's own records and lives no longer than they do.
struct RaceFacts {
    const telemetry::TelemetryData& frame;
    const overlays::Field& field;
    const overlays::Memory& memory;
    Instant at;
    names::GameKind game;
    double since_connected;  // s

    // All absent: the game has fallen silent, although it still lists its cars for a while.
    std::optional<SessionKind> session;
    std::optional<EventTime> clock;  // that calls are timed by; it runs on evenly
    std::optional<float> session_age_ms;
    std::uint32_t session_number = 0;                       // of telemetry::DriveEvents
    std::optional<std::uint8_t> phase;                      // telemetry::session_phase
    std::optional<bool> result_is_final;                    // none: the game does not tell
    std::string_view track;                                 // as the game calls it; empty until it does
    std::uint8_t safety_car = telemetry::safety_car::none;  // the game's, else the stewards' virtual one

    bool replay_is_playing = false;
    std::optional<std::pair<float, float>> replay_times;  // replay's session time and time left, ms

    [[nodiscard]] bool is_race() const { return session == SessionKind::race; }
    [[nodiscard]] bool is_neutralized() const { return safety_car != telemetry::safety_car::none; }
    [[nodiscard]] const overlays::Car* on_camera() const { return field.focused(); }
    [[nodiscard]] std::optional<TrackPosition> place_on_lap(const overlays::Car& car) const;
};

[[nodiscard]] RaceFacts race_facts(const overlays::Moment& now, const overlays::Memory& memory);

// None for the driver's own car, which only has one for those who watch.
[[nodiscard]] std::optional<std::uint16_t> car_index(const overlays::Car& car);
[[nodiscard]] const overlays::Car* find_car(const overlays::Field& field, std::uint16_t index);
[[nodiscard]] CarEntry car_entry(const overlays::Car& car);
// None without a place, too
[[nodiscard]] std::optional<GridEntry> grid_entry(const overlays::Car& car);
[[nodiscard]] CarList car_list(const overlays::Field& field);
[[nodiscard]] WeatherRecord weather_record_from_session(const telemetry::SessionContext& session);

}
