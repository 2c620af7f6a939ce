#pragma once
#include <cstdint>
#include <deque>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace database {
struct ApexGear;
struct GearSampleRow;
}

namespace driving {

struct GearSample {
    std::int32_t gear = 0;
    float speed = 0;  // km/h
    float rpm = 0, throttle = 0, brake = 0, g_lon = 0, g_lat = 0;
    double in_gear_s = 0;  // since the last shift
    double seconds = 0;    // since the sample before
};

// Hills and wind make the same car pull otherwise on another track.
struct Circuit {
    std::string track, layout;

    auto operator<=>(const Circuit&) const = default;  // NOLINT(modernize-use-nullptr): there is none
};

// What driving has shown of a car's gears: their ratios, and where the engine pulls.
class Gearbox {
public:
    // From stored laps, by lap and time
    [[nodiscard]] static Gearbox from(std::span<const database::GearSampleRow> rows);
    void learn(const GearSample& sample, const Circuit& circuit);

    [[nodiscard]] std::int32_t top_gear() const { return top_gear_; }  // 0: none was seen
    [[nodiscard]] std::vector<std::int32_t> gears() const;             // whose ratio is known
    [[nodiscard]] std::optional<float> rpm_per_kmh(std::int32_t gear) const;
    // Below it the engine gives less than nine tenths of its best pull.
    [[nodiscard]] std::optional<float> pulls_from_rpm() const;
    // From where the next gear pulls at least as hard
    [[nodiscard]] std::optional<float> optimal_upshift_rpm(std::int32_t gear, const Circuit& circuit) const;

    // At which the driver usually takes an apex
    [[nodiscard]] std::optional<float> apex_rpm(std::span<const database::ApexGear> apexes) const;
    // Without a habit of the driver's to go by, first gear is for the start alone.
    [[nodiscard]] std::optional<std::int32_t> gear_for_speed(float speed,
                                                             std::optional<float> apex_rpm) const;

private:
    struct Pull {
        double g_seconds = 0, seconds = 0;

        [[nodiscard]] double g() const { return g_seconds / seconds; }
    };
    struct Gear {
        std::deque<float> ratios;  // the latest
        float highest_rpm = 0;
        std::map<int, Pull> pull;  // at full throttle, by steps of 250 rpm

        [[nodiscard]] std::optional<float> pulls_from_rpm() const;
    };
    struct FlatOut {
        float g_lon, rpm;
    };
    using BySpeed = std::map<int, std::deque<FlatOut>>;  // steps of 5 km/h
    void learn_gear(const GearSample& sample);

    std::map<std::int32_t, Gear> gears_;
    std::map<Circuit, std::map<std::int32_t, BySpeed>> on_straights_;  // by gear
    std::int32_t top_gear_ = 0;
};

// Where the limiter is: as the game says, else as is known of the car
[[nodiscard]] float car_max_rpm(std::string_view car, float reported);
// Below it the engine lugs. None: it cannot be told.
[[nodiscard]] std::optional<float> low_rpm_threshold(const Gearbox& gearbox, std::string_view car,
                                                     float reported_max);

}
