#include "telemetry/reader/active_reader.h"

#include "base/log.h"
#include "telemetry/ac/reader.h"
#include "telemetry/ac_evo/reader.h"
#include "telemetry/acc/reader.h"
#include "telemetry/ams2/reader.h"
#include "telemetry/f1/reader.h"
#include "telemetry/forza/reader.h"
#include "telemetry/iracing/reader.h"
#include "telemetry/lmu/reader.h"
#include "telemetry/raceroom/reader.h"

#include <algorithm>
#include <cmath>

namespace telemetry {
namespace {

using Kind = TelemetryError::Kind;
constexpr LogTarget target{"corvex_lumora_lib::telemetry"};

// One row a game that has a reader.
struct ReaderOfGame {
    names::GameKind game;
    std::unique_ptr<TelemetryReader> (*make)(const ReaderOptions& options, const Clock& clock);
};
constexpr std::array readers{
    ReaderOfGame{names::GameKind::ACC, acc::make_reader},
    ReaderOfGame{names::GameKind::AC, ac::make_reader},
    ReaderOfGame{names::GameKind::ACEvo, ac_evo::make_reader},
    ReaderOfGame{names::GameKind::F1, f1::make_reader},
    ReaderOfGame{names::GameKind::AMS2, ams2::make_reader},
    ReaderOfGame{names::GameKind::Forza, forza::make_reader},
    ReaderOfGame{names::GameKind::RaceRoom, raceroom::make_reader},
    ReaderOfGame{names::GameKind::IRacing, iracing::make_reader},
    ReaderOfGame{names::GameKind::LMU, lmu::make_reader},
};

void drop_impossible(std::optional<Vec3>& position) {
    constexpr float farthest = 100'000;
    if (!position) return;
    // Written so that NaN fails it too
    const bool possible =
        std::ranges::all_of(*position, [](float part) { return std::fabs(part) <= farthest; });
    if (!possible) position.reset();
}

// Errors repeat 30 times a second, for as long as the game is away.
void log_now_and_then(ActiveReader& active, Instant now, const std::string& text) {
    if (now - active.last_error_log_at < std::chrono::seconds(5)) return;
    target.info("{}", text);
    active.last_error_log_at = now;
}

void note_failure(ActiveReader& active, const TelemetryError& error, Instant now) {
    switch (error.kind) {
        case Kind::NoData:
        case Kind::NoNewData: return;
        case Kind::GameInMenus:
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
    const auto row = std::ranges::find(readers, game, &ReaderOfGame::game);
    if (row == readers.end())
        return tl::unexpected(TelemetryError{Kind::FeatureNotSupported,
                                             fmt::format("reading {}", names::game(game).display_name)});
    std::unique_ptr<TelemetryReader> reader = row->make(options, clock);
    if (auto connected = reader->connect(); !connected) return tl::unexpected(std::move(connected).error());
    target.info("Connected to {}", reader->game_name());
    return ActiveReader{.reader = std::move(reader), .game = game, .last_error_log_at = clock.now()};
}

std::optional<TelemetryData> telemetry_read_frame(ActiveReader& active, Instant now) {
    auto frame = active.reader->read_frame();
    if (!frame) {
        note_failure(active, frame.error(), now);
        return std::nullopt;
    }
    drop_impossible(frame->player_world_position);
    for (OpponentData& opponent : frame->opponents.opponents) drop_impossible(opponent.world_position);
    active.menu_context.reset();
    return std::move(*frame);
}

}
