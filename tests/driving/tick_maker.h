#pragma once
#include "driving/coaching_state.h"
#include "driving/laps/lap_result.h"
#include "driving/laps/sector_clock.h"
#include "driving/live_rows.h"
#include "driving/pending_writes.h"
#include "driving/reference/brake_pedal.h"
#include "driving/reference/references.h"
#include "driving/step/lines.h"
#include "driving/step/tick.h"

#include <gtest/gtest.h>

// For tests of a single rule: changes the moment, asks the rule, and looks at the lines.
struct TickMaker {
    telemetry::TelemetryData frame{.is_valid_lap = true};
    settings::CoachingConfig config{.levels = settings::first_coaching_levels()};
    Texts texts{1};
    TrackIdentity track = resolve_track_alias("Spa");
    driving::References references;
    driving::BrakePedal brake;
    driving::LiveRows rows;
    driving::PendingWrites writes;
    coaching::TechniqueLog technique;
    telemetry::FrameTick loop{.frame = std::make_shared<telemetry::TelemetryData>(),
                              .cadence = {.coaching = 2}};
    driving::Tick tick{.loop = loop,
                       .frame = frame,
                       .coaching = config,
                       .texts = texts,
                       .track = track,
                       .references = references,
                       .brake = brake,
                       .rows = rows,
                       .writes = writes,
                       .technique = technique,
                       .corners = std::make_shared<driving::CornerList>(),
                       .phase = telemetry::LapPhase::HotLap,
                       .analysis_enabled = true};

    driving::CoachingState records;
    driving::Lines lines;

    void wait(double seconds) {
        tick.now += seconds;
        tick.at += std::chrono::duration_cast<Instant::duration>(Seconds(seconds));
    }
    // The keys of the lines that `rule` finds. They are left in `lines`.
    std::vector<std::string> ask(auto& rule) {
        lines = {};
        if constexpr (requires { rule.observe(tick); }) rule.observe(tick);
        if constexpr (requires { rule.watch(tick, lines); }) rule.watch(tick, lines);
        if constexpr (requires { rule.judge(tick, lines); }) rule.judge(tick, lines);
        if constexpr (requires { rule.judge(tick, lines, records); }) rule.judge(tick, lines, records);
        std::vector<std::string> keys;
        for (const auto& found : lines.waiting()) keys.push_back(found.line.key);
        return keys;
    }
    // The same, when the queue takes them all
    std::vector<std::string> hear(auto& rule) {
        const auto keys = ask(rule);
        for (const auto& found : lines.waiting()) rule.accepted(found.line, tick.now);
        return keys;
    }
    // What the driver would hear first
    [[nodiscard]] std::string text() const {
        const auto& line = lines.waiting().at(0).line;
        return texts.translate(line.key, line.values);
    }
};
