#pragma once
#include "base/clock.h"
#include "overlays/feeds/field.h"

#include <deque>
#include <map>
#include <set>

// What can only be seen by watching the field on every tick.
namespace overlays {

class GapTrendWindows {
public:
    // "closing", "stable" or "extending", by the last five seconds
    std::string_view battle_gap_trend(std::int32_t focused, std::int32_t other, float gap, Instant now);

private:
    struct Sample {
        Instant at;
        float gap;
    };
    std::map<std::pair<std::int32_t, std::int32_t>, std::deque<Sample>> pairs_;
};

// The cars that are about to be lapped. One tick alone may be a lap counter that is late at the line.
class BlueFlags {
public:
    void step(const Field& field);
    [[nodiscard]] bool is_shown_to(std::int32_t id) const { return confirmed_.contains(id); }

private:
    std::set<std::int32_t> found_, confirmed_;
};

// Games go on counting places, gaps and laps behind the flag, while the cars roll out or leave. In the field
// a car stays as it has finished, also when it is gone.
class FinishTracker {
public:
    void step(Field& field, Instant now, bool is_paused);
    // In the order of the line, as they were then, and with that place
    [[nodiscard]] const std::vector<Car>& finished() const { return finished_; }
    // False for who came when somebody was home already, unless the game tells the result.
    [[nodiscard]] bool knows_winner() const { return knows_winner_; }

private:
    [[nodiscard]] bool has_place(std::int32_t position) const;
    [[nodiscard]] bool counts_from_another(const Field& field) const;
    void share_places(Field& field) const;
    void note(const Car& car, bool is_alone, bool gaps_are_wrong, Instant now);
    void take_result(const Field& field, Instant now);
    void keep_result(Field& field) const;

    std::vector<Car> finished_;
    std::vector<Instant> home_since_;  // of each
    bool knows_winner_ = false;
    std::optional<Instant> stepped_at_;
    bool has_paused_ = false;  // since the winner came home: our clock went on
};

// Some races go on for a lap once their time is up, counted from the one on which the leader was then.
class LapsAfterZero {
public:
    void step(Field& field, const telemetry::SessionContext& session);

private:
    bool had_time_ = false;  // else he may be on any of them
    std::optional<std::int32_t> last_;
};

// Most games stop listing who has given up.
class Retired {
public:
    void step(const Field& field, const telemetry::SessionContext& session, Instant now);
    // As they were last seen, the latest first
    [[nodiscard]] std::vector<Car> cars(Instant now) const;

private:
    struct Seen {
        Car car;
        Instant at;
    };
    std::vector<Seen> seen_;
};

class StoppedCars {
public:
    struct Stop {
        std::uint64_t id;
        std::string driver;
        std::int32_t car_index;
        std::optional<float> time_ms;  // on the session's clock, where the game tells it
    };

    // Answers those that have stopped just now.
    std::vector<Stop> step(const Field& field, const telemetry::SessionContext& session, Instant now);
    [[nodiscard]] bool is_stopped(std::int32_t id) const;

private:
    struct Standing {
        Instant since;
        bool told = false;
    };
    std::map<std::int32_t, Standing> standing_;
    std::set<std::int32_t> have_driven_;
    std::uint64_t count_ = 0;
};

// Before the start and after the flag everybody stands.
[[nodiscard]] bool is_running(const telemetry::SessionContext& session);

}
