#pragma once
#include "base/record/describe.h"
#include "coaching/queue/age.h"

#include <cstdint>
#include <optional>

namespace coaching {

// How the driver feels, as the driving step reads it.
enum class MentalState : std::uint8_t { calm, flow, pressing, hesitant, tilt };
constexpr auto description(Of<MentalState>) {
    return enumeration("MentalState", "calm", "flow", "pressing", "hesitant", "tilt");
}

// How wet the surface is. Damp forbids comparisons with other laps, wet and flooded more and more of the
// rest.
enum class TrackSurface : std::uint8_t { dry, damp, wet, flooded };

// Why the coach speaks less, or of other things, for a while. The loop and the driving step report what they
// see on every tick; only a change has an effect.
struct Modes {
    void set_state_of_mind(MentalState state);
    void set_tire_wear(double percent);

    // Answers the surface when it has just been taken to have changed. The first report of a session counts
    // at once, a later one after ten seconds.
    std::optional<TrackSurface> set_conditions_mode(TrackSurface surface, double now);
    // After the wet, laps are compared again once a clean one comes near the reference. True: this was it.
    bool check_post_wet_release(double lap_s, bool clean, std::optional<double> reference_s);

    MentalState state_of_mind = MentalState::calm;
    double mind_factor = 1, tire_factor = 1;  // of the cooldowns
    std::optional<TrackSurface> surface;
    std::optional<TrackSurface> reported_surface;  // not yet taken
    double reported_since = never;
    bool post_wet_hold = false;
};

}
