#pragma once
#include "base/channel.h"
#include "input/haptics/haptic_telemetry.h"
#include "settings/settings_store.h"
#include "telemetry/step.h"

#include <thread>
#include <variant>

namespace platform {
class AudioSystem;
}

namespace input {

// The thread that owns the shakers' devices. It follows the settings, whoever changes them. Nothing here
// waits for it.
class HapticEngine {
public:
    HapticEngine(settings::SettingsStore& settings, platform::AudioSystem& audio, const Clock& clock);

    [[nodiscard]] telemetry::Step step() const;  // feeds it while haptics are on
    // Three seconds of all that this output plays, also while haptics are off.
    void test(std::string id) const { messages_.send(Test{std::move(id)}); }
    [[nodiscard]] Result<> check_running() const;

private:
    struct Test {
        std::string id;
    };
    using Message = std::variant<HapticTelemetry, settings::HapticConfig, Test>;

    static void run(Receiver<Message> inbox, const settings::HapticConfig& config,
                    platform::AudioSystem& audio, const Clock& clock);

    // In this order: the thread ends when the sender has gone.
    Receiver<Message> inbox_;  // until the thread takes it
    std::jthread thread_;
    Sender<Message> messages_;
    std::shared_ptr<void> following_settings_;
};

}
