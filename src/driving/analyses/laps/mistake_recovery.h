#pragma once
#include "driving/state_of_mind/mistakes.h"
#include "driving/tick/cooldown.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <map>
#include <optional>

namespace driving {

struct DriverSessionContext;

// After a mistake one calm sentence; more of them would only upset the driver. Who makes the same one again
// and again, here and in earlier sessions, hears that too.
class MistakeRecovery {
public:
    void observe(const Tick& tick);
    void judge(const Tick& tick, Lines& lines);

    [[nodiscard]] static bool can_help(const Tick& tick);

private:
    enum class Kind : std::uint8_t { impact, off_track, lost_lap, spin, major };
    struct Facts;
    struct Found {
        double at;  // as Tick::now
        Kind kind;
        double severity;
        std::optional<double> magnitude;        // of a contact
        const names::CornerDefinition* corner;  // of the tick's list
        std::shared_ptr<const CornerList> corners;
    };
    static void record(const Found& found, const Tick& tick);
    [[nodiscard]] coaching::CoachingMessage answer(const Found& found, const Tick& tick,
                                                   const DriverSessionContext& driver);

    Mistakes mistakes_;
    std::optional<Found> found_;
    std::array<int, 5> today_{};             // of each kind
    std::map<std::int32_t, int> off_today_;  // in each corner
    int told_ = 0;
    Cooldown pause_{30};
    bool has_warned_ = false;
};

}
