#include "ai_coach/speech/microphone.h"

#include "ai_coach/speech/log_mel.h"
#include "base/numbers.h"
#include "voice/devices.h"

#include <algorithm>

namespace ai_coach {

using platform::AudioDeviceInfo;
using platform::AudioFormat;

namespace {

// The sound server converts any rate. Asked for one channel it would mix the device's two, and a headset that
// uses only the left one would arrive at half its level.
InputConfiguration configuration_of(const AudioDeviceInfo& device) {
    const bool tells_its_format = device.rate > 0;
    return {.channels = tells_its_format ? std::min(device.channels, 2) : 1};
}

}

std::optional<AudioFormat> choose_format(std::span<const InputConfiguration> offered) {
    for (const int rate : {16'000, 32'000, 48'000, 44'100, 8'000})
        for (const auto& [channels, lowest, highest] : offered)
            if ((channels == 1 || channels == 2) && lowest <= rate && rate <= highest)
                return AudioFormat{.rate = rate, .channels = channels, .frames = 512};
    return std::nullopt;
}

Result<AudioDeviceInfo> find_microphone(voice::AudioDevices& devices, const std::string& name) {
    constexpr auto input = platform::AudioDirection::input;
    if (!devices.backend_available()) return fail("Audio device backend is unreachable on this system");
    const std::vector<AudioDeviceInfo> listed = devices.system().devices(input);
    if (!voice::named_device(name)) {
        if (listed.empty()) return fail("No default input device available");
        return devices.system().default_device(input).value_or(listed.front());
    }
    const auto found = std::ranges::find(listed, name, &AudioDeviceInfo::name);
    if (found == listed.end()) return fail("Input device '{}' not found", name);
    return *found;
}

Result<std::unique_ptr<Microphone>> Microphone::open(voice::AudioDevices& devices, const std::string& name) {
    recognition_log.info("Starting voice capture with device: {}...", name);
    const AudioDeviceInfo device = TRY(find_microphone(devices, name));
    recognition_log.info("Using device: {}", device.name);
    const auto format = choose_format(std::array{configuration_of(device)});
    if (!format)
        return fail("Device doesn't support any usable sample rate (8000, 16000, 32000, 44100, 48000 Hz)");
    recognition_log.info("Stream config: {} Hz, {} channels", format->rate, format->channels);

    auto microphone = std::make_unique<Microphone>(name, *format);
    auto stream = devices.system().open_input(
        voice::named_device(name), *format,
        [&self = *microphone](std::span<const float> block) { self.listen(block); });
    if (!stream) return fail("Failed to build audio stream: {}", stream.error().text);
    microphone->stream_ = std::move(*stream);
    recognition_log.info("Voice capture stream pre-warmed and ready");
    return microphone;
}

Microphone::Microphone(std::string name, AudioFormat format)
    : name_(std::move(name)),
      format_(format),
      max_samples_(30 * std::max<std::size_t>(static_cast<std::size_t>(format.rate), speech_rate)) {
    samples_.lock()->reserve(max_samples_);
}

void Microphone::listen(std::span<const float> block) {
    if (state_ == State::idle) return;
    const auto samples = samples_.lock();
    const auto channels = static_cast<std::size_t>(format_.channels);
    for (std::size_t i = 0; i < block.size() && samples->size() < max_samples_; i += channels)
        samples->push_back(saturated<std::int16_t>(block[i] * 32767));
}

void Microphone::record_ahead(bool is_wanted) {
    const State wanted = is_wanted ? State::ahead : State::idle;
    if (state_ == State::recording || state_ == wanted) return;
    samples_.lock()->clear();
    state_ = wanted;
}

void Microphone::start_recording() {
    if (state_ != State::ahead) samples_.lock()->clear();
    state_ = State::recording;
}

Recording Microphone::stop_recording() {
    if (state_ != State::recording) return {};
    state_ = State::idle;
    const auto samples = samples_.lock();
    Recording recording{std::vector<float>(samples->size()), static_cast<std::uint32_t>(format_.rate)};
    std::ranges::transform(*samples, recording.samples.begin(),
                           [](std::int16_t sample) { return static_cast<float>(sample) / 32768; });
    return recording;
}

}
