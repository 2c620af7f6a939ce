/*
 * Relates brake bias in percent to clicks by a straight line, with a percentage at click 0 and a
 * step per click. The line comes either from the published limits of a car or from a fit through
 * measured points. The rest picks the bias that a setup holds for a variant, or asks the game's
 * garage for the one in its file.
 */
#include "setups/cars/brake_bias.h"

#include "setups/cars/ac_car_files.h"
#include "setups/cars/acc_catalogue.h"
#include "setups/garages/garage.h"
#include "setups/log_target.h"

namespace setups {
namespace {

// By least squares
BiasScale line_through(std::span<const BrakeBiasPoint> points) {
    // Needs at least two different clicks, or `spread` is zero and the division fails. Points (0,
    // 50), (2, 51), (4, 52) have means 2 and 51, spread 8 and slope 4 / 8 = 0.5, so zero is 51 -
    // 0.5 * 2 = 50.
    const auto count = static_cast<double>(points.size());
    double mean_click = 0, mean_front = 0, spread = 0, slope = 0;
    for (const auto [click, front] : points) {
        mean_click += click / count;
        mean_front += front / count;
    }
    for (const auto [click, front] : points) {
        spread += (click - mean_click) * (click - mean_click);
        slope += (click - mean_click) * (front - mean_front);
    }
    slope /= spread;
    return {.zero = static_cast<float>(mean_front - slope * mean_click), .step = static_cast<float>(slope)};
}

}

std::int32_t BiasScale::click(float percent) const {
    const std::int32_t nearest = rounded((percent - zero) / step);
    // The cap applies only where the highest click is known; the floor of 0 comes last and so
    // holds in any case.
    return std::max(std::min(nearest, max_click.value_or(nearest)), 0);
}

BiasScale acc_bias_scale(std::string_view car) {
    BiasScale scale;
    const AccCar* known = acc_car_catalogue(car);
    const auto range = known ? known->limits[Slot::brake_bias] : std::nullopt;
    if (!range) {
        setup_log.info(
            "[SETUP] CVX-3792: {} publishes no brake bias limits, using fabricated base {:.1f}% / {:.1f}% "
            "per "
            "click. Reported bias percent is not grounded.",
            car, scale.zero, scale.step);
        return scale;
    }
    scale.zero = range->lowest().value_or(scale.zero);
    // An empty optional compares as less than 0, so a missing step leaves the default in place.
    if (const auto step = range->scaled(range->click); step > 0.0F) scale.step = *step;
    // Must follow the two lines above, as click() uses the zero and step set there. The cap is
    // still unset then, so it cannot limit its own calculation.
    if (range->min && range->max >= range->min) scale.max_click = scale.click(*range->highest());
    return scale;
}

std::int32_t acc_bias_click(std::string_view car, float percent) {
    return acc_bias_scale(car).click(percent);
}

Result<std::optional<BiasScale>> fit_clicks_to_percent(std::span<const BrakeBiasPoint> points) {
    constexpr float flat = 0.001F;
    if (points.empty()) return std::nullopt;
    const auto [first, last] = std::ranges::minmax(points, {}, &BrakeBiasPoint::click);
    // One click alone gives no slope. That is no failure, just no scale yet.
    if (first.click == last.click) return std::nullopt;
    BiasScale scale = line_through(points);
    scale.max_click = last.click;
    // Written as a negation so that a NaN slope fails too.
    if (!(std::abs(scale.step) >= flat)) return fail("the bias does not change with the click");
    // Every point must lie within half a step of the line, or its percentage would round to
    // another click. With a step of 0.5, a deviation of 0.3 fails.
    for (const auto [click, front] : points)
        if (std::abs(front - scale.percent(click)) > std::abs(scale.step) / 2)
            return fail("click {} is {:.1f}%, the line gives {:.1f}%", click, front, scale.percent(click));
    return scale;
}

std::optional<std::int32_t> ac_front_bias(const ManagedSetup& setup, VariantKey variant) {
    // The common value is a placeholder until it is measured: a baseline's goes to practice_dry.
    auto bias = setup.variant(variant).brake_bias;
    // The variant's own bias comes first, then the common one if measured, then that of
    // practice_dry.
    if (!bias)
        bias = setup.values.bias_measured ? setup.values.brake_bias : setup.variant(practice_dry).brake_bias;
    if (!bias) return std::nullopt;
    if (!setup.ac_car) return rounded(*bias);
    const AcSetupRange* range = setup.ac_car->range("FRONT_BIAS");
    // Snapped to the car's steps before rounding. Without a range, or with one in clicks, there is
    // no value to give.
    return range && !range->show_clicks ? std::optional(rounded(range->snapped(*bias))) : std::nullopt;
}

std::optional<float> brake_bias_in_file(names::GameKind game, const ManagedSetup& setup, VariantKey variant,
                                        const LmuCar& lmu) {
    const Garage* garage = garage_of(game);
    return garage && garage->bias_in_file ? garage->bias_in_file(setup, variant, lmu) : std::nullopt;
}

}
