#pragma once
#include <cstdint>
#include <deque>
#include <map>
#include <string>

namespace telemetry {
struct TelemetryData;
}

namespace driving {

// Does the game choose the gears? Only some games say so. A gearbox that shifts by itself goes down from each
// gear at the same revs, corner after corner, and nobody's hand does that. Who is not sure to have such a one
// counts as a driver who chooses.
class AutomaticGears {
public:
    // With every frame
    [[nodiscard]] bool step(const telemetry::TelemetryData& frame);

private:
    void note_downshift(std::int32_t from_gear);
    [[nodiscard]] bool are_regular() const;

    std::string car_;
    std::int32_t gear_ = 0;  // the last one that was in; games show neutral during a shift
    float rpm_ = 0;          // in it
    std::map<std::int32_t, std::deque<float>> downshifts_;  // revs, by the gear that was left
    bool is_automatic_ = false;
};

}
