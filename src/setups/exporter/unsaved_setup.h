#pragma once
#include "base/record/describe.h"

#include <string>

namespace setups {

// The newest setup that was to be written, when its game's folder would not take it.
struct UnsavedSetup {
    std::string game, folder;
    std::string reason;  // in the system's words
};
constexpr auto description(Of<UnsavedSetup>) {
    using S = UnsavedSetup;
    return record("UnsavedSetup", field<&S::game>(), field<&S::folder>(), field<&S::reason>());
}

}
