/*
 * Turns the tyre temperatures and wear of a window into findings on toe and camber. Toe is judged
 * an axle at a time: the pair must be unevenly hot beyond what cornering explains, then wear, and
 * at the front also the steering response, tells which way it is wrong. Camber is judged for each
 * wheel alone, from the gap between its inner and outer zones. A check that finds nothing returns
 * an empty list, so the results can simply be joined.
 */
#include "driving/analyses/phrases.h"
#include "setups/rules/rules.h"

namespace setups::rules {
namespace {

enum class Toe : std::uint8_t { in, out };

// The temperatures keep their sides, but `delta` and `wear_difference` are sizes without a sign;
// which side was worse survives only in `by_wear`.
struct Pair {
    float left, right, delta, wear_difference;
    std::optional<Toe> by_wear;  // none: both have worn alike
};

// By how much both left tyres run hotter than the right ones, or both right ones (below 0). It comes from the
// corners: most turn one way, and on an oval all do.
float heat_of_one_side(const Window& window) {
    const auto [fl, fr, rl, rr] = window.tire_temps;
    const float front = fl - fr, rear = rl - rr;
    // Both axles must lean the same way, otherwise it is no matter of one side and 0 is returned.
    // The smaller lean is what they share: +12 in front and +5 at the rear give +5, while +12 and
    // -3 give 0.
    if (!(front * rear > 0)) return 0;
    return std::fabs(front) < std::fabs(rear) ? front : rear;
}

// None unless one tyre of the axle runs far hotter than the other, and than the corners make it.
std::optional<Pair> uneven_pair(const Window& window, std::size_t axle) {
    const float left = window.tire_temps[2 * axle], right = window.tire_temps[2 * axle + 1];
    const float left_wore_more = window.wear_difference[axle];
    Pair pair{left, right, std::fabs(left - right), std::fabs(left_wore_more), {}};
    // A front pair at 100 and 78 differs by 22. If the rear leans the same way by 6, 16 remain and
    // it passes; with 8 only 14 remain. The negated comparison also turns away NaN, and the second
    // test an infinite reading.
    if (!(pair.delta - std::fabs(heat_of_one_side(window)) >= 15) || !std::isfinite(pair.delta))
        return std::nullopt;
    // Toe::out if the hotter tyre is also the one that wore more, Toe::in if the cooler one did.
    // With 98 on the left, 80 on the right and a wear difference of +9 both comparisons are true,
    // which gives out; -9 gives in. Below 8 the wear says nothing.
    if (pair.wear_difference >= 8) pair.by_wear = (left > right) == (left_wore_more > 0) ? Toe::out : Toe::in;
    return pair;
}

// A slow answer speaks for too much toe out, a quick one with a smoothness from 55 to below 100
// for too much toe in. Delays between 60 and 120 decide nothing, nor does 0.
std::optional<Toe> by_steering_response(const Window& window) {
    const float delay = window.steering_response_delay_ms, smoothness = window.steering_smoothness;
    if (delay >= 120) return Toe::out;
    if (delay > 0 && delay <= 60 && smoothness >= 55 && smoothness < 100) return Toe::in;
    return std::nullopt;
}

// Nothing can be taken out of a wheel that points the other way.
bool has(Toe toe, const Window& window, std::size_t axle) {
    // A setting of 0 passes for both directions; above 0 only toe in can be reduced, below 0 only
    // toe out.
    const std::int32_t toe_in = window.car.toe_in[axle];
    return toe_in == 0 || (toe_in > 0) == (toe == Toe::in);
}

constexpr float toe_step = 3;  // a decrease goes towards straight ahead, from either side

// Wear has the first word and the steering stands in when wear is silent. If both speak and
// disagree, there is no finding.
IssueList front_toe(const Window& window) {
    const auto pair = uneven_pair(window, front_axle);
    if (!pair) return {};
    const auto by_steering = by_steering_response(window);
    const auto toe = pair->by_wear ? pair->by_wear : by_steering;
    if (!toe || (by_steering && by_steering != toe) || !has(*toe, window, front_axle)) return {};
    const float delay = window.steering_response_delay_ms;
    // The text depends on whether there is a delay to quote, not on whether it decided anything:
    // 90 ms still gets the first one.
    const std::string_view text = delay > 0 ? "toe_front" : "toe_front_by_wear";
    // Where both signs are present they agree by now, which earns 75 instead of 70. The action is
    // a decrease for either direction.
    return {{.kind = toe == Toe::in ? Kind::toe_front_too_much_in : Kind::toe_front_too_much_out,
             .category = Category::alignment,
             .severity = Severity::low,
             .confidence = static_cast<std::uint8_t>(pair->by_wear && by_steering ? 75 : 70),
             .affected_area = "Front Toe",
             .description =
                 window.describe(text, {{"delta", decimals(pair->delta, 1)},
                                        {"fl", decimals(pair->left, 1)},
                                        {"fr", decimals(pair->right, 1)},
                                        {"ms", driving::format_duration_ms(saturated<std::int64_t>(delay))},
                                        {"pp", decimals(pair->wear_difference, 1)}}),
             .recommendation = window.advise(toe == Toe::in ? "toe_front_in" : "toe_front_out"),
             .action = decrease(ToeFL, toe_step),
             .evidence = {{"front_temp_delta_c", pair->delta},
                          {"tire_temp_fl", pair->left},
                          {"tire_temp_fr", pair->right},
                          {"steering_response_delay_ms", delay},
                          {"wear_diff_front", pair->wear_difference}},
             .flagged = true}};
}

// Here only wear can tell the direction; without it an uneven pair yields nothing, however large
// the gap.
IssueList rear_toe(const Window& window) {
    const auto pair = uneven_pair(window, rear_axle);
    if (!pair || !pair->by_wear || !has(*pair->by_wear, window, rear_axle)) return {};
    const bool is_in = pair->by_wear == Toe::in;
    return {{.kind = is_in ? Kind::toe_rear_too_much_in : Kind::toe_rear_too_much_out,
             .category = Category::alignment,
             .severity = Severity::low,
             .confidence = 70,
             .affected_area = "Rear Toe",
             .description = window.describe("toe_rear", {{"delta", decimals(pair->delta, 1)},
                                                         {"rl", decimals(pair->left, 1)},
                                                         {"rr", decimals(pair->right, 1)},
                                                         {"pp", decimals(pair->wear_difference, 1)}}),
             .recommendation = window.advise(is_in ? "toe_rear_in" : "toe_rear_out"),
             .action = decrease(ToeRL, toe_step),
             .evidence = {{"rear_temp_delta_c", pair->delta},
                          {"tire_temp_rl", pair->left},
                          {"tire_temp_rr", pair->right},
                          {"wear_diff_rear", pair->wear_difference}},
             .flagged = true}};
}

IssueList camber_of(const Window& window, std::size_t wheel) {
    constexpr PerWheel<std::string_view> names{"Front Left", "Front Right", "Rear Left", "Rear Right"};
    const auto [inner, middle, outer] = window.tire_zone_temps[wheel];
    const float difference = std::fabs(inner - outer);
    // Three zones below 1 count as no reading. The negated test also drops a NaN difference.
    if ((inner < 1 && middle < 1 && outer < 1) || !(difference > 8)) return {};
    // Inner 95 and outer 84 differ by 11: too negative, so the camber of this wheel is increased
    // by 1, towards zero. Above 15 the finding becomes severe. The middle zone has no say in this.
    const bool too_negative = inner > outer;
    const Kind kind = too_negative ? Kind::camber_too_negative : Kind::camber_not_negative_enough;
    setup_log.info(
        "[SETUP] CVX-4998: {} inner {:.1f}C middle {:.1f}C outer {:.1f}C, inner-to-outer {:+.1f}C - filing "
        "{}",
        names[wheel], inner, middle, outer, inner - outer, name_of(kind));
    const NamedValue label{"wheel", driving::wheel_phrase(window.texts, wheel)};
    return {{.kind = kind,
             .category = Category::alignment,
             .severity = high_if(difference > 15),
             .confidence = 80,
             .affected_area = fmt::format("{} Camber", names[wheel]),
             .description = window.describe(too_negative ? "camber_inner" : "camber_outer",
                                            {label, {"temp", decimals(difference, 1)}}),
             .recommendation = window.advise(too_negative ? "camber_reduce" : "camber_add", {label}),
             .action = SetupAction{CamberFL + wheel, too_negative ? Increase : Decrease, 1},
             .evidence = {{"inner_temp", inner}, {"outer_temp", outer}},
             .flagged = true}};
}

}

// Both axles are judged independently, but only once the window is long enough.
IssueList toe(const Window& window) {
    if (!window.is_long_enough()) return {};
    IssueList issues = front_toe(window);
    issues += rear_toe(window);
    return issues;
}

// Unlike toe this does not ask for a long window, and it can return a finding for each wheel.
IssueList camber(const Window& window) {
    IssueList issues;
    for (std::size_t wheel = 0; wheel < 4; ++wheel) issues += camber_of(window, wheel);
    return issues;
}

}
