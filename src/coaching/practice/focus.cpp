/*
 * Follows a focus from its opening to the row that is stored about it, and judges from such
 * outcomes which advice has worn out. Cause and figures are always set together, at the opening
 * and after later passes. Windows compare the times before and after a heard line, and when the
 * row is made they can overrule the outcome that the caller names. The history then adds up
 * fruitless tries by cause, regardless of the corner.
 */
#include "coaching/practice/focus.h"

#include "base/numbers.h"
#include "base/record/json.h"
#include "base/row_for.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace coaching {

using enum LoopAction;

namespace {

std::optional<double> mean(const std::vector<double>& values) {
    if (values.empty()) return std::nullopt;
    return std::reduce(values.begin(), values.end()) / static_cast<double>(values.size());
}

Outcome final_outcome(const LoopFocus& focus, const SegmentWindow* window, Outcome outcome) {
    if (outcome == Outcome::dropped || outcome == Outcome::open_at_session_end) return outcome;
    if (focus.result_window && focus.result_window->shows_a_gain()) return Outcome::worked;
    // No gain has to be proven by a finished window whose reference held still; otherwise the
    // focus counts as dropped. The caller passes the result window whenever there is one, so the
    // pointer is not null where it is read.
    const bool is_proven = focus.result_window && !window->reference_censored;
    return outcome == Outcome::no_gain && !is_proven ? Outcome::dropped : outcome;
}

void add_window(database::FocusOutcomeRow& row, const SegmentWindow& window, double last_delta_s) {
    row.before_mean_s = mean(window.before_times);
    row.before_count = std::ssize(window.before_times);
    row.after_mean_s = mean(window.after_times);
    row.after_count = std::ssize(window.after_times);
    row.noise_s = window.noise_s;
    // Deltas to two different references cannot be compared, so both stay empty after a change.
    if (!window.reference_changed) {
        row.reference_delta_before_s = window.reference_delta_before_s;
        row.reference_delta_after_s = mean(window.after_reference_deltas).value_or(last_delta_s);
    }
    row.fault_before_count = window.fault_before_count;
    row.fault_after_count = window.fault_after_count;
    row.reference_lap_id = window.reference_lap_id;
    row.reference_revision = window.reference_revision;
    row.reference_censored = window.reference_censored;
}

// None for less than one
std::optional<NamedValues> figure(std::string name, double value) {
    // Written as a negation so that not-a-number fails too. 0.4 gives none, 0.6 gives "1".
    if (!(std::round(value) >= 1)) return std::nullopt;
    return NamedValues{{std::move(name), std::to_string(saturated<int>(std::round(value)))}};
}

// What the lap had more of than its reference; not a number when either had none
double excess(const SegmentCause& cause, std::string_view name) {
    const CauseEvidence* evidence = cause.find(name);
    return evidence && evidence->reference ? evidence->value - *evidence->reference : std::nan("");
}

std::optional<NamedValues> gears_of(const SegmentCause& cause) {
    const CauseEvidence* seen = cause.find(cause.delta ? "apex_gear" : "event_gear");
    if (!seen) return std::nullopt;
    // Against a reference the gear to use is the reference's; without one it is a gear below that
    // of the event, so 4 gives 3. From first gear this would be 0, which gives none.
    auto values = figure("gear", cause.delta ? seen->reference.value_or(0) : seen->value - 1);
    if (const auto from = figure("loop_gear_from", seen->value); values && from)
        values->push_back(from->front());
    return values;
}

}

void SegmentWindow::merge_hit(std::optional<std::int64_t> reference_lap, const BoundaryTimes& points) {
    // The best copy may come from a lap that was slower or quicker up to here.
    const double shift_s = points.start_s - reference_points.start_s;
    // Only the shape after the start counts. If the old points are 30.0, 33.0 and 36.0 and the new
    // ones 31.0, 34.05 and 37.2, the shift is 1.0 and the last is off by 0.2, so they differ.
    const bool same = std::ranges::equal(points.all(), reference_points.all(), [&](double a, double b) {
        return std::fabs(a - shift_s - b) <= 0.1;
    });
    // Both flags stay set once raised. Another lap with matching times changes the reference but
    // does not censor it, so the window can still prove a gain.
    reference_censored = reference_censored || !same;
    reference_changed = reference_changed || !same || reference_lap != reference_lap_id;
}

bool SegmentWindow::shows_a_gain() const {
    // Completeness comes first, as it guarantees that there are times to average after the line.
    // Means of 8.4 before and 8.2 after are a gain if the noise is below 0.2.
    return !reference_censored && is_complete() && !before_times.empty()
           && *mean(before_times) - *mean(after_times) > noise_s;
}

void LoopFocus::show(const SegmentCause& latest) {
    cause = latest;
    values = build_corner_focus_items(latest);
}

void LoopFocus::withdraw_heard_lap(std::uint64_t lap) {
    // Only windows that began on that lap fall; a finished result stays.
    if (heard_laps.erase(lap) != 0)
        std::erase_if(open_windows, [&](const SegmentWindow& window) { return window.start_lap == lap; });
}

void LoopFocus::begin_anew() {
    // Heard laps, windows and fruitless tries are kept, so the stored row still covers the whole
    // focus.
    counted = false;
    best_time_s.reset();
    passes_since_best = counted_passes_since_best = 0;
}

LoopFocus open_focus(SegmentCause cause, double delta_s, std::int32_t lap_number, const Clock& clock) {
    // Built before the cause is moved from.
    auto values = build_corner_focus_items(cause);
    return {.cause = std::move(cause),
            .values = std::move(values),
            .opened_clock = clock.now(),
            .opened_at = Seconds(clock.wall_now().time_since_epoch()).count(),
            .opened_lap = lap_number,
            .closed_lap = lap_number,
            .measured_loss_s = std::max(delta_s, 0.0),
            .reference_delta_before_s = delta_s,
            .last_reference_delta_s = delta_s};
}

// The order of the tests decides: basic technique is 1 even without a delta, and a gear choice is
// 2 even if it belongs to the brake analysis.
int record_kind_class(const SegmentCause& cause) {
    const ActionRow& row = row_of(cause.advice.action);
    if (row.module == "basic_technique") return 1;
    if (!cause.delta || is_gear_choice(cause.advice.action)) return 2;
    return row.module == "brake_analysis" ? 1 : 3;
}

// None means that a needed figure is missing or rounds to less than one, while an empty list means
// that the line needs no figure.
std::optional<NamedValues> build_corner_focus_items(const SegmentCause& cause) {
    constexpr double boldest_kmh = 25, boldest_m = 25;  // nobody dares more from one lap to the next
    const auto& [action, side] = cause.advice;
    if (action == brake_earlier) return figure("m", std::fabs(excess(cause, "brake_onset")));
    if (action == brake_later)
        return figure("m", std::min(std::fabs(excess(cause, "brake_onset")), boldest_m));
    if (action == throttle_earlier) return figure("m", std::fabs(excess(cause, "throttle_pickup")));
    // Negated because the lap was slower: 92 against 100 km/h gives 8. A lap that was quicker than
    // its reference gives none.
    if (action == carry_speed) return figure("kmh", std::min(-excess(cause, "minimum_speed"), boldest_kmh));
    if (is_apex_gear(action)) return gears_of(cause);
    return side ? NamedValues{{"side", std::string(side_name(*side))}} : NamedValues();
}

bool asks_for_less(const SegmentCause& cause, const SegmentCause& before) {
    const auto amount = [](const SegmentCause& of) {
        const auto values = build_corner_focus_items(of);
        // A gear is a number too, but a lower one is not a smaller demand.
        const bool is_amount = values && !values->empty() && !is_gear_choice(of.advice.action);
        return is_amount ? number_from<int>(values->front().value) : std::nullopt;
    };
    // An empty optional is less than any number: 8 after 12 is less, and so is no amount after 12,
    // but no amount after none is not.
    return amount(cause) < amount(before);
}

std::optional<std::string> values_as_json(const std::optional<NamedValues>& values) {
    if (!values) return std::nullopt;
    // The map sorts by name, so the order of the figures does not alter the text; of two with the
    // same name the last one stays.
    std::map<std::string, std::string> by_name;
    for (const NamedValue& each : *values) by_name[each.name] = each.value;
    return to_json(by_name);
}

database::FocusOutcomeRow outcome_row(const LoopFocus& focus, Outcome outcome, const Clock& clock) {
    // In the order of Outcome, so a new value needs its name at the same place. The history
    // compares against these words.
    constexpr std::array names{"fixed", "no_gain", "yielded", "dropped", "open_at_session_end", "worked"};
    // A finished window goes before an open one, whose figures may still be incomplete.
    const SegmentWindow* window = focus.result_window          ? &*focus.result_window
                                  : focus.open_windows.empty() ? nullptr
                                                               : &focus.open_windows.front();
    database::FocusOutcomeRow row{.cause_kind = loop_action_key_sided(focus.advice()),
                                  .source = focus.from_history  ? "history"
                                            : focus.cause.delta ? "delta"
                                                                : "technique",
                                  .action_key = loop_key("practice", focus.advice().action),
                                  .action_args_json = values_as_json(focus.values),
                                  .heard_tries = std::ssize(focus.heard_laps),
                                  .no_gain_tries = focus.no_gain_tries,
                                  .measured_loss_s = focus.measured_loss_s,
                                  .reference_lap_id = focus.reference_lap_id,
                                  .outcome = row_for(names, final_outcome(focus, window, outcome)),
                                  .opened_lap = focus.opened_lap,
                                  .closed_lap = focus.closed_lap,
                                  .opened_at = focus.opened_at,
                                  .closed_at = focus.now(clock)};
    // The map is sorted by lap, so its first entry is the earliest lap on which the line was
    // heard.
    if (!focus.heard_laps.empty()) row.first_heard_at = focus.heard_laps.begin()->second;
    if (window) {
        add_window(row, *window, focus.last_reference_delta_s);
    } else if (!focus.from_history) {
        // A focus from history is left out, since it was opened with a loss from the last session
        // and not with a delta of today.
        row.reference_delta_before_s = focus.reference_delta_before_s;
        row.reference_delta_after_s = focus.last_reference_delta_s;
    }
    return row;
}

void FocusHistory::credit_focus_outcome(const database::FocusCredit& credit) {
    // Success wipes all earlier failures of the cause, so the order in which credits arrive
    // matters. A fixed fault neither adds nor clears anything.
    if (credit.outcome == "worked") {
        by_cause_.erase(credit.cause_kind);
    } else if (credit.outcome != "fixed" && credit.no_gain_tries > 0) {
        Entry& entry = by_cause_[credit.cause_kind];
        entry.no_gain_tries += credit.no_gain_tries;
        entry.sessions.insert(credit.session_id);
    }
}

bool FocusHistory::is_stale(const Advice& advice) const {
    const auto entry = by_cause_.find(loop_action_key_sided(advice));
    // Both limits must be met: three fruitless tries in a single session are not enough, but two
    // in one and one in another are. The key has to be spelt as in the stored row.
    return entry != by_cause_.end() && entry->second.sessions.size() >= 2 && entry->second.no_gain_tries >= 3;
}

}
