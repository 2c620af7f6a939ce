#pragma once
#include "base/clock.h"
#include "base/texts.h"
#include "coaching/segments/causes.h"
#include "database/coaching/focus_outcomes.h"

#include <map>
#include <set>

// A focus is the one cause of lost time that the driver works on in a corner.
namespace coaching {

// The three passes from a lap on which the line was heard, against those before it
struct SegmentWindow {
    static constexpr std::size_t passes = 3;

    std::uint64_t start_lap = 0;
    std::vector<double> before_times, after_times, after_reference_deltas;
    double noise_s = 0, reference_delta_before_s = 0;
    std::int64_t fault_before_count = 0, fault_after_count = 0;

    std::optional<std::int64_t> reference_lap_id;
    std::int64_t reference_revision = 0;
    BoundaryTimes reference_points;
    bool reference_changed = false;
    bool reference_censored = false;  // it has moved too far for the window to prove anything

    void merge_hit(std::optional<std::int64_t> reference_lap, const BoundaryTimes& points);
    [[nodiscard]] bool is_complete() const { return after_times.size() == passes; }
    [[nodiscard]] bool shows_a_gain() const;
};

enum class Outcome : std::uint8_t { fixed, no_gain, yielded, dropped, open_at_session_end, worked };

struct LoopFocus {
    SegmentCause cause;
    std::optional<NamedValues> values;  // of its line; none: it cannot be put into figures
    bool from_history = false;          // of the last session

    Instant opened_clock;
    double opened_at = 0;  // s since 1970
    std::int32_t opened_lap = 0, closed_lap = 0;
    std::optional<std::int64_t> reference_lap_id;
    double measured_loss_s = 0, reference_delta_before_s = 0, last_reference_delta_s = 0;

    std::map<std::uint64_t, double> heard_laps;  // when its line was heard, in s since 1970
    std::vector<SegmentWindow> open_windows;
    std::optional<SegmentWindow> result_window;  // the last complete one, or the first that showed a gain
    std::uint32_t no_gain_tries = 0;

    bool counted = false;  // a pass has followed its line
    std::optional<double> best_time_s;
    int near_reference_passes = 0, fault_free_passes = 0;  // in a row
    int passes_since_best = 0, counted_passes_since_best = 0;

    [[nodiscard]] const Advice& advice() const { return cause.advice; }
    [[nodiscard]] double now(const Clock& clock) const {
        return opened_at + seconds_between(opened_clock, clock.now());
    }
    // As it was in the last pass
    void show(const SegmentCause& latest);
    // The driver could not act on it on that lap.
    void withdraw_heard_lap(std::uint64_t lap);
    // What he tried so far says nothing of the next passes.
    void begin_anew();
};
[[nodiscard]] LoopFocus open_focus(SegmentCause cause, double delta_s, std::int32_t lap_number,
                                   const Clock& clock);

// The coaching level of what is said about a pass
[[nodiscard]] int record_kind_class(const SegmentCause& cause);
// The figures that the line about a cause names, without the corner.
[[nodiscard]] std::optional<NamedValues> build_corner_focus_items(const SegmentCause& cause);
// ... of metres or km/h
[[nodiscard]] bool asks_for_less(const SegmentCause& cause, const SegmentCause& before);
[[nodiscard]] std::optional<std::string> values_as_json(const std::optional<NamedValues>& values);

// Without its session and its corner. The windows have the last word on the outcome.
[[nodiscard]] database::FocusOutcomeRow outcome_row(const LoopFocus& focus, Outcome outcome,
                                                    const Clock& clock);

// Which advice has not helped this driver, wherever it was given
class FocusHistory {
public:
    void credit_focus_outcome(const database::FocusCredit& credit);
    [[nodiscard]] bool is_stale(const Advice& advice) const;

private:
    struct Entry {
        std::set<std::int64_t> sessions;
        std::int64_t no_gain_tries = 0;
    };
    std::map<std::string, Entry> by_cause_;
};

}
