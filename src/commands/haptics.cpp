/*
 * Registers the commands that configure and try out haptic outputs. The handlers that change or
 * test something are thin: they unpack their arguments, call one method of the shared
 * HapticOutputs and return its result. They run In::settings, which keeps a test behind the
 * changes sent before it. Two lookups stand apart, the profile of an output type and the list of
 * audio devices, and neither touches HapticOutputs.
 */
#include "commands/all.h"
#include "commands/contained.h"
#include "input/haptics/outputs.h"
#include "voice/devices.h"

namespace commands {
namespace {

using input::HapticOutputChange;
using input::HapticOutputs;

struct HapticSwitch {
    bool enabled = false;
};
constexpr auto description(Of<HapticSwitch>) {
    return record("HapticSwitch", field<&HapticSwitch::enabled>());
}

struct Intensity {
    float intensity = 0;
};
constexpr auto description(Of<Intensity>) { return record("Intensity", field<&Intensity::intensity>()); }

struct OfType {
    std::string output_type;
};
constexpr auto description(Of<OfType>) { return record("OfType", field<&OfType::output_type>("outputType")); }

// All three texts go to HapticOutputs::add as they came. Nothing is checked here, so a bad type,
// device or channel has to be refused there.
struct NewOutput {
    std::string output_type, device_name, channel;
};
constexpr auto description(Of<NewOutput>) {
    return record("NewOutput", field<&NewOutput::output_type>("outputType"),
                  field<&NewOutput::device_name>("deviceName"), field<&NewOutput::channel>());
}

struct OfOutput {
    std::string id;
};
constexpr auto description(Of<OfOutput>) { return record("OfOutput", field<&OfOutput::id>()); }

struct EffectGain {
    std::string id, effect;
    // Passed on as an optional, so set_effect_intensity can tell a missing value from an intensity
    // of 0.
    std::optional<float> intensity;
};
constexpr auto description(Of<EffectGain>) {
    return record("EffectGain", field<&EffectGain::id>(), field<&EffectGain::effect>(),
                  field<&EffectGain::intensity>());
}

// Holds the commands about single outputs, apart from the two in add_haptics that apply to haptics
// as a whole. After the output has been added, the others find it by its id.
void add_one_output(Commands& commands) {
    commands.add<NewOutput>(In::settings, "add_haptic_output",
                            [](const NewOutput& asked, HapticOutputs& outputs) {
                                return outputs.add(asked.output_type, asked.device_name, asked.channel);
                            });
    // The argument is the input module's own HapticOutputChange, so a field added to that type
    // reaches update without a change to this handler.
    commands.add<HapticOutputChange>(
        In::settings, "update_haptic_output",
        [](const HapticOutputChange& asked, HapticOutputs& outputs) { return outputs.update(asked); });
    commands.add<OfOutput>(
        In::settings, "remove_haptic_output",
        [](const OfOutput& asked, HapticOutputs& outputs) { return outputs.remove(asked.id); });
    commands.add<EffectGain>(In::settings, "set_haptic_effect_intensity",
                             [](const EffectGain& asked, HapticOutputs& outputs) {
                                 return outputs.set_effect_intensity(asked.id, asked.effect, asked.intensity);
                             });
    // Needs just the output's id, since it resets the effects of that output together;
    // set_haptic_effect_intensity above handles one effect by name.
    commands.add<OfOutput>(In::settings, "reset_haptic_effect_intensities",
                           [](const OfOutput& asked, HapticOutputs& outputs) {
                               return outputs.reset_effect_intensities(asked.id);
                           });
    // Behind the changes that it is to try.
    commands.add<OfOutput>(
        In::settings, "test_haptic_output",
        [](const OfOutput& asked, HapticOutputs& outputs) { return outputs.test(asked.id); });
}

}

void add_haptics(Commands& commands) {
    commands.add<HapticSwitch>(
        In::settings, "set_haptic_enabled",
        [](const HapticSwitch& asked, HapticOutputs& outputs) { return outputs.set_enabled(asked.enabled); });
    commands.add<Intensity>(In::settings, "set_haptic_global_intensity",
                            [](const Intensity& asked, HapticOutputs& outputs) {
                                return outputs.set_global_intensity(asked.intensity);
                            });
    add_one_output(commands);
    // Needs nothing but the type's name, so it takes no HapticOutputs and need not wait
    // In::settings behind pending changes.
    commands.add<OfType>(In::order, "get_haptic_profile",
                         [](const OfType& asked) { return input::get_haptic_profile(asked.output_type); });
    // Uses the device list of the voice module, as haptic outputs are addressed by audio device.
    // The text given to contained belongs to a failure of the enumeration.
    commands.add(In::pool, "get_haptic_output_devices",
                 contained("Haptic device enumeration failed", [](voice::AudioDevices& devices) {
                     // Asks for the output direction, so microphones and other capture devices are
                     // not part of the answer.
                     return devices.list(platform::AudioDirection::output);
                 }));
}

}
