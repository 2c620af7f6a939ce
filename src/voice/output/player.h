#pragma once
#include "base/log.h"
#include "voice/devices.h"
#include "voice/output/clip_queue.h"

#include <thread>

namespace voice {

constexpr LogTarget audio_log{"corvex_lumora_lib::audio::voice_player"};

// The stream on the chosen device, and what is queued on it. For one thread.
class VoicePlayer {
public:
    // `device`: none, or one that is not there, means the system's default.
    [[nodiscard]] static Result<VoicePlayer> open(AudioDevices& devices, const Clock& clock,
                                                  const std::optional<std::string>& device);

    // A new stream; what was queued is lost. When that fails, an old one that still works stays.
    [[nodiscard]] Result<> reinit(const std::optional<std::string>& device);
    void set_volume(float volume);

    // Behind what is queued, after a short gap; or, with `interrupt`, in its place.
    [[nodiscard]] Result<> play_pcm16(const Clip& pcm, std::uint32_t rate, bool interrupt);
    void stop();
    // Gives the device back, which costs half a hundredth of a core even while it is silent. reinit() wakes
    // it.
    void rest();
    [[nodiscard]] bool is_resting() const { return is_resting_; }
    [[nodiscard]] bool is_alive() const { return output_.stream && output_.stream->alive(); }
    // Never of a dead stream: nobody hears what is queued there.
    [[nodiscard]] bool has_to_play(const Clip& clip) const { return output_.queue->has_to_play(clip); }
    [[nodiscard]] bool is_busy() const { return is_alive() && output_.queue->busy(); }

private:
    struct Output {
        std::shared_ptr<ClipQueue> queue;
        std::shared_ptr<platform::AudioStream> stream;  // null: lost, and no other to be had
        std::optional<std::string> device;
        int channels = 2;
    };
    VoicePlayer(AudioDevices& devices, const Clock& clock) : devices_(&devices), clock_(&clock) {}
    [[nodiscard]] Result<Output> open_output(const std::optional<std::string>& wanted) const;
    void close_now();
    void close_behind(std::shared_ptr<platform::AudioStream> stream);

    AudioDevices* devices_;
    const Clock* clock_;
    float volume_ = 0.8F;
    Output output_;
    bool is_resting_ = false;
    std::jthread closing_;  // a stream takes longer to close than a line can wait
};

// On a stream of its own on the default device, at full volume. Returns when it has been played.
[[nodiscard]] Result<> play_pcm_direct(AudioDevices& devices, const Clock& clock, const Clip& pcm);

}
