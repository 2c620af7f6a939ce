#pragma once
#include "driving/readings/brake_temperatures.h"
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstddef>
#include <cstdint>
#include <deque>
#include <optional>

namespace driving {

enum class BrakeState : std::uint8_t { cold, warming, optimal, hot, critical, unknown };

// Warns when the brakes run too hot or stay cold, and tells when they have recovered.
struct BrakeHeat {
    void judge(const Tick& tick, Lines& lines);

private:
    struct Sample {
        double time;                    // s
        telemetry::Wheels temperature;  // °C
    };
    // Soon again only when it has got clearly worse
    struct Warning {
        double soon, later;  // s
        std::optional<double> said = {};
        float said_of = 0;                             // °C
        bool start_if_due(double now, float badness);  // °C, of cold ones below 0
    };

    void add_sample(const Tick& tick);
    [[nodiscard]] telemetry::Wheels mean() const;
    void change_to(BrakeState state, double now);
    void warn(const Tick& tick, bool is_critical, std::size_t wheel, float temperature, Lines& lines);
    void tell_cold(const Tick& tick, const telemetry::Wheels& temperature, Lines& lines);
    void tell_recovered(const Tick& tick, const telemetry::Wheels& temperature,
                        const BrakeTemperatures& limits, Lines& lines);

    std::deque<Sample> samples_;  // of the last seconds
    BrakeState state_ = BrakeState::unknown;
    std::optional<double> changed_at_;   // s
    std::optional<BrakeState> trouble_;  // from which they have not recovered: cold, hot or critical
    Warning critical_line_{45, 240}, hot_line_{120, 900}, cold_line_{90, 900};
    Cooldown recovered_line_{90};
    Cooldown not_cold_{60};  // all cool down on a long straight
    bool hot_heard_ = false;
    bool have_been_warm_ = false;  // a light car's never are
};

}
