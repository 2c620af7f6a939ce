/*
 * Links faults in the same corner, so that the driver hears the cause and not its consequences.
 * Faults are noted per corner as they occur; when the corner is finished they are put in order and
 * searched for chains. The follow-ups found wait in explained_ until withdraw_lines takes their
 * messages out of the queue.
 */
#include "driving/analyses/corners/corner_chains.h"

#include "base/log.h"
#include "coaching/queue/message_queue.h"
#include "driving/analyses/corners/brake_points.h"
#include "driving/analyses/corners/corner_exit.h"
#include "driving/corners/corner_scores.h"
#include "driving/reference/brake_pedal.h"
#include "driving/tick/analyses.h"

#include <algorithm>
#include <utility>

namespace driving {

using coaching::FaultEvent;
using coaching::FaultKind;

void CornerChains::judge(const Tick& tick, Lines&, Analyses& all) {
    // The offset outlives the braking it belongs to, so it counts only on a tick with a new brake
    // point. An empty offset compares as not greater than 10.
    if (const auto later = all.get<BrakePoints>().last_offset_m(); tick.brake.pressed && later > 10)
        note_brake(tick, *later);
    if (!tick.corner) return;
    const std::uint8_t corner = tick.corner->corner.corner_number;
    // Noted before explain, or the exit would miss its own corner's chain.
    if (const auto exit = all.get<CornerExit>().slow_exit(*tick.corner))
        note(corner, {FaultKind::slow_exit, tick.now, static_cast<float>(exit->grade) / 3});
    explain(corner);
}

void CornerChains::note_brake(const Tick& tick, float later_m) {
    constexpr float still_entering = 30;  // m
    const float here = tick.brake.pressed->distance;
    const names::CornerDefinition* corner = corner_here_or_next(tick.corners->corners, here);
    // With an entry at 500 m, braking at 525 still belongs to this corner, but at 535 it is
    // ignored.
    if (!corner || here > static_cast<float>(corner->distance_entry) + still_entering) return;
    note(corner->corner_number, {FaultKind::braked_late, tick.now, std::min(later_m / 100, 1.0F),
                                 corner->section_name.value_or(corner->corner_name)});
}

void CornerChains::explain(std::uint8_t corner) {
    std::vector<FaultEvent> events = std::exchange(events_[corner], {});
    // The follow-up indexes below refer to this sorted order.
    std::ranges::stable_sort(events, {}, &FaultEvent::time);
    for (const coaching::FaultChain& chain : coaching::explain_fault_chains(events)) {
        log_info("[LINKER] T{} chain head=late_brake consequents={} attribution={}", corner,
                 chain.follow_ups.size(), chain.sentence);
        for (const std::size_t index : chain.follow_ups)
            explained_.push_back(
                {corner, events[index].kind == FaultKind::missed_apex ? "corner_apex" : "corner_exit"});
    }
}

void CornerChains::withdraw_lines(coaching::MessageQueue& queue) {
    for (const auto& [corner, category] : std::exchange(explained_, {}))
        if (const std::size_t count = queue.suppress_for_corner(category, fmt::format("T{}", corner)))
            log_info("[LINKER] Suppressed {} '{}' message(s) for corner T{} (attributed to late_brake)",
                     count, category, corner);
}

}
