/*
 * Looks for the causes of lost time in each segment of a finished lap and logs the first-ranked
 * one. The faults of the lap are assigned to its segments, their advice goes into a history for
 * each segment, and the ranking reads that history together with the pass. Between laps only the
 * histories and the number of the last lap are kept, so laps should arrive in order.
 */
#include "coaching/segments/cause_analyzer.h"

#include "base/log.h"
#include "base/row_for.h"
#include "coaching/segments/optional_text.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>

namespace coaching {
namespace {

constexpr LogTarget log{"corvex_lumora_lib::coaching::segment_cause"};

std::string text_of(const CauseEvidence& evidence) {
    const std::string text = fmt::format("{}={:.2f} {}", evidence.name, evidence.value, evidence.unit);
    return evidence.reference ? fmt::format("{} (reference {:.2f})", text, *evidence.reference) : text;
}

std::string detail_of(const SegmentCause& cause, const SegmentResult& pass) {
    constexpr std::array<std::string_view, 3> severities{"Some(Mild)", "Some(Moderate)", "Some(Severe)"};
    std::vector<std::string> evidence;
    for (const CauseEvidence& each : cause.evidence) evidence.push_back(text_of(each));
    return fmt::format(
        "cause={} source=Some({}) confidence={:.2f} measured_loss_s={} severity={} time_cost_s=None "
        "reason={} evidence=[{}]",
        loop_action_key_sided(cause.advice), cause.delta ? "Delta" : "Technique", cause.confidence(),
        pass.loss_s() > on_pace_s ? fmt::format("Some({:.3f})", pass.loss_s()) : "None",
        cause.severity ? row_for(severities, *cause.severity) : "None",
        cause.delta ? cause.feedback : "observed technique fault", fmt::join(evidence, "; "));
}

// Is reached only when there is no cause and the loss is above on_pace_s, so the loss is printed
// without the check that detail_of() makes.
std::string without_cause(const SegmentResult& pass) {
    return fmt::format(
        "cause=no clear cause source=None confidence=0.00 measured_loss_s=Some({:.3f}) severity=None "
        "time_cost_s=None reason={} evidence=[]",
        pass.loss_s(), pass.reliable ? "no clear cause" : "unreliable segment");
}

}

void CauseAnalyzer::analyze_lap(const LapTiming& timing, std::span<const TechniqueFault> faults) {
    // A second call for the same lap would enter its faults in the histories twice.
    if (last_lap_ == timing.lap) return;
    // From lap 4 to lap 7 two laps were skipped. The first lap, or a number that went back, gives
    // 0.
    const std::int32_t skipped = last_lap_ ? std::clamp(timing.lap - *last_lap_ - 1, 0, 5) : 0;
    last_lap_ = timing.lap;
    std::vector<TechniqueFault> own;
    std::ranges::copy_if(faults, std::back_inserter(own), [&](const TechniqueFault& fault) {
        // The finish is excluded, so a fault right on the line belongs to one lap only, the next.
        return fault.at.time >= timing.line.start_s && fault.at.time < timing.line.finish_s;
    });
    histories_.resize(timing.segments.size());
    for (std::size_t i = 0; i < timing.segments.size(); ++i) {
        const SegmentResult& pass = timing.segments[i];
        std::vector<SegmentCause> seen = faults_in_segment(own, pass);
        // A lap that was not analysed leaves an empty entry, so that the laps around it do not
        // look consecutive.
        for (std::int32_t lap = 0; lap < skipped; ++lap) histories_[i].add({});
        // Has to come before the ranking, which needs this lap in the history and takes the faults
        // away by move.
        histories_[i].add(advice_of(seen));
        const std::vector<SegmentCause> causes = rank_causes(pass, std::move(seen), histories_[i]);
        // A cause is logged even if the segment cost no time; without one, only a loss above
        // on_pace_s is worth a line.
        if (causes.empty() && pass.loss_s() <= on_pace_s) continue;
        log.info("[CAUSE] lap={} reference={} segment={} delta={:+.6f}s reliable={} corner={} {}", timing.lap,
                 timing.reference_lap_id, pass.segment.name, pass.loss_s(), pass.reliable,
                 optional_text(pass.segment.corner_number),
                 causes.empty() ? without_cause(pass) : detail_of(causes.front(), pass));
    }
}

}
