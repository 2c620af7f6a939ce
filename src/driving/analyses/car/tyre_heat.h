#pragma once
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <array>
#include <optional>
#include <vector>

namespace driving {

struct TyreTemperatures;

// Tells when tyres are too hot or too cold, and once when all four have come into their window.
struct TyreHeat {
    void judge(const Tick& tick, Lines& lines);

    [[nodiscard]] static bool matters(const Tick& tick);

private:
    using Wheels = std::vector<std::size_t>;
    // The more often it was said without the other in between, the longer it waits.
    struct Warnings {
        int in_a_row = 0, since_window = 0;
        telemetry::Wheels last{};  // °C, of the wheels that were spoken of; 0: none

        [[nodiscard]] double pause() const { return in_a_row == 0 ? 30 : in_a_row == 1 ? 60 : 120; }
        void heard(const telemetry::Wheels& temperatures);
        [[nodiscard]] bool is_repetition(const Wheels& wheels, const telemetry::Wheels& temperatures) const;
    };

    [[nodiscard]] bool may_warn(const Tick& tick, const Warnings& warnings) const;
    [[nodiscard]] bool lasts(std::size_t wheel, double now) const;
    void warn(const Tick& tick, const telemetry::Wheels& temperatures, bool hot, const Wheels& wheels,
              const TyreTemperatures& window, Lines& lines);
    void all_in_window(const Tick& tick, const TyreTemperatures& window, Lines& lines);

    std::array<bool, 4> cold_{};
    std::array<std::optional<double>, 4> outside_since_{};  // its window
    bool may_be_wets_ = false;     // a set without a name, from the rain until it is as warm as slicks are
    bool have_been_warm_ = false;  // a road car's tires never are, nor a historic one's
    Warnings hot_warnings_, cold_warnings_;
    std::optional<double> last_line_;
    std::int32_t last_lap_ = 0;  // with a warning
};

}
