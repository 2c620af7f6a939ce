#pragma once
#include "base/record/describe.h"

#include <string>

namespace settings {

// The coach's voice, and the devices for speaking and listening; "default" is the system's own.
struct AudioConfig {
    bool enabled = true;
    float volume = 0.8F;
    std::string voice_pack = "M13";
    std::string voice_language = "en-us";
    std::string output_device = "default";
    std::string input_device = "default";
};
constexpr auto description(Of<AudioConfig>) {
    using C = AudioConfig;
    return record("AudioConfig", field<&C::enabled>(), field<&C::volume>(), field<&C::voice_pack>(required),
                  field<&C::voice_language>(), field<&C::output_device>(), field<&C::input_device>());
}

}
