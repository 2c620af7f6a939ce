#pragma once
#include "coaching/queue/reference_times.h"
#include "telemetry/frame/telemetry_data.h"

#include <optional>

namespace driving {

// How much of the lap is driven, 0 to 1. `pace`: s, of a normal lap.
[[nodiscard]] float lap_fraction(const telemetry::TelemetryData& frame, std::optional<float> pace);

// How much of the formation lap the car still has to drive. It burns fuel, and is none of the race's laps.
class FormationLap {
public:
    [[nodiscard]] float laps_to_green(const telemetry::TelemetryData& frame);

private:
    bool has_left_grid_ = false;
};

struct PlaceInRace {
    std::int32_t lap_number = 0;  // of the lap that the car is on
    float driven = 0;             // of that lap
    float lap_time = 1;           // beside the driver's: 0.9 is faster
    bool is_reckoned = false;     // nobody sees him, and he may have stopped since
};
// Of the whole field: he ends the race for every class. `found`: for games that do not tell him
[[nodiscard]] std::optional<PlaceInRace> leader_of(const telemetry::TelemetryData& frame,
                                                   const telemetry::SessionOpponents& standings,
                                                   std::optional<float> pace,
                                                   const std::optional<PlaceInRace>& found = {});

// The race is over for everybody with the first crossing of the line after the leader has finished. He does
// that on the lap on which the time is up, or after the last one that counts, whatever comes first.
class RaceEnd {
public:
    // From here to the driver's last crossing. `leader`: none when nobody knows him; the driver then counts
    // as one. Who is lapped has a lap less to go, and who drives in a slower class will have been lapped more
    // often by then. While nobody can tell which of the two crosses the line first, the lap after it counts,
    // too. `usual_lap`: tells how much of its time a car needs to a place on the lap.
    [[nodiscard]] std::optional<float> laps_to_go(const telemetry::TelemetryData& frame,
                                                  std::optional<float> pace,
                                                  const std::optional<PlaceInRace>& leader,
                                                  bool is_pace_rough = false,
                                                  const coaching::ReferenceTimes* usual_lap = nullptr);
    // The time will run out before the leader has ended his lap: no estimate can change that any more, and a
    // rough pace has to leave room for a much quicker lap.
    [[nodiscard]] bool is_time_up() const { return is_time_up_; }
    // Nobody knows where the leader is: the time is up and he may have begun another lap before, or he may
    // come to the line behind the driver.
    [[nodiscard]] bool may_last_longer() const { return may_last_longer_; }

private:
    // Of who drives in a slower class. `until_flag`: his laps in the time that the leader still needs.
    // `doubt`: how wrong a lap of that may be.
    void find_own_last(float own_laps, float until_flag, float doubt);

    bool is_time_up_ = false, may_last_longer_ = false;
    bool was_lapped_ = false;                 // or about to be: he was shown a blue flag
    std::int32_t laps_down_ = 0;              // when the leader was last seen
    std::optional<std::int32_t> time_up_on_;  // the leader's lap, as it was while the clock still ran
    std::optional<PlaceInRace> own_at_zero_;  // the driver's place as the clock reached 0
    std::optional<std::int32_t> own_last_;    // of who drives in a slower class
    bool is_leader_home_ = false;
};

}
