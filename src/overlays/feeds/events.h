#pragma once
#include "overlays/feeds/moment.h"
#include "overlays/feeds/race_watch.h"
#include "telemetry/reader/spectator.h"

#include <tuple>

// What happens in the race, and what the game's camera shows of it.
namespace overlays {

enum class RaceEventKind : std::uint8_t {
    flag,
    session,
    penalty,
    incident,
    lap,
    session_best,
    personal_best,
    pit_entry,
    pit_exit,
    overtake,
    battle,
    stopped,
    unknown
};
constexpr auto description(Of<RaceEventKind>) {
    return enumeration("RaceEventKind", "flag", "session", "penalty", "incident", "lap", "session_best",
                       "personal_best", "pit_entry", "pit_exit", "overtake", "battle", "stopped", "unknown");
}

struct RaceEvent {
    std::uint64_t id = 0;
    RaceEventKind event_type = RaceEventKind::unknown;
    std::string timestamp, priority;
    std::optional<std::string> driver1, driver2, detail;
    std::int32_t car_index = 0;
};
constexpr auto description(Of<RaceEvent>) {
    using R = RaceEvent;
    return record("RaceEvent", field<&R::id>(), field<&R::event_type>(), field<&R::timestamp>(),
                  field<&R::priority>(), field<&R::driver1>(), field<&R::driver2>(), field<&R::detail>(),
                  field<&R::car_index>());
}

struct CameraStateData {
    std::int32_t focused_car_index = -1;
    std::string active_camera_set, active_camera, current_hud_page;
    std::vector<std::string> hud_pages;
    std::vector<telemetry::CameraSetData> camera_sets;
    bool is_replay_playing = false;
    std::optional<float> replay_session_time_ms, replay_remaining_ms;
    std::optional<std::int32_t> session_index;
    std::string session_type;
    bool camera_control_available = false;
    std::optional<telemetry::ReplayWindow> replay_window;
};
constexpr auto description(Of<CameraStateData>) {
    using R = CameraStateData;
    return record("CameraStateData", field<&R::focused_car_index>(), field<&R::active_camera_set>(),
                  field<&R::active_camera>(), field<&R::current_hud_page>(), field<&R::hud_pages>(),
                  field<&R::camera_sets>(), field<&R::is_replay_playing>(),
                  field<&R::replay_session_time_ms>(), field<&R::replay_remaining_ms>(),
                  field<&R::session_index>(), field<&R::session_type>(),
                  field<&R::camera_control_available>(), field<&R::replay_window>());
}

[[nodiscard]] RaceEvent race_event_from_broadcast(const telemetry::BroadcastEvent& event, std::uint64_t id);
[[nodiscard]] CameraStateData camera_state(const telemetry::SpectatorState& state,
                                           const telemetry::SessionContext& session);

class RaceEvents {
public:
    void step(const Moment& now, const std::vector<StoppedCars::Stop>& stops, const StoppedCars& stopped);
    // What the game still lists of the last session is no news in this one.
    void new_session() { events_.clear(); }
    // Newest first
    [[nodiscard]] std::optional<std::vector<RaceEvent>> since(Instant from) const;
    // For the cameras: what the game reports, and who has stopped on the track, of whom it may say nothing.
    [[nodiscard]] std::optional<std::vector<telemetry::BroadcastEvent>> for_cameras(const Moment& now) const;

private:
    using Mark = std::tuple<telemetry::BroadcastEventType, std::int32_t, std::int32_t>;  // kind, time, car

    struct Listed {
        Instant at;
        RaceEvent event;
        std::optional<std::int32_t> passed;    // car
        std::optional<float> stopped_at = {};  // ms of the session, if the game has told no crash
    };

    void forget_who_drives_on(const StoppedCars& stopped, Instant now);
    void forget_passes_of(std::int32_t car, Instant now);

    std::set<Mark> listed_;  // by the last frame that had any: the games' list rolls
    std::deque<Listed> events_;
    std::uint64_t count_ = 0;
};

}
