/*
 * Wires up the stream server and its collaborators for tests, with settings in a temporary folder
 * and a clock that moves by hand. Members are built from top to bottom and hold references to
 * earlier ones, so their order can't be changed freely; in reverse, the server goes first and the
 * log capture last. A test changes settings through configure, then starts the server itself.
 */
#pragma once
#include "account/service.h"
#include "base/log.h"
#include "broadcast/camera/camera_control.h"
#include "broadcast/commentary/endpoints.h"
#include "broadcast/race_control/endpoints.h"
#include "broadcast/server/stream_server.h"
#include "settings/temporary_settings.h"
#include "telemetry/game_connection.h"

namespace broadcast {

// The stream server with all that it serves, on a port of the system's choice. It has not been started.
struct Studio {
    explicit Studio(std::string_view service_address = "") : service(service_address) {
        configure([](auto& config) { config.port = 0; });
    }

    template <class Edit>
    void configure(Edit edit) {
        std::ignore = store->change([&](settings::Config& config) { edit(config.ui.overlay_server); });
    }
    // Comes from the running server and not from the settings, where the port stays 0 unless a
    // test sets one.
    [[nodiscard]] std::uint16_t port() const { return server.status().port; }

    LogCapture log;
    settings::TemporarySettings folder;
    ManualClock& clock = folder.clock;
    std::unique_ptr<settings::SettingsStore> store = folder.start();
    account::Service service;
    tracks::TrackBriefings briefings;
    Guarded<overlays::VirtualSafetyCar> safety_car;
    telemetry::GameConnection game;
    // The units are asked for through a callback, so a later change of the settings reaches the
    // pages.
    Pages pages{{{"/page.html", R"(<html data-units="metric">)"}}, briefings, "1.7.0", [this] {
                    return store->get()->ui.units == settings::DisplayUnits::imperial;
                }};
    const std::filesystem::path kept_safety_car = std::filesystem::path(folder.folder) / "safety_car.json";
    RaceControl race_control{service, *store, safety_car, clock, kept_safety_car};
    Guarded<ReplayTracker> replays;
    CameraControl camera{game, clock, replays};
    BlockingPool pool;
    voice::Voice voice{{.settings = [this] { return store->get(); }}};
    commentary::Booth booth{{clock, *store, briefings, voice, pool, {}, replays},
                            *commentary::Pools::read(),
                            *commentary::ColourLineChecks::read(),
                            1};
    Texts texts{1};
    commentary::Endpoints commentary{booth, texts, pages};
    StreamServer server{{names::Edition::broadcast, clock, *store, pages, race_control, camera, commentary}};
};

// Polls for up to 4000 × 5 ms = 20 seconds plus the time the condition itself takes. The condition
// is evaluated once more at the end, so it must bear being called again after it was true.
template <class Condition>
[[nodiscard]] bool comes_true(Condition condition) {
    for (int tries = 0; tries < 4000 && !condition(); ++tries)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    return condition();
}

}
