#pragma once
#include "coaching/practice/focus.h"
#include "coaching/practice/scatter.h"
#include "coaching/segments/grip.h"

namespace coaching {

// A pass that has been timed. It is judged a moment later, when the analyses have had their say.
struct OpenPass {
    std::uint64_t lap_epoch = 0;
    std::int32_t lap_number = 0;
    BoundaryTimes times;  // of the game's clock
    bool loop_was_active = false;
    bool was_off_throttle = false;  // at its end
    double gained_behind_s = 0;     // in the corners behind, by the braking for this one
};

// What the coach knows of one corner in this session
struct CornerRecord {
    Segment segment;
    std::size_t index = 0;  // among the timer's segments

    std::optional<LoopFocus> focus;
    std::map<Advice, LoopFocus> fallbacks;  // coached when the focus's advice is given in too many corners
    std::set<Advice> exhausted_causes;
    std::map<Advice, int> times_told;  // a call of the gear alone counts as advice on it
    std::map<Advice, int> passes_since_cause;
    // Its cause showed in the last pass, or it comes from the last session: the coach never asks for what the
    // driver has just done.
    bool active = false;

    // The last passes
    std::optional<std::uint64_t> timed_epoch;
    std::optional<OpenPass> open_pass;
    std::optional<std::uint64_t> excused_epoch;  // he braked too late for the corner before
    bool has_been_judged = false;
    int passes_in_another_gear = 0;                 // one after another
    std::optional<GripShare> grip_share;            // of the last one
    bool had_less_grip = false;                     // ... than the best pass, as far as was known by then
    std::optional<double> lost_share;               // of the best pass's time, by the last one
    std::deque<std::optional<double>> time_window;  // five; none: not timed
    std::deque<double> baseline;                    // three, while the coach could speak
    std::deque<std::optional<double>> onsets_m;     // three
    std::vector<double> deviations;                 // from each to the next, all of them
    double noise_s = on_pace_s;
    Scatter scatter;
    FaultHistory fault_history;
    std::map<Advice, int> passes_since_fault;       // of those that are still fresh
    std::vector<SegmentCause> ranked_causes;        // that may be coached
    std::deque<std::vector<Advice>> causes_lately;  // of three passes

    // Its line
    struct Offered {
        std::uint64_t lap_epoch = 0;
        std::optional<Advice> advice;  // none: only the gear
        LapPlace straight;             // where the one that it is said on begins
        bool heard = false;
    };
    double straight_m = 0, approach_m = 0;  // where it may begin, and where it must have been said
    std::map<std::uint64_t, Advice> planned;
    std::optional<Offered> offered;
    std::optional<std::uint64_t> approached_epoch;

    [[nodiscard]] std::int16_t id() const { return segment.corner_number.value_or(0); }
    [[nodiscard]] std::vector<double> valid_times() const;
    [[nodiscard]] LoopFocus* focus_on(const Advice& advice);
    // Not just this once
    [[nodiscard]] bool is_repeated(const Advice& advice) const;
    // Some cannot do it, and some do not want to.
    [[nodiscard]] bool has_heard_enough(const Advice& advice) const;
    [[nodiscard]] bool was_offered_for(std::uint64_t lap_epoch) const {
        return offered && offered->lap_epoch == lap_epoch;
    }

    // Takes the focus and the fallbacks out that `goes` holds for.
    template <class Goes>
    [[nodiscard]] std::vector<LoopFocus> take_foci(Goes goes) {
        std::vector<LoopFocus> taken;
        if (focus && goes(*focus)) {
            taken.push_back(*std::exchange(focus, std::nullopt));
            active = false;
        }
        for (auto other = fallbacks.begin(); other != fallbacks.end();)
            if (goes(other->second))
                taken.push_back(std::move(fallbacks.extract(other++).mapped()));
            else
                ++other;
        return taken;
    }

    void note_timed_pass(double time_s);
    void note_untimed_pass();
    // The driver could not act on what he heard on that lap.
    void withdraw_heard_lap(std::uint64_t lap_epoch);
    void note_faults(const std::vector<Advice>& faults);
    // Who had put a mistake right and makes it again is told as if he had never heard of it.
    void forget_what_came_back();
};

template <class T>
void keep_last(std::size_t most, std::deque<T>& values, std::type_identity_t<T> newest) {
    if (values.size() == most) values.pop_front();
    values.push_back(std::move(newest));
}

// How much quicker than the last passes this one was; negative: slower. None: within the noise.
[[nodiscard]] std::optional<double> loop_verdict_threshold(const CornerRecord& corner, double time_s);
[[nodiscard]] double whole_tenths(double seconds);

}
