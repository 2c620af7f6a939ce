#pragma once
#include "base/clock.h"
#include "setups/rules/window.h"

namespace setups::rules {

// The hot pressures of one wheel, one a pass, since its cold pressure last changed.
struct HotPressures {
    std::uint32_t count = 0;
    double sum = 0;
    LastFew<5> tail;
    std::uint32_t streak = 0;  // passes in a row that were off target
    std::optional<std::int32_t> since_lap;
    bool settled = false;  // the tyre had come up to temperature for the latest

    [[nodiscard]] float mean() const { return static_cast<float>(sum / count); }
};

// None where nobody knows what the car wants.
[[nodiscard]] std::optional<PerWheel<float>> hot_pressure_targets(const Car& car, CompoundClass compound);

// Hot pressures against their target. It speaks of a wheel only when that has been off for three passes and
// holds steady, and then leaves it alone for ten minutes.
class PressureRule {
public:
    [[nodiscard]] IssueList judge(const Window& window, bool has_new_samples, Instant now);
    void lap_began(std::int32_t lap, std::optional<float> wetness);
    void new_session();
    void new_tyres();

    [[nodiscard]] const HotPressures& hot_pressures(std::size_t wheel) const {
        return wheels_[wheel].session.hot;
    }

    std::optional<float> air_temp;  // for the evidence

private:
    struct Wheel {
        LastFew<5> history;  // of this set of tyres, since it was last spoken of
        bool is_cold = false;
        std::optional<SetupDirection> advised;
        struct {
            HotPressures hot;
            std::optional<float> cold, wetness_at_start;
            bool track_has_dried = false, settles_next = false;
            std::optional<std::int32_t> advised_on_lap;
            std::optional<Instant> advised_at;
        } session;
    };

    [[nodiscard]] bool can_be_judged(const Window& window) const;
    [[nodiscard]] bool warm_up();  // true: all four are hot
    void mark_settled(Wheel& wheel, std::int32_t lap) const;
    void collect(const Window& window, std::size_t index, float excess, bool has_new_samples);
    [[nodiscard]] bool may_advise(std::size_t index, SetupDirection direction, std::int32_t lap,
                                  Instant now) const;
    [[nodiscard]] SetupIssue off_target(const Window& window, std::size_t index, float target) const;

    PerWheel<Wheel> wheels_{};
    std::optional<float> wetness_;
};

}
