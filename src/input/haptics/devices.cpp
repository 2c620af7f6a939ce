/*
 * Keeps a stream and a mixer for each sound device that the configured outputs name. Telemetry
 * goes into `shared_`, which all the mixers are given, and each stream has its mixer fill the
 * samples. Settings either adjust the mixers in place or rebuild them and open what is missing.
 * There is no timer here: frames drive the health check, and a test looks for lost devices itself.
 */
#include "input/haptics/devices.h"

#include "input/haptics/log.h"
#include "voice/devices.h"

#include <algorithm>

namespace input {
namespace {

using namespace std::chrono_literals;

constexpr auto test_lasts = 3s, check_every = 1s, reopen_every = 10s;

platform::AudioSystem::Opened open_stream(platform::AudioSystem& audio, const std::string& name,
                                          HapticMixer& mixer) {
    const auto device = voice::named_device(name);
    const auto refused = [&](const Error& error) {
        return Error{device ? fmt::format("Device '{}': {}", name, error.text)
                            : "Default device: " + error.text};
    };
    // The system is started before its devices are listed or opened.
    TRY(audio.start().map_error(refused));
    // Only a named device is looked up; the default one goes straight to opening.
    if (device
        && std::ranges::count(audio.devices(platform::AudioDirection::output), name,
                              &platform::AudioDeviceInfo::name)
               == 0)
        return fail("Device '{}' not found", name);
    return audio
        .open_output(device, {.rate = haptic_rate, .channels = 2, .frames = haptic_block},
                     [&mixer](std::span<std::int16_t> samples) { mixer.fill(samples); })
        .map_error(refused);
}

}

HapticDevices::HapticDevices(platform::AudioSystem& audio, const Clock& clock,
                             const settings::HapticConfig& config)
    : audio_(audio), clock_(clock), specs_(haptic_output_specs(config)) {
    take_switches(config);
    if (enabled_) reconfigure();
}

void HapticDevices::take_frame(const HapticTelemetry& frame) {
    const Instant now = clock_.now();
    shared_.with([&](HapticShared& shared) {
        shared.snapshot = frame;
        shared.last_telemetry = now;
    });
    // At most once a second, however many frames arrive, and not at all while switched off.
    if (enabled_ && now - last_check_ >= check_every) check_health(now);
}

void HapticDevices::take_settings(const settings::HapticConfig& config) {
    const bool switched = enabled_ != config.enabled;
    take_switches(config);
    const auto before = std::exchange(specs_, haptic_output_specs(config));
    const bool rewired = !std::ranges::equal(before, specs_, &HapticOutputSpec::is_wired_like);
    // Outputs that differ in number count as rewired too. Switching on needs the second case: when
    // the constructor found everything switched off, it opened nothing.
    if (rewired || (switched && enabled_ && devices_.empty()))
        reconfigure();
    else
        for (auto& [name, device] : devices_) device.mixer->adjust(specs_on(name));
    if (switched) haptic_engine_log.info("[HAPTIC] Enabled: {}", enabled_);
}

void HapticDevices::test(std::string id) {
    // Stored first, because a device reopened in the next step takes its choice from here.
    tested_ = std::move(id);
    reopen_lost(clock_.now());  // without a game nobody else looks
    for (auto& [name, device] : devices_) device.mixer->choose_for_test(tested_);
    // The time is read afresh after the reopening, which may take seconds, so that the test still
    // gets its full three.
    shared_.lock()->test_ends = clock_.now() + test_lasts;
}

void HapticDevices::take_switches(const settings::HapticConfig& config) {
    enabled_ = config.enabled;
    const auto shared = shared_.lock();
    shared->enabled = config.enabled;
    shared->global_intensity = haptic_strength(config.global_intensity);
}

void HapticDevices::reconfigure() {
    // Includes devices that no output names any more: they get an empty list.
    for (auto& [name, device] : devices_) rebuild(name, *device.mixer);
    for (const std::string& name : missing_devices())
        if (const auto opened = open(name); !opened)
            haptic_engine_log.info("[HAPTIC] Failed to initialize device '{}': {}", name,
                                   opened.error().text);
    // Counts outputs, not devices: two on an open device and one on a device that failed make 2.
    const auto playing = std::ranges::count_if(
        specs_, [&](const HapticOutputSpec& spec) { return devices_.contains(spec.device_name); });
    haptic_engine_log.info("[HAPTIC] Configured {} outputs on {} devices", playing, devices_.size());
}

void HapticDevices::check_health(Instant now) {
    last_check_ = now;
    for (auto& [name, device] : devices_)
        if (const auto peaks = device.mixer->take_peaks())
            haptic_engine_log.info("[HAPTIC] '{}' 30 s peak: {}", name, *peaks);
    // The ten seconds run from the last attempt, not the last check, so a first loss is dealt with
    // at once.
    if (!last_reopening_ || now - *last_reopening_ >= reopen_every) reopen_lost(now);
}

void HapticDevices::reopen_lost(Instant now) {
    std::set<std::string> lost = missing_devices();
    // All dead streams are closed in this loop before the next one opens any.
    for (auto& [name, device] : devices_) {
        if (device.stream && device.stream->alive()) continue;
        device.stream.reset();  // while any is open, nobody can follow a sound server that has been restarted
        haptic_engine_log.info("[HAPTIC] Device '{}' stopped playing (stream lost), reopening", name);
        lost.insert(name);
    }
    for (const std::string& name : lost) {
        last_reopening_ = now;
        if (const auto opened = open(name))
            haptic_engine_log.info("[HAPTIC] Device '{}' reopened", name);
        else
            haptic_engine_log.info("[HAPTIC] Device '{}' still unavailable: {}", name, opened.error().text);
    }
}

Result<> HapticDevices::open(const std::string& name) {
    // The mixer lives on the heap, so its address holds when `device` moves into the map; the
    // stream's callback keeps a reference to it.
    Device device{std::make_unique<HapticMixer>(shared_, clock_)};
    rebuild(name, *device.mixer);
    // The mixer is ready by now, as the stream may ask for samples at once. On failure the old
    // entry in `devices_` stays as it was and can be tried again.
    device.stream = TRY(open_stream(audio_, name, *device.mixer));
    // `emplace` would not replace an entry. `name` must not be the key inside `devices_`, which
    // ends here; callers pass names from sets of their own.
    devices_.erase(name);
    devices_.emplace(name, std::move(device));
    return {};
}

void HapticDevices::rebuild(const std::string& name, HapticMixer& mixer) const {
    mixer.rebuild(specs_on(name));
    mixer.choose_for_test(tested_);
}

std::vector<HapticOutputSpec> HapticDevices::specs_on(const std::string& name) const {
    auto specs = specs_;
    std::erase_if(specs, [&](const HapticOutputSpec& spec) { return spec.device_name != name; });
    return specs;
}

// A set, so that two outputs on one device open it once.
std::set<std::string> HapticDevices::missing_devices() const {
    std::set<std::string> missing;
    for (const HapticOutputSpec& spec : specs_)
        if (!devices_.contains(spec.device_name)) missing.insert(spec.device_name);
    return missing;
}

}
