#include "setups/rules/brake_rules.h"

#include "driving/readings/brake_temperatures.h"
#include "driving/readings/tyre_temperatures.h"
#include "setups/garages/garage.h"
#include "setups/rules/rules.h"

namespace setups::rules {
namespace {

using names::CarClass;

constexpr PerAxle<SetupDirection> bias_away_from{Decrease, Increase};

struct EvidenceKeys {
    std::string_view peak, average, temp, duct, tire;
};
constexpr PerAxle<EvidenceKeys> keys_of{
    {{"front_brake_peak", "front_brake_avg", "front_brake_temp", "front_duct", "front_tire_temp"},
     {"rear_brake_peak", "rear_brake_avg", "rear_brake_temp", "rear_duct", "rear_tire_temp"}}};

// Ducts are opened up to the first, and cost drag above the second.
struct DuctCaps {
    std::int32_t open, close;
};

// °C below which a tyre is cold, and above which a rear one is hot.
TyreWindow tyre_bounds(const Window& window) {
    const CarClass car_class = window.car.car_class;
    const bool wet = window.compound_class == CompoundClass::wet;
    TyreWindow bounds{};
    const auto& told = window.car.tyre_temps;
    if (told || !is_rain_tyre(window.compound_class)) {
        const auto bands = driving::tyre_temperatures_of(car_class, told);
        bounds = car_class == CarClass::unknown && !told ? TyreWindow{84, 95}
                                                         : TyreWindow{bands.optimal_min, bands.optimal_max};
    } else {
        bounds = car_class == CarClass::unknown   ? TyreWindow{49, 60}
                 : car_class == CarClass::formula ? TyreWindow{50, 65}
                                                  : TyreWindow{45, 65};
        if (!wet) bounds = {bounds.low + 10, bounds.high + 10};
    }
    if (const auto acc = acc_tire_window(window)) bounds.low = std::min(bounds.low, acc->low);
    return bounds;
}

void log_temperatures(const Window& window) {
    const auto duct = [&](std::size_t axle) {
        return window.ducts[axle] < 0 ? "unknown" : std::to_string(window.ducts[axle]);
    };
    const auto &temps = window.brake_temps, &peaks = window.brake_temp_peaks;
    setup_log.info(
        "[SETUP] Brake temps: front avg={:.0f}C peak={:.0f}C (FL={:.0f}, FR={:.0f}), rear avg={:.0f}C "
        "peak={:.0f}C (RL={:.0f}, RR={:.0f}), ducts: F={}, R={}",
        axle_mean(temps, front_axle), axle_mean(peaks, front_axle), temps[0], temps[1],
        axle_mean(temps, rear_axle), axle_mean(peaks, rear_axle), temps[2], temps[3], duct(front_axle),
        duct(rear_axle));
}

}

std::optional<int> BiasCooldown::blocks(SetupDirection direction, Instant now) const {
    if (!last_ || last_->first == direction) return std::nullopt;
    const auto elapsed = saturated<int>(seconds_between(last_->second, now));
    return elapsed < seconds ? std::optional(elapsed) : std::nullopt;
}

IssueList LockupRule::judge(const Window& window, Instant now) {
    const PerAxle<std::uint32_t> lockups{window.events[Event::front_lockup],
                                         window.events[Event::rear_lockup]};
    const std::uint32_t total = lockups[front_axle] + lockups[rear_axle];
    if (!window.tires_warm() || total <= 4) return {};
    const bool at_front = lockups[front_axle] > lockups[rear_axle];
    const std::size_t axle = at_front ? front_axle : rear_axle;
    const float share = static_cast<float>(lockups[axle]) / static_cast<float>(total);
    const bool leads = at_front ? window.leads_over_the_stint(Event::front_lockup, Event::rear_lockup)
                                : window.leads_over_the_stint(Event::rear_lockup, Event::front_lockup);
    if (share <= 0.7F || !leads) return {};
    const SetupDirection direction = bias_away_from[axle];
    if (const auto ago = bias_.blocks(direction, now)) {
        setup_log.info(
            "[SETUP] Blocking brake bias {} recommendation - opposite direction recommended {}s ago "
            "(cooldown: {}s)",
            name_of(direction), *ago, BiasCooldown::seconds);
        return {};
    }
    bias_.stamp(direction, now);
    const std::string_view key = at_front ? "front_lockups" : "rear_lockups";
    return {{.kind = at_front ? Kind::front_locking : Kind::rear_locking,
             .category = Category::brake_balance,
             .severity = high_if(share > 0.85F),
             .confidence = 80,
             .affected_area = std::string(axle_titles[axle]),
             .description = window.describe(
                 key, {{"n", std::to_string(lockups[axle])}, {"total", std::to_string(total)}}),
             .recommendation =
                 window.advise(at_front ? "reduce_brake_bias" : "increase_brake_bias", {{"pct", "1"}}),
             .action = SetupAction{BrakeBias, direction, 1},
             .evidence = {{key, static_cast<float>(lockups[axle])},
                          {"total_lockups", static_cast<float>(total)}}}};
}

// The brakes of one axle in this window, and what can be said of them.
struct BrakeHeatRule::Axle {
    const Window& window;
    std::size_t index;
    const driving::AxleBrakeTemperatures& bands;
    bool is_front = index == front_axle;
    std::string_view word = axle_words[index], title = axle_titles[index];
    const EvidenceKeys& keys = keys_of[index];
    float average = axle_mean(window.brake_temps, index), peak = axle_mean(window.brake_temp_peaks, index);
    float tyres = axle_mean(window.tire_temps, index);
    std::int32_t duct = window.ducts[index];

    [[nodiscard]] bool tells_tyres() const { return tyres >= 40; }
    [[nodiscard]] bool peaked_lately_above(float bound) const {
        return std::ranges::any_of(window.laps.brake_peaks[index], [&](float lap) { return lap > bound; });
    }
    [[nodiscard]] std::optional<std::int32_t> lmu_last_click() const {
        if (!garage_or_none(window.car.game).tells_clicks || !window.car.limits) return std::nullopt;
        const auto& range = (*window.car.limits)[BrakeDuctFront + index];
        return range ? range->max : std::nullopt;
    }
    [[nodiscard]] std::optional<DuctCaps> caps() const {
        if (duct < 0) return std::nullopt;
        const Garage& garage = garage_or_none(window.car.game);
        if (garage.files_brake_ducts && !garage.tells_clicks) return DuctCaps{4, 3};
        const auto last = lmu_last_click();
        if (!last) return std::nullopt;
        return DuctCaps{rounded(static_cast<float>(*last) * 4 / 6),
                        rounded(static_cast<float>(*last) * 3 / 6)};
    }
    [[nodiscard]] bool can_open() const { return caps() && duct < caps()->open; }
    // Some brakes stay hot wherever the bias is. Further off the other axle locks, which not every game
    // tells.
    [[nodiscard]] bool has_moved_the_bias_enough() const {
        return window.car.levers.times_applied(BrakeBias, bias_away_from[index]) > 1;
    }

    // Closed further for the tyres, they only leave the brakes less air. They follow the seasons, so what was
    // opened since may be closed again.
    [[nodiscard]] bool has_closed_enough() const {
        const LeverHistory& levers = window.car.levers;
        const SetupParameter ducts = BrakeDuctFront + index;
        return levers.times_applied(ducts, Decrease) > levers.times_applied(ducts, Increase) + 1;
    }

    // As the garage shows it, some clicks further open.
    [[nodiscard]] std::string duct_text(std::int32_t further = 0) const {
        const std::int32_t clicks = std::max(saturating_sum(duct, further), 0),
                           last = lmu_last_click().value_or(0);
        if (last <= 0) return std::to_string(clicks);
        if (clicks >= last) return window.texts.translate("setup.term.duct_open");
        const float blanked = static_cast<float>(last - clicks) * 100 / static_cast<float>(last);
        return window.texts.translate("setup.term.duct_blanking",
                                      {{"pct", std::to_string(rounded(blanked))}});
    }
    [[nodiscard]] std::string describe(std::string_view what) const {
        return window.describe(fmt::format("brake_{}_{}", word, what),
                               {{"temp", decimals(peak, 0)}, {"duct", duct_text()}});
    }
    // Those of another setup may be anywhere.
    [[nodiscard]] std::string advise_opening(std::string_view usual) const {
        return window.is_on_another_setup
                   ? window.advise_for_session(fmt::format("duct_further_{}", word))
                   : window.advise_for_session(usual, {{"duct", duct_text(+1)}, {"cur", duct_text()}});
    }
    [[nodiscard]] Severity severity() const {
        return peak > bands.critical ? Severity::critical : high_if(peak > (bands.hot + bands.critical) / 2);
    }

    [[nodiscard]] SetupIssue open_the_ducts() const {
        return {
            .kind = Kind::brake_ducts_too_restricted,
            .category = Category::brake_balance,
            .severity = severity(),
            .confidence = scaled_confidence(90, peak - bands.hot, 60),
            .affected_area = fmt::format("{} Brake Ducts", title),
            .description = describe(window.is_on_another_setup ? "overheat" : "ducts"),
            .recommendation = advise_opening(fmt::format("duct_{}", word)),
            .action = increase(BrakeDuctFront + index),
            .evidence = {{keys.peak, peak}, {keys.average, average}, {keys.duct, static_cast<float>(duct)}},
            .flagged = true};
    }
    // For the rest of a race: no stop can open the ducts.
    [[nodiscard]] SetupIssue relieve_by_bias() const {
        return {.kind = is_front ? Kind::brake_bias_overheat_front : Kind::brake_bias_overheat_rear,
                .category = Category::brake_balance,
                .severity = Severity::medium,
                .confidence = 75,
                .affected_area = fmt::format("{} Brakes", title),
                .description = describe("bias"),
                .recommendation = window.advise(is_front ? "brake_bias_rear_now" : "brake_bias_forward_now"),
                .action = SetupAction{BrakeBias, bias_away_from[index], 1},
                .evidence = {{keys.peak, peak}, {"brake_bias", window.brake_bias}}};
    }
    [[nodiscard]] SetupIssue cure_by_bias() const {
        SetupIssue issue = relieve_by_bias();
        issue.severity = severity();
        issue.confidence = 85;
        issue.description = describe("overheat");
        issue.recommendation = window.advise(fmt::format("brake_overheat_{}", word));
        issue.evidence.push_back({keys.average, average});
        if (duct >= 0) issue.evidence.push_back({keys.duct, static_cast<float>(duct)});
        return issue;
    }

    [[nodiscard]] SetupIssue close_for_speed(float cool_below) const {
        return {.kind = Kind::brake_ducts_too_open,
                .category = Category::brake_balance,
                .severity = Severity::medium,
                .confidence = scaled_confidence(90, cool_below - average, 60),
                .affected_area = fmt::format("{} Brake Ducts", title),
                .description = window.describe(fmt::format("brake_{}_cool", word),
                                               {{"temp", decimals(average, 0)}, {"duct", duct_text()}}),
                .recommendation =
                    window.advise_for_session(fmt::format("duct_close_{}", word), {{"duct", duct_text(-1)}}),
                .action = decrease(BrakeDuctFront + index),
                .evidence = {{keys.temp, average}, {keys.duct, static_cast<float>(duct)}},
                .flagged = true};
    }
    [[nodiscard]] SetupIssue close_for_warmth(float cold_below) const {
        SetupIssue issue = close_for_speed(0);
        issue.confidence = scaled_confidence(70, cold_below - tyres, 10);
        issue.description = window.describe(fmt::format("tire_cold_ducts_{}", word),
                                            {{"temp", decimals(tyres, 0)}, {"duct", duct_text()}});
        issue.evidence.push_back({keys.tire, tyres});
        issue.evidence.push_back({keys.peak, axle_mean(window.laps.hottest_brakes, index)});
        return issue;
    }
};

IssueList BrakeHeatRule::judge(const Window& window, Instant now) {
    const auto bands =
        driving::brake_temperatures_of(window.car.game, window.car.car_class, window.car.brake_temps);
    if (!bands) return {};
    const Axle front{window, front_axle, bands->front}, rear{window, rear_axle, bands->rear};
    if (front.average < 50 && rear.average < 50) return {};  // the game tells none
    if (front.average > 300 || rear.average > 300) log_temperatures(window);
    IssueList issues = overheating(front, now);
    issues += overheating(rear, now);
    issues += warming_the_tyres(rear);
    issues += too_open(front);
    issues += too_open(rear);
    return issues;
}

IssueList BrakeHeatRule::overheating(const Axle& axle, Instant now) {
    if (!(axle.peak > axle.bands.hot)) return {};
    IssueList issues;
    if (axle.can_open() && axle.peaked_lately_above(axle.bands.hot)) {
        issues.push_back(axle.open_the_ducts());
        ducts_[axle.index] = {Increase, axle.window.laps.current};
    }
    const SetupDirection direction = bias_away_from[axle.index];
    if (axle.can_open() ? !axle.window.is_race() : axle.has_moved_the_bias_enough()) return issues;
    if (bias_.blocks(direction, now)) return issues;
    issues.push_back(axle.can_open() ? axle.relieve_by_bias() : axle.cure_by_bias());
    bias_.stamp(direction, now);
    return issues;
}

IssueList BrakeHeatRule::warming_the_tyres(const Axle& rear) {
    const Window& window = rear.window;
    const float warm = rear.bands.hot_recovery;
    const bool tyres_suffer = rear.tyres > tyre_bounds(window).high || !rear.tells_tyres();
    if (!(rear.peak > warm && rear.peak <= rear.bands.hot) || !rear.can_open() || !tyres_suffer
        || !rear.peaked_lately_above(warm) || !move_duct(rear, Increase))
        return {};
    SetupIssue issue = rear.open_the_ducts();
    issue.severity = Severity::low;
    issue.confidence = scaled_confidence(70, rear.peak - warm, 60);
    issue.description = rear.describe("warm");
    issue.recommendation = rear.advise_opening("warm_rear");
    return {issue};
}

IssueList BrakeHeatRule::too_open(const Axle& axle) {
    const auto caps = axle.caps();
    if (!caps || axle.window.is_on_another_setup) return {};
    const Laps& laps = axle.window.laps;
    const float cool_below = axle.is_front ? 380 : 330, cold_below = tyre_bounds(axle.window).low;
    const float brakes_have_room_below = axle.is_front ? 580 : axle.bands.hot_recovery - 120;
    const bool only_drags = axle.average < cool_below && axle.duct > caps->close;
    const bool chills_tyres = axle.tyres < cold_below && axle.tells_tyres() && axle.duct > 0
                              && !axle.has_closed_enough()
                              && axle_mean(laps.hottest_brakes, axle.index) < brakes_have_room_below
                              && std::ranges::any_of(laps.tire_temps[axle.index],
                                                     [&](float lap) { return lap > 0 && lap < cold_below; });
    if (!(only_drags || chills_tyres) || !move_duct(axle, Decrease)) return {};
    return {only_drags ? axle.close_for_speed(cool_below) : axle.close_for_warmth(cold_below)};
}

// True is remembered as advice given.
bool BrakeHeatRule::move_duct(const Axle& axle, SetupDirection direction) {
    constexpr int cooldown_laps = 3;
    auto& last = ducts_[axle.index];
    const std::int32_t lap = axle.window.laps.current;
    if (last && last->direction != direction && lap - last->lap < cooldown_laps) {
        setup_log.info(
            "[SETUP] Blocking {} brake duct {} recommendation - opposite direction recommended {} lap(s) ago "
            "(cooldown: {} laps)",
            axle.word, direction == Increase ? "open" : "close", std::max(lap - last->lap, 0), cooldown_laps);
        return false;
    }
    last = {direction, lap};
    return true;
}

}
