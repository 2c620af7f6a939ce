#pragma once
#include "base/text.h"

namespace broadcast {

// What any client may have sent, as a part of one line of the log.
[[nodiscard]] inline std::string for_log(std::string_view foreign) {
    constexpr std::size_t most_characters = 500;
    return without_control_characters(first_characters(repair_utf8(foreign), most_characters));
}

}
