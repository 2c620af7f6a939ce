#pragma once
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <optional>
#include <string_view>

namespace driving {

// When to use DRS, the battery and push-to-pass in a race, by who is close ahead and behind.
class OvertakingAids {
public:
    void judge(const Tick& tick, Lines& lines);

    [[nodiscard]] static bool matter(const Tick& tick);

private:
    enum class Battle : std::uint8_t { clear, attacking, defending, sandwiched };
    enum class Drs : std::uint8_t { idle, approaching, available, open, ended };
    enum class Charge : std::uint8_t { unknown, low, full };
    [[nodiscard]] static Battle battle_of(const Tick& tick);
    [[nodiscard]] Drs drs_of(const telemetry::TelemetryData& frame) const;

    // The key of a line; empty: nothing to say
    [[nodiscard]] std::string_view about_drs(const Tick& tick, Battle battle);
    [[nodiscard]] std::string_view about_battery(const Tick& tick, Battle battle);
    [[nodiscard]] std::string_view about_push_to_pass(const Tick& tick, Battle battle);

    bool has_drs_ = false;
    Drs drs_ = Drs::idle;
    bool has_told_of_zone_ = false, has_told_of_last_pushes_ = false;
    std::optional<std::int32_t> defended_lap_;
    Charge told_charge_ = Charge::unknown;
    std::string_view told_at_zone_;
    Cooldown drs_line_{15}, same_zone_line_{240}, battery_line_{30}, low_line_{240}, full_line_{240},
        push_line_{120};
};

}
