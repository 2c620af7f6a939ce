#pragma once
#include "telemetry/frame/telemetry_data.h"
#include "telemetry/iracing/block.h"
#include "telemetry/iracing/session_text.h"

#include <deque>
#include <optional>

namespace telemetry::iracing {

// The game counts the way to the line as lap 0, knows no lap while the driver is out of his car, and shows
// the clock of the lap before for up to two seconds behind the line. Here a lap has one number and one clock.
class LapCount {
public:
    void step(const Row& row, bool race, std::optional<std::int32_t> laps_in_results);
    void begin_session();  // but for `from_line`

    [[nodiscard]] std::int32_t number() const { return number_.value_or(1); }
    [[nodiscard]] std::uint32_t from_line() const { return from_line_; }  // see DriveSigns
    [[nodiscard]] float time() const { return time_; }                    // s, below 0 when it does not count

private:
    std::optional<std::int32_t> counted_, number_;
    std::optional<double> began_at_;  // s
    std::uint32_t from_line_ = 0;
    float time_ = 0;
};

// Counts how much fuel a lap takes, since the simulator does not.
class FuelUse {
public:
    // How many laps the tank will last; 0 until a whole lap has been driven. `lap`: as the game counts
    float laps_left(std::int32_t lap, float fuel);

private:
    struct LapStart {
        std::int32_t lap;
        float fuel;
        bool was_seen;  // whole, without a stop, and not by a program that was started in its middle
    };
    std::optional<LapStart> start_;
    std::deque<float> used_;  // by the last laps, l
    float fuel_ = 0;          // in the last frame
};

// Times the sectors, since the simulator does not.
class SectorClock {
public:
    // ms that the last whole sector took; 0 until one has been driven.
    std::int32_t last_sector(std::int32_t sector, std::int32_t lap_time);

private:
    std::int32_t sector_ = -1, lap_time_ = 0, last_ = 0;
    std::optional<std::int32_t> started_at_;  // ms into the lap
};
[[nodiscard]] std::int32_t sector_at(float lap_fraction, const std::optional<SectorStarts>& starts);

// Metres are counted from a point near the first position that was seen.
class Ground {
public:
    std::optional<Vec3> position(const Row& row);

private:
    struct Place {
        double latitude, longitude;  // degrees
    };
    std::optional<Place> origin_;
};

struct CarMemory {
    void begin_session() {
        lap.begin_session();
        fuel = {};
        sectors = {};
    }

    LapCount lap;
    FuelUse fuel;
    SectorClock sectors;
};

// What the simulator says of the driver's own car. `text` may be null.
[[nodiscard]] TelemetryData car_frame(const Row& row, const SessionText* text,
                                      const std::optional<SectorStarts>& sectors, CarMemory& memory);

}
