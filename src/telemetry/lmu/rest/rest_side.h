#pragma once
#include "base/threads.h"
#include "names/games.h"
#include "telemetry/lmu/garage/garage.h"
#include "telemetry/lmu/garage/race_garage.h"
#include "telemetry/lmu/rest/live_values.h"
#include "telemetry/reader/telemetry_error.h"

#include <functional>

namespace settings {
struct Config;
}

namespace telemetry::lmu {

inline constexpr std::uint16_t usual_rest_port = 6397;

// What goes through the game's web interface, all of it in the background. It outlives the readers, which
// come and go with the game.
class RestSide {
public:
    struct Settings {
        std::uint16_t port = usual_rest_port;
        std::optional<std::filesystem::path> bias_points_file = {};
        // Writes a setup for a race that nobody drives yet. False: it could not be written.
        std::function<bool(const RaceGarage&)> export_race_setup = {};
        // Which model the driver's car is, told by its folder.
        std::function<void(const LoadedCar&)> note_model = {};
    };
    RestSide(Settings settings, const Clock& clock);
    ~RestSide();
    RestSide(const RestSide&) = delete;
    RestSide& operator=(const RestSide&) = delete;

    // The reader: somebody drives this car, or watches it.
    void follow(const GarageVisit& visit, bool is_spectator);

    // Before the loop starts, for an exporter that needs `garage` first.
    void export_race_setups_with(std::function<bool(const RaceGarage&)> write) {
        settings_.export_race_setup = std::move(write);
    }

    // Standing in its garage before a race, the game cannot be connected to: its blocks are there, but stand
    // still. Its setup can be written all the same, so this looks into that garage.
    void after_attempt(names::GameKind game, const settings::Config& settings,
                       std::optional<TelemetryError::Kind> failure);

    Garage garage;
    LiveExchange live;

private:
    void look_into_garage(bool may_export);

    Settings settings_;
    const Clock& clock_;
    RaceGarageDesk race_garages_;
    std::stop_source stop_;
    BlockingPool tasks_;
};

}
