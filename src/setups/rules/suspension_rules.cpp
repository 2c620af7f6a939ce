#include "setups/garages/garage.h"
#include "setups/rules/rules.h"

namespace setups::rules {
namespace {

constexpr PerAxle<Event> bottoming_of{Event::front_bottoming, Event::rear_bottoming};
constexpr PerAxle<std::string_view> bottoming_keys{"bottoming_front_per_lap", "bottoming_rear_per_lap"};
constexpr float often_a_lap = 2;
constexpr float restless_variation = 0.075F;  // of the front's share of the travel

std::string for_axle(std::string_view key, std::size_t axle) {
    return fmt::format("{}_{}", key, axle_words[axle]);
}

bool is_bottoming(const Window& window, std::size_t axle) {
    return window.per_lap_or_zero(bottoming_of[axle]) > often_a_lap;
}

IssueList bottoming(const Window& window, std::size_t axle) {
    if (!is_bottoming(window, axle)) return {};
    const float rate = window.per_lap_or_zero(bottoming_of[axle]);
    const auto kerbs = window.per_lap(window.kerb_events);
    if (!window.kerbs_ruled_out()) {
        setup_log.info(
            "[SETUP] CVX-6056: held back the {} bottoming cure, {:.1f} bottoms/lap but kerbs not ruled out "
            "(kerb events/lap {})",
            axle_words[axle], rate, some_or_none(kerbs));
        return {};
    }
    const bool has_window = garage_or_none(window.car.game).files_bump_stops;
    const bool refused = has_window && window.window_refused[axle];
    if (refused)
        setup_log.info(
            "[SETUP] CVX-6169: {} bottoming row filed without a window action, the cap did not move when the "
            "window widened",
            axle_words[axle]);
    return {{.kind = std::array{Kind::bottoming_front, Kind::bottoming_rear}[axle],
             .category = Category::suspension,
             .severity = high_if(rate > 5),
             .confidence = 85,
             .affected_area = fmt::format("{} Suspension", axle_titles[axle]),
             .description = window.describe(for_axle("bottoming", axle), {{"n", decimals(rate, 1)}}),
             .recommendation = refused ? window.advise(for_axle("bottoming_window_refused", axle))
                                       : window.advise_for_session(
                                           for_axle(has_window ? "bottoming_window" : "bottoming", axle)),
             .action = refused ? std::nullopt
                               : std::optional(
                                   increase((has_window ? FrontBumpStopWindow : FrontRideHeight) + axle)),
             .evidence = {{"bottoms_per_lap", rate}, {"kerb_events_per_lap", *kerbs}},
             .flagged = true}};
}

// Prototypes, single-seaters and saloons run a rake of their own.
bool has_usual_rake(names::CarClass car_class) {
    using enum names::CarClass;
    return car_class == gt3 || car_class == gt4 || car_class == gte || car_class == cup
           || car_class == unknown;
}

// The rear is moved; once that was tried, the front.
IssueList rake(const Window& window) {
    const auto [front, rear] = window.ride_height_mm;
    const float mm = rear - front;
    if (!has_usual_rake(window.car.car_class) || !(front > 0 && rear > 0) || !(mm < 2 || mm > 18)) return {};
    const bool is_flat = mm < 2;
    const SetupDirection rear_goes = is_flat ? Increase : Decrease;
    const bool front_may_drop = window.bottoming_limits_known && !is_bottoming(window, front_axle);
    const bool by_front =
        window.car.levers.already_moved(RearRideHeight, rear_goes) && (!is_flat || front_may_drop);
    if (!is_flat && !by_front && is_bottoming(window, rear_axle)) {
        setup_log.info(
            "[SETUP] CVX-4993: held back the steep-rake rear drop, the rear is bottoming and needs its "
            "bottoming cure (ride height on non-ACC sims, bump-stop window on ACC)");
        return {};
    }
    const std::string key = is_flat ? "rake_low" : "rake_high";
    return {{.kind = is_flat ? Kind::ride_height_too_low : Kind::ride_height_too_high,
             .category = Category::suspension,
             .severity = Severity::low,
             .confidence = 60,
             .affected_area = "Rake",
             .description = window.describe(key, {{"mm", decimals(mm, 1)}}),
             .recommendation = window.advise_for_session(by_front ? key + "_front" : key),
             .action = by_front ? SetupAction{FrontRideHeight, opposite(rear_goes), 1}
                                : SetupAction{RearRideHeight, rear_goes, 1},
             .evidence = is_flat ? Evidence{{"rake_mm", mm}, {"front_height", front}, {"rear_height", rear}}
                                 : Evidence{{"rake_mm", mm}},
             .flagged = true}};
}

// Hard strikes that the suspension does not swallow.
bool skips_over_kerbs(const Window& window, float harder_than, float fewer_contacts_than) {
    const auto contacts = window.bump_stop_contacts_per_lap();
    return window.kerb_events >= 3 && window.kerb_severity_samples >= 3
           && window.kerb_severity_peak > harder_than && contacts && *contacts < fewer_contacts_than;
}

Evidence kerb_evidence(const Window& window, const Evidence& more) {
    Evidence evidence{{"peak_kerb_impact_severity", window.kerb_severity_peak},
                      {"avg_kerb_impact_severity", window.kerb_severity_mean},
                      {"kerb_event_count", static_cast<float>(window.kerb_events)},
                      {"kerb_severity_samples", static_cast<float>(window.kerb_severity_samples)}};
    evidence.insert(evidence.end(), more.begin(), more.end());
    return evidence;
}

float contacts_per_lap(const Window& window) { return window.per_lap(window.bottoming_total()).value_or(0); }

SetupIssue stiff_dampers(const Window& window, std::size_t axle) {
    const bool is_front = axle == front_axle;
    const Slides slides = window.slides_per_sample(false);
    const std::string key = for_axle("damper", axle) + "_stiff";
    return {.kind = Kind::dampers_too_stiff,
            .category = Category::suspension,
            .severity = Severity::low,
            .confidence = static_cast<std::uint8_t>(is_front ? 65 : 55),
            .affected_area = fmt::format("{} Damper", axle_titles[axle]),
            .description = window.describe(key),
            .recommendation = window.advise_for_session(key),
            .action = decrease(FrontBumpFastDamper + axle),
            .evidence = kerb_evidence(
                window, is_front ? Evidence{{"bump_stop_contacts_per_lap", contacts_per_lap(window)}}
                                 : Evidence{{"oversteer_rate", slides.oversteer},
                                            {"understeer_rate", slides.understeer}}),
            .flagged = true};
}

SetupIssue soft_dampers(const Window& window, std::size_t axle) {
    const float contacts = window.per_lap_or_zero(bottoming_of[axle]),
                variation = window.weight_transfer_variation;
    const bool is_bad = contacts > 5 && variation > 0.09F;
    const std::string key = for_axle("damper", axle) + "_soft";
    return {.kind = Kind::dampers_too_soft,
            .category = Category::suspension,
            .severity = high_if(is_bad),
            .confidence = static_cast<std::uint8_t>(is_bad ? 75 : 65),
            .affected_area = fmt::format("{} Damper", axle_titles[axle]),
            .description = window.describe(key, {{"n", decimals(contacts, 1)}}),
            .recommendation = window.advise_for_session(key),
            .action = increase(FrontBumpDamper + axle),
            .evidence = {{"weight_transfer_variation", variation}, {bottoming_keys[axle], contacts}},
            .flagged = true};
}

void log_damper_gates(const Window& window) {
    setup_log.info(
        "[SETUP] CVX-3847 gate inputs: bumpstop/lap={} bottoming_rear/lap={:.2f} (raw f={} r={}, samples={}) "
        "kerb_events={} kerb_peak_severity={:.2f} kerb_mean_severity={:.2f} (over {} severity samples) "
        "variation={:.3f} | TooStiff needs kerb>=3 peak>0.55 bumpstop<2.0; TooSoft needs variation>{:.3f} or "
        "front bottoming>2.0",
        some_or_none(window.bump_stop_contacts_per_lap()), window.per_lap_or_zero(Event::rear_bottoming),
        window.events[Event::front_bottoming], window.events[Event::rear_bottoming], window.sample_count,
        window.kerb_events, window.kerb_severity_peak, window.kerb_severity_mean,
        window.kerb_severity_samples, window.weight_transfer_variation, restless_variation);
}

IssueList soft_springs(const Window& window, std::size_t axle) {
    const float rate = window.per_lap_or_zero(bottoming_of[axle]);
    if (!(rate > 5) || !window.kerbs_ruled_out()) return {};
    return {{.kind = Kind::wheel_rate_too_soft,
             .category = Category::suspension,
             .severity = high_if(rate > 10),
             .confidence = 65,
             .affected_area = fmt::format("{} Springs", axle_titles[axle]),
             .description = window.describe(for_axle("spring_bottoming", axle), {{"n", decimals(rate, 1)}}),
             .recommendation = window.advise_for_session(for_axle("spring", axle)),
             .action = increase(WheelRateFront + axle),
             .evidence = {{bottoming_keys[axle], rate},
                          {"kerb_events_per_lap", window.per_lap(window.kerb_events).value_or(0)},
                          {"weight_transfer_variation", window.weight_transfer_variation}},
             .flagged = true}};
}

// The end that slides is the one that is softened.
IssueList locked_chassis(const Window& window) {
    if (!skips_over_kerbs(window, 0.65F, 1)) return {};
    const auto count = [&](Event event) { return static_cast<float>(window.events[event]); };
    const auto leads = [&](Slide slide) {
        return window.confirms(Band::overall, slide, {count(Event::understeer), count(Event::oversteer)},
                               {count(Event::unaided_understeer), count(Event::unaided_oversteer)},
                               [](float own, float other, bool) { return own > 1.2F * other; });
    };
    const bool understeers = leads(Slide::understeer);
    if (!understeers && !leads(Slide::oversteer)) return {};
    const std::size_t axle = understeers ? front_axle : rear_axle;
    return {
        {.kind = Kind::wheel_rate_too_stiff,
         .category = Category::suspension,
         .severity = Severity::low,
         .confidence = 55,
         .affected_area = fmt::format("{} Springs", axle_titles[axle]),
         .description = window.describe(for_axle("locked_chassis", axle)),
         .recommendation = window.advise(for_axle("soften_wheel_rate", axle)),
         .action = decrease(WheelRateFront + axle),
         .evidence = kerb_evidence(window, {{"bump_stop_contacts_per_lap", contacts_per_lap(window)},
                                            {"weight_transfer_variation", window.weight_transfer_variation},
                                            {"understeer_per_lap", window.per_lap_or_zero(Event::understeer)},
                                            {"oversteer_per_lap", window.per_lap_or_zero(Event::oversteer)}}),
         .flagged = true}};
}

}

IssueList bottoming_and_rake(const Window& window) {
    // Contacts that cannot be weighed yet may be what the rake is there for.
    if (window.bottoming_total() > 0 && !window.per_lap(0)) return {};
    IssueList issues;
    for (const std::size_t axle : both_axles) issues += bottoming(window, axle);
    issues += rake(window);
    return issues;
}

IssueList dampers(const Window& window) {
    if (!window.is_long_enough()) return {};
    if (window.log.damper_gates.is_due()) log_damper_gates(window);
    const bool is_restless = window.weight_transfer_variation > restless_variation;
    IssueList issues;
    if (skips_over_kerbs(window, 0.55F, often_a_lap)) {
        // In doubt it is the front, so here even a chance lead counts.
        if (window.shows_unaided(Band::overall, Slide::oversteer, window.slides_per_sample(false),
                                 window.slides_per_sample(true), [](float own, float other, bool) {
                                     return own > 0.05F && own > 1.2F * other;
                                 }))
            return {stiff_dampers(window, rear_axle)};
        issues.push_back(stiff_dampers(window, front_axle));
    } else if (is_bottoming(window, front_axle) || is_restless) {
        issues.push_back(soft_dampers(window, front_axle));
    }
    if (is_restless && is_bottoming(window, rear_axle)) issues.push_back(soft_dampers(window, rear_axle));
    return issues;
}

IssueList springs(const Window& window) {
    // A restless car is the dampers' business.
    const bool is_steady =
        window.weight_transfer_measured && window.weight_transfer_variation < restless_variation;
    if (!window.is_long_enough() || !is_steady) return {};
    IssueList issues;
    for (const std::size_t axle : both_axles) issues += soft_springs(window, axle);
    issues += locked_chassis(window);
    return issues;
}

}
