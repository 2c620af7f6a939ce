#pragma once
#include "base/record/describe.h"

#include <cstdint>
#include <string_view>

namespace names {

// What the program was started as: the driver's coach, or the director of a broadcast.
enum class Edition : std::uint8_t { coaching, broadcast };
constexpr auto description(Of<Edition>) { return enumeration("AppMode", "coaching", "broadcast"); }

// In folders, in the log and in a few texts.
constexpr std::string_view display_name(Edition edition) {
    return edition == Edition::broadcast ? "Corvex Castora" : "Corvex Lumora";
}

}
