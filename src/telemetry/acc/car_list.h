#pragma once
#include "telemetry/acc/broadcasting/client.h"

#include <optional>
#include <string_view>
#include <vector>

namespace telemetry::acc {

// The game's lap count and its position on the lap do not change at exactly the same moment. This one steps
// when the position wraps.
class CarLapState {
public:
    std::uint16_t corrected(std::uint16_t laps, float spline_position);

private:
    struct Before {
        std::uint16_t laps;
        float spline_position;
    };
    [[nodiscard]] std::int32_t next_correction(const Before& before, const Before& now) const;
    std::optional<Before> before_;
    std::int32_t correction_ = 0;
};

// Counts a car's visits to its box, but not the one during which it is first seen.
class AccPitStopCounter {
public:
    std::uint8_t update(broadcasting::Location location, std::uint16_t speed);

private:
    bool is_known_ = false, is_counted_ = false;
    std::uint8_t stops_ = 0;
};

// What one session has shown of a car: its latest record, who drives it, and what only we count.
struct SessionCar : broadcasting::Car {
    bool is_active = false;        // heard from just now
    std::uint64_t last_heard = 0;  // of two cars, the one with the lower number has been gone longer
    std::uint8_t pit_stops = 0;
    bool is_seen_late = false;  // first in mid-race: it may have stopped before
    // In a race: it has not driven to its place on the lap, but waits for the start or was taken to its box.
    bool has_lap_before_it = false;
    std::optional<broadcasting::EntryListCar> entry;
    std::optional<std::string_view> car_class;
    CarLapState lap_state;
    AccPitStopCounter pit_stop_counter;

    [[nodiscard]] std::string driver_name() const;  // who drives it now; empty when unknown
    void enter(const broadcasting::EntryListCar& entry);
};

// A car that misses an update, or leaves, keeps its last record until the session changes, or until
// there are more cars than on any grid: then the one gone longest makes room.
class SessionCars {
public:
    static constexpr std::size_t most_cars = 200;

    // True for a new session, which has forgotten all cars.
    bool begin_if_new(const broadcasting::RealtimeUpdate& session);
    void merge(const std::vector<const broadcasting::Car*>& active,
               const CarTable<broadcasting::EntryListCar>& entries);
    void merge(const broadcasting::Client& client) { merge(client.active_cars(), client.heard().entries); }

    [[nodiscard]] const CarTable<SessionCar>& cars() const { return cars_; }

private:
    struct Session {
        std::uint16_t index;
        float time;
        std::uint8_t type, phase;
    };
    [[nodiscard]] bool has_lap_before_it(const SessionCar& before, const broadcasting::Car& now) const;
    void forget_longest_gone();

    std::uint64_t heard_ = 0;
    std::optional<Session> session_;
    CarTable<SessionCar> cars_;
};

[[nodiscard]] std::vector<std::uint16_t> unknown_car_indices(
    const std::vector<const broadcasting::Car*>& cars, const CarTable<broadcasting::EntryListCar>& entries);

// ms: of every car's best and last lap
[[nodiscard]] std::optional<std::int32_t> fastest_valid_car_lap(const CarTable<SessionCar>& cars);

}
