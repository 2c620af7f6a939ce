#pragma once
#include "coaching/segments/action_table.h"
#include "coaching/segments/best_segments.h"
#include "coaching/segments/technique_log.h"

#include <deque>

// Why a segment was slow: by what the analyses saw the driver do wrong there, and by what differs from its
// best copy.
namespace coaching {

inline constexpr double on_pace_s = 0.05;  // a segment within this of its reference has lost no time

struct SegmentCause {
    Advice advice;
    bool delta = false;         // found by comparing; otherwise a fault that was seen
    std::string_view feedback;  // the key of the line that says what went worse, where the rule knows it
    std::optional<Severity> severity;
    std::vector<CauseEvidence> evidence;
    double time_s = 0;  // when it showed

    [[nodiscard]] double confidence() const { return delta ? 0.75 : 1.0; }
    [[nodiscard]] const CauseEvidence* find(std::string_view name) const;
};
[[nodiscard]] const SegmentCause* find_cause(std::span<const SegmentCause> causes, const Advice& advice);

// cause_rules.cpp: all that was measured, also where nothing is wrong
[[nodiscard]] std::vector<CauseEvidence> cause_evidence(const SegmentResult& pass);
// At most one for each phase of the corner, in their order
[[nodiscard]] std::vector<SegmentCause> rule_causes(const SegmentResult& pass);

// pedal_window.cpp: a stretch of braking where the reference only lifted, or of lifting where it did not
struct PedalWindow {
    LoopAction cure;
    double time_s = 0;
    std::vector<CauseEvidence> evidence;
};
[[nodiscard]] std::optional<PedalWindow> find_pedal_window(const SegmentResult& pass);

// The faults of one corner, pass by pass
class FaultHistory {
public:
    void add(std::vector<Advice> faults);
    [[nodiscard]] std::size_t passes_with(const Advice& fault) const;  // of the last five

private:
    std::deque<std::vector<Advice>> passes_;
};

// Those of `faults` that were made in this segment, each as the segment knows it. They are of its lap.
[[nodiscard]] std::vector<SegmentCause> faults_in_segment(std::span<const TechniqueFault> faults,
                                                          const SegmentResult& pass);
[[nodiscard]] std::vector<Advice> advice_of(std::span<const SegmentCause> causes);

// The best guess first; `kept`, when it is among them, before all. `history` holds this pass already.
[[nodiscard]] std::vector<SegmentCause> rank_causes(const SegmentResult& pass,
                                                    std::vector<SegmentCause> faults,
                                                    const FaultHistory& history,
                                                    std::optional<Advice> kept = {});

}
