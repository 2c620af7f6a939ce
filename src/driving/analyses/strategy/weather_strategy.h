#pragma once
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/reminders.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace driving {

struct DrivingSnapshot;

// Who is on the wrong tires makes up for the stop before the flag, or before the next rain.
[[nodiscard]] bool pays_to_fit_slicks(const Tick& tick);
[[nodiscard]] bool pays_to_fit_wets(const Tick& tick);

// At a stop that he makes whatever the weather. Unknown: the same kind again
[[nodiscard]] telemetry::Tyre tyres_to_fit(const Tick& tick);
// "Box this lap", and for which tires, when he is on the wrong ones
[[nodiscard]] std::string pit_call_key(const Tick& tick);

// In a race, whether a change of weather is worth a stop: what the stop costs against what the wrong tyres
// cost over the laps that are left.
struct WeatherStrategy {
    static bool matters(const Tick& tick);
    void judge(const Tick& tick, Lines& lines);
    void publish(const Tick& tick, DrivingSnapshot& snapshot) const;

private:
    enum class Advice : std::uint8_t { stay_out, pit_soon, pit_next_lap, pit_now };
    struct Decision {
        Advice advice;
        std::string_view key;
        std::int32_t laps = 0;  // until the stop, when it is soon; the one on which it counts
        bool operator==(const Decision&) const = default;
    };
    struct Outlook;
    [[nodiscard]] std::optional<Decision> decide_on_slicks(const Outlook& outlook) const;
    [[nodiscard]] std::optional<Decision> decide_on_wets(const Outlook& outlook) const;
    static coaching::CoachingMessage line_of(const Decision& decision);

    Cooldown rest_{60};
    // What was said of the tyres that are on the car now
    bool on_wets_ = false, heavy_rain_said_ = false, drying_said_ = false;
    std::optional<Decision> last_;
    Reminders reminders_;  // of that, where he was called in
};

}
