#include "coaching/queue/segment_loop/segment_lines.h"

// The loop offers a line only a second before it must begin. Its words are chosen long before, so that its
// speech is ready by then.
namespace coaching {

namespace {

std::string_view action_of(const CoachingMessage& line) {
    return std::string_view(line.key).substr(line.key.rfind('.') + 1);
}

bool says_the_same(const PreparedLine& prepared, const CoachingMessage& line) {
    return prepared.line.fingerprint == line.fingerprint && action_of(prepared.line) == action_of(line)
           && prepared.line.values == line.values;
}

void prepare(QueueCore& queue, CoachingMessage line, PreparedLine* before) {
    const std::optional<int> gear = line.segment_loop->gear_call;
    const bool stays = before && says_the_same(*before, line);
    if (stays && before->gear_call == gear) {
        before->line.segment_loop->target = line.segment_loop->target;
        before->line.segment_loop->evidence = std::move(line.segment_loop->evidence);
        line = std::move(before->line);
        shorten_to_fit(queue, line);
    } else {
        // The instruction keeps its words when only the gear comes or goes.
        word_segment_line(queue, line, stays ? before->line.segment_loop->wordings : std::vector<Wording>());
    }
    if (!line.text.empty()) queue.prepared.push_back({std::move(line), gear});
}

}

void QueueCore::prepare_approach_lines(std::vector<CoachingMessage> lines) {
    std::vector<PreparedLine> before = std::exchange(prepared, {});
    for (CoachingMessage& line : lines) {
        const auto same = std::ranges::find_if(before, [&](const PreparedLine& old) {
            return old.line.segment_loop->target->is_same(*line.segment_loop->target);
        });
        prepare(*this, std::move(line), same == before.end() ? nullptr : &*same);
    }
}

}
