#pragma once
#include "telemetry/reader/spectator.h"

namespace broadcast {

struct SetFocusRequest {
    std::uint16_t car_index = 0;
    std::optional<std::string> camera_set, camera;  // both, or the camera stays
};
constexpr auto description(Of<SetFocusRequest>) {
    using R = SetFocusRequest;
    return record("SetFocusRequest", field<&R::car_index>(required), field<&R::camera_set>(),
                  field<&R::camera>());
}

struct SetCameraRequest {
    std::string camera_set, camera;
};
constexpr auto description(Of<SetCameraRequest>) {
    using R = SetCameraRequest;
    return record("SetCameraRequest", field<&R::camera_set>(required), field<&R::camera>(required));
}

struct HudPageRequest {
    std::string hud_page;
};
constexpr auto description(Of<HudPageRequest>) {
    return record("HudPageRequest", field<&HudPageRequest::hud_page>(required));
}

struct ReplayRequest {
    float start_session_time = 0, duration_ms = 0;
    std::optional<std::int32_t> event_time_ms;
    std::int32_t initial_car_index = -1;
    std::string initial_camera_set, initial_camera;
};
constexpr auto description(Of<ReplayRequest>) {
    using R = ReplayRequest;
    return record("ReplayRequest", field<&R::start_session_time>(required), field<&R::duration_ms>(required),
                  field<&R::event_time_ms>(), field<&R::initial_car_index>(), field<&R::initial_camera_set>(),
                  field<&R::initial_camera>());
}

// From a page whose automatic director is on, or where somebody has picked a car.
struct DirectorRequest {
    std::string page;         // the name that it has given itself
    bool takes_over = false;  // else it only goes on
};
constexpr auto description(Of<DirectorRequest>) {
    using R = DirectorRequest;
    return record("DirectorRequest", field<&R::page>(required), field<&R::takes_over>());
}

struct DirectorResponse {
    std::string page;  // that directs; empty: none
};
constexpr auto description(Of<DirectorResponse>) {
    return record("DirectorResponse", field<&DirectorResponse::page>());
}

struct CameraApiResponse {
    bool success = false;  // the command is queued; what the game makes of it stands in the log
    std::string message;
    std::optional<std::string> error;  // a code
    std::optional<telemetry::ReplayWindow> window;
};
constexpr auto description(Of<CameraApiResponse>) {
    using R = CameraApiResponse;
    return record("CameraApiResponse", field<&R::success>(), field<&R::message>(),
                  field<&R::error>(only_if_present), field<&R::window>(only_if_present));
}

}
