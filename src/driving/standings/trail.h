#pragma once
#include <deque>
#include <optional>

namespace driving {

// When a car was where, for its last lap. Two cars are as far apart as the time between them at the same
// place: the distance shrinks in every corner, and grows again behind it. Time in which a car stood or
// the game was paused is no distance, so the trail begins anew after it.
class Trail {
public:
    // `place`: 0 to 1 of the lap. A game may tell it less often than it sends frames.
    void follow(float place, double now);
    // The last time that it was there, within its last lap.
    [[nodiscard]] std::optional<double> when_at(float place) const;

    [[nodiscard]] double seen_at() const { return latest_.time; }
    [[nodiscard]] float place() const { return place_; }

private:
    struct Point {
        double time = 0;
        double driven = 0;  // laps since the trail began
    };
    std::deque<Point> points_;  // each further than the one before
    Point latest_;
    Point moved_;  // when it last came some metres further
    float place_ = 0;
    bool is_followed_ = false;
};

}
