#pragma once
#include "base/record/json_tree.h"
#include "telemetry/lmu/garage/values.h"
#include "telemetry/lmu/rest/live_values.h"

// What stands in the answers of the game's web interface. Whatever does not fit is absent.
namespace telemetry::lmu {

struct GameState {
    std::optional<bool> playerVehicleLoaded, inMonitor;
};
constexpr auto description(Of<GameState>) {
    return record("GameState", field<&GameState::playerVehicleLoaded>(), field<&GameState::inMonitor>());
}

struct SessionInfo {
    std::optional<std::string> session, trackName;  // "RACE1"
    std::optional<float> ambientTemp, trackTemp;    // °C
    std::optional<float> raining, averagePathWetness;
};
constexpr auto description(Of<SessionInfo>) {
    using T = SessionInfo;
    return record("SessionInfo", field<&T::session>(), field<&T::trackName>(), field<&T::ambientTemp>(),
                  field<&T::trackTemp>(), field<&T::raining>(), field<&T::averagePathWetness>());
}

struct GarageSummary {
    struct Display {
        std::optional<std::string> displayName;  // the livery
    };
    struct Car {
        std::optional<std::string> vehFile, fullPathTree;
        std::optional<Display> displayProperties;
    };
    std::optional<Car> car;
    std::optional<bool> fixedSetupRace;

    [[nodiscard]] std::optional<std::string> livery() const;
    [[nodiscard]] std::optional<std::string> install_folder() const;  // "Porsche_963"
};
constexpr auto description(Of<GarageSummary::Display>) {
    return record("GarageDisplay", field<&GarageSummary::Display::displayName>());
}
constexpr auto description(Of<GarageSummary::Car>) {
    using T = GarageSummary::Car;
    return record("GarageCar", field<&T::vehFile>(), field<&T::fullPathTree>(),
                  field<&T::displayProperties>());
}
constexpr auto description(Of<GarageSummary>) {
    return record("GarageSummary", field<&GarageSummary::car>(), field<&GarageSummary::fixedSetupRace>());
}

// The first of these keys that holds a text or a number
[[nodiscard]] std::optional<std::string> json_first_text(const Json& object,
                                                         std::initializer_list<const char*> keys);
// Numbers with three decimals, lists of them in brackets, everything else as JSON
[[nodiscard]] std::string format_setup_json_value(const Json& value);

[[nodiscard]] StandingRows standing_rows(const Json& standings);

struct VehicleCondition {
    std::optional<Wheels> tyres, brakes, suspension_damage;  // 0 to 1
    std::string text;                                        // for the log
};
[[nodiscard]] VehicleCondition vehicle_condition(const Json& answer);
[[nodiscard]] std::optional<Wheels> disc_thickness(const Json& brake_info);  // m

// Virtual energy of one lap, 0 to 1
[[nodiscard]] std::optional<float> energy_in_pit_menu(const Json& pit_menu);
[[nodiscard]] std::optional<float> energy_used(const Json& usage, const std::string& driver);

struct WeatherReport {
    WeatherTable table;
    std::string text;  // for the log
};
[[nodiscard]] WeatherReport weather_report(const Json& answer);

[[nodiscard]] GarageValues garage_values(const Json& car_setup_overview);

}
