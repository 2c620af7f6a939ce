#include "setups/evidence/moment.h"

namespace setups::evidence {

std::string wheels_text(const PerWheel<float>& wheels) {
    return fmt::format("[{:.1f} {:.1f} {:.1f} {:.1f}]", wheels[0], wheels[1], wheels[2], wheels[3]);
}

std::string format_measured(std::optional<float> value) {
    return value ? fmt::format("{:.1f}", *value) : "unmeasured";
}

}
