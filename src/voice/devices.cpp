/*
 * Answers which audio devices there are and remembers what the system said. `known_` guards two
 * memories: whether the backend started, and one list per direction. Clearing the lists has the
 * devices read again, while only a reset has the backend started again.
 */
#include "voice/devices.h"

#include "base/log.h"
#include "base/text.h"

#include <algorithm>

namespace voice {

std::optional<std::string> named_device(std::string_view setting) {
    if (setting.empty() || equal_ignoring_ascii_case(setting, "default")) return std::nullopt;
    return std::string(setting);
}

bool AudioDevices::backend_available() {
    const auto known = known_.lock();
    // Tests whether an answer is stored, not what it is: a failed start is remembered too and not
    // tried again until reset.
    if (!known->available) {
        const Result<> started = system_.start();
        if (!started)
            log_warning(
                "[AUDIO] Audio device backend is unreachable ({}). Voice is disabled for this session; "
                "Rescan in Settings retries.",
                started.error().text);
        known->available = started.has_value();
    }
    return *known->available;
}

std::vector<AudioDevice> AudioDevices::list(platform::AudioDirection direction) {
    if (const auto known = known_.lock(); known->lists.contains(direction)) return known->lists[direction];
    std::vector<AudioDevice> devices;
    if (backend_available()) {
        const auto usual = system_.default_device(direction);
        for (const platform::AudioDeviceInfo& found : system_.devices(direction)) {
            const AudioDevice device{found.name, usual && usual->name == found.name};
            // The name alone decides is_default, so equal devices are those with equal names.
            if (device.name != "default" && std::ranges::find(devices, device) == devices.end())
                devices.push_back(device);
        }
    }
    // The lock was not held while the system was asked. If another thread stored its list first,
    // emplace keeps that one and both return the same.
    return known_.lock()->lists.emplace(direction, std::move(devices)).first->second;
}

bool AudioDevices::has_output() {
    return backend_available() && !system_.devices(platform::AudioDirection::output).empty();
}

void AudioDevices::reset() {
    system_.restart();
    *known_.lock() = {};
}

}
