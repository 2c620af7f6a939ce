/*
 * Declares the stream server after the pages, race control, camera and commentary endpoints that
 * are handed to it, so they are built before it and destroyed after it.
 */
#pragma once
#include "app/state.h"
#include "broadcast/camera/camera_control.h"
#include "broadcast/commentary/endpoints.h"
#include "broadcast/race_control/endpoints.h"
#include "broadcast/server/stream_server.h"

#include <thread>

namespace app {

struct Account;
struct Commentary;
struct Game;
struct Overlays;
struct Tracks;

// The stream server and what it serves. It listens in the broadcast edition only.
struct Broadcast {
    Broadcast(AppState& state, settings::SettingsStore& settings, const Account& account,
              const Tracks& tracks, Game& game, Overlays& overlays, Commentary& commentary,
              const Texts& texts);

    broadcast::Pages pages;
    broadcast::RaceControl race_control;
    broadcast::CameraControl camera;
    commentary::Endpoints commentary_pages;
    broadcast::StreamServer server;
    // Last, so that its thread is stopped and joined before the server it calls goes.
    std::jthread port_watch;
};

}
