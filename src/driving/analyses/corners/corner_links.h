#pragma once
#include "names/corner.h"

#include <cstdint>
#include <vector>

namespace driving {

// Two corners so close that the exit of the first is the entry of the second.
struct CornerLink {
    enum class Spacing : std::uint8_t { tight, moderate, chicane };

    names::CornerDefinition first, second;
    bool changes_direction = false;
    Spacing spacing = Spacing::tight;
};

// In the order of the lap
[[nodiscard]] std::vector<CornerLink> corner_links(std::vector<names::CornerDefinition> corners);

}
