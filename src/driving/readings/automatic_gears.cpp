#include "driving/readings/automatic_gears.h"

#include "telemetry/frame/telemetry_data.h"

#include <algorithm>
#include <array>

namespace driving {
namespace {

constexpr std::size_t kept = 8;

// But for the lowest and the highest: a spin disturbs the best gearbox.
bool is_regular(const std::deque<float>& downshifts) {
    constexpr float tolerance = 0.03F;  // a frame under braking is half of that
    std::array<float, kept> rpms{};
    std::ranges::copy(downshifts, rpms.begin());
    std::ranges::sort(rpms);
    const float lowest = rpms[1], highest = rpms[kept - 2];
    return highest - lowest <= tolerance * highest;
}

}

bool AutomaticGears::step(const telemetry::TelemetryData& frame) {
    if (frame.shifts_itself.is_told()) return frame.shifts_itself.is(true);
    if (frame.car != car_) {
        *this = {};
        car_ = frame.car;
    }
    if (frame.gear <= 0) return is_automatic_;
    if (frame.gear == gear_ - 1) note_downshift(gear_);
    gear_ = frame.gear;
    rpm_ = frame.rpms;
    return is_automatic_;
}

void AutomaticGears::note_downshift(std::int32_t from_gear) {
    std::deque<float>& rpms = downshifts_[from_gear];
    if (rpms.size() == kept) rpms.pop_front();
    rpms.push_back(rpm_);
    is_automatic_ = are_regular();
}

// One gear may be so by chance.
bool AutomaticGears::are_regular() const {
    std::size_t known = 0;
    for (const auto& [gear, rpms] : downshifts_) {
        if (rpms.size() < kept) continue;
        if (!is_regular(rpms)) return false;
        ++known;
    }
    return known >= 2;
}

}
