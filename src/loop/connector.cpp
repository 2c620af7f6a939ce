/*
 * Runs connecting and disconnecting as pool tasks, so a slow simulator holds the caller for a
 * bounded time only. The two futures keep the order: one blocks a second attempt while the first
 * still runs, the other makes a new connection wait for the last disconnect.
 */
#include "loop/connector.h"

#include "base/log.h"

namespace loop {

using namespace std::chrono_literals;

namespace {

tl::unexpected<telemetry::TelemetryError> connection_failed(std::string why) {
    return tl::unexpected(
        telemetry::TelemetryError{telemetry::TelemetryError::Kind::ConnectionFailed, std::move(why)});
}

}

Connector::Connected Connector::attempt(names::GameKind game, const telemetry::ReaderOptions& options,
                                        const std::function<void()>& still_waiting) {
    if (running_ && running_->wait_for(0s) != std::future_status::ready)
        return connection_failed("the previous attempt has not returned yet");
    running_ = pool_.run("game-connect", [connect = connect_, game, options, ended = ended_] {
        // Waiting here spends the attempt's ten seconds, not the caller's thread without limit.
        if (ended.valid()) ended.wait();
        return connect(game, options);
    });
    for (int second = 0; running_->wait_for(second_) != std::future_status::ready; still_waiting()) {
        if (++second < 10) continue;
        log_info("[RECONNECT] Connection attempt timed out after 10s - will retry");
        // The future stays in place, which is how the next call knows that this attempt still
        // runs.
        return connection_failed("Connection timed out after 10s");
    }
    Result<Connected> result = running_->get();
    running_.reset();
    // This error is the task's own failure; a refused connection travels inside the result.
    if (!result) return connection_failed("Reconnect task panicked: " + result.error().text);
    return std::move(*result);
}

void Connector::end(telemetry::ActiveReader connection) {
    ended_ = pool_.run("game-disconnect", [reader = std::shared_ptr(std::move(connection.reader))]() mutable {
        reader->disconnect();
        reader.reset();
    });
}

}
