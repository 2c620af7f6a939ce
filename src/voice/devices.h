#pragma once
#include "base/guarded.h"
#include "base/record/describe.h"
#include "platform/audio_device.h"

namespace voice {

struct AudioDevice {
    std::string name;
    bool is_default = false;

    bool operator==(const AudioDevice&) const = default;
};
constexpr auto description(Of<AudioDevice>) {
    return record("AudioDevice", field<&AudioDevice::name>(), field<&AudioDevice::is_default>());
}

// What the settings call a device, as the system wants it: none for "" and "default".
[[nodiscard]] std::optional<std::string> named_device(std::string_view setting);

// The devices that the user may choose from. The system is asked once, until `reset` or `list_anew`. For any
// thread.
class AudioDevices {
public:
    explicit AudioDevices(platform::AudioSystem& system) : system_(system) {}

    [[nodiscard]] platform::AudioSystem& system() const { return system_; }
    [[nodiscard]] bool backend_available();
    [[nodiscard]] std::vector<AudioDevice> list(platform::AudioDirection direction);
    // Asked anew each time: a headset may be switched on at any moment.
    [[nodiscard]] bool has_output();
    void list_anew() { known_.lock()->lists.clear(); }
    void reset();

private:
    struct Known {
        std::optional<bool> available;
        std::map<platform::AudioDirection, std::vector<AudioDevice>> lists;
    };

    platform::AudioSystem& system_;
    Guarded<Known> known_;
};

}
