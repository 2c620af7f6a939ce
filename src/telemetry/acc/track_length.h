#pragma once
#include "telemetry/acc/pages.h"

#include <cstdint>
#include <string>

namespace telemetry::acc {

// The game does not always say how long its track is.
class TrackLength {
public:
    // `broadcast`: what the broadcasting connection says, or 0.
    float metres(const Page& statics, std::int32_t broadcast);

private:
    std::string logged_;
};

}
