#include "coaching/practice/loop_state.h"
#include "coaching/practice/stored_lesson.h"
#include "coaching/segments/action_table.h"

#include <algorithm>

namespace coaching {

namespace {

struct Lesson : StoredLesson {
    CornerRecord* corner;
    SegmentCause cause;
    double loss_s = 0;  // of a pass
};

// None: it is about a corner that is gone, or about a matter that the driver does not want to hear of.
std::optional<Lesson> lesson_of(database::CauseLossRow row, LoopState& loop, const LoopTick& tick) {
    const auto corner = std::ranges::find(loop.corners, row.segment, &CornerRecord::id);
    auto name = name_today(row, tick.timer.segments());
    if (!name || corner == loop.corners.end()) return std::nullopt;
    row.corner_name = std::move(*name);
    auto stored = stored_lesson(row, *tick.queue.texts);
    if (!stored || !focus_kind_enabled(tick.coaching, stored->advice.action)
        || (row.source != "delta" && row.source != "technique"))
        return std::nullopt;
    const SegmentCause cause{.advice = stored->advice, .delta = row.source == "delta"};
    return Lesson{{std::move(*stored)}, &*corner, cause, loss_of_pass(row)};
}

std::vector<Lesson> lessons(LoopState& loop, const LoopTick& tick, bool aloud = false) {
    constexpr std::size_t most = 2;  // that he can keep in mind
    std::vector<Lesson> found;
    for (const database::CauseLossRow& row : *loop.ledger.last_session()) {
        if (found.size() == most) break;
        auto lesson = lesson_of(row, loop, tick);
        if (!lesson || lesson->loss_s < worth_keeping_s
            || (aloud && !tick.topics.allows(row_of(lesson->advice.action).level, "loop_action")))
            continue;
        found.push_back(std::move(*lesson));
    }
    return found;
}

// Each restart is another session, and he has just heard it.
bool is_briefed(const LoopState& loop) {
    constexpr std::chrono::minutes still_fresh(15);
    if (!loop.briefed) return false;
    const auto& [last, at] = *loop.briefed;
    database::PracticeKey same = *loop.ledger.session();
    if (std::exchange(same.session_id, last.session_id) == last.session_id) return true;
    return same == last && loop.clock.now() - at < still_fresh;
}

void brief(LoopState& loop, const LoopTick& tick) {
    const Texts& texts = *tick.queue.texts;
    std::string text;
    std::vector<Advice> told;
    for (const Lesson& lesson : lessons(loop, tick, true)) {
        const std::string_view opening = text.empty() ? "loop.briefing.first" : "loop.briefing.second";
        if (!text.empty()) text += ' ';
        text += texts.translate(opening, lesson.values);
        // He may have learned it since, or be somebody else: only what he does today can ask for it.
        if (row_of(lesson.advice.action).is_bolder) continue;
        told.push_back(counted_as(lesson.advice));
        text += ' ' + strip_corner_prefix(lesson.text, lesson.corner->segment.name);
    }
    if (text.empty()) return;
    if (!is_briefed(loop)) {
        if (!tick.queue.push({.key = "loop.briefing.first",
                              .priority = Priority::low,
                              .category = "loop_briefing",
                              .text = std::move(text),
                              .segment_loop = LoopLine()},
                             tick.now))
            return;
        loop.briefed = {*loop.ledger.session(), loop.clock.now()};
    }
    loop.run.briefing_is_over = true;
    for (const Advice& advice : told) loop.run.told[advice].insert(loop.lap_epoch);
}

void seed(LoopState& loop, const LoopTick& tick) {
    for (Lesson& lesson : lessons(loop, tick)) {
        CornerRecord& corner = *lesson.corner;
        if (corner.focus || corner.has_been_judged) continue;
        corner.focus = open_focus(lesson.cause, lesson.loss_s, tick.frame.lap_number, loop.clock);
        corner.focus->values = std::move(lesson.values);
        corner.focus->from_history = loop.replan = true;
        corner.active = !row_of(lesson.advice.action).is_bolder;
        corner.causes_lately.assign(2, {lesson.advice});  // it has shown often enough
        loop.run.lap_plans.clear();
        if (tick.queue.segment_loop.explains_why)
            tick.queue.request_why_line(loop_key("why", lesson.advice.action));
    }
    count_foci(loop, tick);  // the greeting, which comes before any plan, then names no other aim
}

}

void open_with_last_session(LoopState& loop, const LoopTick& tick) {
    constexpr double retry_s = 1;
    LoopRun& run = loop.run;
    const bool on_track = !tick.frame.is_in_pit && !tick.frame.is_in_pit_lane;
    if (is_racing(tick)) return;
    if (on_track && !tick.out_lap_phase) run.briefing_is_over = true;
    if (!loop.ledger.last_session() || loop.corners.empty()) return;
    if (tick.frame.is_wet()) return;  // the lessons are of a dry track, where he could brake later
    if (!std::exchange(run.is_seeded, true)) seed(loop, tick);
    // Behind the greeting it would wait until it is too old.
    if (run.briefing_is_over || !tick.loop_active || !on_track || !tick.queue.loop_idle()
        || (run.briefing_tried_at && tick.now - *run.briefing_tried_at < retry_s))
        return;
    run.briefing_tried_at = tick.now;
    brief(loop, tick);
}

}
