#pragma once
#include "app/state.h"
#include "settings/settings_store.h"
#include "voice/devices.h"
#include "voice/voice.h"

namespace app {

// The speech engine, which loads once the windows stand, and the thread that plays what it makes.
struct Voice {
    Voice(AppState& state, settings::SettingsStore& settings, std::atomic<bool>& idle,
          std::pair<Sender<voice::AudioCommand>, Receiver<voice::AudioCommand>> audio =
              make_channel<voice::AudioCommand>());

    voice::AudioDevices devices{platform::system_audio()};
    voice::Voice voice;
    std::jthread audio_thread;
    std::shared_ptr<void> following_settings;
};

}
