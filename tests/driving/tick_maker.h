/*
 * Holds a complete Tick together with the parts it is built from, so that a test can change a part
 * and run one rule against it. ask() runs the rule once and returns the keys of its lines, hear()
 * also reports those lines as heard, and wait() lets time pass in between. The lines stay in
 * `lines` until the next ask(), where text() and the test can read them. The parts have to be
 * declared before `tick`, which is built from them.
 */
#pragma once
#include "coaching/segments/action_table.h"
#include "driving/analyses/radio/radio_calls.h"
#include "driving/coaching_state.h"
#include "driving/laps/lap_result.h"
#include "driving/laps/sector_clock.h"
#include "driving/live_rows.h"
#include "driving/reference/brake_pedal.h"
#include "driving/reference/references.h"
#include "driving/tick/analyses.h"
#include "driving/tick/analysis.h"
#include "driving/tick/lines.h"
#include "driving/tick/pending_writes.h"
#include "driving/tick/tick.h"

#include <gtest/gtest.h>

// For tests of a single rule: changes the moment, asks the rule, and looks at the lines.
struct TickMaker {
    telemetry::TelemetryData frame{.is_valid_lap = true};
    settings::CoachingConfig config{.levels = settings::first_coaching_levels()};
    coaching::AllowedTopics topics{config};
    Texts texts{1};
    names::TrackIdentity track = names::resolve_track_alias("Spa");
    driving::References references;
    driving::BrakePedal brake;
    driving::LiveRows rows;
    driving::PendingWrites writes;
    coaching::TechniqueLog technique;
    driving::RadioCalls radio_calls;
    driving::CoachingState coaching_state;
    driving::IdealPressures ideal_pressures;
    // The frame in here is an object of its own: a test that changes `frame` leaves
    // frame_tick.frame as it was.
    telemetry::FrameTick frame_tick{.frame = std::make_shared<telemetry::TelemetryData>(),
                                    .divisors = {.coaching = 2}};
    driving::Tick tick{{.frame_tick = frame_tick,
                        .frame = frame,
                        .coaching = config,
                        .topics = topics,
                        .texts = texts,
                        .track = track,
                        .references = references,
                        .brake = brake,
                        .rows = rows,
                        .writes = writes,
                        .technique = technique,
                        .radio_calls = radio_calls,
                        .coaching_state = coaching_state,
                        .ideal_pressures = ideal_pressures,
                        .corners = std::make_shared<driving::CornerList>(),
                        .phase = telemetry::LapPhase::HotLap,
                        .analysis_enabled = true}};

    driving::Analyses analyses;
    driving::Lines lines;

    // Moves the three times of the tick together, and the place counts as held throughout.
    // Whatever times frame_tick has stay as they are.
    void wait(double seconds) {
        tick.now += seconds;
        tick.place_held_s += seconds;
        tick.at += std::chrono::duration_cast<Instant::duration>(Seconds(seconds));
    }
    // The keys of the lines that `rule` finds. They are left in `lines`.
    template <class Rule>
    std::vector<std::string> ask(Rule& rule) {
        // Every tick and with an empty gate, so that neither a turn nor a coaching level keeps the
        // rule from being asked.
        static constexpr driving::Analysis row =
            driving::analysis<Rule>("rule", driving::Cadence::every_tick, {}, driving::Sink::direct);
        topics = coaching::AllowedTopics(config);  // the test may have changed it
        // Lines of an earlier call go, but the rule keeps its state, so asking twice shows what it
        // remembers.
        lines = {};
        analyses.run_row(driving::Place::on_track, row, &rule, tick, lines);
        std::vector<std::string> keys;
        for (const auto& found : lines.waiting()) {
            const std::string& key = keys.emplace_back(found.line.key);
            EXPECT_TRUE(key.empty() || texts.variant_count(Texts::english, key) > 0)
                << "assets/texts/ has no text for " << key;
        }
        return keys;
    }
    // The same, when the queue takes them all
    std::vector<std::string> hear(auto& rule) {
        auto keys = ask(rule);
        for (const auto& found : lines.waiting()) take(found, rule);
        return keys;
    }
    // The queue takes this one.
    template <class Rule>
    void take(const driving::Lines::Found& found, Rule& rule) {
        const driving::Heard heard{.at = tick.now};
        // A callback made for this type runs on the test's own rule; one made for another type
        // goes to `analyses`. A line without a callback needs neither.
        if (found.then.record() == driving::record_type<Rule>())
            found.then(&rule, heard);
        else if (found.then)
            analyses.heard(found.then, heard);
    }
    // What the corner coach hears in the meantime: "release_slower severe"
    std::vector<std::string> faults() {
        constexpr std::array severities{" mild", " moderate", " severe"};
        std::vector<std::string> found;
        for (const coaching::TechniqueFault& fault : technique.take_faults()) {
            found.emplace_back(coaching::row_of(fault.cure).name);
            // The severity's value picks the word, from 0 for mild to 2 for severe. The index is
            // not checked, so a fourth severity would need a fourth word above. A fault without a
            // severity is just the name of its cure.
            if (fault.severity) found.back() += severities[static_cast<std::size_t>(*fault.severity)];
        }
        return found;
    }
    // What the driver would hear first
    [[nodiscard]] std::string text() const {
        // at(0) throws when no line is waiting, so ask() or hear() must have found one before. The
        // text is looked up by the line's key, in the order found and not by priority.
        const auto& line = lines.waiting().at(0).line;
        return texts.translate(line.key, line.values);
    }
};
