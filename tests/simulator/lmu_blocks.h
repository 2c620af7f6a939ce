#pragma once
#include "game.h"
#include "published_block.h"

#include <functional>
#include <map>

namespace simulator {

// The three memory blocks of Le Mans Ultimate's plug-in.
class LmuBlocks {
public:
    explicit LmuBlocks(const std::string& folder);
    void publish(const Moment& moment, Screen screen, int session);

    PublishedBlock motion, scoring, camera;
    std::function<void()> retouch;  // has the last word before everything is published
    // Laps are timed at the line; the distance begins anew so far behind it, m.
    double distance_line = 1.6;

private:
    struct SectorTimes {
        double first = 0, second = 0;  // of the running lap, s
    };
    void set_standings(const Moment& moment, Screen screen, int session);
    void set_session(const Moment& moment, int session);
    void set_standing(const Moment& moment, std::size_t car, std::size_t at);
    void set_flags(const Moment& moment);
    void set_motion(const Moment& moment, std::size_t car, std::size_t at);
    void set_wheels(WrittenFields car_motion, const CarState& car);

    std::map<std::size_t, SectorTimes> sectors_;
    std::uint32_t version_ = 0;
    std::optional<double> scored_at_;  // s
};

// Every third car is a Hypercar, an LMP2 or a GT3.
struct LmuCar {
    std::string vehicle, car_class, team;
};
[[nodiscard]] LmuCar lmu_car(std::size_t car);

}
