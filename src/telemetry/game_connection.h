#pragma once
#include "base/guarded.h"
#include "telemetry/reader/active_reader.h"

#include <atomic>
#include <functional>
#include <memory>
#include <optional>
#include <string>

namespace settings {
struct Config;
}

namespace telemetry {

// What the loop read last, for those who only want to look.
struct LastFrame {
    std::shared_ptr<const TelemetryData> frame;  // null before the first, and when the game is gone
    double session_seconds = 0;
    Instant at = {};
};

// What was driven last; it stays when the game is gone.
struct DrivenCombination {
    std::string track, car;
    std::optional<std::string> layout;

    bool operator==(const DrivenCombination&) const = default;
};

// The simulator that the program is connected to: shared by the loop, which reads it, and the commands that
// switch and steer it.
struct GameConnection {
    Guarded<std::optional<ActiveReader>> reader;  // none: no game
    // Held by whoever is replacing the reader. The loop holds it only for one attempt, and never waits for
    // it.
    Guarded<std::monostate> replacing;
    // By another program: what F1 and Forza send goes to one port, and only one program may take it.
    std::atomic<bool> is_port_taken = false;
    void note_attempt(std::optional<TelemetryError::Kind> refusal) {
        is_port_taken = refusal == TelemetryError::Kind::ParseError;  // nothing else has been read by then
    }
    Snapshot<LastFrame> last_frame;
    Snapshot<DrivenCombination> last_driven;
    Snapshot<std::optional<SpectatorState>> spectator_state;  // while the program watches a race
    std::atomic<double> session_seconds = 0;                  // the loop's clock, as of this tick
    std::shared_ptr<lmu::RestSide> lmu_rest;  // shared by the readers of that game, one by one
    // The loop calls it after every attempt to connect, with the reason when there is still no game. Whoever
    // has work to do for a game without its reader plugs in here; it must not wait.
    std::function<void(names::GameKind, const settings::Config&, std::optional<TelemetryError::Kind>)>
        after_attempt = [](auto&&...) {};
    std::shared_ptr<const platform::GameBlocks> game_blocks;

    [[nodiscard]] ReaderOptions options(const settings::TelemetryConfig& config) const {
        ReaderOptions options = reader_options(config);
        options.lmu_rest = lmu_rest;
        options.game_blocks = game_blocks;
        return options;
    }
};

}
