#pragma once
#include "telemetry/frame/session.h"

#include <string_view>

namespace telemetry {

// Tell, once in a run of the program, whether fields that few games fill have come to life.
void probe_log_tyre_dirt(std::string_view game, const Wheels& dirt);
void probe_log_tyres_out(std::string_view game, std::int32_t count);

}
