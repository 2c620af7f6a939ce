#pragma once
#include "base/guarded.h"

#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace telemetry::lmu {

// What a click of the brake balance means: percent of the braking on the front axle.
struct BrakeBiasPoint {
    std::int32_t click;
    float front;

    bool operator==(const BrakeBiasPoint&) const = default;
};
// As setup files and the garage write it: "14//56.0:44.0"
[[nodiscard]] std::optional<BrakeBiasPoint> parse_lmu_bias_value(std::string_view text);

// The game never tells the whole scale of a car. So every point that was ever seen is remembered in a file.
class BrakeBiasPoints {
public:
    // Without a file they are remembered as long as the program runs.
    explicit BrakeBiasPoints(std::optional<std::filesystem::path> file) : file_(std::move(file)) {}

    void record(const std::string& car_model, const std::vector<BrakeBiasPoint>& points);
    [[nodiscard]] std::vector<BrakeBiasPoint> of(const std::string& car_model);

private:
    using Scale = std::map<std::int32_t, float>;  // by click
    struct Known {
        std::map<std::string, Scale> cars;  // by model
        bool is_loaded = false, may_write = true;
    };
    void load(Known& known) const;
    void save(const Known& known) const;

    std::optional<std::filesystem::path> file_;
    Guarded<Known> known_;
};

}
