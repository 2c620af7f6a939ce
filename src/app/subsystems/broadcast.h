#pragma once
#include "app/state.h"
#include "broadcast/camera/camera_control.h"
#include "broadcast/race_control/endpoints.h"
#include "broadcast/server/stream_server.h"

namespace app {

struct Account;
struct Game;
struct Overlays;
struct Tracks;

// The stream server and what it serves. It listens in the broadcast edition only.
struct Broadcast {
    Broadcast(AppState& state, settings::SettingsStore& settings, const Account& account,
              const Tracks& tracks, Game& game, Overlays& overlays);

    broadcast::Pages pages;
    broadcast::RaceControl race_control;
    broadcast::CameraControl camera;
    broadcast::StreamServer server;
};

}
