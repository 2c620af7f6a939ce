#include "base/record/json.h"
#include "coaching/practice/loop_state.h"

#include <algorithm>

namespace coaching {

namespace {

struct Lesson {
    CornerRecord* corner;
    SegmentCause cause;
    NamedValues values;
    double loss_s = 0;  // of a pass
};

// What showed in a few passes only was chance, even where nothing showed more often.
bool was_a_habit(const database::CauseLossRow& row) {
    return row.ranked_first_count >= 2 && 3 * row.ranked_first_count >= row.pass_count;
}

// None: the row is damaged, or about a corner or a matter that is gone.
std::optional<Lesson> lesson_of(const database::CauseLossRow& row, LoopState& loop, const LoopTick& tick) {
    const auto corner = std::ranges::find(loop.corners, row.segment, &CornerRecord::id);
    const auto advice = parse_loop_action_key(row.cause_kind);
    const auto values = from_json<std::map<std::string, std::string>>(row.action_args_json.value_or("{}"));
    if (!was_a_habit(row) || corner == loop.corners.end() || corner->segment.name != row.corner_name
        || !advice || !values || !focus_kind_enabled(tick.coaching, advice->action)
        || (row.source != "delta" && row.source != "technique"))
        return std::nullopt;
    Lesson lesson{
        .corner = &*corner,
        .cause = {.advice = *advice, .delta = row.source == "delta"},
        .values = {{"corner", row.corner_name}},
        .loss_s = row.measured_loss_s / static_cast<double>(std::max<std::int64_t>(row.pass_count, 1))};
    for (const auto& [name, value] : *values)
        if (name != "corner") lesson.values.push_back({name, value});
    const bool lacks_a_figure =
        tick.queue.texts->translate(loop_key("practice", advice->action), lesson.values).find('{')
        != std::string::npos;
    return lacks_a_figure ? std::nullopt : std::optional(std::move(lesson));
}

std::vector<Lesson> lessons(LoopState& loop, const LoopTick& tick) {
    std::vector<Lesson> found;
    for (const database::CauseLossRow& row : *loop.ledger.last_session())
        if (auto lesson = lesson_of(row, loop, tick)) found.push_back(std::move(*lesson));
    return found;
}

void brief(LoopState& loop, const LoopTick& tick) {
    const Texts& texts = *tick.queue.texts;
    std::string text;
    std::vector<Advice> told;
    for (const Lesson& lesson : lessons(loop, tick)) {
        told.push_back(counted_as(lesson.cause.advice));
        const std::string practice =
            texts.translate(loop_key("practice", lesson.cause.advice.action), lesson.values);
        text += fmt::format(
            "{}{} {}", text.empty() ? "" : " ",
            texts.translate(text.empty() ? "loop.briefing.first" : "loop.briefing.second", lesson.values),
            strip_corner_prefix(practice, lesson.corner->segment.name));
    }
    const std::int64_t session = loop.ledger.session()->session_id;
    if (text.empty()) return;
    loop.run.briefing_is_over = loop.briefed_session == session
                                || tick.queue.push({.key = "loop.briefing.first",
                                                    .priority = Priority::low,
                                                    .category = "loop_briefing",
                                                    .text = std::move(text),
                                                    .segment_loop = LoopLine()},
                                                   tick.now);
    if (!loop.run.briefing_is_over) return;
    loop.briefed_session = session;
    for (const Advice& advice : told) loop.run.told[advice].insert(loop.lap_epoch);
}

void seed(LoopState& loop, const LoopTick& tick) {
    for (Lesson& lesson : lessons(loop, tick)) {
        CornerRecord& corner = *lesson.corner;
        if (corner.focus || corner.has_been_judged) continue;
        corner.focus = open_focus(lesson.cause, lesson.loss_s, tick.frame.lap_number, loop.clock);
        corner.focus->values = std::move(lesson.values);
        corner.focus->from_history = corner.active = loop.replan = true;
        corner.causes_lately.assign(2, {lesson.cause.advice});  // it has shown often enough
        loop.run.lap_plans.clear();
        if (tick.queue.segment_loop.explains_why)
            tick.queue.request_why_line(loop_key("why", lesson.cause.advice.action));
    }
}

}

void open_with_last_session(LoopState& loop, const LoopTick& tick) {
    constexpr double retry_s = 1;
    LoopRun& run = loop.run;
    const bool on_track = !tick.frame.is_in_pit && !tick.frame.is_in_pit_lane;
    if (is_racing(tick)) return;
    if (on_track && !tick.out_lap_phase) run.briefing_is_over = true;
    if (!loop.ledger.last_session() || loop.corners.empty()) return;
    if (!std::exchange(run.is_seeded, true)) seed(loop, tick);
    // Behind the greeting it would wait until it is too old.
    if (run.briefing_is_over || !tick.loop_active || !on_track || !tick.queue.loop_idle()
        || (run.briefing_tried_at && tick.now - *run.briefing_tried_at < retry_s))
        return;
    run.briefing_tried_at = tick.now;
    brief(loop, tick);
}

}
