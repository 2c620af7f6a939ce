/*
 * Picks the reader for a game, connects it and turns its answers into usable frames or none. A
 * failure is not passed on to the caller: note_failure sorts it into the state of ActiveReader, as
 * a lost game, a menu context or a line in the log. A frame that does arrive is checked for its
 * place on the track, then cleaned of impossible figures.
 */
#include "telemetry/reader/active_reader.h"

#include "base/log.h"
#include "base/row_for.h"
#include "telemetry/ac/reader.h"
#include "telemetry/ac_evo/reader.h"
#include "telemetry/acc/reader.h"
#include "telemetry/ams2/reader.h"
#include "telemetry/f1/reader.h"
#include "telemetry/forza/reader.h"
#include "telemetry/iracing/reader.h"
#include "telemetry/lmu/reader.h"
#include "telemetry/raceroom/reader.h"
#include "telemetry/reader/possible.h"

#include <array>

namespace telemetry {
namespace {

using Kind = TelemetryError::Kind;
constexpr LogTarget target{"corvex_lumora_lib::telemetry"};

// The entries carry no key, so their order alone ties them to the games: it has to follow
// names::GameKind.
constexpr std::array readers{
    acc::make_reader,     ac::make_reader, ac_evo::make_reader, raceroom::make_reader, lmu::make_reader,
    iracing::make_reader, f1::make_reader, ams2::make_reader,   forza::make_reader,
};

// Errors repeat 30 times a second, for as long as the game is away.
void log_now_and_then(ActiveReader& active, Instant now, const std::string& text) {
    // One time serves all messages, so a different one within 5 s of the last is dropped too.
    if (now - active.last_error_log_at < std::chrono::seconds(5)) return;
    target.info("{}", text);
    active.last_error_log_at = now;
}

void note_failure(ActiveReader& active, const TelemetryError& error, Instant now) {
    // Set anew by each failure, so that an answer from the menus takes it back.
    active.has_lost_game = error.kind == Kind::GameNotRunning || error.kind == Kind::ConnectionStale;
    switch (error.kind) {
        case Kind::NoData:
        case Kind::NoNewData: return;
        case Kind::GameInMenus:
            // A context without car or track does not replace a fuller one from before.
            if (error.menu && !error.menu->car.empty() && !error.menu->track.empty())
                active.menu_context = error.menu;
            return;
        case Kind::GameNotRunning:
        case Kind::ConnectionStale: return log_now_and_then(active, now, "Telemetry connection lost");
        case Kind::ConnectionFailed:
            return log_now_and_then(active, now, "Telemetry connection failed - will trigger reconnection");
        default: return log_now_and_then(active, now, "Telemetry read error: " + error.text());
    }
}

}

tl::expected<ActiveReader, TelemetryError> create_telemetry_reader(names::GameKind game,
                                                                   const ReaderOptions& options,
                                                                   const Clock& clock) {
    std::unique_ptr<TelemetryReader> reader = row_for(readers, game)(options, clock);
    if (auto connected = reader->connect(); !connected) return tl::unexpected(std::move(connected).error());
    target.info("Connected to {}", reader->game_name());
    // Starting at the present time keeps the log quiet for the first 5 s after connecting.
    return ActiveReader{.reader = std::move(reader), .game = game, .last_error_log_at = clock.now()};
}

std::optional<TelemetryData> telemetry_read_frame(ActiveReader& active, Instant now) {
    auto frame = active.reader->read_frame();
    if (!frame) {
        note_failure(active, frame.error(), now);
        return std::nullopt;
    }
    if (!is_on_a_track(*frame)) {
        log_now_and_then(active, now,
                         fmt::format("Telemetry frame dropped: {} m into the lap", frame->distance));
        return std::nullopt;
    }
    drop_impossible(*frame);
    // A usable frame means that the driver has left the menus, so their context no longer holds.
    active.menu_context.reset();
    return std::move(*frame);
}

}
