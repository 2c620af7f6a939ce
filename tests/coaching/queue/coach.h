/*
 * Bundles a message queue with the texts, log, voice flags and tip channel it refers to, so that a
 * test can offer lines and let time pass without sound. A line goes in through offer at the
 * current time, and drive_until moves that time on tick by tick and collects what the queue gives
 * out. What became of the other lines is read afterwards from the tip events and the log file.
 */
#pragma once
#include "base/log.h"
#include "coaching/queue/core_access.h"
#include "new_folder.h"

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

// A queue with all that it needs, and a voice that says every line at once.
namespace coaching {

struct Coach {
    Coach() { queue.apply_settings(settings::CoachingConfig{.levels = settings::first_coaching_levels()}); }

    // The lines spoken until then, one tick after the other.
    std::vector<std::string> drive_until(double end) {
        std::vector<std::string> spoken;
        for (; now < end; now += 0.033) {
            queue.situation.frame_at = now;
            CurrentLine* line = queue.next_message(now);
            // The queue may return the same line on several ticks, so the exchange marks it and
            // lets it be collected once.
            if (!line || std::exchange(line->handed_over, true)) continue;
            spoken.push_back(line->line.text);
        }
        return spoken;
    }
    bool offer(CoachingMessage line) { return queue.push(std::move(line), now); }

    // Of the line that was refused or dropped last.
    std::string last_reason() {
        std::string reason;
        // Empties the channel: a second call gives an empty string unless another line was dropped
        // in between.
        while (const auto event = tips.second.try_receive()) {
            if (const auto* skipped = std::get_if<TipSkipped>(&*event)) reason = skipped->reason;
            if (const auto* rejected = std::get_if<TipRejected>(&*event)) reason = rejected->reason;
        }
        return reason;
    }
    std::string log_text() const {
        // Without the flush, entries still held in memory could be missing from the file.
        flush_log();
        std::ifstream file(log_path);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    double now = 100;
    // The order of the members counts: log is built from log_path and clock, and queue from texts,
    // log, voice and tips, so each stands below what it uses.
    std::filesystem::path log_path = new_folder("coach") / "coaching.log";
    ManualClock clock;
    Texts texts{1};
    CoachingLog log{log_path, clock};
    VoiceLink voice;
    std::pair<Sender<TipEvent>, Receiver<TipEvent>> tips = make_channel<TipEvent>();
    MessageQueue queue{texts, log, voice, tips.first};
};

inline CoachingMessage line(std::string text, Priority priority = Priority::high, std::string category = {}) {
    return {.priority = priority, .category = std::move(category), .text = std::move(text)};
}

}
