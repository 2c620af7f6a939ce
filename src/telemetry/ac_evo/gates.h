#pragma once
#include "base/clock.h"
#include "telemetry/ac_evo/pages.h"
#include "telemetry/shared/liveness.h"

#include <optional>
#include <string>

// What a frame has to pass before it is believed to be the player's.
namespace telemetry::ac_evo {

// While the game loads, the car stands there with ice-cold tyres.
[[nodiscard]] bool is_in_the_car(const Page& physics);

// In its pit box the game may stop counting its frames, though the session goes on.
class Liveness {
public:
    bool check(const Pages& pages, Instant now);  // true: nothing comes any more

private:
    std::optional<std::int32_t> packet_, time_left_;
    StaleTimer timer_;
};

// The page shows whatever car the game's camera follows.
class ShownCar {
public:
    bool follow(const Page& graphics);  // true: it is the player's
    [[nodiscard]] bool is_another() const { return is_away_; }

private:
    void log_change(const Page& graphics, CarId shown, CarId players);
    bool is_away_ = false;
    int lines_ = 0;
    std::optional<std::pair<CarId, CarId>> last_;
};

// After the finish the page may move on to another car without saying so: then its names change, or its lap
// does. The player may cross the line once more.
class FinishLock {
public:
    // `laps`: the game's number, see LapCount::published
    bool lets_through(const Pages& pages, std::int32_t laps);
    [[nodiscard]] bool has_driven_on() const { return kept_ && kept_->has_driven_on; }

private:
    struct Finisher {
        std::string car;
        std::int32_t lap;
        bool has_driven_on = false, is_gone = false;
    };
    std::optional<Finisher> kept_;
};

}
