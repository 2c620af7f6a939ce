#pragma once
#include "base/guarded.h"
#include "base/log.h"
#include "platform/audio_device.h"

#include <atomic>

namespace voice {
class AudioDevices;
}

namespace ai_coach {

inline constexpr LogTarget recognition_log{"corvex_lumora_lib::ai_coach::voice_recognition"};

// A way in which a device can record.
struct InputConfiguration {
    int channels = 1;
    int lowest_rate = 8'000, highest_rate = 48'000;  // Hz
};
// The speech model's own rate where it can be had. None: no mono or stereo at any usual rate.
[[nodiscard]] std::optional<platform::AudioFormat> choose_format(std::span<const InputConfiguration> offered);

// `name` as in the settings, "default" included. Asks the system afresh.
[[nodiscard]] Result<platform::AudioDeviceInfo> find_microphone(voice::AudioDevices& devices,
                                                                const std::string& name);

struct Recording {
    std::vector<float> samples;  // mono
    std::uint32_t rate = 0;
};

// An input that stays open, so that a press has only to switch the recording on. Between two recordings what
// it hears is dropped.
class Microphone {
public:
    [[nodiscard]] static Result<std::unique_ptr<Microphone>> open(voice::AudioDevices& devices,
                                                                  const std::string& name);
    Microphone(std::string name, platform::AudioFormat format);

    // One that was unplugged delivers silence for good, even when it is back.
    [[nodiscard]] bool serves(const std::string& name) const { return name == name_ && stream_->alive(); }

    // While a press is not yet sure to be one: a recording that starts meanwhile has what he said since.
    void record_ahead(bool is_wanted);
    void start_recording();
    [[nodiscard]] Recording stop_recording();  // its first 30 s

private:
    enum class State : std::uint8_t { idle, ahead, recording };
    void listen(std::span<const float> block);

    const std::string name_;
    const platform::AudioFormat format_;
    const std::size_t max_samples_;
    std::atomic<State> state_ = State::idle;
    Guarded<std::vector<std::int16_t>> samples_;
    std::unique_ptr<platform::AudioStream> stream_;  // last: it calls `listen` until it ends
};

}
