#include "setups/step/dial_in_lines.h"

#include "setups/log_target.h"

namespace setups {
namespace {

// None: the car does not show it.
std::optional<float> value_in(const LiveCar& car, SetupParameter parameter, bool wet) {
    if (parameter == SetupParameter::BrakeBias)
        return car.brake_bias > 0 ? std::optional(car.brake_bias) : std::nullopt;
    if (!car.shows_preference(wet)) return std::nullopt;
    return static_cast<float>(parameter == SetupParameter::TcLevel ? car.levels.tc : car.levels.abs);
}

// Each step counts from what the car has, which need not be what the file has, and goes no further than was
// meant.
std::vector<AppliedChange> left_to_do(const HeldLine& held, const LiveCar& car) {
    constexpr float hair = 0.1001F;
    std::vector<AppliedChange> left = held.targets;
    if (!tyres_suit(car.tyres, held.variant.wet)) return left;
    std::erase_if(left, [&](AppliedChange& target) {
        const auto value = value_in(car, target.parameter, held.variant.wet);
        const bool goes_up = target.after > target.before;
        if (!value || std::fabs(*value - target.before) <= hair) return false;
        if (goes_up ? *value >= target.after - hair : *value <= target.after + hair) return true;
        const float end = *value + target.after - target.before;
        target.before = *value;
        target.after = goes_up ? std::min(end, target.after) : std::max(end, target.after);
        return false;
    });
    return left;
}

bool is_dialled_in(const HeldLine& held, const LiveCar& car) {
    return !held.targets.empty() && left_to_do(held, car).empty();
}

void fit_to(const LiveCar& car, HeldLine& held) {
    auto left = left_to_do(held, car);
    if (!held.describe
        || std::ranges::equal(left, held.targets, {}, &AppliedChange::after, &AppliedChange::after))
        return;
    held.targets = std::move(left);
    auto rows = std::move(held.line.in_car_rows);
    held.line = held.describe(held.targets).value();
    held.line.in_car_rows = std::move(rows);
}

}

void HeldLines::hold(HeldLine line) {
    const auto gives_way = [&rows = line.line.in_car_rows,
                            is_for_box = line.is_for_box](const HeldLine& older) {
        if (is_for_box && older.is_for_box) return true;
        const auto& older_rows = older.line.in_car_rows;
        const auto id = &coaching::InCarRow::issue_id;
        return std::ranges::find_first_of(older_rows, rows, {}, id, id) != older_rows.end();
    };
    std::erase_if(lines_, gives_way);
    for (Taken& taken : taken_) taken.is_replaced |= gives_way(taken.held);
    lines_.push_back(std::move(line));
}

void HeldLines::withdraw_needless(const LiveCar& car, coaching::MessageQueue& queue) {
    std::erase_if(taken_, [&](Taken& taken) {
        const std::uint64_t fingerprint = taken.held.line.fingerprint;
        if (taken.held.is_for_box && !taken.held.is_timely(car) && queue.withdraw_setup_line(fingerprint)) {
            lines_.push_back(taken.held);  // until he is there again
            return true;
        }
        const bool is_needless = taken.is_replaced || is_dialled_in(taken.held, car);
        if (is_needless && queue.withdraw_setup_line(fingerprint)) {
            step_log.info("[SETUP] CVX-5517: in-car line for {} is {}, it is not spoken any more",
                          taken.held.variant.text(), taken.is_replaced ? "outdated" : "already dialled in");
            hold_rest_of(taken.held);
        }
        return is_needless || !queue.has_fingerprint(fingerprint);
    });
}

void HeldLines::hold_rest_of(HeldLine& held) {
    auto rest = std::exchange(held.rest, std::nullopt);
    if (!rest) return;
    const bool can_be_loaded = held.variant.session != SessionKind::race;
    lines_.push_back({.line = std::move(*rest),
                      .variant = held.variant,
                      .is_owed = can_be_loaded,
                      .is_for_box = can_be_loaded});
}

std::optional<HeldLine> HeldLines::step(const LiveCar& car, Instant now,
                                        const std::function<bool(const coaching::CoachingMessage&)>& offer) {
    const auto next = std::ranges::find_if(
        lines_, [&](const HeldLine& held) { return !(held.not_before > now) && held.is_timely(car); });
    if (next == lines_.end()) return std::nullopt;
    const bool is_needless = is_dialled_in(*next, car);
    if (is_needless)
        step_log.info("[SETUP] CVX-5517: held in-car line for {} is already dialled in, retiring it unspoken",
                      next->variant.text());
    else
        fit_to(car, *next);
    const bool is_settled = is_needless || offer(next->line);
    if (!is_settled && (next->is_owed || !next->targets.empty())) {
        next->not_before = now + std::chrono::seconds(5);
        return std::nullopt;
    }
    HeldLine held = std::move(*next);
    lines_.erase(next);
    if (is_needless)
        hold_rest_of(held);
    else if (!held.targets.empty() || held.is_for_box)
        taken_.push_back({held});
    return is_settled ? std::optional(std::move(held)) : std::nullopt;
}

}
