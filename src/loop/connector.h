#pragma once
#include "base/threads.h"
#include "telemetry/reader/active_reader.h"

#include <functional>
#include <future>
#include <optional>

namespace loop {

// Connects to a game on a thread of its own, since a simulator may be slow to answer, or never answer at all.
class Connector {
public:
    using Connected = tl::expected<telemetry::ActiveReader, telemetry::TelemetryError>;
    using Connect = std::function<Connected(names::GameKind game, const telemetry::ReaderOptions& options)>;

    Connector(BlockingPool& pool, Connect connect, std::chrono::milliseconds second = std::chrono::seconds(1))
        : pool_(pool), connect_(std::move(connect)), second_(second) {}

    // Waits at most ten seconds, and calls `still_waiting` once in each. An attempt that did not return by
    // then is left to itself; until it does return, every further one fails at once.
    Connected attempt(names::GameKind game, const telemetry::ReaderOptions& options,
                      const std::function<void()>& still_waiting);

    // Does not wait: the reader may have to, for what still runs on its other threads. The next attempt
    // begins behind it.
    void end(telemetry::ActiveReader connection);

private:
    BlockingPool& pool_;
    Connect connect_;
    std::chrono::milliseconds second_;
    std::optional<std::future<Result<Connected>>> running_;
    std::shared_future<Result<>> ended_;
};

}
