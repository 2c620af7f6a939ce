#pragma once
#include "telemetry/lmu/scene.h"
#include "telemetry/shared/lap_on_road.h"

#include <map>

namespace telemetry::lmu {

// Where the cars are on their laps. The game tells it five times a second, and a car may go 17 m until the
// next time; how fast it goes is told much oftener.
class RoadPositions {
public:
    struct Place {
        double metres = 0;
        std::int32_t lap = 1;  // turns with the metres
    };
    void step(const Scene& scene);
    [[nodiscard]] Place of(std::int32_t id) const;

private:
    struct Car {
        Place place;
        double told = 0;    // m, by the game
        double metres = 0;  // the same lap's: beyond its end until the game tells the next
        LapOnRoad lap;
    };
    [[nodiscard]] static double metres(const Scene& scene, const Fields& standing, const Car& before);

    std::map<std::int32_t, Car> cars_;  // by id
};

}
