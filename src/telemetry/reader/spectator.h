#pragma once
#include "base/record/describe.h"
#include "telemetry/reader/telemetry_error.h"

#include <tl/expected.hpp>

#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace telemetry {

struct CameraSetData {
    std::string name;
    std::vector<std::string> cameras;
};
constexpr auto description(Of<CameraSetData>) {
    return record("CameraSetData", field<&CameraSetData::name>(), field<&CameraSetData::cameras>());
}

struct ReplayWindow {
    float lower = 0, upper = 0;  // session time, ms
};
constexpr auto description(Of<ReplayWindow>) {
    return record("ReplayWindow", field<&ReplayWindow::lower>(), field<&ReplayWindow::upper>());
}

struct InstantReplay {
    float start_session_time_ms = 0, duration_ms = 0;
    std::int32_t initial_car_index = 0;
    std::string initial_camera_set, initial_camera;
};

// What a game that can be watched says about its picture.
struct SpectatorState {
    bool camera_control_available = false;
    std::vector<CameraSetData> camera_sets;
    std::vector<std::string> hud_pages;
    std::optional<std::uint16_t> focused_car_index;
    std::optional<std::string> active_camera_set, active_camera, current_hud_page;
    bool is_replay_playing = false;
    std::optional<std::pair<float, float>> replay_times;  // replay's session time and time left, ms
    std::optional<ReplayWindow> replay_window;
};

// Steering a game's cameras, head-up display and replay.
class SpectatorControls {
public:
    using Done = tl::expected<void, TelemetryError>;

    virtual ~SpectatorControls() = default;
    [[nodiscard]] virtual SpectatorState spectator_state() const = 0;
    virtual Done set_camera_focus(std::uint16_t car_index) = 0;
    virtual Done focus_car_with_camera(std::uint16_t car_index, const std::string& set,
                                       const std::string& camera) = 0;
    virtual Done set_camera(const std::string& set, const std::string& camera) = 0;
    virtual Done request_instant_replay(const InstantReplay& replay) = 0;
    virtual Done set_hud_page(const std::string& page) = 0;
};

}
