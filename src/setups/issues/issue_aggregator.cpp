/*
 * Collects samples, keeps figures by lap, and on request runs the rules over them and filters what
 * they find. Samples and lap changes arrive separately: a finished lap is folded into the lap
 * memory when the number grows, and its counters then start again. Each live analysis also updates
 * the newest-first lists of the run, which outlive the sample window until a new run or session
 * clears them. Stored history goes through the same rules but leaves those lists alone.
 */
#include "setups/issues/issue_aggregator.h"

#include "setups/issues/filters.h"
#include "setups/pipeline/applied_change.h"

namespace setups {

IssueList IssueAggregator::run_rules(const rules::Window& window, bool has_new_samples, Instant now) {
    using namespace rules;
    IssueList issues;
    issues += pressures.judge(window, has_new_samples, now);
    issues += tyre_temperatures(window);
    issues += lockups_.judge(window, now);
    issues += driver_aids(window);
    issues += bottoming_and_rake(window);
    issues += dampers(window);
    issues += springs(window);
    // Has to follow both the bottoming and the spring rules, since it compares their findings.
    drop_bottoming_cured_by_softer_springs(issues);
    issues += high_speed_aero(window);
    issues += toe(window);
    issues += anti_roll_bars(window);
    issues += balance(window);
    issues += brake_heat_.judge(window, now);
    issues += drag(window);
    issues += engine_cooling(window);
    issues += camber(window);
    return issues;
}

std::optional<Findings> IssueAggregator::analyse(Instant now, const rules::Stint& stint) {
    if (samples_.is_empty()) return std::nullopt;
    const rules::Window window = window_on(samples_.metrics());
    // Reads the flag and clears it, so a second pass without samples in between is told that
    // nothing is new.
    IssueList issues = run_rules(window, std::exchange(has_new_samples_, false), now);
    issues += rules::wing_trim(window, stint);
    // The filter runs before the body is entered, and the first argument refers to the same list,
    // so what is remembered is already filtered.
    remember_for_run(issues, filter_issues(issues, window));
    return Findings{std::move(issues), window, laps_.samples_per_lap, of_run_};
}

void IssueAggregator::remember_for_run(const IssueList& issues, const IssueList& without_lever) {
    auto& [for_garage, unchangeable] = of_run_;
    const auto add = [&](IssueList& to, const SetupIssue& issue) {
        // Removed from both lists, so that an issue is held once even when it changes from one to
        // the other.
        for (IssueList* list : {&for_garage, &unchangeable})
            std::erase_if(*list, [&](const SetupIssue& older) {
                return older.kind == issue.kind && older.affected_area == issue.affected_area;
            });
        to.insert(to.begin(), issue);
    };
    for (const SetupIssue& issue : without_lever)
        if (issue.is_about_slides()) add(unchangeable, issue);
    // With an action, the lever must be one of the garage; without one, only slides are kept. A
    // fixed setup sends both to the unchangeable list.
    for (const SetupIssue& issue : issues)
        if (issue.action ? is_garage_lever(issue.action->parameter) : issue.is_about_slides())
            add(car.fixed_setup ? unchangeable : for_garage, issue);
}

Findings IssueAggregator::analyse_history(const SetupMetrics& metrics, std::optional<float> samples_per_lap) {
    // Replaces the figure learned live, even with an empty one, because the rules read it from the
    // lap memory.
    laps_.samples_per_lap = samples_per_lap;
    Findings found{{}, metrics, samples_per_lap};
    // Without live ones, older rows hold the temperatures that the tyres had in the pits.
    if (!names::game(car.game).can.live_tyres || !metrics.tires_warm()) return found;
    const rules::Window window = window_on(metrics);
    found.issues = run_rules(window, true, Instant());
    // The dropped issues are not needed here.
    filter_issues(found.issues, window);
    return found;
}

rules::Window IssueAggregator::window_on(const SetupMetrics& metrics) {
    return {metrics, car, laps_, *texts_, log_};
}

void IssueAggregator::add_sample(const SetupMetrics& sample) {
    samples_.add(sample);
    ++samples_of_lap_;
    has_new_samples_ = true;
    const EventCounts& events = sample.events;
    laps_.tc.see(sample.tc_level, events[Event::tc_activation], events[Event::wheelspin]);
    laps_.abs.see(sample.abs_level, events[Event::abs_activation],
                  events[Event::front_lockup] + events[Event::rear_lockup], events[Event::hard_braking]);
    // fmax ignores a NaN reading, which would otherwise stick as the maximum.
    for (std::size_t wheel = 0; wheel < 4; ++wheel)
        laps_.hottest_brakes[wheel] = std::fmax(laps_.hottest_brakes[wheel], sample.brake_temps[wheel]);
}

bool IssueAggregator::follow_lap(std::int32_t lap, std::optional<float> wetness, bool at_pace) {
    // One call off the pace spoils the whole lap.
    was_at_pace_ &= at_pace;
    if (lap == laps_.current) return false;
    const bool has_grown = lap > laps_.current;
    // From 5 to 6 the lap is remembered; from 6 back to 2 it is not, and the aids forget theirs.
    // The current number changes only afterwards, as remember_lap still reads the old one.
    if (has_grown && samples_of_lap_ > 0 && !samples_.is_empty())
        remember_lap();
    else
        laps_.aids_lose_lap();
    samples_of_lap_ = 0;
    was_at_pace_ = at_pace;
    laps_.current = lap;
    if (has_grown) pressures.lap_began(lap, wetness);
    return has_grown;
}

void IssueAggregator::remember_lap() {
    if (laps_.current == 0) return;  // that was no lap, only the first sight of one
    const rules::Window window = window_on(samples_.metrics());
    for (const std::size_t axle : both_axles) {
        // Brake peaks count from every lap, tyre temperatures only from laps at pace.
        laps_.brake_peaks[axle].add(axle_mean(window.brake_temp_peaks, axle));
        if (was_at_pace_) laps_.tire_temps[axle].add(axle_mean(window.tire_temps, axle));
    }
    laps_.aids_crossed_line(was_at_pace_);
    const auto samples = static_cast<float>(samples_of_lap_);
    // The newest lap weighs 0.3: 100 so far and 120 now give 106. The first is taken as it is.
    laps_.samples_per_lap = laps_.samples_per_lap ? 0.7F * *laps_.samples_per_lap + 0.3F * samples : samples;
}

void IssueAggregator::new_session() {
    setup_log.info("[SETUP] CVX-5104: session change, cleared the lap stamps and pressure cooldowns");
    samples_ = {};  // what was wrong in the last minute may be mended by now
    of_run_ = {};
    laps_.aids_lose_lap();
    pressures.new_session();
    brake_heat_.new_session();
}

// Unlike a new session, this also forgets the tyre temperatures of past laps, but leaves the brake
// rule as it was.
void IssueAggregator::new_run() {
    samples_ = {};
    of_run_ = {};
    laps_.tire_temps = {};
    pressures.new_tyres();
}

// The flag starts as true because follow_lap can only lower it within a lap.
void IssueAggregator::lap_begins_anew() {
    samples_of_lap_ = 0;
    was_at_pace_ = true;
    laps_.aids_crossed_line(false);
}

}
