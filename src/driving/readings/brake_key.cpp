#include "driving/readings/brake_key.h"

#include "base/statistics.h"
#include "telemetry/frame/telemetry_data.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace driving {
namespace {

constexpr std::size_t strokes = 12;  // that are remembered
constexpr double at_once = 8;        // 1/s; there are not enough frames to tell faster ones apart

// A late frame spoils some, and so does who taps the key to brake less.
bool are_regular(const std::deque<double>& rates, double share) {
    constexpr double tolerance = 0.1;
    if (rates.size() < strokes) return false;
    const double usual = median({rates.begin(), rates.end()}).value();
    const auto is_usual = [&](double rate) { return std::fabs(rate - usual) <= tolerance * usual; };
    return static_cast<double>(std::ranges::count_if(rates, is_usual)) >= share * strokes;
}

}

void BrakeKey::note(double rate, bool is_down) {
    std::deque<double>& rates = is_down ? down_ : up_;
    if (rates.size() == strokes) rates.pop_front();
    rates.push_back(std::min(rate, at_once));
    const double share = is_key_ ? 0.5 : 0.75;
    is_key_ = are_regular(down_, share) && are_regular(up_, share);
}

bool BrakeKey::turns(const Point& now) const {
    const std::size_t count = stroke_.size();
    return count >= 2
           && (now.brake - stroke_[count - 1].brake) * (stroke_[count - 1].brake - stroke_[count - 2].brake)
                  < 0;
}

// False: it was too short to tell anything.
bool BrakeKey::end_stroke() {
    constexpr std::size_t fewest = 3;
    const std::vector<Point> stroke = std::exchange(stroke_, {});
    if (stroke.size() < fewest) return false;
    const double moved = stroke.back().brake - stroke.front().brake;
    note(std::fabs(moved) / (stroke.back().time - stroke.front().time), moved > 0);
    return true;
}

bool BrakeKey::step(const telemetry::TelemetryData& frame) {
    constexpr double end = 0.02;  // nearer to one it may have stopped between two frames
    const Point now{frame.timestamp, frame.brake};
    const double passed = now.time - std::exchange(time_, now.time);
    if (passed < 0) stroke_.clear();
    if (passed <= 0) return is_key_;

    if (now.brake < end || now.brake > 1 - end) {
        const bool is_down = now.brake > 0.5, came_all_the_way = std::exchange(was_down_, is_down) != is_down;
        if (!end_stroke() && came_all_the_way) note(at_once, is_down);
        return is_key_;
    }
    constexpr std::size_t longest = 60;  // frames, 2 s: a foot that rests
    if (turns(now)) {
        stroke_.pop_back();  // it may have turned before that one, too
        end_stroke();
    } else if (stroke_.size() == longest) {
        end_stroke();
    }
    stroke_.push_back(now);
    return is_key_;
}

}
