#pragma once
#include "coaching/queue/message_queue.h"
#include "settings/sections/coaching.h"
#include "telemetry/frame/session.h"

#include <cstdint>
#include <optional>

namespace coaching {

// At the start of driving the coach says once what help there will be in this session, and how the track is.
struct SessionIntro {
    enum class Outcome : std::uint8_t { queued, already_done, coaching_off, nothing_to_do };

    // `knows_track`: the driver has heard often enough what the coach does in a practice here.
    Outcome offer(const settings::CoachingConfig& config, MessageQueue& queue,
                  const telemetry::SessionContext& session, bool knows_track, double now);

    std::optional<double> done_at;  // on the loop's clock
    bool greeted = false;           // by the race engineer, who speaks first
};

}
