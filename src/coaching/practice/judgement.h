#pragma once
#include "coaching/practice/corner_record.h"

// What a pass means for the focus of its corner: better or worse, cured, hopeless, or time for another one.
namespace coaching {

struct JudgedPass {
    const OpenPass& open;
    const SegmentResult& result;
    std::optional<std::int64_t> reference_lap_id;
    std::vector<Advice> faults;
    bool coach_every_corner = false;  // then no focus ends by itself
};

// What there is to say about a pass
struct Feedback {
    std::string key;
    SegmentCause about;
    std::optional<double> gain_s;
};
// None: there are no true words for it.
[[nodiscard]] std::optional<Feedback> feedback_on(const LoopFocus& focus, double gain_s,
                                                  std::span<const SegmentCause> ranked);

struct Judgement {
    std::optional<Feedback> feedback;
    std::vector<std::pair<LoopFocus, Outcome>> closed;
    std::optional<LoopAction> wants_explaining;  // a focus has opened, or stalls
};
// `corner.ranked_causes` are those of this pass.
[[nodiscard]] Judgement judge_segment_pass(CornerRecord& corner, const JudgedPass& pass,
                                           const FocusHistory& history, const Clock& clock);

}
