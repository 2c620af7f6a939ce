/*
 * Joins the results of a qualifying run into one spoken line, while each result keeps its own row
 * in the list of tips. The results are sorted by urgency and corner, worded and numbered; the
 * first three make up the summary, which then goes through push like other lines.
 */
#include "base/log.h"
#include "base/sentences.h"
#include "coaching/queue/segment_loop/segment_lines.h"

namespace coaching {

// What was learned on a qualifying run, in one line that is said after it. In the list of tips each result
// has a row of its own.
void QueueCore::offer_qualifying_summary(std::vector<CoachingMessage> results, std::uint64_t epoch,
                                         double now) {
    constexpr std::size_t most = 3;
    if (results.empty()) return;
    std::ranges::stable_sort(results, {}, [](const CoachingMessage& line) {
        return std::pair(line.priority, line.corner_number);
    });
    std::vector<std::pair<std::uint64_t, std::string>> rows;
    for (CoachingMessage& result : results) {
        const int level = level_of(result);
        if (!result.segment_loop) result.segment_loop.emplace();
        result.segment_loop->level = level;
        if (result.text.empty()) word_segment_line(*this, result);
        result.category = fmt::format("loop_quali_result:L{}", level);
        result.fingerprint = fingerprint(result.key);
        result.enqueued_at = now;
        // Numbered before the limit is applied, so that a result beyond the third also has a row,
        // which is then marked as skipped.
        number_and_tell(*this, result);
        if (rows.size() < most)
            rows.emplace_back(result.id, result.text);
        else
            skip(*this, result, "loop_quali_summary_limit");
    }

    // A copy of the most urgent result, so the summary has its priority; text, fingerprint,
    // category and loop data are replaced below.
    CoachingMessage summary = results.front();
    summary.text.clear();
    for (const auto& [id, text] : rows) append_sentence(summary.text, text);
    summary.fingerprint = fingerprint(fmt::format("loop_quali_summary:{}:{}", epoch, rows.front().first));
    const int level = level_of(summary);
    summary.category = fmt::format("loop_quali_summary:L{}", level);
    summary.segment_loop = LoopLine{.level = level};
    if (push(summary, now)) {
        log_info("[LOOP] Qualifying summary epoch={} results={}", epoch, rows.size());
        // Relies on last_id still being the summary's number: nothing may take a new one between
        // push and here.
        segment_loop.summary_rows[last_id] = std::move(rows);
    } else {
        // Only the rows of the summary are told; those over the limit were skipped above.
        for (const auto& [id, text] : rows) send_tip(*this, TipSkipped{id, "loop_quali_summary_rejected"});
    }
}

}
