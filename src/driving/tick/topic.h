#pragma once
#include <string_view>

namespace driving {

// What the user can switch off by itself: a category of a coaching level.
struct Topic {
    int level = 0;
    std::string_view category = {};

    bool operator==(const Topic&) const = default;
};

}
