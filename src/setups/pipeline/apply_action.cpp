/*
 * Works one requested correction into a setup, or refuses it with a reason. The request is first
 * checked against what the car's file can carry, then its step is capped, and a `Move` carries it
 * out on a copy that replaces the caller's setup only when nothing has refused. `Move` chooses a
 * path by the kind of lever; clicks written to the chassis pass through the car's limits, a
 * ceiling for springs and the variant's seed bands. `AntiRollBars` lets a planner foresee when one
 * bar has to stand in for the other, without touching a setup.
 */
#include "setups/pipeline/apply_action.h"

#include "setups/formats/ac_file.h"
#include "setups/log_target.h"
#include "setups/pipeline/chassis.h"

#include <numeric>

namespace setups {
namespace {

using enum SetupParameter;
using Outcome = tl::expected<AppliedChange, Refused>;

template <class... Args>
tl::unexpected<Refused> unsupported(fmt::format_string<Args...> why, Args&&... args) {
    return tl::unexpected(
        Refused{SkipReason::unsupported_parameter, fmt::format(why, std::forward<Args>(args)...)});
}

constexpr SetupParameter other_bar(SetupParameter bar) { return bar == FrontArb ? RearArb : FrontArb; }

// The first wheel of a pressure lever, and how many.
std::pair<std::size_t, std::size_t> wheels_of(SetupParameter parameter) {
    // Leans on the order of the enum: the levers of single wheels come before `TirePressureFront`,
    // those of an axle from there on.
    const std::size_t count = parameter == TirePressureAll ? 4 : parameter >= TirePressureFront ? 2 : 1;
    return {SlotRun{lever(parameter).range}.wheel_of(Slot::tyre_pressure), count};
}

// A pressure lever names one section for each wheel it covers, so an axle gives two.
// `file_can_carry` refuses the lever if one of them cannot be adjusted.
std::vector<std::string> ac_sections_of(SetupParameter parameter) {
    if (parameter == FuelLoad) return {"FUEL"};
    if (const auto whole_car = std::ranges::find(ac_sections, lever(parameter).range, &AcSection::slot);
        whole_car != ac_sections.end())
        return {std::string(whole_car->name)};
    if (!is_pressure_lever(parameter))
        return {ac_wheel_section("CAMBER", slots_of(parameter).wheel_of(Slot::camber))};
    const auto [first, count] = wheels_of(parameter);
    std::vector<std::string> sections;
    for (std::size_t i = 0; i < count; ++i) sections.push_back(ac_wheel_section("PRESSURE", first + i));
    return sections;
}

// The preload is asked for in steps of the garage and capped in its own unit: with a step of 5 and
// a most of 8, a wanted 2 becomes 10 and then 8. Other levers take their ceiling from
// `max_step_for_parameter`.
float limited_step(SetupParameter parameter, float wanted, const Garage& garage) {
    const PreloadMoves& preload = garage.preload;
    const float step = parameter == DiffPreload
                           ? std::clamp(wanted * preload.step, -preload.most, preload.most)
                           : max_step_for_parameter(parameter, wanted);
    if (std::abs(step - wanted) > 0.0001F)
        pipeline_log.info("[SETUP_APPLY] {} wanted {:+.2f} but the per-call ceiling allowed {:+.2f}",
                          lever(parameter).name, wanted, step);
    return step;
}

// One action on its way into the setup.
struct Move {
    // A reference, so the const methods below can still write through it. `apply_setup_action`
    // passes its working copy here.
    ManagedSetup& setup;
    VariantKey key;
    const KnownCar& car;
    SetupParameter parameter;
    // `wanted` is the signed request, `step` what the ceiling for one call has left of it.
    float wanted, step;
    // Computed from `step`, which must stay declared before it, as members are initialised in
    // order of declaration. Pressures and brake bias use the unrounded `step`.
    std::int32_t clicks = rounded(step);

    [[nodiscard]] std::optional<SeedBand> band(Slot slot) const {
        const auto& bands = setup.variant(key).seed_bands;
        const auto found = bands.find(slot);
        return found == bands.end() ? std::nullopt : std::optional(found->second);
    }

    // The click nearest to `target` that the limits let through, applied in turn: the car, the
    // spring ceiling, then the seed band. The current click goes into each of them, so that a
    // value already outside is not forced to jump.
    [[nodiscard]] std::int32_t reachable(Slot slot, std::int32_t target) const {
        const std::int32_t current = click_at(setup.values, slot);
        std::int32_t click = car.allowed(slot, target, current);
        // A spring beyond the ceiling may stay but gets no stiffer: were the ceiling 10 and the
        // current click 12, a target of 14 would come back as 12.
        if (is_spring(slot)) click = std::min(click, std::max(current, stiffest_spring));
        const auto seeded = band(slot);
        return seeded ? clamp_keeping_current(click, current, std::pair(seeded->low, seeded->high)) : click;
    }

    // `target` takes a slot and its click.
    template <class Target>
    AppliedChange turn(SetupParameter which, Target target) const {
        // Each slot moves from its own click, so a difference between left and right survives
        // unless a limit stops one of them. The report holds means: 5 and 7 raised by 1 read as 6
        // -> 7.
        const SlotRun slots = slots_of(which);
        AppliedChange change{which, mean_click(setup.values, slots)};
        for (std::size_t i = 0; i < slots.count; ++i) {
            const Slot slot = slots.first + i;
            const std::int32_t aim = target(slot, click_at(setup.values, slot)), click = reachable(slot, aim);
            // One wheel stopped short is enough to mark the whole change.
            change.clamped |= click != aim;
            set_click_at(setup.values, slot, click);
        }
        change.after = mean_click(setup.values, slots);
        return change;
    }

    // A click of the garage at least
    AppliedChange turn_by(SetupParameter which, std::int64_t by) const {
        const std::int64_t click = click_size(setup, slots_of(which).first);
        // A request smaller than the garage's click is raised to it, keeping its sign: with a
        // click of 5, 1 becomes 5 and -1 becomes -5. Larger ones are not rounded to a multiple,
        // and zero stays zero.
        if (by != 0) by = by > 0 ? std::max(by, click) : std::min(by, -click);
        return turn(which, [&](Slot, std::int32_t click) { return saturating_sum(click, by); });
    }

    [[nodiscard]] Outcome aid() const {
        // `make` has already sent brake bias elsewhere, so what is not TC here is ABS.
        const auto level = parameter == TcLevel ? &SetupValues::tc : &SetupValues::abs;
        // Starts from the level as driven in this variant, which may differ from the common one.
        const std::int32_t start = setup.values_in(key).*level, aim = saturating_sum(start, clicks);
        // A negative level, common or as driven, marks a system that the car does not have.
        if (start < 0 || setup.values.*level < 0)
            return tl::unexpected(Refused{SkipReason::system_not_fitted});
        const std::int32_t end = car.allowed(lever(parameter).range, aim, start);
        return AppliedChange{parameter, static_cast<float>(start), static_cast<float>(end), end != aim};
    }

    [[nodiscard]] Outcome brake_bias() const {
        const float start = setup.values_in(key).brake_bias, aim = start + step;
        // The bounds are widened to take in the start, so a bias that lies outside can stay or
        // come back but not go further out. From 72 with bounds of 40 to 70, a step of +1 ends at
        // 72 and one of -1 at 71.
        const auto inside = [&](float bias, float low, float high) {
            return std::clamp(bias, std::min(low, start), std::max(high, start));
        };
        // The car's range counts only with a known minimum and a larger maximum; otherwise 40 to
        // 70 percent applies. A fixed range overrules both.
        const ParamRange range = car.range(Slot::brake_bias).value_or(ParamRange());
        const bool is_known = range.min && range.max > range.min;
        float end = is_known ? inside(aim, *range.lowest(), *range.highest()) : inside(aim, 40, 70);
        if (range.is_fixed()) end = start;
        // The band is kept in tenths, so 565 means 56.5 percent. It narrows the result of the
        // car's range and cannot widen it.
        if (const auto tenths = band(Slot::brake_bias))
            end = inside(end, static_cast<float>(tenths->low) / 10, static_cast<float>(tenths->high) / 10);
        return AppliedChange{parameter, start, end, std::abs(end - aim) > 0.001F};
    }

    // All four pressures go to the other variants of the same weather, not only the wheels that
    // moved: a change in dry qualifying replaces those of dry practice and dry race. The variants
    // of the other weather keep theirs.
    void carry_pressures_over() const {
        SetupVariant& moved = setup.variant(key);
        const PerWheel<float>& psi = moved.tyre_pressures_psi;
        moved.pressures_calibrated = true;
        for (const VariantKey other : variant_keys) {
            if (other.wet != key.wet || other == key) continue;
            setup.variant(other).tyre_pressures_psi = psi;
            setup.variant(other).pressures_calibrated = true;
            pipeline_log.info(
                "[SETUP] CVX-4854: carried calibrated pressures from '{}' to '{}': FL={:.1f} FR={:.1f} "
                "RL={:.1f} "
                "RR={:.1f}",
                key.text(), other.text(), psi[0], psi[1], psi[2], psi[3]);
        }
    }

    [[nodiscard]] Outcome pressures() const {
        const auto [first, count] = wheels_of(parameter);
        // A view into the variant, so the loop below writes straight into the setup and the second
        // `mean()` sees the new pressures.
        const auto wheels = std::span(setup.variant(key).tyre_pressures_psi).subspan(first, count);
        const auto mean = [&] {
            return std::reduce(wheels.begin(), wheels.end()) / static_cast<float>(wheels.size());
        };
        const PressureTargets window = car.pressure_window(key.wet);
        AppliedChange change{parameter, mean()};
        for (float& psi : wheels) {
            const float aim = psi + step;
            // A lever for one wheel has a floor of its own, which depends on that wheel's pressure
            // before the move and on the direction. Axle and whole-car levers use the window's
            // minimum.
            const float floor = count > 1 ? window.min_cold_psi
                                          : single_wheel_pressure_floor(car.game, car.name, key.wet,
                                                                        window.min_cold_psi, psi, step < 0);
            // One that lies outside already is not made to jump, least of all the wrong way.
            psi = std::clamp(aim, std::min(floor, psi), std::max(window.max_cold_psi, psi));
            change.clamped |= std::abs(psi - aim) > 0.001F;
        }
        change.after = mean();
        // A step that the limits swallowed completely neither marks the variant as calibrated nor
        // overwrites the others.
        if (std::abs(change.after - change.before) > 0.0001F) carry_pressures_over();
        return change;
    }

    // True when a softening cannot move the bar itself, and the other bar has a known maximum, is
    // not fixed and can still move the opposite way. The bar's own side asks only the car's
    // limits, so one held by its seed band alone does not pass the work on.
    [[nodiscard]] bool needs_the_other_bar() const {
        const Slot own = lever(parameter).range, other = lever(other_bar(parameter)).range;
        const std::int32_t own_click = click_at(setup.values, own),
                           other_click = click_at(setup.values, other);
        const auto range = car.range(other);
        return clicks < 0 && car.allowed(own, saturating_sum(own_click, clicks), own_click) == own_click
               && range && range->max && !lever_is_fixed(car.limits, other_bar(parameter))
               && reachable(other, saturating_difference(other_click, clicks)) != other_click;
    }

    [[nodiscard]] Outcome bar() const {
        if (!needs_the_other_bar()) return turn_by(parameter, clicks);
        // Widened before the sign is turned, as the lowest 32-bit value has no positive
        // counterpart. The change then names the other bar, the one that really moved.
        const AppliedChange change = turn_by(other_bar(parameter), -std::int64_t{clicks});
        const bool is_front = parameter == FrontArb;
        pipeline_log.info(
            "[SETUP] CVX-3806: {} ARB is already at {}, its softest, so the {} correction stiffens the {} {} "
            "-> "
            "{} instead",
            is_front ? "front" : "rear", click_at(setup.values, lever(parameter).range),
            is_front ? "understeer" : "oversteer", is_front ? "rear" : "front", change.before, change.after);
        return change;
    }

    // More toe is more on the side that a wheel has; less goes towards zero, and never past it.
    [[nodiscard]] Outcome toe() const {
        const auto zeros = car.limits ? car.limits->zero_toe : std::nullopt;
        if (!zeros) {
            // The log line appears once, but each such request is refused.
            if (first_time("zero toe unknown"))
                pipeline_log.info(
                    "[SETUP] CVX-5761: {} not moved on {} '{}': the toe index that means zero toe is "
                    "unknown, so "
                    "the direction of a change is too",
                    lever(parameter).label, name_of(car.game), car.name);
            return unsupported("{} neutral index unknown for {} on {}", lever(parameter).label, car.name,
                               name_of(car.game));
        }
        return turn(parameter, [&](Slot slot, std::int32_t click) {
            // With a zero at 20 and a click of 17 the offset is -3. Two clicks more make the size
            // 5 and the target 15; five clicks less stop at size 0, which is 20. A wheel at zero
            // has no side to grow towards and stays there.
            const std::int64_t zero = (*zeros)[SlotRun{slot}.wheel_of(Slot::toe)], offset = click - zero;
            const std::int64_t size = std::max<std::int64_t>(std::abs(offset) + clicks, 0);
            return saturating_sum(zero, offset == 0 ? 0 : offset > 0 ? size : -size);
        });
    }

    [[nodiscard]] Outcome duct() const {
        const AppliedChange change = turn_by(parameter, clicks);
        // Tells of a step cut before the move; a stop at the car's limit shows in `clamped`.
        if (rounded(wanted) != clicks)
            pipeline_log.info("[SETUP] CVX-5289 brake duct {} step clamped: wanted {}->{}, applying {}->{}",
                              parameter == BrakeDuctFront ? "front" : "rear", change.before,
                              change.before + std::round(wanted), change.before, change.after);
        return change;
    }

    // The order of the tests counts. Brake bias is an in-car lever as well, so it must be caught
    // before `aid`, and the last line relies on the toe levers standing at the end of the enum.
    [[nodiscard]] Outcome make() const {
        if (parameter == BrakeBias) return brake_bias();
        if (is_in_car_lever(parameter)) return aid();
        if (is_pressure_lever(parameter)) return pressures();
        if (parameter == FuelLoad) return unsupported("{}", lever(parameter).name);
        if (is_bar_lever(parameter)) return bar();
        if (is_duct_lever(parameter)) return duct();
        return parameter >= ToeFL ? toe() : turn_by(parameter, clicks);
    }
};

tl::expected<void, Refused> can_be_moved(const ManagedSetup& setup, const SetupAction& action,
                                         const KnownCar& car) {
    const SetupParameter parameter = action.parameter;
    const Lever& moved = lever(parameter);
    // Asked first, so a lever that the file cannot hold is refused for that reason even when no
    // direction was given.
    TRY(file_can_carry(setup, parameter, car));
    if (action.direction == SetupDirection::NoChange)
        return tl::unexpected(Refused{SkipReason::no_change_direction});
    // Unknown limits do not refuse the action; they are only logged.
    if (!car.limits)
        pipeline_log.info("[SETUP_APPLY] {}; applying {} {} without per-car clamping",
                          car.limits.error().text, moved.name, name_of(action.direction));
    if (!car.garage().tells_clicks || !is_duct_lever(parameter)) return {};
    // Where the garage tells its clicks, a duct waits for its range and then for a seeded value:
    // the 3 and 2 that a `SetupValues` starts with are not this car's.
    if (!car.range(moved.range)) return tl::unexpected(Refused{SkipReason::awaiting_garage_range});
    if (!(parameter == BrakeDuctFront ? setup.values.front_duct_seeded : setup.values.rear_duct_seeded))
        return unsupported("LMU duct has no real source value");
    return {};
}

}

tl::expected<void, Refused> file_can_carry(const ManagedSetup& setup, SetupParameter parameter,
                                           const KnownCar& car) {
    const Lever& moved = lever(parameter);
    if (!car.garage().files(parameter))
        return unsupported("{} is not exportable for {}", moved.name, name_of(car.game));
    // In-car levers skip this test, since the driver turns them and the car's data need not list
    // them.
    if (setup.ac_car && !is_in_car_lever(parameter))
        for (const std::string& section : ac_sections_of(parameter))
            if (!ac_param_is_adjustable(*setup.ac_car, section))
                return unsupported("{} is not in the car data {} was seeded from", moved.name, car.name);
    return {};
}

std::string AppliedChange::text() const {
    return fmt::format("{}: {:.2f} -> {:.2f}", label(), before, after);
}

Outcome apply_setup_action(ManagedSetup& setup, VariantKey variant, const SetupAction& action,
                           const KnownCar& car) {
    const SetupParameter parameter = action.parameter;
    TRY(can_be_moved(setup, action, car));
    // `amount` is a size and the direction gives the sign: 3 with a decrease becomes -3.
    const float wanted = action.amount * static_cast<float>(sign_of(action.direction));
    // All work is done on this copy, so an early return from `TRY` or the refusal below leaves the
    // caller's setup as it was.
    ManagedSetup changed = setup;
    const AppliedChange change = TRY(
        Move{changed, variant, car, parameter, wanted, limited_step(parameter, wanted, car.garage())}.make());

    // AC's steps may be coarser than our clicks, and a bar that the driver's file holds in N/m stays as it
    // is.
    const bool file_may_lose_it = setup.ac_car ? !is_in_car_lever(parameter)
                                               : car.garage().reads_car_files && is_bar_lever(parameter)
                                                     && change.before != change.after;
    // The setup is composed with and without the change, and equal results mean that the file
    // would not show it. The flag comes first so that other cases are spared composing two files.
    if (file_may_lose_it
        && compose_ac_setup(setup, variant, car.own_file) == compose_ac_setup(changed, variant, car.own_file))
        return unsupported("{} snaps back to the value {} already carries at its setup.ini step",
                           lever(parameter).name, car.name);
    setup = std::move(changed);
    return change;
}

// Copies the clicks and limits of both bars, so it must be built anew after a change. A garage
// that counts in clicks has its lowest at 0; an unknown maximum leaves the bar open upwards.
AntiRollBars::AntiRollBars(const SetupValues& values, const KnownCar& car) {
    const auto read = [&](Slot slot) {
        const ParamRange range = car.range(slot).value_or(ParamRange());
        return Bar{click_at(values, slot),
                   car.garage().counting == Counting::clicks ? 0 : range.min.value_or(0),
                   range.max.value_or(INT32_MAX)};
    };
    front_ = read(Slot::arb_front);
    rear_ = read(Slot::arb_rear);
}

// A front bar at its lowest that should go 2 softer becomes a rear bar 2 stiffer. Whether that one
// has room is left to `has_room`.
SetupAction AntiRollBars::effective(const SetupAction& action) const {
    const bool is_stuck = is_bar_lever(action.parameter) && action.direction == SetupDirection::Decrease
                          && bar(action.parameter).click <= bar(action.parameter).lowest;
    return is_stuck ? increase(other_bar(action.parameter), action.amount) : action;
}

bool AntiRollBars::has_room(const SetupAction& action) const {
    if (!is_bar_lever(action.parameter)) return false;
    const SetupAction move = effective(action);
    const Bar& moved = bar(move.parameter);
    // A decrease that `effective` has left standing is above its lowest click, so only an increase
    // needs a test. An action without a direction has no room.
    return move.direction == SetupDirection::Increase ? moved.click < moved.highest
                                                      : move.direction == SetupDirection::Decrease;
}

// Multiplies what it is given, so it must run once for an action: 1 becomes 3, a second pass would
// make it 9. Other severities and levers pass unchanged, and the ceiling for one call still
// applies later.
SetupAction scaled_by_severity(SetupAction action, std::string_view severity) {
    const bool is_fine = action.parameter <= AbsLevel || is_duct_lever(action.parameter);
    if (is_fine && (severity == "critical" || severity == "high" || severity == "medium")) action.amount *= 3;
    return action;
}

}
