/*
 * Judges one pass through a corner and moves that corner's foci on. Each focus is first followed
 * through the new pass and closed if it is cured or exhausted; then a cause is chosen, foci
 * without a cause yield to it, and it is opened if no focus is left. The counters in the foci of
 * the shared CornerRecord carry progress from pass to pass, so each pass must be judged once and
 * in driving order.
 */
#include "coaching/practice/judgement.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace coaching {
namespace {

constexpr int passes_to_fix = 3, passes_to_stall = 3, passes_to_give_up = 5;

std::optional<std::string> ranked_cause_feedback_key(const SegmentCause& cause) {
    if (cause.feedback
        == "loop.feedback.worse_too_slow_release_late") {  // it also says that the car was too slow
        const CauseEvidence* speed = cause.find("minimum_speed");
        // With a reference of 95 and 90 driven the difference is 5 and the words are true; with a
        // reference of 92 it is 2 and nothing is said. A missing reference counts as 0, which also
        // leads to silence.
        if (!speed || speed->reference.value_or(0) - speed->value <= 3) return std::nullopt;
    }
    if (!cause.feedback.empty()) return std::string(cause.feedback);
    const std::string_view worse = row_of(cause.advice.action).worse;
    return worse.empty() ? std::nullopt : std::optional("loop.feedback." + std::string(worse));
}

class Judge {
public:
    // gain_s_ is worked out from time_s_, so it has to stay below it among the members. The
    // verdict is reached without gained_behind_s, while best_time_s is kept from the whole time.
    Judge(CornerRecord& corner, const JudgedPass& pass)
        : corner_(corner),
          pass_(pass),
          time_s_(pass.result.time_s()),
          delta_s_(pass.result.loss_s()),
          gain_s_(loop_verdict_threshold(corner, time_s_ - pass.open.gained_behind_s)) {}

    Judgement judge(const FocusHistory& history, const Clock& clock) {
        corner_.forget_what_came_back();
        for (LoopFocus& closed : corner_.take_foci([&](LoopFocus& focus) { return follow(focus); }))
            close(std::move(closed));
        // Chosen after the closing, which adds uncured advice to exhausted_causes; otherwise the
        // focus just given up could be picked again. The pointer leads into corner_.ranked_causes,
        // so that list must not change until open() has used it.
        const SegmentCause* choice = choose(history);
        // A driver who obeys leaves no cause at all: only another one takes the focus away. What he was never
        // told of may come back, since few make a mistake on every lap.
        for (LoopFocus& gone :
             corner_.take_foci([&](const LoopFocus& focus) { return choice && !cause_of(focus); })) {
            if (corner_.times_told.contains(gone.advice())) corner_.exhausted_causes.insert(gone.advice());
            judgement_.closed.emplace_back(std::move(gone), Outcome::yielded);
        }
        if (!corner_.focus && choice) open(*choice, clock);
        for (auto& [advice, other] : corner_.fallbacks) refresh(other);
        corner_.active = corner_.focus && refresh(*corner_.focus);
        return std::move(judgement_);
    }

private:
    [[nodiscard]] bool is_on_pace() const { return std::fabs(delta_s_) <= on_pace_s; }
    [[nodiscard]] bool shows_fault(const LoopFocus& focus) const {
        return std::ranges::count(pass_.faults, focus.advice()) > 0;
    }
    [[nodiscard]] const SegmentCause* cause_of(const LoopFocus& focus) const {
        return find_cause(corner_.ranked_causes, focus.advice());
    }
    [[nodiscard]] bool all_is_well() const { return corner_.passes_since_fault.empty() && is_on_pace(); }
    // He came with it, and has not done it since: there is no gain to tell it by.
    [[nodiscard]] bool is_overcome(const LoopFocus& focus) const {
        const bool has_shown = !focus.cause.evidence.empty();
        return focus.from_history && !has_shown && all_is_well()
               && std::ranges::none_of(corner_.causes_lately, [&](const std::vector<Advice>& causes) {
                      return std::ranges::count(causes, focus.advice()) > 0;
                  });
    }
    // A cause with a delta is cured by three passes in a row near the reference time, one without
    // by three in a row that do not show its fault. A single miss sets the count back to zero in
    // count().
    [[nodiscard]] bool is_fixed(const LoopFocus& focus) const {
        if (is_overcome(focus)) return true;
        return (focus.cause.delta ? focus.near_reference_passes : focus.fault_free_passes) >= passes_to_fix;
    }
    // He does it or he does not, and no pass brings him nearer.
    [[nodiscard]] bool is_ignored(const LoopFocus& focus) const {
        const bool is_in_wrong_gear = is_gear_choice(focus.advice().action) && cause_of(focus);
        return corner_.has_heard_enough(focus.advice()) && (shows_fault(focus) || is_in_wrong_gear);
    }
    // A fault that is still there is worth curing even where it costs nothing.
    [[nodiscard]] bool is_exhausted(const LoopFocus& focus) const {
        // After five passes without a new best, a focus with a delta ends in any case. One without
        // a delta stays as long as the pass is on pace and the fault still shows, unless it is
        // being ignored.
        return is_ignored(focus)
               || (focus.passes_since_best >= passes_to_give_up
                   && (focus.cause.delta || !is_on_pace() || !shows_fault(focus)));
    }

    // True: it has come to its end.
    bool follow(LoopFocus& focus) {
        // A pass counts only if the loop was active and this lap is among those on which the line
        // was heard; otherwise the lap is withdrawn from them.
        const bool counts = pass_.open.loop_was_active && focus.heard_laps.contains(pass_.open.lap_epoch);
        if (!counts) focus.withdraw_heard_lap(pass_.open.lap_epoch);
        focus.counted = focus.counted || counts;
        focus.closed_lap = pass_.open.lap_number;
        focus.last_reference_delta_s = delta_s_;
        feed_windows(focus);
        count(focus, counts);
        const bool fixed = !pass_.coach_every_corner && is_fixed(focus);
        const bool shows = counts && gain_s_;
        // A focus can end as fixed without this praise, when the corner has a recent fault or the
        // pass is off the pace. The ordinary verdict is then given, if there is one.
        if (fixed && all_is_well() && (shows || is_overcome(focus)))
            judgement_.feedback = Feedback{"loop.feedback.fixed", focus.cause};
        else if (shows)
            judgement_.feedback = feedback_on(focus, *gain_s_, corner_.ranked_causes);
        return fixed || (!pass_.coach_every_corner && is_exhausted(focus));
    }

    void feed_windows(LoopFocus& focus) const {
        for (SegmentWindow& window : focus.open_windows) {
            if (window.start_lap > pass_.open.lap_epoch) continue;
            window.merge_hit(pass_.reference_lap_id, pass_.result.reference->boundaries);
            window.after_times.push_back(time_s_ - pass_.open.gained_behind_s);
            window.after_reference_deltas.push_back(delta_s_);
            window.fault_after_count += shows_fault(focus);
            if (!window.is_complete()) continue;
            // A finished window without a gain is a failed try, unless it is censored. The result
            // kept is the latest finished window until one shows a gain, and that one is not
            // replaced.
            if (!window.reference_censored && !window.shows_a_gain()) ++focus.no_gain_tries;
            if (!focus.result_window || !focus.result_window->shows_a_gain()) focus.result_window = window;
        }
        std::erase_if(focus.open_windows, std::mem_fn(&SegmentWindow::is_complete));
    }

    void count(LoopFocus& focus, bool counts) {
        focus.near_reference_passes = is_on_pace() ? focus.near_reference_passes + 1 : 0;
        focus.fault_free_passes = shows_fault(focus) ? 0 : focus.fault_free_passes + 1;
        if (!focus.best_time_s) focus.best_time_s = time_s_;
        // Only a gain of more than on_pace_s makes a new best, so mere scatter does not reset the
        // counts. Small gains can still add up, as the old best stays the mark.
        if (time_s_ < *focus.best_time_s - on_pace_s) {
            focus.best_time_s = time_s_;
            focus.passes_since_best = focus.counted_passes_since_best = 0;
        } else if (focus.counted && pass_.open.loop_was_active) {
            ++focus.passes_since_best;
            // The equality asks once: at the third counted pass without a new best, and not at the
            // fourth. A new best sets the count to zero and makes it possible again.
            if (counts && ++focus.counted_passes_since_best == passes_to_stall)
                judgement_.wants_explaining = focus.advice().action;
        }
    }

    void close(LoopFocus focus) {
        const bool fixed = is_fixed(focus);
        if (!fixed) corner_.exhausted_causes.insert(focus.advice());
        if (judgement_.wants_explaining == focus.advice().action) judgement_.wants_explaining.reset();
        judgement_.closed.emplace_back(std::move(focus), fixed ? Outcome::fixed : Outcome::no_gain);
    }

    // What has not helped in earlier sessions is tried only when there is nothing else.
    [[nodiscard]] const SegmentCause* choose(const FocusHistory& history) const {
        // The ranking decides within each group. With the first cause exhausted, the second stale
        // and the third fresh, the third is taken; without the third it is the second. Null means
        // that there is nothing to try.
        const SegmentCause* stale = nullptr;
        for (const SegmentCause& cause : corner_.ranked_causes) {
            if (cause.advice.action == LoopAction::gear_lower
                || (!pass_.coach_every_corner && corner_.exhausted_causes.contains(cause.advice)))
                continue;
            if (!history.is_stale(cause.advice)) return &cause;
            if (!stale) stale = &cause;
        }
        return stale;
    }

    void open(const SegmentCause& cause, const Clock& clock) {
        // A focus set aside earlier comes back with its counts and best time instead of starting
        // afresh.
        if (auto known = corner_.fallbacks.extract(cause.advice)) {
            corner_.focus = std::move(known.mapped());
        } else {
            corner_.focus = open_focus(cause, delta_s_, pass_.open.lap_number, clock);
            corner_.focus->best_time_s = time_s_;
            corner_.focus->reference_lap_id = pass_.reference_lap_id;
        }
        judgement_.wants_explaining = cause.advice.action;
    }

    // False: its cause did not show.
    bool refresh(LoopFocus& focus) const {
        const SegmentCause* cause = cause_of(focus);
        if (!cause) return false;
        focus.show(*cause);
        return true;
    }

    CornerRecord& corner_;
    const JudgedPass& pass_;
    double time_s_, delta_s_;
    std::optional<double> gain_s_;
    Judgement judgement_;
};

}

std::optional<Feedback> feedback_on(const LoopFocus& focus, double gain_s,
                                    std::span<const SegmentCause> ranked) {
    // A gain of zero counts as worse. Those words need the cause as it showed on this pass, so a
    // focus whose cause is gone gets none, whereas praise uses the cause kept in the focus.
    if (gain_s > 0) return Feedback{"loop.feedback.better", focus.cause, whole_tenths(gain_s)};
    const SegmentCause* cause = find_cause(ranked, focus.advice());
    auto key = cause ? ranked_cause_feedback_key(*cause) : std::nullopt;
    return key ? std::optional(Feedback{std::move(*key), *cause}) : std::nullopt;
}

Judgement judge_segment_pass(CornerRecord& corner, const JudgedPass& pass, const FocusHistory& history,
                             const Clock& clock) {
    return Judge(corner, pass).judge(history, clock);
}

}
