#include "setups/step/dial_in_lines.h"

#include "setups/log_target.h"

namespace setups {
namespace {

bool is_dialled_in(const HeldLine& held, const LiveCar& car) {
    const auto is_met = [&](const AppliedChange& target) {
        if (target.parameter == SetupParameter::BrakeBias)
            return std::fabs(car.brake_bias - target.after) <= 0.1001F;
        const std::int32_t level =
            target.parameter == SetupParameter::TcLevel ? car.levels.tc : car.levels.abs;
        return car.shows_preference(held.variant.wet)
               && std::fabs(static_cast<float>(level) - target.after) < 0.5F;
    };
    return !held.targets.empty() && tyres_suit(car.tyres, held.variant.wet)
           && std::ranges::all_of(held.targets, is_met);
}

}

void HeldLines::hold(HeldLine line) {
    const auto gives_way = [&rows = line.line.in_car_rows](const HeldLine& older) {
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
    if (auto rest = std::exchange(held.rest, std::nullopt))
        lines_.push_back({std::move(*rest), held.variant});
}

std::optional<HeldLine> HeldLines::step(const LiveCar& car, Instant now,
                                        const std::function<bool(const coaching::CoachingMessage&)>& offer) {
    const auto next = std::ranges::find_if(lines_, [&](const HeldLine& held) {
        return !(held.not_before > now) && (held.targets.empty() || car.is_driving);
    });
    if (next == lines_.end()) return std::nullopt;
    const bool is_needless = is_dialled_in(*next, car);
    if (is_needless)
        step_log.info("[SETUP] CVX-5517: held in-car line for {} is already dialled in, retiring it unspoken",
                      next->variant.text());
    const bool is_settled = is_needless || offer(next->line);
    if (!is_settled && (next->is_owed || !next->targets.empty())) {
        next->not_before = now + std::chrono::seconds(5);
        return std::nullopt;
    }
    HeldLine held = std::move(*next);
    lines_.erase(next);
    if (is_needless)
        hold_rest_of(held);
    else if (!held.targets.empty())
        taken_.push_back({held});
    return is_settled ? std::optional(std::move(held)) : std::nullopt;
}

}
