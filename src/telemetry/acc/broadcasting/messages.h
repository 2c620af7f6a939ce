#pragma once
#include "base/result.h"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// The game's broadcasting protocol, version 4: one message a datagram, its type in the first byte.
namespace telemetry::acc::broadcasting {

enum class MessageType : std::uint8_t {
    RegistrationResult = 1,
    RealtimeUpdate,
    RealtimeCarUpdate,
    EntryList,
    TrackData,
    EntryListCar,
    BroadcastingEvent
};
inline constexpr std::size_t message_types = 8;  // with 0, which is none

enum class Location : std::uint8_t { none, on_track, pit_lane, pit_entry, pit_exit };
enum class EventType : std::uint8_t {
    none,
    green_flag,
    session_over,
    penalty,
    accident,
    lap_completed,
    best_session_lap,
    best_personal_lap
};

// A lap or sector without a time has the largest number, a lap beyond any limit.
[[nodiscard]] constexpr bool is_lap_time(std::int32_t ms) { return ms > 0 && ms < 1'200'000; }
[[nodiscard]] constexpr std::optional<std::int32_t> lap_time(std::int32_t ms) {
    return is_lap_time(ms) ? std::optional(ms) : std::nullopt;
}

// From the session's clock, which is a fraction of them
[[nodiscard]] std::int32_t session_milliseconds(float session_time);

struct LapRecord {
    std::int32_t time_ms = 0;
    std::uint16_t car_index = 0, driver_index = 0;
    std::vector<std::int32_t> splits;  // ms
    bool valid = false, out_lap = false, in_lap = false;
};

struct RegistrationResult {
    std::int32_t connection_id = -1;
    bool success = false, read_only = false;
    std::string error;
};

struct RealtimeUpdate {
    std::uint16_t event_index = 0, session_index = 0;
    std::uint8_t session_type = 0, session_phase = 0;
    float session_time = 0;      // ms since the session started
    float session_end_time = 0;  // ms until it ends
    std::int32_t focused_car_index = -1;
    std::string active_camera_set, active_camera, current_hud_page;
    bool is_replay_playing = false;
    float replay_session_time = 0, replay_remaining_time = 0;  // ms
    float time_of_day = 0;                                     // ms since midnight
    std::uint8_t ambient_temp = 0, track_temp = 0;             // °C
    std::uint8_t clouds = 0, rain_level = 0, wetness = 0;      // tenths
    LapRecord best_session_lap;
};

// The same session from its beginning, as when the host restarts a race. By its clock, which may step back a
// little in between.
[[nodiscard]] constexpr bool has_begun_anew(float session_time_before, float session_time) {
    constexpr float jitter_ms = 1000;
    return session_time < session_time_before - jitter_ms;
}

struct RealtimeCarUpdate {
    std::uint16_t car_index = 0, driver_index = 0;
    std::uint8_t driver_count = 0;
    std::int32_t gear = 0;  // -1 reverse, 0 neutral
    float world_x = 0, world_y = 0, yaw = 0;
    Location location = Location::none;
    std::uint16_t speed = 0;                                           // km/h
    std::uint16_t position = 0, cup_position = 0, track_position = 0;  // from 1; 0 when there is none
    float spline_position = 0;                                         // fraction of the lap
    std::uint16_t laps = 0;                                            // completed
    std::int32_t delta = 0;                                            // ms to the car's best lap
    LapRecord best_session_lap, last_lap, current_lap;
};

struct EntryList {
    std::int32_t connection_id = 0;
    std::uint16_t car_count = 0;
};

struct CameraSet {
    std::string name;
    std::vector<std::string> cameras;
};
struct TrackData {
    std::string name;
    std::int32_t id = 0, length = 0;  // m
    std::vector<CameraSet> camera_sets;
    std::vector<std::string> hud_pages;
};

struct Driver {
    std::string first_name, last_name, short_name;
    std::uint8_t category = 0;
    std::uint16_t nationality = 0;

    [[nodiscard]] std::string full_name() const;
};
struct EntryListCar {
    std::uint16_t car_index = 0;
    std::uint8_t car_model = 0;
    std::string team_name;
    std::int32_t race_number = 0;
    std::uint8_t cup_category = 0, current_driver = 0;
    std::uint16_t nationality = 0;
    std::vector<Driver> drivers;

    // The given one, or the first when there are not so many; null for an empty car.
    [[nodiscard]] const Driver* driver(std::size_t index) const;
};

struct BroadcastingEvent {
    EventType type = EventType::none;
    std::string message;
    std::int32_t time = 0;  // ms
    std::int32_t car_index = -1;
};

// The message ended before it was complete. `field` names where in it that was, if that is of interest.
struct CutOff {
    std::string_view field;
    std::size_t position = 0;  // of the field, after the type
};
template <class Message>
using Parsed = tl::expected<Message, CutOff>;

// `body` is what follows the type.
template <class Message>
[[nodiscard]] Parsed<Message> parse(std::span<const std::byte> body);

// What the game is sent. Fails for a text that is too long for the protocol.
using Datagram = std::string;  // bytes
struct Registration {
    Datagram datagram;
    std::size_t password_begin = 0, password_end = 0;  // where it stands: it must not be logged
};
inline constexpr std::uint8_t protocol_version = 4;
inline constexpr std::int32_t update_interval_ms = 100;

[[nodiscard]] Result<Registration> registration(std::string_view password);
[[nodiscard]] Datagram unregistration(std::int32_t connection);
[[nodiscard]] Datagram entry_list_request(std::int32_t connection);
[[nodiscard]] Datagram track_data_request(std::int32_t connection);
[[nodiscard]] Result<Datagram> hud_page_request(std::int32_t connection, std::string_view page);
// The camera changes only when both its texts are given.
[[nodiscard]] Result<Datagram> focus_change(std::int32_t connection, std::optional<std::uint16_t> car,
                                            std::string_view camera_set, std::string_view camera);
[[nodiscard]] Datagram instant_replay_request(std::int32_t connection, float start_ms, float duration_ms);

}
