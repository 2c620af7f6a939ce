#pragma once
#include "coaching/levels.h"
#include "names/track_identity.h"
#include "telemetry/frame_tick.h"

#include <cstdint>

namespace driving {

struct CornerPass;
struct SectorEnd;
struct LapResult;

// What every part of the driving step knows of the moment. Made once a tick.
struct Tick {
    const telemetry::FrameTick& loop;
    const telemetry::TelemetryData& frame;
    const settings::CoachingConfig& coaching;
    const TrackIdentity& track;
    telemetry::SessionOpponents standings;  // of the frame, in the order of the race and with every gap

    names::GameKind game = names::GameKind::ACC;  // that the user has chosen, else the connected one
    telemetry::LapPhase phase = telemetry::LapPhase::PreSession;
    Instant at;
    // Seconds, on the clock that lines and cooldowns go by; it starts again with each connection.
    double now = 0;
    std::uint32_t number = 0;  // of the step's own ticks
    int throttle_level = 1;    // how much less a slow computer has to do; 1: nothing is left out
    coaching::Tier tier = coaching::Tier::balanced;

    // What many gates ask
    bool race = false, qualifying = false, wet = false;
    bool in_pits = false;           // in the box or the lane
    bool close_battle = false;      // somebody is less than 0.4 s away
    bool analysis_enabled = false;  // on a flying lap, and the coach may speak

    // What has just happened, for the analyses that run on it
    const CornerPass* corner = nullptr;
    const SectorEnd* sector = nullptr;
    const LapResult* lap = nullptr;

    [[nodiscard]] double cooldown_factor() const { return coaching::cooldown_factor(tier); }
};

}
