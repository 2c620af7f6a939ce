#pragma once
#include "driving/tick/analyses.h"
#include "driving/tick/lines.h"
#include "driving/tick/tick.h"
#include "driving/tick/topic.h"

#include <array>
#include <concepts>
#include <cstdint>
#include <memory>
#include <string_view>

// One analysis is a small record and its rule, in a file of its own, and a row in analysis_table.cpp.
//
//     struct EngineTemperature {                            // a fresh one is the start of a session
//         Cooldown hot{45};
//         void judge(const Tick& tick, Lines& lines);       // the rule, and nothing else
//     };
//
//     analysis<EngineTemperature>("engine_temp", Cadence::every_tick,
//                                 {.level = 4, .category = "level4_engine_temp"}, Sink::throttled)
//
// The code knows it by the record's name. The texts of the row are stored: they stay when that gets better.
//
// A record has at least one of these. One of these names with another signature does not compile.
//
//     void observe(const Tick&)                        every tick, to gather
//     void judge(const Tick&, Lines&)                  on its cadence, with the gate open
//     void judge(const Tick&, Lines&, Analyses& all)   the same, for one that needs all.get<Another>()
//     void watch(const Tick&, Lines&)                  every tick with the gate open; what it finds is heard
//                                                      on its cadence. It may take `all` as well
//     (one that says nothing leaves the lines out)
//     void lap_done(const Tick&, Lines&)               last of all at the end of a lap: what belonged to it
//                                                      goes (the lines may be left out)
//     void publish(const Tick&, DrivingSnapshot&)      every tick, whatever the gate: its figures for others
//     void new_session()                               in place of a fresh record
//
// What the driver's hands and feet do wrong is no line, but a fault for the corner coach, who speaks of it
// when it costs time: tick.technique.add_fault(...).
// What it remembers of a line that the driver has heard travels with the line: see WhenHeard.
// All of it runs on the loop's thread. What a function throws ends that call alone.
namespace driving {

enum class Cadence : std::uint8_t {
    every_tick,
    // By the step's own count of ticks, spread so that they do not meet, and the rarer the slower the
    // computer
    technique_0,
    technique_1,
    technique_2,
    level_5,
    strategy,
    // When it has just happened: tick.corner, tick.sector, tick.lap
    corner_pass,
    sector_end,
    lap_end,
    after_laps,  // every tick, behind the work on laps
};

struct Gate {
    int level = 0;  // of coaching, with a category that the user can switch off; 0: always open
    std::string_view category = {};
    std::string_view lines = {};  // the category of what it says, where that is not the same or there is none
    bool (*when)(const Tick&) = nullptr;  // and only then
    // With this category of level 1 it goes on watching when its own is off, without a word.
    std::string_view watches_for = {};
    std::array<Topic, 2> asks = {};  // what it asks for itself, line by line, with Tick::allows
};

[[nodiscard]] bool is_due(Cadence cadence, const Tick& tick);

struct Analysis {
    std::string_view name;  // in the log, and in the stored tally of resets
    Cadence cadence;
    Gate gate;
    Sink sink;
    BelongsTo belongs_to = BelongsTo::session;

    RecordType type = nullptr;
    std::shared_ptr<void> (*make)() = nullptr;
    void (*reset)(void* record) = nullptr;
    // Null: the record has no such function.
    void (*observe)(void* record, const Tick&) = nullptr;
    void (*judge)(void* record, const Tick&, Lines&, Analyses&) = nullptr;
    void (*watch)(void* record, const Tick&, Lines&, Analyses&) = nullptr;
    void (*lap_done)(void* record, const Tick&, Lines&) = nullptr;
    void (*publish)(void* record, const Tick&, DrivingSnapshot&) = nullptr;
};

namespace analysis_detail {
struct Names {
    int observe, judge, watch, lap_done, publish, new_session;
};
// A name that the record has too is ambiguous here, whatever its signature and its access.
template <class R>
struct Probe : R, Names {};
// Gives a rule no more than it asks for.
template <class Rule>
void call(const Rule& rule, const Tick& tick, Lines& lines, Analyses& all) {
    if constexpr (std::invocable<Rule, const Tick&, Lines&, Analyses&>)
        rule(tick, lines, all);
    else if constexpr (std::invocable<Rule, const Tick&, Lines&>)
        rule(tick, lines);
    else if constexpr (std::invocable<Rule, const Tick&, Analyses&>)
        rule(tick, all);
    else
        rule(tick);
}
}

template <class R>
constexpr Analysis analysis(std::string_view name, Cadence cadence, Gate gate, Sink sink,
                            BelongsTo belongs_to = BelongsTo::session) {
    using Probe = analysis_detail::Probe<R>;
    constexpr bool observes = !requires { &Probe::observe; };
    constexpr bool judges = !requires { &Probe::judge; };
    constexpr bool watches = !requires { &Probe::watch; };
    constexpr bool ends_laps = !requires { &Probe::lap_done; };
    constexpr bool publishes = !requires { &Probe::publish; };
    static_assert(observes || judges || watches || ends_laps || publishes,
                  "this record would never be called");

    Analysis row{.name = name, .cadence = cadence, .gate = gate, .sink = sink, .belongs_to = belongs_to};
    row.type = record_type<R>();
    row.make = []() -> std::shared_ptr<void> { return std::make_shared<R>(); };
    row.reset = [](void* r) {
        if constexpr (requires { &Probe::new_session; })
            *static_cast<R*>(r) = R();
        else
            static_cast<R*>(r)->new_session();
    };
    if constexpr (observes)
        row.observe = [](void* r, const Tick& tick) { static_cast<R*>(r)->observe(tick); };
    if constexpr (judges)
        row.judge = [](void* r, const Tick& tick, Lines& lines, Analyses& all) {
            const auto judge = [r](auto&... given) requires requires(R record) { record.judge(given...); }
            { static_cast<R*>(r)->judge(given...); };
            analysis_detail::call(judge, tick, lines, all);
        };
    if constexpr (watches)
        row.watch = [](void* r, const Tick& tick, Lines& lines, Analyses& all) {
            const auto watch = [r](auto&... given) requires requires(R record) { record.watch(given...); }
            { static_cast<R*>(r)->watch(given...); };
            analysis_detail::call(watch, tick, lines, all);
        };
    if constexpr (ends_laps)
        row.lap_done = [](void* r, const Tick& tick, [[maybe_unused]] Lines& lines) {
            if constexpr (requires(R record) { record.lap_done(tick, lines); })
                static_cast<R*>(r)->lap_done(tick, lines);
            else
                static_cast<R*>(r)->lap_done(tick);
        };
    if constexpr (publishes)
        row.publish = [](void* r, const Tick& tick, DrivingSnapshot& snapshot) {
            static_cast<R*>(r)->publish(tick, snapshot);
        };
    return row;
}

}
