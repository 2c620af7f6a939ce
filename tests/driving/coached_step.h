/*
 * Runs the driving step with all coaching levels enabled and keeps what comes out at three points.
 * An extra analysis at the end of the table copies the waiting lines into found and new technique
 * faults into faults. The hook that runs behind each tick then asks the queue for its next message
 * and moves the tips it took into queued. The first two records are static, so two of these
 * fixtures alive at once would share them.
 */
#pragma once
#include "coaching/queue/says.h"
#include "driving/driven_step.h"
#include "driving/tick/analysis.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

// The driving step with every level on, and with a record of what it finds and what the queue makes of it.
struct CoachedStep : DrivenStep {
    struct Found {
        std::string key;
        NamedValues values;
        coaching::Priority priority;
        double at;
    };
    // Static because the witness is made from a row of the table and holds no pointer to the
    // fixture. They outlive a test, so the constructor has to empty them.
    static inline std::vector<coaching::TechniqueFault> faults;
    static inline std::vector<Found> found;  // offered to the queue
    std::vector<coaching::Tip> queued;       // ... and taken

    CoachedStep() : DrivenStep(table_with_witness()) {
        faults.clear();
        found.clear();
        // The levels are changed in the shared config first; the queue gets them through
        // apply_settings, so the order matters.
        for (auto& [number, level] : config->coaching.levels) level.enabled = true;
        queue.lock()->apply_settings(config->coaching);
        after_tick = [this] {
            queue.lock()->next_message(seconds_between(connected, clock.now()));
            // Empties the channel on each tick. Events of other kinds are taken out as well and
            // dropped.
            while (const auto event = tips.second.try_receive())
                if (const auto* line = std::get_if<coaching::TipQueued>(&*event)) queued.push_back(line->tip);
        };
    }

    [[nodiscard]] static std::vector<std::string> keys(std::string_view prefix) {
        std::vector<std::string> keys;
        for (const Found& line : found)
            if (line.key.starts_with(prefix)) keys.push_back(line.key);
        return keys;
    }
    // 0: outside all corners
    [[nodiscard]] static std::vector<int> corners_with(coaching::LoopAction cure) {
        std::vector<int> corners;
        for (const coaching::TechniqueFault& fault : faults)
            if (fault.cure == cure) corners.push_back(fault.at.corner.value_or(0));
        return corners;
    }

private:
    // The last of all analyses. It takes nothing away from those who come after it.
    struct Witness {
        std::array<std::uint32_t, coaching::loop_actions> counts{};

        void judge(const driving::Tick& tick, driving::Lines& lines) {
            // A line without a source, or whose source has no watch, is recorded on each tick that
            // it waits. The others are recorded on ticks when their cadence is due.
            for (const auto& [line, then, source] : lines.waiting())
                if (!source || !source->watch || is_due(source->cadence, tick)) {
                    found.push_back({line.key, line.values, line.priority, tick.now});
                    expect_figures(line);
                }
        }
        // What the queue compares with what was told before travels beside its words.
        static void expect_figures(const coaching::CoachingMessage& line) {
            constexpr std::string_view compared[] = {"gap",    "gap_ahead", "gap_behind", "ahead",
                                                     "behind", "pos",       "laps",       "save"};
            // Keys for which there are no words are not checked.
            if (!coaching::what_it_says(line.key)) return;
            for (const NamedValue& value : line.values) {
                const bool is_compared = std::ranges::find(compared, value.name) != std::end(compared);
                EXPECT_TRUE(value.figure || value.value.empty() || !is_compared)
                    << line.key << ": " << value.name;
            }
        }
        void observe(const driving::Tick& tick) {
            std::size_t more = 0;
            for (std::size_t cure = 0; cure < counts.size(); ++cure) {
                const std::uint32_t count = tick.technique.count(static_cast<coaching::LoopAction>(cure));
                // Adds the growth since the last tick: from 2 to 5 gives 3. If a count has fallen,
                // from 5 to 2, min yields 2 and nothing is added, so the unsigned difference
                // cannot wrap.
                more += count - std::min(std::exchange(counts[cure], count), count);
            }
            if (more == 0) return;
            // Faults are taken from a copy, which leaves the log of the tick as it was. The newest
            // stand at the end, and min keeps the start of the range inside the list when it holds
            // fewer than were counted.
            const auto all = coaching::TechniqueLog(tick.technique).take_faults();
            faults.insert(faults.end(), all.end() - static_cast<std::ptrdiff_t>(std::min(more, all.size())),
                          all.end());
        }
    };
    static std::span<const driving::Analysis> table_with_witness() {
        // The span that is returned points into this table, so it must live as long as the
        // program.
        static const auto table = [] {
            // The parentheses matter: with braces this would become a vector of two iterators.
            std::vector rows(driving::analysis_table().begin(), driving::analysis_table().end());
            rows.push_back(driving::analysis<Witness>("witness", driving::Cadence::after_laps, {},
                                                      driving::Sink::direct));
            return rows;
        }();
        return table;
    }
};
