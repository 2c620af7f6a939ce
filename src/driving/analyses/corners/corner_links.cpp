#include "driving/analyses/corners/corner_links.h"

#include "base/text.h"

#include <algorithm>

namespace driving {

using names::CornerDefinition;

namespace {

// Section data lists those, too.
bool is_straight(const CornerDefinition& corner) {
    return lower_ascii(corner.corner_name).find("straight") != std::string::npos;
}

}

std::vector<CornerLink> corner_links(std::vector<CornerDefinition> corners) {
    using enum CornerLink::Spacing;
    std::ranges::stable_sort(corners, {}, &CornerDefinition::distance_entry);
    std::vector<CornerLink> links;
    for (std::size_t i = 1; i < corners.size(); ++i) {
        const CornerDefinition &first = corners[i - 1], &second = corners[i];
        const std::int64_t gap = std::int64_t{second.distance_entry} - first.distance_exit;
        if (gap > 150 || is_straight(first) || is_straight(second)) continue;
        const bool changes_direction = first.direction != second.direction;
        const bool has_chicane = first.corner_type == names::CornerType::chicane
                                 || second.corner_type == names::CornerType::chicane;
        links.push_back({first, second, changes_direction,
                         has_chicane && changes_direction ? chicane
                         : gap < 50                       ? tight
                                                          : moderate});
    }
    return links;
}

}
