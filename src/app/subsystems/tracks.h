/*
 * Holds track data that is filled at construction and constant afterwards.
 */
#pragma once
#include "app/subsystems/storage.h"
#include "tracks/track_data.h"

namespace app {

struct Tracks {
    Tracks(AppState& state, Storage& storage);

    const tracks::TrackData data;
};

}
