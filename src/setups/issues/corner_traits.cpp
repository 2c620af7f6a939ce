/*
 * Looks for corners where the car's balance leans the same way on most laps and time is lost, then
 * makes at most one issue of them. Passes are grouped by corner, averaged, and tested for laps,
 * loss, size of the lean and steadiness of its sign. What survives is weighed by time lost: if the
 * corners agree, the issue softens an anti-roll bar, otherwise it may point at the worst corner
 * that leans the other way. Corners whose loss rises with ABS or TC use are logged on the way and
 * do not affect the result.
 */
#include "setups/issues/corner_traits.h"

#include "base/texts.h"
#include "setups/clicks.h"
#include "setups/log_target.h"

namespace setups {
namespace {

using Pass = database::CornerTechnique;
using Passes = std::vector<Pass>;

// Both a trait and a correlation need this many passes.
constexpr std::size_t fewest_laps = 8;
constexpr float least_loss_s = 0.1F, least_slip = 0.03F;

// Needs at least one pass, or it divides by 0. Groups are made by adding a pass, and the
// correlation turns short lists away first.
template <class Figure>
float mean_of(const Passes& passes, Figure figure) {
    float sum = 0;
    for (const Pass& pass : passes) sum += std::invoke(figure, pass);
    return sum / static_cast<float>(passes.size());
}

// The share in percent, scaled by laps: half up to 15 laps, full from 30. A share of 0.9 gives 45
// after 12 laps and 72 after 24.
std::uint8_t confidence_of(float share, std::size_t laps) {
    return saturated<std::uint8_t>(
        std::round(100 * share * std::clamp(static_cast<float>(laps) / 30, 0.5F, 1.0F)));
}

// Pearson's correlation, from -1 to 1; 0 also stands for too few passes.
template <class Figure>
float correlation_with_loss(const Passes& passes, Figure figure) {
    if (passes.size() < fewest_laps) return 0;
    // The mean is taken once, when the function is made, and not again for each pass.
    const auto from_mean = [&](auto of) {
        return [of, mean = mean_of(passes, of)](const Pass& pass) { return std::invoke(of, pass) - mean; };
    };
    const auto covariance = [&](auto a, auto b) {
        return mean_of(passes, [&](const Pass& pass) { return a(pass) * b(pass); });
    };
    const auto x = from_mean(figure);
    const auto loss = from_mean(&Pass::time_loss_vs_pb);
    const float of_x = covariance(x, x), of_loss = covariance(loss, loss);
    // A figure that hardly varies would divide by almost 0, so it counts as unrelated.
    return of_x > 1e-9F && of_loss > 1e-9F ? covariance(x, loss) / std::sqrt(of_x * of_loss) : 0;
}

void log_limiting_aid(const Passes& passes, const CornerTrait& trait) {
    Passes with_tc;
    // TC use may be absent from a pass, so TC is judged on its own shorter list, which can fall
    // below the fewest laps and then gives 0.
    std::ranges::copy_if(passes, std::back_inserter(with_tc),
                         [](const Pass& pass) { return pass.tc_activation_pct.has_value(); });
    const float abs = correlation_with_loss(passes, &Pass::abs_activation_pct);
    const float tc = correlation_with_loss(with_tc, [](const Pass& pass) { return *pass.tc_activation_pct; });
    // On a tie ABS is named.
    const bool is_abs = tc <= abs;
    const float correlation = is_abs ? abs : tc;
    // Only a positive link counts: more aid, more loss. Written as a negation so that NaN stops
    // here too.
    if (!(correlation >= 0.35F)) return;
    step_log.info(
        "[SETUP] CVX-3436: T{} {}-limited, costing {:.2f}s (corr {:.2f}, conf {}); load {:.2f}, movement "
        "{:.3f}, "
        "slip_bal {:+.2f}",
        trait.corner, is_abs ? "ABS" : "TC", trait.time_loss, correlation,
        confidence_of(correlation, (is_abs ? passes : with_tc).size()),
        mean_of(passes, &Pass::front_load_ratio), mean_of(passes, &Pass::weight_transfer_variation),
        trait.slip_balance);
}

// Picks, among the corners whose sign is opposite to the overall balance, the one that costs most.
// With a balance of -0.05 only corners above 0 qualify; with none, or a balance of exactly 0,
// there is no issue. It carries no action, as the advice is about technique.
std::optional<SetupIssue> trait_against(float balance, std::span<const CornerTrait> traits,
                                        const Texts& texts) {
    const CornerTrait* worst = nullptr;
    for (const CornerTrait& trait : traits)
        if (trait.slip_balance * balance < 0 && (!worst || trait.time_loss > worst->time_loss))
            worst = &trait;
    if (!worst) return std::nullopt;
    return SetupIssue{
        .kind = SetupIssueKind::corner_balance_trait,
        .category = IssueCategory::mechanical,
        .severity = IssueSeverity::low,
        .confidence = worst->confidence,
        .affected_area = fmt::format("T{}", worst->corner),
        .description = texts.translate(worst->slip_balance < 0 ? "setup.desc.corner_trait_car_understeers"
                                                               : "setup.desc.corner_trait_car_oversteers"),
        .recommendation = texts.translate("setup.rec.corner_trait_technique"),
        .evidence = {{"corner_slip_balance", worst->slip_balance},
                     {"corner_time_loss", worst->time_loss},
                     {"sign_consistency", worst->sign_share}}};
}

}

std::vector<CornerTrait> corner_traits(std::span<const Pass> passes) {
    // The map is sorted, so the traits come out by corner number.
    std::map<std::uint8_t, Passes> by_corner;
    for (const Pass& pass : passes) by_corner[pass.corner_number].push_back(pass);
    std::vector<CornerTrait> traits;
    for (const auto& [corner, laps] : by_corner) {
        CornerTrait trait{corner, mean_of(laps, &Pass::slip_balance), mean_of(laps, &Pass::time_loss_vs_pb)};
        // Tested before the aids are logged, whereas the balance tests come after: a corner
        // without a steady lean can still be reported as limited by an aid.
        if (laps.size() < fewest_laps || !(trait.time_loss >= least_loss_s)) continue;
        log_limiting_aid(laps, trait);
        // Laps whose sign matches that of the mean; a lap at exactly 0 does not match. 8 of 10
        // gives 0.8, which just passes.
        trait.sign_share = mean_of(
            laps, [&](const Pass& pass) { return pass.slip_balance * trait.slip_balance > 0 ? 1.0F : 0.0F; });
        if (!(std::abs(trait.slip_balance) >= least_slip && trait.sign_share >= 0.8F)) continue;
        trait.confidence = confidence_of(trait.sign_share, laps.size());
        step_log.info(
            "[SETUP] CVX-3698: T{} balance trait slip_bal {:+.3f} (sign consistency {:.0f}%, conf {}), "
            "costing {:.2f}s",
            corner, trait.slip_balance, 100 * trait.sign_share, trait.confidence, trait.time_loss);
        traits.push_back(trait);
    }
    return traits;
}

std::optional<SetupIssue> issue_from_traits(std::span<const CornerTrait> traits, const Texts& texts) {
    if (traits.size() < 3) return std::nullopt;
    float weight = 0, balance = 0, agreeing = 0, confidence = 0;
    // The total has to be complete before the next loop divides by it. It is above 0 for traits
    // from corner_traits, which lose at least 0.1 s each.
    for (const CornerTrait& trait : traits) weight += trait.time_loss;
    // Balances of -0.10, -0.06 and +0.05 with losses of 0.3, 0.2 and 0.1 s give about -0.062, and
    // 0.83 of the loss agrees: understeer, clear enough for a bar.
    for (const CornerTrait& trait : traits) balance += trait.slip_balance * trait.time_loss / weight;
    for (const CornerTrait& trait : traits) {
        if (trait.slip_balance * balance > 0) agreeing += trait.time_loss / weight;
        confidence += static_cast<float>(trait.confidence) / static_cast<float>(traits.size());
    }
    // Too small a lean, or too much of the loss on the other side, and no bar is blamed.
    if (!(std::abs(balance) >= 0.04F && agreeing >= 0.75F)) return trait_against(balance, traits, texts);
    const bool understeers = balance < 0;
    // The costliest of all the corners, even if it leans against the balance.
    const auto worst = std::ranges::max(traits, {}, &CornerTrait::time_loss).corner;
    return SetupIssue{
        .kind = understeers ? SetupIssueKind::front_arb_too_stiff : SetupIssueKind::rear_arb_too_stiff,
        .category = IssueCategory::suspension,
        .severity = IssueSeverity::medium,
        .confidence = static_cast<std::uint8_t>(std::min(rounded(agreeing * confidence), 100)),
        .affected_area = understeers ? "Front ARB" : "Rear ARB",
        .description = texts.translate(understeers ? "setup.desc.corner_balance_understeer"
                                                   : "setup.desc.corner_balance_oversteer"),
        .recommendation =
            texts.translate(understeers ? "setup.rec.arb_soften_front" : "setup.rec.arb_soften_rear"),
        .action = decrease(understeers ? SetupParameter::FrontArb : SetupParameter::RearArb),
        .evidence = {{"weighted_slip_balance", balance}, {"worst_corner", static_cast<float>(worst)}}};
}

}
