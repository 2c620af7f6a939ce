#pragma once
#include "base/guarded.h"
#include "base/record/describe.h"
#include "voice/engine.h"
#include "voice/output/audio_command.h"

#include <functional>

namespace settings {
struct Config;
}

namespace voice {

struct VoiceStatus {
    enum class State : std::uint8_t { missing, unloaded, loading, ready, failed };

    State state = State::missing;
    std::string error;  // why it failed
};
constexpr auto description(Of<VoiceStatus::State>) {
    return enumeration("VoiceState", "missing", "unloaded", "loading", "ready", "failed");
}
constexpr auto description(Of<VoiceStatus>) {
    return record("VoiceStatus", field<&VoiceStatus::state>(), field<&VoiceStatus::error>());
}

// The engine and the way to the audio thread. To speak with it: announce.h, or speaker.h for the coach.
class Voice {
public:
    struct Parts {
        std::filesystem::path model_folder;
        std::optional<std::filesystem::path> cache_root;
        std::function<std::shared_ptr<const settings::Config>()> settings;
        Sender<AudioCommand> audio;
        bool always_on = false;  // the commentary speaks whether the coach does or not
    };
    explicit Voice(Parts own) : parts(std::move(own)) {}

    const Parts parts;
    // Empty until it is loaded. The coach holds it while a line is made; others copy the engine out.
    Guarded<std::optional<TtsEngine>> engine;

    // These take seconds.
    void load_at_start();
    [[nodiscard]] Result<> set_enabled(bool enabled);
    [[nodiscard]] Result<> reload();  // the old engine serves meanwhile, and stays when the new one fails
    void unload();

    [[nodiscard]] VoiceStatus status() const;  // it may look for the model's files
    [[nodiscard]] bool is_loaded() const { return loaded_; }
    [[nodiscard]] Result<> tell(AudioCommand command) const;

private:
    [[nodiscard]] Result<TtsEngine> load();
    void put(std::optional<TtsEngine>& slot, std::optional<TtsEngine> next);

    std::atomic<int> loading_ = 0;
    std::atomic<bool> loaded_ = false;
    Snapshot<std::string> failure_;  // of the last load
};

}
