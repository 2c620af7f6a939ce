#pragma once
#include "setups/evidence/bottoming.h"
#include "setups/last_few.h"

namespace setups::evidence {

// How far a wheel of the stored setup may travel before it meets its bump stop.
struct BumpStopWindow {
    Clicks clicks{};
    std::optional<PerWheel<float>> mm;  // none: the car's scale is not known
    bool is_loaded = false;             // the driver has been seen on that setup

    bool operator==(const BumpStopWindow&) const = default;
};
[[nodiscard]] BumpStopWindow bump_stop_window_of(std::string_view acc_car, const Clicks& clicks,
                                                 bool is_loaded);

// ACC does not tell where the travel ends. An axle that comes to rest at the same peak lap after lap has
// found its stop: its cap.
class BumpStops {
public:
    void see(const Moment& moment, const std::optional<PerWheel<float>>& static_travel);
    void offer(const BumpStopWindow& window, std::string_view car);
    // The driver may have loaded another setup. The caps before stay, to see what a wider window has done.
    void stop_in_box();
    void new_session();

    // By the caps, else by the window, else by the full travel that the game tells.
    [[nodiscard]] BottomingLimits limits(const PerWheel<float>& full_travel,
                                         const std::optional<PerWheel<float>>& static_travel) const;
    // A wider window has not moved its cap: whatever ends the travel there, it is not the bump stop.
    [[nodiscard]] bool refused(std::size_t axle) const { return axles_[axle].refused; }

private:
    struct Cap {
        float mm;
        std::int32_t window;
    };
    struct Axle {
        LastFew<5> estimates, occupancies;
        std::optional<Cap> cap, earlier_cap;
        bool refused = false;
    };
    struct Lap {
        bool counts = false;  // driven whole, on track and valid
        std::uint32_t loaded_ticks = 0;
        PerAxle<std::uint32_t> contacts{};
        PerAxle<std::array<float, 10>> deepest{};  // descending
    };
    void finish_lap(const BottomingLimits& limits, const std::optional<PerWheel<float>>& static_travel);
    void judge_cap(std::size_t axle, const std::optional<PerWheel<float>>& static_travel);
    void forget_laps();

    BumpStopWindow offered_, window_;  // the second: that these laps were driven with
    PerAxle<Axle> axles_;
    Lap lap_;
};

}
