#include "driving/readings/brake_key.h"

#include "telemetry/frame/telemetry_data.h"

#include <algorithm>
#include <cmath>

namespace driving {
namespace {

constexpr double pedal_end = 0.02;  // of its way: nearer to either it may have stopped within the frame

bool is_at_end(double brake) { return brake < pedal_end || brake > 1 - pedal_end; }

}

void BrakeKey::Rates::note(double rate) {
    if (size() == kept) pop_front();
    push_back(rate);
}

// But for some, which a late frame or a short tap has spoiled. A foot rests on its way, and hurries.
bool BrakeKey::Rates::are_regular() const {
    constexpr double tolerance = 0.1;
    constexpr std::size_t spoiled = 3;
    if (size() < kept) return false;
    std::deque<double> rates = *this;
    std::ranges::sort(rates);
    return rates[spoiled] > 0 && rates[kept - 1 - spoiled] <= (1 + tolerance) * rates[spoiled];
}

bool BrakeKey::step(const telemetry::TelemetryData& frame) {
    constexpr double at_once = 1000;
    const double before = std::exchange(brake_, frame.brake);
    const double passed = frame.timestamp - std::exchange(time_, frame.timestamp);
    const double moved = brake_ - before;
    if (passed <= 0) return is_key_;
    const bool is_on_its_way = !is_at_end(before) && !is_at_end(brake_);
    const bool has_jumped = std::fabs(moved) > 1 - 2 * pedal_end;
    if (!is_on_its_way && !has_jumped) return is_key_;
    if (moved >= 0) down_.note(has_jumped ? at_once : moved / passed);
    if (moved <= 0) up_.note(has_jumped ? at_once : -moved / passed);
    is_key_ = down_.are_regular() && up_.are_regular();
    return is_key_;
}

}
