/*
 * Sets up the stream server and ties it to the rest of the program. Frames come in through the
 * stream step and overlay feeds through the overlay hooks, and both go out through the server.
 * Race control passes its penalties on to the commentary booth. The server is started only once
 * the window thread has its main window, and the broadcast edition then keeps a thread that looks
 * after the port.
 */
#include "app/subsystems/broadcast.h"

#include "app/app_context.h"
#include "app/subsystems/account.h"
#include "app/subsystems/commentary.h"
#include "app/subsystems/overlays.h"
#include "app/subsystems/tracks.h"
#include "base/log.h"
#include "base/threads.h"

namespace packed {
extern const shell::AssetSet served;
}

namespace app {
namespace {

broadcast::ServedFiles unpack_served_files(names::Edition edition) {
    broadcast::ServedFiles files;
    // Other editions get an empty set, without unpacking anything.
    if (edition != names::Edition::broadcast) return files;
    for (const shell::Asset& asset : packed::served.files) {
        if (auto content = shell::unpack(asset))
            files.emplace(asset.path, std::move(*content));
        else
            log_error("[OVERLAY SERVER] The program's copy of {} is damaged", asset.path);
    }
    return files;
}

}

Broadcast::Broadcast(AppState& state, settings::SettingsStore& settings, const Account& account,
                     const Tracks& tracks, Game& game, Overlays& overlays, Commentary& commentary,
                     const Texts& texts)
    : pages(unpack_served_files(state.edition), tracks.data.briefings, product_version,
            [&settings] { return settings.get()->ui.units == settings::DisplayUnits::imperial; }),
      race_control(account.service, settings, overlays.safety_car, state.clock,
                   state.folders.data / "virtual_safety_car.json"),
      camera(game.connection, state.clock, commentary.replays),
      commentary_pages(commentary.booth, texts, pages),
      server({state.edition, state.clock, settings, pages, race_control, camera, commentary_pages}) {
    state.modules.offer(race_control, server);
    // This hook and those below hold this or the booth by reference, so both must outlive the
    // steps and overlays that call them.
    state.steps.stream.frame = [this](const telemetry::FrameTick& tick) {
        server.send_frame(tick.game, tick.frame);
    };
    race_control.on_published = [&commentary](const auto& penalty) {
        commentary.booth.calls.penalty_published(penalty);
    };
    race_control.on_polled = [&commentary, &clock = state.clock](const auto& answer) {
        commentary.booth.calls.penalties_polled(answer, clock.now());
    };
    overlays.hooks.stream_listens = [this] { return server.has_listeners(); };
    overlays.hooks.stream = [this](std::string json) { server.send_feeds(std::move(json)); };
    overlays.hooks.safety_car_stopped = [this] { server.tell_safety_car_stopped(); };
    state.with_windows.emplace_back([this, edition = state.edition] {
        server.start_overlay_server();
        if (edition != names::Edition::broadcast) return;
        // Tries again every five seconds until it is told to stop, so a port that another program
        // held at the start can still be taken later.
        port_watch = start_thread("stream-port", [this](const std::stop_token& stop) {
            while (sleep_unless_stopped(stop, std::chrono::seconds(5))) server.listen_if_port_is_free();
        });
    });
}

}
