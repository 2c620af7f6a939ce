/*
 * Runs haptic playback on its own thread, fed through one channel that carries telemetry frames,
 * changed settings and test requests. The constructor opens the channel, subscribes to the
 * settings and starts the thread; run then owns the receiving end and hands each message to the
 * devices. Once the sender is destroyed, receive yields nothing more and run returns.
 */
#include "input/haptics/engine.h"

#include "base/threads.h"
#include "input/haptics/devices.h"
#include "input/haptics/log.h"
#include "telemetry/frame_tick.h"

namespace input {

HapticEngine::HapticEngine(settings::SettingsStore& settings, platform::AudioSystem& audio,
                           const Clock& clock) {
    std::tie(messages_, inbox_) = make_channel<Message>();
    // Subscribing comes before the starting config is read below, so a change that lands between
    // the two still arrives as a message.
    following_settings_ = settings.subscribe([this, &settings](const settings::SettingsChange& change) {
        if (change.has("haptic")) messages_.send(settings.get()->haptic);
    });
    thread_ =
        start_thread("haptic-engine", [&, this, config = settings.get()->haptic](const std::stop_token&) {
            // run takes the receiver by value, so it is destroyed after a normal return and after
            // an exception alike. check_running relies on that to notice that the thread has
            // ended.
            if (const auto thrown =
                    contain("haptic-engine", [&] { run(std::move(inbox_), config, audio, clock); }))
                haptic_engine_log.info("[HAPTIC] Engine thread panicked: {}. Haptic feedback is unavailable.",
                                       *thrown);
            else
                haptic_engine_log.info("[HAPTIC] Engine thread exited");
        });
}

void HapticEngine::run(Receiver<Message> inbox, const settings::HapticConfig& config,
                       platform::AudioSystem& audio, const Clock& clock) {
    HapticDevices devices(audio, clock, config);
    haptic_engine_log.info("[HAPTIC] Engine started");
    while (const auto message = inbox.receive()) {
        if (const auto* frame = std::get_if<HapticTelemetry>(&*message)) devices.take_frame(*frame);
        if (const auto* section = std::get_if<settings::HapticConfig>(&*message))
            devices.take_settings(*section);
        if (const auto* test = std::get_if<Test>(&*message)) devices.test(test->id);
    }
    haptic_engine_log.info("[HAPTIC] Channel disconnected, shutting down");
}

telemetry::Step HapticEngine::step() const {
    // The readers go on answering the last frame while the game rests, and nobody drives in a replay.
    return {.frame = [this, last = std::optional<double>()](const telemetry::FrameTick& tick) mutable {
        const double time = tick.frame->timestamp;
        // The first frame counts as new, since an empty optional differs from any number.
        const bool is_new = std::exchange(last, time) != time;
        if (is_new && tick.frame->may_be_driven() && tick.settings->haptic.enabled)
            messages_.send(haptic_telemetry(*tick.frame));
    }};
}

Result<> HapticEngine::check_running() const {
    if (!messages_.has_receiver()) return fail("Haptic engine not running: its thread has ended");
    return {};
}

}
