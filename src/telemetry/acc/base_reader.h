/*
 * Keeps the options, the clock and one broadcasting link for derived readers, and offers a camera
 * on that link as the spectator controls.
 */
#pragma once
#include "telemetry/acc/camera.h"
#include "telemetry/reader/telemetry_reader.h"

namespace telemetry::acc {

// What driving and watching have in common: the broadcasting connection.
class BaseReader : public TelemetryReader {
public:
    [[nodiscard]] std::string_view game_name() const final { return "Assetto Corsa Competizione"; }
    [[nodiscard]] SpectatorControls* spectator() final { return &camera_; }

protected:
    BaseReader(const ReaderOptions& options, const Clock& clock)
        : options_(options), clock_(clock), link_(options, clock), camera_(link_) {}

    const ReaderOptions options_;
    const Clock& clock_;
    broadcasting::Link link_;

private:
    // Built from `link_`, which therefore has to be declared above it.
    Camera camera_;
};

}
