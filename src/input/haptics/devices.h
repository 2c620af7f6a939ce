#pragma once
#include "input/haptics/mixer.h"
#include "platform/audio_device.h"

#include <set>

namespace input {

// The sound devices that the shakers hang on, each with its mixer. For one thread: opening a device may take
// seconds.
class HapticDevices {
public:
    HapticDevices(platform::AudioSystem& audio, const Clock& clock, const settings::HapticConfig& config);

    void take_frame(const HapticTelemetry& frame);
    void take_settings(const settings::HapticConfig& config);
    void test(std::string id);

private:
    struct Device {
        std::unique_ptr<HapticMixer> mixer;
        std::unique_ptr<platform::AudioStream> stream;  // none: lost. Ends before its mixer
    };

    void take_switches(const settings::HapticConfig& config);
    void reconfigure();
    void check_health(Instant now);
    void reopen_lost(Instant now);
    Result<> open(const std::string& name);
    void rebuild(const std::string& name, HapticMixer& mixer) const;
    [[nodiscard]] std::vector<HapticOutputSpec> specs_on(const std::string& name) const;
    [[nodiscard]] std::set<std::string> missing_devices() const;

    platform::AudioSystem& audio_;
    const Clock& clock_;
    std::vector<HapticOutputSpec> specs_;
    bool enabled_ = false;
    std::string tested_;
    Instant last_check_ = clock_.now();
    std::optional<Instant> last_reopening_;
    Guarded<HapticShared> shared_;
    std::map<std::string, Device> devices_;  // one that has lost its outputs stays open, and silent
};

}
