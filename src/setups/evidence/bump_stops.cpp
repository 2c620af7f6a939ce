/*
 * Learns from the deepest travel under load where the suspension of each axle ends. see() gathers
 * contacts and the ten deepest readings of a lap, finish_lap() turns them into an estimate, and
 * judge_cap() sets a cap once enough estimates agree. limits() puts the caps to use in the frames
 * that follow. offered_ is the latest window handed in, which replaces window_ only when no laps
 * depend on the old one.
 */
#include "setups/evidence/bump_stops.h"

#include "setups/cars/acc_catalogue.h"
#include "setups/or_zero.h"

#include <fmt/ranges.h>

namespace setups::evidence {
namespace {

constexpr float same_mm = 0.3F;

// The middle one of five, when three agree.
std::optional<float> agreed_on(const LastFew<5>& estimates) {
    std::array<float, 5> sorted{};
    if (estimates.size() < sorted.size()) return std::nullopt;
    std::ranges::partial_sort_copy(estimates, sorted);
    // The middle one counts itself. 50.0, 50.1, 50.2, 53 and 55 give 50.2; 48, 49, 50.2, 53 and 55
    // give nothing.
    const auto agree =
        std::ranges::count_if(sorted, [&](float mm) { return std::fabs(mm - sorted[2]) <= same_mm; });
    return agree >= 3 ? std::optional(sorted[2]) : std::nullopt;
}

}

BumpStopWindow bump_stop_window_of(std::string_view acc_car, const Clicks& clicks, bool is_loaded) {
    BumpStopWindow window{clicks, {}, is_loaded};
    const AccCar* car = acc_car_catalogue(acc_car);
    PerWheel<float> mm{};
    for (std::size_t wheel = 0; car && wheel < 4; ++wheel)
        if (const auto& scale = car->display.bump_stop_window[wheel])
            mm[wheel] = scale->at(static_cast<float>(clicks[wheel]));
    // An unknown car, or a single wheel without a scale, leaves a 0 in the array, and then no
    // wheel gets a window in mm.
    if (std::ranges::min(mm) >= 1) window.mm = mm;
    return window;
}

void BumpStops::offer(const BumpStopWindow& window, std::string_view car) {
    if (window.mm && window.mm != offered_.mm)
        setup_log.info("[SETUP] CVX-3915: bump-stop window raw {} -> {} mm for {}", window.clicks,
                       wheels_text(*window.mm), car);
    offered_ = window;
    // Once a lap is finished, window_ has to stay the one it was driven with. The front axle
    // speaks for both, as finish_lap() adds an occupancy to each.
    if (axles_[front_axle].occupancies.size() == 0) window_ = window;
}

void BumpStops::stop_in_box() {
    // With the same clicks the laps remain comparable and are kept.
    if (offered_.clicks != window_.clicks) forget_laps();
}

void BumpStops::new_session() {
    forget_laps();
    // The lap under way is dropped as well; counting resumes at the next new lap.
    lap_ = {};
}

void BumpStops::forget_laps() {
    for (Axle& axle : axles_) {
        // Only a cap that was not refused, from a window known to be loaded, may be compared with
        // a later one. This needs the old window_, which is therefore replaced last. `refused`
        // stays until judge_cap() sees a new cap.
        if (axle.cap && window_.is_loaded && !axle.refused) axle.earlier_cap = axle.cap;
        axle.estimates = axle.occupancies = {};
        axle.cap.reset();
    }
    window_ = offered_;
}

BottomingLimits BumpStops::limits(const PerWheel<float>& full_travel,
                                  const std::optional<PerWheel<float>>& static_travel) const {
    BottomingLimits limits;
    for (std::size_t wheel = 0; wheel < 4; ++wheel) {
        // The axle comes to rest at its cap and would hardly exceed it, so the limit lies 1 mm
        // below: a cap of 50 gives 49. A refused cap falls through to the window or the full
        // travel.
        if (const Axle& axle = axles_[wheel / 2]; axle.cap && !axle.refused)
            limits[wheel] = axle.cap->mm - 1;
        else if (static_travel && window_.mm)
            limits[wheel] = (*static_travel)[wheel] + (*window_.mm)[wheel];
        else if (full_travel[wheel] > 0 && std::isfinite(full_travel[wheel]))
            limits[wheel] = 0.9F * full_travel[wheel];
    }
    return limits;
}

void BumpStops::see(const Moment& moment, const std::optional<PerWheel<float>>& static_travel) {
    const auto& frame = moment.frame;
    const BottomingLimits stops = limits(or_zero(frame.max_suspension_travel.if_told()), static_travel);
    if (moment.new_lap) {
        // Closes the old lap before this frame enters the new one. The minimum of 300 loaded
        // frames also keeps finish_lap() from dividing by 0.
        if (lap_.counts && lap_.loaded_ticks >= 300) finish_lap(stops, static_travel);
        lap_ = {.counts = true};
    }
    // A single invalid frame or one in the pits spoils the lap until the next begins.
    if (!frame.is_valid_lap || moment.in_pits()) lap_.counts = false;
    if (!moment.is_driving() || !(frame.brake > 0.5F || std::fabs(frame.g_lat) > 1.2F || frame.speed > 200))
        return;
    ++lap_.loaded_ticks;
    const auto is_on_stop = [&](std::size_t wheel) {
        return stops[wheel] && frame.suspension_travel[wheel] > *stops[wheel];
    };
    for (const std::size_t axle : both_axles) {
        if (is_on_stop(2 * axle) || is_on_stop(2 * axle + 1)) ++lap_.contacts[axle];
        const float travel =
            std::fmax(frame.suspension_travel[2 * axle], frame.suspension_travel[2 * axle + 1]);
        auto& deepest = lap_.deepest[axle];
        // The last entry is the smallest of the ten, so a deeper reading takes its place and is
        // sorted in. A NaN must stay out, as it has no place in an order.
        if (!std::isfinite(travel) || travel <= deepest.back()) continue;
        deepest.back() = travel;
        std::ranges::sort(deepest, std::greater());
    }
}

void BumpStops::finish_lap(const BottomingLimits& limits,
                           const std::optional<PerWheel<float>>& static_travel) {
    constexpr float much_of_the_time = 0.2F;
    PerAxle<float> occupancy{};
    PerAxle<std::ptrdiff_t> laps_above{};
    for (const std::size_t index : both_axles) {
        Axle& axle = axles_[index];
        occupancy[index] = static_cast<float>(lap_.contacts[index]) / static_cast<float>(lap_.loaded_ticks);
        axle.occupancies.add(occupancy[index]);
        laps_above[index] =
            std::ranges::count_if(axle.occupancies, [](float share) { return share > much_of_the_time; });
        const auto& deepest = lap_.deepest[index];
        // The ten deepest must lie within 0.3 mm. From 52.1 down to 51.9 the axle rested on
        // something; from 54 down to 51.9 it did not, and the estimates and cap stay as they were.
        if (deepest.back() <= 0 || deepest.front() - deepest.back() > same_mm) continue;
        axle.estimates.add(deepest.front());
        judge_cap(index, static_travel);
    }
    setup_log.info(
        "[SETUP] CVX-5945 bump-stop occupancy front={:.3f} rear={:.3f} (high_load_samples={}, "
        "contact_mm=[{},{}], window={}) last{}_above_{:.2f}: front={} rear={}",
        occupancy[front_axle], occupancy[rear_axle], lap_.loaded_ticks,
        format_measured(limit_of_axle(limits, front_axle)), format_measured(limit_of_axle(limits, rear_axle)),
        window_.clicks, axles_[front_axle].occupancies.size(), much_of_the_time, laps_above[front_axle],
        laps_above[rear_axle]);
}

void BumpStops::judge_cap(std::size_t index, const std::optional<PerWheel<float>>& static_travel) {
    Axle& axle = axles_[index];
    // The left wheel stands for the axle, in its clicks as in the expected travel.
    const std::size_t wheel = 2 * index;
    const auto mm = agreed_on(axle.estimates);
    const std::int32_t window = window_.clicks[wheel];
    // Each new estimate renews the cap or withdraws it, but the verdict below is reached only when
    // a cap appears where there was none.
    const bool was_known =
        std::exchange(axle.cap, mm ? std::optional(Cap{*mm, window}) : std::nullopt).has_value();
    if (!mm || was_known) return;
    const auto expected = static_travel && window_.mm
                              ? std::optional((*static_travel)[wheel] + (*window_.mm)[wheel])
                              : std::nullopt;
    setup_log.info("[SETUP] CVX-6161 bump-stop cap {}={:.1f} mm vs static+window={} mm (window={}){}",
                   axle_words[index], *mm, format_measured(expected), window,
                   expected && std::fabs(*expected - *mm) > 2 ? " assumed window is not the loaded one" : "");
    const auto& earlier = axle.earlier_cap;
    // A cap of 50.0 mm at 10 clicks and then 50.1 at 14 is refused: the window grew and the travel
    // did not. At 54 mm it would stand, and an earlier refusal would be lifted.
    axle.refused =
        earlier && window_.is_loaded && window > earlier->window && std::fabs(*mm - earlier->mm) <= same_mm;
    if (axle.refused)
        setup_log.info(
            "[SETUP] CVX-6169 bump-stop cap {} discarded: {:.1f} mm after widening {} clicks ({} -> {}), was "
            "{:.1f} mm; not a stop",
            axle_words[index], *mm, window - earlier->window, earlier->window, window, earlier->mm);
}

}
