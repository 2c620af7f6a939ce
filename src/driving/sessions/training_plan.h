#pragma once
#include <cstdint>
#include <string>
#include <vector>

namespace driving {

// What the driver works on in the next sessions, made of the weaknesses at the end of one.
struct TrainingPlan {
    struct FocusArea {
        std::string weakness;    // "trail_braking", the end of its text keys
        std::string drill;       // what to do about it, in the coaching language
        double potential_s = 0;  // a lap
    };

    std::string id;
    std::uint32_t session = 1;  // of this plan
    std::vector<FocusArea> focus;
    double target_s = 0;  // to be gained a lap
};

}
