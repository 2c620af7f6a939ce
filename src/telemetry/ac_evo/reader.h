/*
 * Declares the factory through which callers get this game's reader, which they then own.
 */
#pragma once
#include "base/clock.h"
#include "telemetry/reader/reader_options.h"
#include "telemetry/reader/telemetry_reader.h"

#include <memory>

namespace telemetry::ac_evo {

[[nodiscard]] std::unique_ptr<TelemetryReader> make_reader(const ReaderOptions& options, const Clock& clock);

}
