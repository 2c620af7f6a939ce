#pragma once
#include "driving/analyses/gears/gearbox.h"
#include "driving/tick/tick.h"

#include <cstdint>
#include <optional>
#include <string>

namespace driving {

class Analyses;
struct DrivingSnapshot;

// Notices a gear that is too high for a corner, a shift that comes too late, and an engine on the limiter.
// What it sees of the car it teaches the gearbox.
class GearChoice {
public:
    void watch(const Tick& tick, Analyses& all);
    void publish(const Tick& tick, DrivingSnapshot& snapshot) const;

private:
    struct Moment {
        double time;
        std::int32_t gear;
        float rpm;
    };
    // For as long as something holds
    struct Period {
        Moment first;
        double last;  // s
        coaching::TechniqueMoment at;
        double rpm_sum = 0;
        int frames = 0;
    };
    // The period that ends with this tick
    static std::optional<Period> follow(std::optional<Period>& period, bool holds, std::string_view name,
                                        const Tick& tick);
    void begin_car(const Tick& tick, Gearbox& gearbox);
    void teach(const Tick& tick);
    [[nodiscard]] bool lugs(const Tick& tick) const;
    [[nodiscard]] bool is_on_limiter(const Tick& tick) const;
    void judge_lugging(const Period& period, const Tick& tick);
    void judge_upshift(const Moment& before, const Tick& tick);
    void judge_limiter(const Period& period, const Tick& tick);
    void log_state(const Tick& tick) const;

    struct Car {
        std::string name;
        names::GameKind game = {};
        Gearbox* gearbox = nullptr;  // of GearLearning, which keeps each for the whole run
        float max_rpm = 0;           // as the game last told it
        float limiter_rpm = 0;
        std::int32_t top_gear = 0;
        std::optional<Moment> before = {}, in_gear = {};  // the last frame, and the last in a forward gear
        double shifted_at = 0;
    } car_;
    Circuit circuit_;
    std::optional<Period> lugging_, on_limiter_;
    std::uint64_t frames_ = 0;
    std::uint32_t lugged_ = 0, shifted_late_ = 0;
};

}
