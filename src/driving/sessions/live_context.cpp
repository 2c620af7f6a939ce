/*
 * Compares each frame with the remembered track, layout, car and game, and tells when one has
 * changed. A frame without a known track changes none of them, so a loading screen forgets
 * nothing.
 */
#include "driving/sessions/live_context.h"

#include "base/text.h"

namespace driving {

bool is_known_car(std::string_view name) { return !name.empty() && name != "Unknown"; }

bool is_known_track(std::string_view name) {
    const std::string track = lower(trim(name));
    return !track.empty() && track != "unknown" && track != "loading";
}

bool LiveContext::step(const telemetry::TelemetryData& frame, names::GameKind current_game) {
    const bool car_known = is_known_car(frame.car);
    const bool same_track = frame.track == track_name && frame.track_layout == layout;
    // An unknown car, or none remembered yet, counts as no change; the first known one is then
    // taken over silently.
    const bool same_car = !car_known || car.empty() || frame.car == car;
    if (same_track && same_car && game == current_game) {
        if (car.empty() && car_known) car = frame.car;
        return false;
    }
    if (!is_known_track(frame.track)) return false;
    if (!same_track) track = frame.circuit();
    track_name = frame.track;
    layout = frame.track_layout;
    if (car_known) car = frame.car;
    game = current_game;
    return true;
}

}
