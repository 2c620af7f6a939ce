#pragma once

namespace telemetry {

// Who drives past a car that has crashed has beaten nobody, unless he leads now. Speeds in one unit
[[nodiscard]] constexpr bool is_a_pass(int place, float speed, float speed_of_passed) {
    return place == 1 || 2 * speed_of_passed >= speed;
}

}
