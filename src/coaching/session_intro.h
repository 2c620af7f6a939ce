#pragma once
#include "base/texts.h"
#include "coaching/queue/message_queue.h"
#include "settings/sections/coaching.h"
#include "telemetry/frame/session.h"

#include <cstdint>
#include <optional>
#include <string>

namespace coaching {

// At the start of driving the coach says once what help there will be in this session, and how the track is.
struct SessionIntro {
    enum class Outcome : std::uint8_t { queued, already_done, coaching_off, nothing_to_do };

    Outcome offer(const settings::CoachingConfig& config, MessageQueue& queue,
                  const telemetry::SessionContext& session, double now);

    std::optional<double> done_at;  // on the loop's clock
};

// For the engineer's personal greeting: "It has been 5 days."
[[nodiscard]] std::string tev_days_phrase(const Texts& texts, std::uint64_t days);
[[nodiscard]] std::string tev_new_track_phrase(const Texts& texts, const std::string& track);

}
