#include "coaching/practice/stored_lesson.h"

#include "base/record/json.h"

#include <algorithm>

namespace coaching {

std::optional<StoredLesson> stored_lesson(const database::CauseLossRow& row, const Texts& texts) {
    const auto advice = parse_loop_action_key(row.cause_kind);
    const auto values = from_json<std::map<std::string, std::string>>(row.action_args_json.value_or("{}"));
    if (!advice || !values) return std::nullopt;
    StoredLesson lesson{.advice = *advice, .values = {{"corner", row.corner_name}}};
    for (const auto& [name, value] : *values)
        if (name != "corner") lesson.values.push_back({name, value});
    lesson.text = texts.translate(loop_key("practice", advice->action), lesson.values);
    const bool lacks_a_figure = lesson.text.find('{') != std::string::npos;
    return lacks_a_figure ? std::nullopt : std::optional(std::move(lesson));
}

double loss_of_pass(const database::CauseLossRow& row) {
    return row.measured_loss_s / static_cast<double>(std::max<std::int64_t>(row.pass_count, 1));
}

std::optional<std::string> name_today(const database::CauseLossRow& row, std::span<const Segment> segments) {
    const auto corner = std::ranges::find(segments, row.segment, &Segment::corner_number);
    if (corner == segments.end()) return std::nullopt;
    const bool is_anothers =
        corner->name != row.corner_name && std::ranges::count(segments, row.corner_name, &Segment::name) > 0;
    return is_anothers ? std::nullopt : std::optional(corner->name);
}

}
