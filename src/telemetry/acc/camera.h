#pragma once
#include "telemetry/acc/broadcasting/link.h"
#include "telemetry/reader/spectator.h"

namespace telemetry::acc {

// The game's cameras, head-up display and replay, steered through its broadcasting connection.
class Camera final : public SpectatorControls {
public:
    explicit Camera(const broadcasting::Link& link) : link_(link) {}

    [[nodiscard]] SpectatorState spectator_state() const override;
    Done set_camera_focus(std::uint16_t car_index) override;
    Done focus_car_with_camera(std::uint16_t car_index, const std::string& set,
                               const std::string& camera) override;
    Done set_camera(const std::string& set, const std::string& camera) override;
    Done request_instant_replay(const InstantReplay& replay) override;
    Done set_hud_page(const std::string& page) override;

private:
    // What the client is told to do, or why it could not: "<failure>: <reason>".
    template <class Command>
    Done tell(std::string_view failure, Command command);
    const broadcasting::Link& link_;
};

}
