#pragma once
#include "base/result.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

// Speakers, headsets, shakers and microphones.
namespace platform {

enum class AudioDirection : std::uint8_t { output, input };

struct AudioDeviceInfo {
    std::string name;
    int channels = 2;  // 2 when it is not known
    int rate = 0;      // 0 when it is not known
};

// What the stream's function gets; the system converts to what the device wants.
struct AudioFormat {
    int rate = 0, channels = 0;
    int frames = 0;  // of one call
};

// Runs until it is destroyed, which may take 1.5 s.
class AudioStream {
public:
    virtual ~AudioStream() = default;
    // False when the device is lost or hangs. The function of a lost output is still called, for nothing.
    [[nodiscard]] virtual bool alive() const = 0;
};

// Any thread may call it. Tests put their own in its place.
class AudioSystem {
public:
    // Called on a thread of the stream with interleaved samples: they neither wait nor allocate.
    using Fill = std::function<void(std::span<std::int16_t>)>;
    using Listen = std::function<void(std::span<const float>)>;
    using Opened = Result<std::unique_ptr<AudioStream>>;

    virtual ~AudioSystem() = default;

    // Before anything else; does nothing when it runs already. Fails on a machine without sound.
    [[nodiscard]] virtual Result<> start() = 0;
    // Finds the devices of a sound server that has been restarted. Does nothing while a stream is open.
    virtual void restart() = 0;
    // Without one, a device may take only one stream at a time.
    [[nodiscard]] virtual bool has_sound_server() = 0;

    [[nodiscard]] virtual std::vector<AudioDeviceInfo> devices(AudioDirection direction) = 0;
    // Only a sound server tells which it is. There is one whenever the list is not empty.
    [[nodiscard]] virtual std::optional<AudioDeviceInfo> default_device(AudioDirection direction) = 0;

    // `name`: exactly as it is listed; none for the default device.
    [[nodiscard]] virtual Opened open_output(const std::optional<std::string>& name, AudioFormat format,
                                             Fill fill) = 0;
    [[nodiscard]] virtual Opened open_input(const std::optional<std::string>& name, AudioFormat format,
                                            Listen listen) = 0;
};

// This machine's.
[[nodiscard]] AudioSystem& system_audio();

}
