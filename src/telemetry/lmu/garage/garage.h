#pragma once
#include "base/guarded.h"
#include "telemetry/lmu/garage/brake_bias_points.h"
#include "telemetry/lmu/garage/values.h"

#include <atomic>
#include <functional>
#include <memory>

namespace telemetry::lmu {

// The car that is loaded in the game, and what its garage says about it.
struct LoadedCar {
    std::string name;                           // as the game has it, "Team WRT 2025 #46:LMGT3"
    std::optional<std::string> scoring_class;   // "Hyper", "GT3"
    std::optional<std::string> garage_classes;  // as the garage screen lists them
    std::optional<std::string> folder;          // below the game's vehicles
    std::optional<GarageValue> brake_balance, fuel_level;
    std::optional<Wheels> cold_pressures;  // psi
    std::optional<bool> fixed_setup_race;
    std::shared_ptr<const GarageValues> settings;  // that it drives with; null until it has been asked
};

// Whom an answer of the game is for. One that comes when the car or the session has changed is dropped.
struct GarageVisit {
    std::string car;
    std::uint64_t generation = 0;
};

// What is known of the garage. It outlives connections: setups are written when the game is long gone.
class Garage {
public:
    explicit Garage(std::optional<std::filesystem::path> bias_points_file = {})
        : bias_points(std::move(bias_points_file)) {}

    // The reader, in every frame: which car is driven, in which session. Never waits; none when the garage is
    // busy. The spectator's car has no class.
    struct Seat {
        std::uint64_t generation = 0;
        std::optional<Wheels> cold_pressures;
        bool fixed_setup = false;
    };
    [[nodiscard]] std::optional<Seat> sit_down(std::string_view car, std::string_view scoring_class,
                                               std::int32_t session);
    void end_session();  // the same, in every frame between two sessions
    void leave();

    // Before a race: the game has loaded a car that nobody drives yet.
    [[nodiscard]] GarageVisit note_vehicle_in(std::string_view car);

    [[nodiscard]] bool is_current(std::uint64_t generation) const;
    [[nodiscard]] std::optional<LoadedCar> loaded(std::string_view car) const;
    // What a visit has learned. False: it came too late.
    bool store(const GarageVisit& visit, const std::function<void(LoadedCar&)>& change);
    bool store_setup_pair(const GarageVisit& visit, std::optional<GarageValue> balance,
                          std::optional<GarageValue> fuel);
    bool store_folder(std::string_view car, const std::string& folder);

    // The settings of every car that was ever in this garage, by its name or its model.
    void store_values(std::string_view car, GarageValues values);
    [[nodiscard]] std::shared_ptr<const GarageValues> values_of(std::string_view car) const;

    BrakeBiasPoints bias_points;

private:
    struct Inside {
        LoadedCar car;
        std::optional<std::int32_t> session;
        std::uint64_t generation;
        std::vector<BrakeBiasPoint> points_of_unknown_model;
    };
    using Values = std::map<std::string, std::shared_ptr<const GarageValues>, std::less<>>;

    void publish_identity(std::optional<Inside>& inside, std::string_view car,
                          std::string_view scoring_class);
    void begin_generation(Inside& inside);
    [[nodiscard]] static bool holds(const std::optional<Inside>& inside, std::string_view car);
    bool enter(const GarageVisit& visit, const std::function<void(Inside&)>& change);

    mutable Guarded<std::optional<Inside>> inside_;
    std::atomic<std::uint64_t> last_generation_ = 0;
    Snapshot<Values> values_;
    Guarded<std::monostate> storing_values_;
};

}
