#pragma once
#include "setups/axles.h"
#include "setups/clicks.h"

#include <filesystem>
#include <map>

// What an installed car of Assetto Corsa says about its own setup. Only cars with an open `data` folder say
// anything: a packed one stays closed.
namespace setups {

// In the numbers of a setup file, so camber in tenths of a degree.
struct AcSetupRange {
    std::optional<float> default_value;
    float min = 0, max = 0, step = 1;
    bool show_clicks = false;  // its file holds clicks, not the value: we leave it alone

    [[nodiscard]] float snapped(float value) const;
    // Where a setup without a baseline starts.
    [[nodiscard]] std::optional<float> usable_default() const;
};

struct AcCarData {
    std::map<std::string, AcSetupRange, std::less<>> ranges;  // by section, in capitals: "PRESSURE_LF"
    PerAxle<std::optional<float>> ideal_pressure;             // psi, hot
    PerAxle<std::optional<float>> static_pressure;            // psi, cold: with which the car comes
    bool has_bias_in_cockpit = false;                         // which its setup need not have

    [[nodiscard]] const AcSetupRange* range(std::string_view name) const;
};

// "CAMBER", 0 is "CAMBER_LF".
[[nodiscard]] std::string ac_wheel_section(std::string_view name, std::size_t wheel);

[[nodiscard]] std::optional<AcCarData> parse_ac_car_data(std::string_view setup_ini,
                                                         std::string_view tyres_ini,
                                                         std::string_view brakes_ini = "");
// From the Steam libraries of this home.
[[nodiscard]] std::optional<AcCarData> read_ac_car_data(const std::filesystem::path& home,
                                                        std::string_view car);

[[nodiscard]] bool ac_param_is_adjustable(const AcCarData& car, std::string_view name);

struct AcPressureWindow {
    PerAxle<float> ideal_hot_psi;
    float min_cold_psi, max_cold_psi;

    bool operator==(const AcPressureWindow&) const = default;
};
// Logs what it finds.
[[nodiscard]] std::optional<AcPressureWindow> ac_pressure_window(std::string_view car, const AcCarData& data);

}
