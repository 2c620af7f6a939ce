#pragma once
#include "input/buttons/button_capture.h"
#include "settings/settings_store.h"

#include <atomic>
#include <bitset>
#include <thread>

namespace input {

// Turns presses and releases into what they are bound to in the settings, on a thread of its own. What fires
// is carried out in order on a second one, so that a toggle which waits for the disk never delays
// push-to-talk.
class InputProcessor {
public:
    InputProcessor(settings::SettingsStore& settings, std::function<void(const Fired&)> carry_out);

    // From any thread; neither waits.
    void send(ButtonEvent event);
    [[nodiscard]] bool held(Action action) const { return held_.lock()->held(action); }

    ButtonCapture capture;

private:
    struct BindingsChanged {};
    using Message = std::variant<ButtonEvent, BindingsChanged>;

    void run(const Sender<Fired>& worker);
    std::vector<Fired> handle(const Message& message);
    void count(const ButtonEvent& event, const Bindings& bindings);

    settings::SettingsStore& settings_;
    mutable Guarded<HeldButtons> held_;
    std::atomic<std::size_t> queued_ = 0;
    std::atomic<std::uint64_t> keys_sent_ = 0, keys_dropped_ = 0;

    // The thread's own. Never more than this is kept of what was typed.
    std::uint64_t events_ = 0, key_presses_ = 0;
    std::bitset<256> seen_keys_, reported_keys_;

    // In this order: the threads end when the senders have gone.
    Receiver<Message> inbox_;
    Receiver<Fired> fired_;
    std::jthread worker_, thread_;
    Sender<Message> queue_;
    std::shared_ptr<void> following_settings_;
};

}
