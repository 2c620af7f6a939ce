#include "base/row_for.h"
#include "coaching/segments/causes.h"

#include <algorithm>
#include <cmath>

namespace coaching {
namespace {

using enum LoopAction;
using Event = SegmentObservation::Event;
using Measure = std::optional<Event> SegmentObservation::*;
using Seen = SegmentObservation;

// The rules, in the order in which they give way to each other within a phase of the corner
class Rules {
    static constexpr double plainly_kmh = 6;

public:
    explicit Rules(const SegmentResult& pass)
        : pass_(pass),
          lap_(pass.lap->observation),
          best_(pass.reference->observation),
          evidence_(cause_evidence(pass)) {}

    std::vector<SegmentCause> causes() {
        compare_pedal_window();
        compare_pedals_and_gear();
        // A line that he takes flat out is good enough: the best pass may have been beside a car, in its tow.
        if (!lap_.is_flat_out())
            for (std::size_t place = 0; place < pass_.to_right.size(); ++place) compare_line(place);
        if (is_too_slow() && later_m(&Seen::turn_in) < -5)
            find({line_wider_entry}, "loop.feedback.worse_too_slow_early_turn_in", lap_.turn_in->time_s);
        compare_upshifts();
        if (is_plainly_too_slow() && !tells_why_before_exit())
            find({carry_speed}, "loop.feedback.worse_too_slow_overbraked");

        std::vector<SegmentCause> causes;
        for (std::optional<SegmentCause>& cause : by_phase_) {
            if (!cause) continue;
            cause->evidence = evidence_;
            causes.push_back(std::move(*cause));
        }
        return causes;
    }

private:
    // 0 where either lap has no such event
    [[nodiscard]] double more(Measure measure, double Event::*part) const {
        return lap_.*measure && best_.*measure ? *(lap_.*measure).*part - *(best_.*measure).*part : 0;
    }
    [[nodiscard]] double later_m(Measure measure) const { return more(measure, &Event::distance_m); }
    // Flat out, speed and gear are those that he came with: they were lost in the corner before.
    [[nodiscard]] bool is_too_slow() const {
        return !lap_.is_flat_out() && more(&Seen::min_speed, &Event::value) < -3;
    }

    [[nodiscard]] bool is_plainly_too_slow() const {
        return is_too_slow() && lap_.brake_onset && best_.brake_onset
               && more(&Seen::min_speed, &Event::value) < -plainly_kmh;
    }
    // Who is far slower than the best pass, or faster, is in another gear for that.
    [[nodiscard]] bool is_in_wrong_gear() const {
        if (lap_.is_flat_out() || !lap_.apex_gear || !best_.apex_gear) return false;
        const double faster_kmh = more(&Seen::min_speed, &Event::value);
        return *lap_.apex_gear < *best_.apex_gear   ? faster_kmh >= -plainly_kmh
               : *lap_.apex_gear > *best_.apex_gear ? faster_kmh <= plainly_kmh
                                                    : false;
    }
    // He makes up for it with a harder brake; that he is slow and late on the throttle only follows.
    [[nodiscard]] bool comes_in_too_deep() const {
        return later_m(&Seen::brake_onset) > 5 && more(&Seen::max_brake, &Event::value) > 0.1
               && !is_done_braking_in_time();
    }
    // The best pass may have braked early and softly. Who is off the brake sooner than there, and as fast at
    // the apex, did not begin too late; nor did who slows down too much and is on the throttle as soon.
    [[nodiscard]] bool is_done_braking_in_time() const {
        constexpr std::size_t apex = 1;
        if (!lap_.brake_release || !best_.brake_release || pass_.to_outside[apex].value_or(0) > 1)
            return false;
        if (!is_too_slow()) return later_m(&Seen::brake_release) < -5;
        return later_m(&Seen::brake_release) <= 5 && is_on_power_in_time();
    }
    // The next corner may begin before that. Who only came in too deep is not plainly slower.
    [[nodiscard]] bool is_on_power_in_time() const {
        return lap_.throttle_pickup ? later_m(&Seen::throttle_pickup) <= 5
                                    : !best_.throttle_pickup && is_plainly_too_slow();
    }
    [[nodiscard]] bool tells_why_before_exit() const {
        using enum ActionPhase;
        return row_for(by_phase_, braking) || row_for(by_phase_, entry) || row_for(by_phase_, apex);
    }

    void find(Advice advice, std::string_view feedback, double time_s = 0) {
        std::optional<SegmentCause>& slot = row_for(by_phase_, row_of(advice.action).phase);
        if (!slot)
            slot = SegmentCause{.advice = advice, .delta = true, .feedback = feedback, .time_s = time_s};
    }

    void compare_pedal_window() {
        const auto window = find_pedal_window(pass_);
        if (!window) return;
        evidence_.insert(evidence_.end(), window->evidence.begin(), window->evidence.end());
        find({window->cure},
             window->cure == lift_not_brake ? "loop.feedback.worse_braked_for_lift"
                                            : "loop.feedback.worse_lifted_mid_corner",
             window->time_s);
    }

    void compare_pedals_and_gear() {
        if (later_m(&Seen::brake_onset) < -10)
            find({brake_later}, is_too_slow() ? "loop.feedback.worse_too_slow_brake_early"
                                              : "loop.feedback.worse_brake_early");
        // Who brakes too late also holds the brake for longer: to let it go sooner would send him off.
        if (comes_in_too_deep() || (later_m(&Seen::brake_onset) > 10 && !is_done_braking_in_time()))
            find({brake_earlier}, "loop.feedback.worse_brake_late", lap_.brake_onset->time_s);
        if (later_m(&Seen::brake_release) > 5)
            find({release_earlier}, "loop.feedback.worse_too_slow_release_late");
        if (!comes_in_too_deep() && is_too_slow() && more(&Seen::max_brake, &Event::value) > 0.1)
            find({carry_speed}, "loop.feedback.worse_too_slow_overbraked");
        if (is_in_wrong_gear()) find({apex_gear}, "loop.feedback.worse_apex_gear");
        if (!comes_in_too_deep() && later_m(&Seen::throttle_pickup) > 5)
            find({throttle_earlier}, "loop.feedback.worse_throttle_late", lap_.throttle_pickup->time_s);
    }

    // "Closer to the apex" and "use all the road" say more than "further left".
    void compare_line(std::size_t place) {
        constexpr double noticeable_m = 1;
        constexpr std::size_t apex = 1, exit = 2;
        constexpr std::array further{line_further_entry, line_further_apex, line_further_exit};
        constexpr std::array<std::string_view, 3> feedback{"loop.feedback.worse_line_entry",
                                                           "loop.feedback.worse_line_apex",
                                                           "loop.feedback.worse_line_exit"};
        const double right_m = pass_.to_right[place].value_or(0),
                     outside_m = pass_.to_outside[place].value_or(0);
        const auto& point = lap_.line_points[place];
        if (place == apex && outside_m > noticeable_m)
            find({line_tighter_apex}, "loop.feedback.worse_wide_apex", point->time_s);
        else if (place == exit && -outside_m > noticeable_m)
            find({line_wider_exit}, "loop.feedback.worse_tight_exit", point->time_s);
        else if (std::fabs(right_m) > noticeable_m)
            find({further[place], right_m > 0 ? LineSide::left : LineSide::right}, feedback[place],
                 point->time_s);
    }

    void compare_upshifts() {
        constexpr double early_rpm = 1500;
        const std::vector<UpshiftPair> pairs = matched_upshifts(lap_, best_);
        const auto deficit = [](const UpshiftPair& pair) { return pair.reference.rpm - pair.lap.rpm; };
        const auto earliest = std::ranges::max_element(pairs, {}, deficit);
        if (earliest == pairs.end() || deficit(*earliest) < early_rpm) return;
        const auto& [own, best] = *earliest;
        evidence_.push_back({"upshift_from_gear", "gear", static_cast<double>(own.from_gear)});
        evidence_.push_back({"upshift_rpm", "rpm", own.rpm, best.rpm});
        evidence_.push_back({"upshift_distance", "m", own.distance_m, best.distance_m});
        find({upshift_later}, "loop.feedback.worse_early_upshift");
    }

    const SegmentResult& pass_;
    const Seen &lap_, &best_;
    std::vector<CauseEvidence> evidence_;
    std::array<std::optional<SegmentCause>, 4> by_phase_;
};

}

std::vector<CauseEvidence> cause_evidence(const SegmentResult& pass) {
    constexpr struct {
        std::string_view name, unit;
        Measure measure;
        double Event::*part;
    } measures[] = {{"brake_onset", "m", &Seen::brake_onset, &Event::distance_m},
                    {"brake_release", "m", &Seen::brake_release, &Event::distance_m},
                    {"minimum_speed_location", "m", &Seen::min_speed, &Event::distance_m},
                    {"throttle_pickup", "m", &Seen::throttle_pickup, &Event::distance_m},
                    {"turn_in", "m", &Seen::turn_in, &Event::distance_m},
                    {"minimum_speed", "km/h", &Seen::min_speed, &Event::value},
                    {"peak_brake", "fraction", &Seen::max_brake, &Event::value},
                    {"min_throttle", "fraction", &Seen::matched_min_throttle, &Event::value},
                    {"max_brake", "fraction", &Seen::matched_max_brake, &Event::value}};
    constexpr std::array<std::string_view, 3> to_right{"entry_right", "apex_right", "exit_right"},
        to_outside{"entry_line", "apex_line", "exit_line"};
    const Seen &lap = pass.lap->observation, &reference = pass.reference->observation;
    std::vector<CauseEvidence> evidence{{"segment_delta", "s", pass.loss_s()}};
    for (const auto& [name, unit, measure, part] : measures)
        if (lap.*measure && reference.*measure)
            evidence.push_back({name, unit, *(lap.*measure).*part, *(reference.*measure).*part});
    if (lap.apex_gear && reference.apex_gear)
        evidence.push_back({"apex_gear", "gear", static_cast<double>(*lap.apex_gear), *reference.apex_gear});
    for (std::size_t i = 0; i < to_right.size(); ++i)
        if (pass.to_right[i]) evidence.push_back({to_right[i], "m", *pass.to_right[i]});
    for (std::size_t i = 0; i < to_outside.size(); ++i)
        if (pass.to_outside[i]) evidence.push_back({to_outside[i], "m", *pass.to_outside[i]});
    return evidence;
}

std::vector<SegmentCause> rule_causes(const SegmentResult& pass) { return Rules(pass).causes(); }

}
