#include "telemetry/acc/track_length.h"

#include "names/track_identity.h"
#include "telemetry/acc/log_target.h"

namespace telemetry::acc {
namespace {

struct Length {
    float metres;
    std::string_view source;
};

Length length_of(float published, const std::string& track, std::int32_t broadcast) {
    constexpr float shortest = 100, usual = 5793;
    if (published > shortest) return {published, "shared_memory"};
    if (const auto known = names::resolve_track_alias(track).known_length(); known > shortest)
        return {*known, "section_data"};
    if (broadcast > 100) return {static_cast<float>(broadcast), "broadcasting"};
    return {usual, "fallback_constant"};
}

}

float TrackLength::metres(const Page& statics, std::int32_t broadcast) {
    const std::string track = statics[statics::track];
    const Length length = length_of(statics[statics::track_length], track, broadcast);
    std::string line =
        fmt::format("[TRACK] length {}m for '{}' from {}", length.metres, track, length.source);
    if (line != logged_) {
        target.info("{}", line);
        logged_ = std::move(line);
    }
    return length.metres;
}

}
