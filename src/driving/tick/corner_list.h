#pragma once
#include "names/corner.h"

#include <string>
#include <vector>

namespace driving {

// The corners of the track that is being driven.
struct CornerList {
    std::string track;  // key
    std::vector<names::CornerDefinition> corners;
    bool learned = false;  // from the driver's own laps
};

}
