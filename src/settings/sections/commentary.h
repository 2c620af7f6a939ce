/*
 * Holds the settings of the spoken commentary: model, voices, amount of banter and output device.
 */
#pragma once
#include "settings/sections/coaching.h"

namespace settings {

enum class BanterLevel : std::uint8_t { low, medium, high };
constexpr auto description(Of<BanterLevel>) { return enumeration("BanterLevel", "low", "medium", "high"); }

using CarNaming = CornerNaming;

// The two voices of the broadcast edition.
struct CommentaryConfig {
    // "1B" or "3B"; bring_up_to_date turns anything else into "3B".
    std::string model_size = "3B";
    bool speak_aloud = false;
    std::string voice = "M13";
    std::string analyst_voice = "M2";
    BanterLevel banter = BanterLevel::medium;
    // The same type as CornerNaming, so a value added there becomes available here too.
    CarNaming car_naming = CarNaming::names;
    std::string audio_device = "default";
};
constexpr auto description(Of<CommentaryConfig>) {
    using C = CommentaryConfig;
    return record("CommentaryConfig", field<&C::model_size>(), field<&C::speak_aloud>(), field<&C::voice>(),
                  field<&C::analyst_voice>(), field<&C::banter>(), field<&C::car_naming>(),
                  field<&C::audio_device>());
}

}
