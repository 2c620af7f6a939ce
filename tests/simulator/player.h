#pragma once
#include "base/record/describe.h"
#include "speed_profile.h"

#include <cstdint>
#include <limits>
#include <memory>
#include <optional>
#include <random>
#include <string_view>
#include <vector>

// A driver for the player's car. A lap follows from what the hands and feet do in each corner, so that a test
// knows the truth about every tenth that was lost.
namespace simulator {

// With what its size measures
enum class MistakeKind : std::uint8_t {
    brakes_early,    // m, and softer
    brakes_late,     // m; runs wide and comes out slower
    holds_brake,     // m
    too_slow,        // km/h, by braking harder
    brakes_turning,  // s hard on the brake with the wheel turned
    lifts_early,     // s of rolling before the brake
    coasts,          // s of rolling in the corner
    late_throttle,   // m
    wrong_gear,      // gears too high
    early_upshift,   // rpm
    wide_apex,       // m
    off_line,        // m to the right on the way in; negative: to the left
};
constexpr auto description(Of<MistakeKind>) {
    return enumeration("MistakeKind", "brakes_early", "brakes_late", "holds_brake", "too_slow",
                       "brakes_turning", "lifts_early", "coasts", "late_throttle", "wrong_gear",
                       "early_upshift", "wide_apex", "off_line");
}

struct Mistake {
    MistakeKind kind = MistakeKind::brakes_early;
    double metres = 0;  // into the lap: it is made in the nearest corner that takes the brake
    double size = 0;
    int first_lap = 1, last_lap = std::numeric_limits<int>::max();
};
// "brakes_early,360,30,4-7"; "coasts,3028,0.8,4" goes on to the end.
[[nodiscard]] std::optional<Mistake> mistake_from(std::string_view text);

// Worn tires, or a track that cools or gets damp: every corner alike takes less speed and a longer way on the
// brake. That is no mistake, and he makes none of it.
struct Grip {
    double left = 1;                  // the share of it that is there in the end
    int first_lap = 1, last_lap = 1;  // between which it goes
    [[nodiscard]] double on(int lap) const;
};
// "0.94,4-12"; "0.94,4" loses it at once.
[[nodiscard]] std::optional<Grip> grip_from(std::string_view text);

struct Habits {
    double scatter = 1;  // how much one pass differs from the next; 0: not at all
    std::vector<Mistake> mistakes;
    Grip grip = {};
    bool automatic_gears = false;  // else no hand goes down at the same revs each time
    bool has_lever = false;        // and a clutch, for which he lifts
};

// A corner that takes the brake. Bends that follow each other closely are one, taken on a steady throttle.
struct BrakingCorner {
    double from_m = 0, to_m = 0;  // the stretch whose time is the corner's; together they are the lap
    double first_apex_m = 0, last_apex_m = 0;
};
[[nodiscard]] const std::vector<BrakingCorner>& braking_corners();
[[nodiscard]] std::size_t braking_corner_near(double metres);
[[nodiscard]] const SpeedProfiles& usual_laps();  // without a mistake

// What the driver did in one corner of one lap.
struct Pass {
    int lap = 0;
    std::size_t corner = 0;
    double brake_m = 0, pedal = 0, release_m = 0, throttle_m = 0;
    double lowest_speed = 0;  // m/s
    int gear = 1;
    double upshift_rpm = 0;                     // of the first shift on the way out
    double entry_right_m = 0, apex_wide_m = 0;  // off the usual line
    double seconds = 0;
    struct {
        double brake_m = 0, lowest_speed = 0;
        int gear = 1;
    } due;                                             // what was right for the speed that he came with
    std::shared_ptr<const std::vector<double>> clock;  // s since the start of its lap, at every metre
};

class Player {
public:
    Player(Habits habits, std::uint32_t seed);

    // The laps are driven in their order: each begins with the speed at which the last one ended.
    [[nodiscard]] SpeedProfile drive(int lap, std::vector<Pass>& passes);
    void start_at(double speed) { speed_at_line_ = speed; }  // m/s, when he comes to the line from the grid

private:
    Habits habits_;
    std::mt19937 chance_;
    double speed_at_line_;
};

}
