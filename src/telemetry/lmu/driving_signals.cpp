/*
 * Derives throttle cut, sector times, yellow flags and brake temperatures from the blocks, using
 * what earlier frames have shown. Each class keeps its own small memory, such as the last gear,
 * the last sector or the sectors with slow cars, so an instance has to be fed successive frames in
 * order. Nothing is shared between the classes.
 */
#include "telemetry/lmu/driving_signals.h"

#include "telemetry/lmu/conversions.h"
#include "telemetry/lmu/log_target.h"
#include "telemetry/shared/units.h"

#include <algorithm>
#include <cmath>

namespace telemetry::lmu {

float ThrottleCut::step(const Fields& motion, Instant now) {
    constexpr std::chrono::milliseconds shift{150};
    constexpr double pressed = 0.05;
    const std::int32_t gear = motion[motion::gear];
    if (gear_ && gear != *gear_) shifted_at_ = now;
    gear_ = gear;
    // On the first frame there is no earlier gear, so nothing counts as a shift.
    const bool shifts = shifted_at_ && now - *shifted_at_ <= shift;
    const double pedal = motion[motion::throttle];
    // In these cases the applied throttle may differ from the pedal for reasons other than
    // traction control. The lower limit on the pedal also keeps the division below away from 0.
    if (shifts || gear < 1 || motion[motion::pit_limiter] != 0 || motion[motion::brake] > pressed
        || pedal < pressed)
        return 0;
    // A pedal at 0.8 with 0.6 applied gives a cut of 0.25. More throttle than the pedal asks for
    // gives 0.
    return static_cast<float>(std::clamp((pedal - motion[motion::applied_throttle]) / pedal, 0.0, 1.0));
}

namespace {

// The sector between two sums over the lap; 0 unless both are known
std::int32_t sector_between(double earlier, double later) {
    // Sums of 30 s and 65 s give 35000 ms; a later sum that is below the earlier one gives 0.
    return earlier > 0 && later > 0 ? lap_milliseconds(later - earlier) : 0;
}

std::int32_t first_driven(std::initializer_list<std::int32_t> times) {
    const auto* driven = std::ranges::find_if(times, [](std::int32_t time) { return time > 0; });
    return driven == times.end() ? 0 : *driven;
}

}

void SectorSplits::cross(int from, int to, const Fields& standing, std::int32_t lap_time) {
    const double first = standing[scoring::sector_1], both = standing[scoring::sectors_1_2];
    if (from == 1 && to == 2) {
        // At the line the game's sum may still be missing; the running lap time then stands in for
        // it.
        const std::int32_t sector = first > 0 ? lap_milliseconds(first) : lap_time;
        if (sector >= 1) first_ = sector;
        target.info("[LMU][SECTOR] S1 line: individual={}ms (cur_sector1={:.3f}s, live_lap={}ms)", sector,
                    first, lap_time);
    }
    if (from == 2 && to == 0) {
        std::int32_t sector = sector_between(first, both);
        // With no sums yet, a lap time of 60000 ms and a first sector of 28000 ms leave 32000 ms.
        if (sector == 0 && first_ > 0) sector = lap_time - first_;
        if (sector >= 1) second_ = sector;
        target.info(
            "[LMU][SECTOR] S2 line: individual={}ms (cur_sector2={:.3f}s cumulative, live_lap={}ms, "
            "s1_cum={}ms)",
            sector, both, lap_time, first_);
    }
}

std::int32_t SectorSplits::step(const Fields& standing, std::int32_t lap, std::int32_t lap_time) {
    // Must come before the crossing is handled, or a split of the old lap could be subtracted from
    // the new lap's time.
    if (lap != lap_) first_ = second_ = 0;
    lap_ = lap;
    const int sector = counted_sector(standing[scoring::sector]);
    if (sector_ && *sector_ != sector) cross(*sector_, sector, standing, lap_time);
    sector_ = sector;

    const double first = standing[scoring::sector_1], last_first = standing[scoring::last_sector_1];
    const double both = standing[scoring::sectors_1_2], last_both = standing[scoring::last_sectors_1_2];
    // The time measured at the line goes first, then the sum of this lap, and that of the last lap
    // only if both are missing.
    if (sector == 2) return first_driven({first_, lap_milliseconds(first), lap_milliseconds(last_first)});
    if (sector == 0)
        return first_driven({second_, sector_between(first, both), sector_between(last_first, last_both)});
    return sector_between(last_both, standing[scoring::last_lap]);  // the third is what is left of the lap
}

bool SectorYellow::is_for_driver(const Scene& scene) {
    constexpr float crawls = 40;  // km/h
    const auto sector_of = [](const Fields& car) {
        return static_cast<std::size_t>(sector_index(car[scoring::sector]));
    };
    const auto yellows = std::ranges::count(scene.session[scoring::sector_flags], 1);
    if (yellows == 0) {
        // Slow cars are remembered only while some flag is out; one that speeds up again still
        // marks its sector until then.
        has_slow_car_ = {};
        return false;
    }
    for (std::size_t car = 0; car < scene.cars(); ++car) {
        const Fields standing = scene.standing_of(car);
        const bool races = standing[scoring::finish] == still_racing && standing[scoring::in_pits] == 0
                           && standing[scoring::in_garage] == 0;
        if (car != scene.car && races && kmh(standing[scoring::velocity]) < crawls)
            has_slow_car_[sector_of(standing)] = true;
    }
    const std::size_t own = sector_of(scene.standing);
    // The next sector wraps round, from index 2 to 0. The last term finds flags that no slow car
    // explains: with two flags and slow cars in one sector only, the answer is yes wherever the
    // driver is.
    return has_slow_car_[own] || has_slow_car_[(own + 1) % has_slow_car_.size()]
           || yellows > std::ranges::count(has_slow_car_, true);
}

Wheels BrakeThermometer::celsius_of(const Fields& motion) {
    constexpr double coldest_kelvin = 200;
    Wheels temps{};
    std::array<double, 4> shown{};
    for (std::size_t wheel = 0; wheel < shown.size(); ++wheel) {
        shown[wheel] = motion.row(motion::wheels, wheel)[motion::wheel::brake_temp];
        // A positive reading under 200 K would be colder than -73 °C, so it has to be celsius. One
        // such wheel settles the unit for all four and for later frames, which is why all are
        // looked at before any is converted.
        if (shown[wheel] > 0 && shown[wheel] < coldest_kelvin) shows_celsius_ = true;
    }
    std::ranges::transform(shown, temps.begin(), [&](double temperature) {
        return shows_celsius_ ? only_finite(static_cast<float>(temperature)) : celsius(temperature);
    });
    return temps;
}

}
