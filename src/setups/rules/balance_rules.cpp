/*
 * Turns the slides and wheelspin counted in a window into findings on the anti-roll bars, springs,
 * wings, splitter and differential preload. Three entry points look at the same counts: fast
 * corners for the splitter, the share of sliding samples for the bars, and `balance` for the slow
 * band, the fast band and the whole lap. Several cures depend on what the car has already been
 * given, so equal rates can lead to another lever once the first is used up. The findings are made
 * independently, and more than one may ask for the same lever.
 */
#include "setups/rules/rules.h"

namespace setups::rules {
namespace {

// Shared by both findings that raise the preload, so they ask for the same amount.
constexpr float preload_step = 5;

float of(Slide slide, Slides slides) {
    return slide == Slide::understeer ? slides.understeer : slides.oversteer;
}
// The texts take the rate under the name `n`, with one decimal.
NamedValues times_a_lap(float rate) { return {{"n", decimals(rate, 1)}}; }

// Often in this band, clearly more than the opposite slide, and hardly in the other band.
bool is_confined_to(const Window& window, Band band, Slide slide) {
    const Band other_band = band == Band::low ? Band::high : Band::low;
    // The test is handed over as a function because it must hold for the counts that `confirms`
    // chooses; the `unaided` flag makes it read the other band from the same kind of count.
    return window.confirms(band, slide, window.slides_per_lap(band, false), window.slides_per_lap(band, true),
                           [&](float own, float other, bool unaided) {
                               // Understeer of 3.2 against oversteer of 1.5 passes if understeer
                               // in the other band is, say, 0.4. With oversteer at 2.4 it fails,
                               // as 3.2 is not above 3.4. With 1.0 in the other band it fails too,
                               // as the slide is then no matter of one band.
                               return own > 2 && own > other + 1
                                      && of(slide, window.slides_per_lap(other_band, unaided)) < 1;
                           });
}

// Slides a lap
struct Rates {
    // The order counts, as `balance` fills them by position: whole lap, low band, high band.
    Slides all, slow, fast;
};

// Both slides are frequent, yet neither has the lead of more than 1 that `is_confined_to` asks
// for, as with 3.0 against 2.4. It only affects the log, never a finding.
bool is_contested(Slides band) {
    return band.understeer > 2 && band.oversteer > 2 && std::fabs(band.understeer - band.oversteer) <= 1;
}

// Writes down the rates next to the limits, so that a band without a finding can be explained. It
// changes no finding.
void log_gates(const Window& window, const Rates& rates) {
    using enum Event;
    if (!window.log.balance_gates.is_due(is_contested(rates.slow) || is_contested(rates.fast) ? 6 : 30))
        return;
    // Signed and wide, so that the subtractions for the lost counts can go below zero instead of
    // wrapping round. A total of 12 with 4, 3 and 2 in the bands shows 3 as lost.
    const auto n = [&](Event event) { return std::int64_t{window.events[event]}; };
    setup_log.info(
        "[SETUP] CVX-4259 balance gates: overall us/lap={:.2f} os/lap={:.2f} | low us={:.2f} os={:.2f} "
        "contested={} | high us={:.2f} os={:.2f} contested={} | gates need >2.0 and a 1.0/lap lead over the "
        "opposite side | CVX-3798 window counts us={}/{}/{}/{} os={}/{}/{}/{} (total/low/mid/high) lost "
        "us={} os={} (nonzero = counter loss or a pre-migration history row that was never banded, never the "
        "dead band; there is no backfill, so those rows read as loss forever)",
        rates.all.understeer, rates.all.oversteer, rates.slow.understeer, rates.slow.oversteer,
        is_contested(rates.slow), rates.fast.understeer, rates.fast.oversteer, is_contested(rates.fast),
        n(understeer), n(slow_understeer), n(mid_understeer), n(fast_understeer), n(oversteer),
        n(slow_oversteer), n(mid_oversteer), n(fast_oversteer),
        n(understeer) - n(slow_understeer) - n(mid_understeer) - n(fast_understeer),
        n(oversteer) - n(slow_oversteer) - n(mid_oversteer) - n(fast_oversteer));
}

// In a race the key gets a suffix: `arb_soften_rear` becomes `arb_soften_rear_race`, so each key
// used here needs both texts.
std::string advise_on_bar(const Window& window, std::string_view key) {
    return window.advise(window.is_race() ? fmt::format("{}_race", key) : std::string(key));
}

// The car has no such lever, or it stands at its end.
bool is_spent(const Car& car, SetupParameter parameter, SetupDirection direction) {
    return lever_is_fixed(car.limits, parameter) || car.levers.exhausted(parameter, direction);
}

// Softening one end does what stiffening the other does. They take turns, so that neither bar ends far from
// where it belongs.
bool is_turn_of_other_bar(const Car& car, SetupParameter bar) {
    // Asked about the bar that would be softened; true means that the other one should be
    // stiffened instead.
    const SetupParameter other = bar == FrontArb ? RearArb : FrontArb;
    // This comes first: a bar that is fixed can take no turn, even when the one asked about is
    // spent.
    if (lever_is_fixed(car.limits, other)) return false;
    // With no changes yet the counts are 0 and 0, so this bar is softened. At 1 and 0 the other is
    // stiffened, at 1 and 1 it is this one's turn again. A spent bar passes its turn on whatever
    // the counts say.
    return is_spent(car, bar, Decrease)
           || (!car.levers.exhausted(other, Increase)
               && car.levers.times_applied(bar, Decrease) > car.levers.times_applied(other, Increase));
}

// Tells a bar that was really softened from one that is passed over because it is fixed or at its
// end.
bool was_softened(const Car& car, SetupParameter bar) { return car.levers.times_applied(bar, Decrease) > 0; }

IssueList understeer_in_slow_corners(const Window& window, const Rates& rates) {
    const float rate = rates.slow.understeer;
    // Understeer is cured by a softer front bar or a stiffer rear one, so the front is the bar to
    // ask about.
    const bool by_rear = is_turn_of_other_bar(window.car, FrontArb);
    // The text about an earlier softening is used only if there was one. A car with a fixed front
    // bar also gets the rear as its cure, but with the plain description. A rate above 4 makes it
    // severe.
    return {{.kind = Kind::low_speed_understeer,
             .category = Category::suspension,
             .severity = high_if(rate > 4),
             .confidence = 75,
             .affected_area = "Low Speed Balance",
             .description = by_rear && was_softened(window.car, FrontArb)
                                ? window.describe("arb_understeer_rear_stiff")
                                : window.describe("us_slow", times_a_lap(rate)),
             .recommendation =
                 by_rear ? advise_on_bar(window, "arb_stiffen_rear") : window.advise_for_session("us_slow"),
             .action = by_rear ? increase(RearArb) : decrease(FrontArb),
             .evidence = {{"low_speed_understeer", rate}, {"high_speed_understeer", rates.fast.understeer}},
             .flagged = true}};
}

IssueList oversteer_in_slow_corners(const Window& window, const Rates& rates) {
    const float rate = rates.slow.oversteer;
    // The softer rear bar is listed in any case, even when it is spent; the preload below is an
    // addition, not a replacement.
    const SetupIssue by_bar{
        .kind = Kind::low_speed_oversteer,
        .category = Category::suspension,
        .severity = high_if(rate > 4),
        .confidence = 75,
        .affected_area = "Low Speed Balance",
        .description = window.describe("os_slow", times_a_lap(rate)),
        .recommendation = window.advise_for_session("os_slow"),
        .action = decrease(RearArb),
        .evidence = {{"low_speed_oversteer", rate}, {"high_speed_oversteer", rates.fast.oversteer}},
        .flagged = true};
    // Preload joins in only when the rear bar can go no softer, the front no stiffer, and the
    // preload can still rise. The limit of 5 has to match the one in `wheelspin`, which asks for
    // preload above it; otherwise both could ask at once.
    const Car& car = window.car;
    // With wheelspin the preload has a finding of its own.
    if (!is_spent(car, RearArb, Decrease) || !is_spent(car, FrontArb, Increase)
        || is_spent(car, DiffPreload, Increase) || window.per_lap_or_zero(Event::wheelspin) > 5)
        return {by_bar};
    // A copy, so severity, confidence and evidence stay those of the bar; what names the lever or
    // explains it must be replaced.
    SetupIssue by_preload = by_bar;
    by_preload.kind = Kind::preload_too_low;
    by_preload.category = Category::differential;
    by_preload.affected_area = "Differential";
    by_preload.description = window.describe("preload_too_low", times_a_lap(rate));
    by_preload.recommendation = window.advise_for_session("preload_too_low");
    by_preload.action = increase(DiffPreload, preload_step);
    return {by_bar, by_preload};
}

// There is a single cure here, less rear wing, and the levers already used are not looked at.
IssueList understeer_in_fast_corners(const Window& window, const Rates& rates) {
    const float rate = rates.fast.understeer;
    return {{.kind = Kind::high_speed_understeer,
             .category = Category::aero,
             .severity = high_if(rate > 4),
             .confidence = 80,
             .affected_area = "High Speed Balance",
             .description = window.describe("us_fast", times_a_lap(rate)),
             .recommendation = window.advise_for_session("us_fast"),
             .action = decrease(RearWing),
             .evidence = {{"high_speed_understeer", rate}, {"low_speed_understeer", rates.slow.understeer}},
             .flagged = true}};
}

// Wing costs top speed, so it comes after the bar and the springs; beside them only in a bad case.
IssueList oversteer_in_fast_corners(const Window& window, const Rates& rates) {
    // What differs between the three remedies; the rest of the finding is the same for them.
    struct Cure {
        Kind kind;
        SetupAction action;
        std::string_view advice;
    };
    // Each has a kind of its own, so the findings can be told apart although the symptom is the
    // same.
    constexpr Cure bar{Kind::high_speed_oversteer, decrease(RearArb), "os_fast_mech"},
        spring{Kind::high_speed_oversteer_springs, decrease(WheelRateRear), "os_fast_spring"},
        wing{Kind::high_speed_oversteer_aero, increase(RearWing), "os_fast"};
    const float rate = rates.fast.oversteer;
    // The description always states the same rate; only kind, action and advice come from the
    // cure. Area, severity and evidence are left to the caller, as the supporting wing differs in
    // them.
    const auto finding = [&](const Cure& cure, std::string area, Severity severity, Evidence evidence) {
        return SetupIssue{.kind = cure.kind,
                          .category = Category::aero,
                          .severity = severity,
                          .confidence = 80,
                          .affected_area = std::move(area),
                          .description = window.describe("os_fast", times_a_lap(rate)),
                          .recommendation = window.advise_for_session(cure.advice),
                          .action = cure.action,
                          .evidence = std::move(evidence),
                          .flagged = true};
    };
    // Spent means fixed or at its end, so a car without an adjustable rear bar starts with the
    // springs.
    const bool no_bar = is_spent(window.car, RearArb, Decrease),
               no_spring = is_spent(window.car, WheelRateRear, Decrease);
    // The first that can still move wins. The wing is the last resort and is taken without asking
    // whether it can move.
    const Cure& cure = !no_bar ? bar : !no_spring ? spring : wing;
    // The two flags in the evidence are 1 for a lever that was skipped as spent, which shows why a
    // later cure was chosen.
    IssueList issues{finding(cure, "High Speed Balance", high_if(rate > 4),
                             {{"high_speed_oversteer", rate},
                              {"low_speed_oversteer", rates.slow.oversteer},
                              {"rear_arb_exhausted", no_bar ? 1.0F : 0.0F},
                              {"rear_springs_exhausted", no_spring ? 1.0F : 0.0F}})};
    // At 4.6 slides a lap with a free bar, the bar is softened as a severe finding and the wing
    // follows at low severity; at 3.5 there is only the bar. The test of the kind keeps the wing
    // from being listed twice when it is the main cure already.
    if (rate > 4 && cure.kind != wing.kind)
        issues.push_back(finding(wing, "High Speed Balance Wing Support", Severity::low,
                                 {{"high_speed_oversteer", rate}, {"wing_alongside_mechanical", 1}}));
    return issues;
}

// The counterpart of `is_confined_to`: the slide must exceed 1 a lap in both bands, where that one
// wants the other band below 1.
IssueList slides_everywhere(const Window& window, const Rates& rates, Slide slide) {
    const bool understeers = slide == Slide::understeer;
    const float rate = of(slide, rates.all),
                opposite_rate = understeers ? rates.all.oversteer : rates.all.understeer;
    // Overall 3.4 against 0.6, with 1.2 in slow and 1.5 in fast corners, passes. As the opposite
    // slide must stay below 1, understeer and oversteer cannot both be found this way.
    if (!(rate > 3 && opposite_rate < 1 && of(slide, rates.slow) > 1 && of(slide, rates.fast) > 1)) return {};
    const std::string_view key = understeers ? "persist_us" : "persist_os";
    // There is no action: it gives advice but asks for no lever to be moved.
    return {{.kind = understeers ? Kind::understeer : Kind::oversteer,
             .category = Category::aero,
             .severity = high_if(rate > 6),
             .confidence = 75,
             .affected_area = "Overall Balance",
             .description = window.describe(key, times_a_lap(rate)),
             .recommendation = window.advise_for_session(key),
             .evidence = {{"understeer_per_lap", rates.all.understeer},
                          {"oversteer_per_lap", rates.all.oversteer}},
             .flagged = true}};
}

IssueList wheelspin(const Window& window) {
    const float rate = window.per_lap_or_zero(Event::wheelspin);
    // Exactly 5 is not enough, and the negated form also turns away NaN.
    if (!(rate > 5)) return {};
    const auto& faults = window.tc_technique_events;
    // Three technique events of any of the three sorts, added together, are enough to blame the
    // throttle foot; fewer give the milder finding.
    const bool is_the_foot = faults[0] + faults[1] + faults[2] >= 3;
    // This first finding is advice without an action; only the one on the differential below asks
    // for a change.
    IssueList issues{
        {.kind = is_the_foot ? Kind::tc_technique_opportunity : Kind::tc_technique_refinement,
         .category = Category::electronics,
         .severity = medium_if(rate > 10),
         .confidence = static_cast<std::uint8_t>(is_the_foot ? 70 : 65),
         .affected_area = "TC",
         .description =
             window.describe(is_the_foot ? "wheelspin_technique" : "wheelspin_refine", times_a_lap(rate)),
         .recommendation = window.advise(is_the_foot ? "throttle_gradual_exit" : "wheelspin_delay_preload"),
         .evidence = {{"wheelspin_per_lap", rate}}}};
    // Wheels that still spin after one step do so for another reason: the aid's level, or the foot.
    if (!window.car.levers.already_moved(DiffPreload, Increase))
        issues.push_back({.kind = Kind::excessive_wheelspin,
                          .category = Category::differential,
                          .severity = medium_if(rate > 10),
                          .confidence = static_cast<std::uint8_t>(rate > 10 ? 75 : 65),
                          .affected_area = "Differential",
                          .description = window.describe("wheelspin_excessive", times_a_lap(rate)),
                          .recommendation = window.advise_for_session("diff_preload"),
                          .action = increase(DiffPreload, preload_step),
                          .evidence = {{"wheelspin_per_lap", rate}},
                          .flagged = true});
    return issues;
}

// First the bar of the end that slides is softened, then the other is stiffened.
IssueList bar_against(const Window& window, Slide slide) {
    // Description and advice are separate keys, as the two are not always taken from the same row
    // entry below.
    struct Cure {
        Kind kind;
        SetupAction action;
        std::string_view description, advice;
    };
    // The first index is the axle that slides, the second is 0 for softening its own bar and 1 for
    // stiffening the other. It relies on `front_axle` being 0 and `rear_axle` 1.
    constexpr std::array<std::array<Cure, 2>, 2> cures{
        {{{{Kind::front_arb_too_stiff, decrease(FrontArb), "arb_understeer", "arb_soften_front"},
           {Kind::rear_arb_too_soft, increase(RearArb), "arb_understeer_rear_stiff", "arb_stiffen_rear"}}},
         {{{Kind::rear_arb_too_stiff, decrease(RearArb), "arb_oversteer", "arb_soften_rear"},
           {Kind::front_arb_too_soft, increase(FrontArb), "arb_oversteer_front_stiff",
            "arb_stiffen_front"}}}}};
    // These are shares of the samples, not slides a lap, so the limits are far smaller than
    // elsewhere here.
    const Slides shares = window.slides_per_sample(false);
    // A share of 0.12 against 0.06 passes, as it is above 0.09; against 0.09 it would need more
    // than 0.135. The floor of 0.05 keeps a few stray samples from counting when the opposite
    // share is near 0.
    if (!window.confirms(Band::overall, slide, shares, window.slides_per_sample(true),
                         [](float own, float other, bool) { return own > 1.5F * other && own > 0.05F; }))
        return {};
    const std::size_t axle = slide == Slide::understeer ? front_axle : rear_axle;
    // Adding the axle to `FrontArb` must give `RearArb`, so the two have to stay neighbours in the
    // enum.
    const bool by_other = is_turn_of_other_bar(window.car, FrontArb + axle),
               is_soft = by_other && was_softened(window.car, FrontArb + axle);
    const Cure& cure = cures[axle][by_other ? 1 : 0];
    // The area follows the lever that moves, not the end that slides. The description follows
    // `is_soft` instead: a bar passed over without ever being softened is not said to have been. A
    // share above 0.15 is severe, above 0.1 medium.
    return {{.kind = cure.kind,
             .category = Category::suspension,
             .severity = of(slide, shares) > 0.15F ? Severity::high : medium_if(of(slide, shares) > 0.1F),
             .confidence = 75,
             .affected_area = cure.action.parameter == FrontArb ? "Front ARB" : "Rear ARB",
             .description = window.describe(cures[axle][is_soft ? 1 : 0].description),
             .recommendation = advise_on_bar(window, cure.advice),
             .action = cure.action,
             .evidence = {{"understeer_rate", shares.understeer},
                          {"oversteer_rate", shares.oversteer},
                          {std::array{"front_arb_already_softened", "rear_arb_already_softened"}[axle],
                           is_soft ? 1.0F : 0.0F}},
             .flagged = true}};
}

}

IssueList high_speed_aero(const Window& window) {
    // Takes the flag so that the slow corners are read from the same kind of count as the fast
    // ones.
    const auto slow = [&](bool unaided) { return window.slides_per_lap(Band::low, unaided).oversteer; };
    const Slides fast = window.slides_per_lap(Band::high, false);
    if (!window.is_long_enough()
        || !window.confirms(Band::high, Slide::oversteer, fast, window.slides_per_lap(Band::high, true),
                            [&](float own, float other, bool unaided) {
                                // Oversteer of 3.5 against understeer of 2.9 passes if slow
                                // corners have only 0.8. Any lead will do here, but the floor is
                                // 3, not the 2 of `is_confined_to`. Oversteer in slow corners too
                                // would not point to the splitter.
                                return own > 3 && own > other && slow(unaided) < 1;
                            }))
        return {};
    // Severity and text use the ordinary counts, even though the unaided ones were also handed to
    // the test.
    return {{.kind = Kind::splitter_too_aggressive,
             .category = Category::aero,
             .severity = high_if(fast.oversteer > 5),
             .confidence = 75,
             .affected_area = "High Speed Aero Balance",
             .description = window.describe("aero_hs_oversteer", {{"hs", decimals(fast.oversteer, 1)},
                                                                  {"ls", decimals(slow(false), 1)}}),
             .recommendation = window.advise_for_session("aero_hs_oversteer"),
             .action = decrease(Splitter),
             .evidence = {{"high_speed_oversteer_per_lap", fast.oversteer},
                          {"low_speed_oversteer_per_lap", slow(false)}},
             .flagged = true}};
}

IssueList anti_roll_bars(const Window& window) {
    if (!window.is_long_enough()) return {};
    IssueList issues = bar_against(window, Slide::understeer);
    issues += bar_against(window, Slide::oversteer);
    return issues;
}

// Has no check of the window's length of its own, unlike the two entry points above.
IssueList balance(const Window& window) {
    const Rates rates{window.slides_per_lap(Band::overall, false), window.slides_per_lap(Band::low, false),
                      window.slides_per_lap(Band::high, false)};
    // Logged before the checks, so the rates are recorded even when nothing is found.
    log_gates(window, rates);
    IssueList issues;
    // These are separate questions, not alternatives: slow corners can show understeer while fast
    // ones show oversteer, and both are then reported.
    if (is_confined_to(window, Band::low, Slide::understeer))
        issues += understeer_in_slow_corners(window, rates);
    if (is_confined_to(window, Band::low, Slide::oversteer))
        issues += oversteer_in_slow_corners(window, rates);
    if (is_confined_to(window, Band::high, Slide::understeer))
        issues += understeer_in_fast_corners(window, rates);
    if (is_confined_to(window, Band::high, Slide::oversteer))
        issues += oversteer_in_fast_corners(window, rates);
    // Uses the ordinary rates alone, without the comparison with unaided ones that the band checks
    // make.
    issues += slides_everywhere(window, rates, Slide::understeer);
    issues += slides_everywhere(window, rates, Slide::oversteer);
    issues += wheelspin(window);
    return issues;
}

}
