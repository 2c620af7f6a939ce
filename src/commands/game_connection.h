#pragma once
#include "base/result.h"
#include "settings/settings_store.h"
#include "telemetry/game_connection.h"

#include <functional>
#include <string_view>

namespace commands {

// What it takes to change the simulator that the program reads.
struct GameSwitch {
    using Connect = std::function<tl::expected<telemetry::ActiveReader, telemetry::TelemetryError>(
        names::GameKind game, const telemetry::ReaderOptions& options)>;

    telemetry::GameConnection& connection;
    settings::SettingsStore& settings;
    Connect connect;
    std::function<void()> selected = [] {};  // another game than before: what else goes by the selection
};

// Selects the game and connects to it, which may take seconds. When it does not answer, the selection stays
// and the loop goes on trying.
Result<> switch_game(const GameSwitch& parts, std::string_view id);
// After the port or the password has changed. Does nothing while another game is connected.
Result<> reload_acc_broadcasting(const GameSwitch& parts);

}
