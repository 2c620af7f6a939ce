#pragma once
#include <string_view>
#include <vector>

namespace driving {

// What the user can switch off by itself: a category of a coaching level.
struct Topic {
    int level = 0;
    std::string_view category = {};

    bool operator==(const Topic&) const = default;
};

// All that the analyses and the review of a session ask for, each once.
[[nodiscard]] std::vector<Topic> coaching_topics();

}
