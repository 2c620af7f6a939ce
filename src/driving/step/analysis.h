#pragma once
#include "driving/coaching_state.h"
#include "driving/step/lines.h"
#include "driving/step/tick.h"

#include <cstdint>
#include <string_view>

// One analysis is a small record and its rule, in a file of its own, and a row of the table in analyses.cpp.
//
//     struct EngineTemperature {                            // a fresh one is the start of a session
//         Cooldown hot{45};
//         void judge(const Tick& tick, Lines& lines);       // the rule, and nothing else
//     };
//
//     analysis<&CoachingState::engine_temperature>("engine_temp", Cadence::every_tick,
//                                                  {.level = 4, .category = "level4_engine_temp"},
//                                                  Sink::throttled)
//
// A record may have any of these, and only those that it has are called:
//
//     void observe(const Tick&)                        every tick, to gather
//     void judge(const Tick&, Lines&)                  on its cadence, with the gate open
//     void judge(const Tick&, Lines&, CoachingState&)  the same, for one that needs other records: it locks
//                                                      them one by one, with try_with
//     void watch(const Tick&, Lines&)                  every tick with the gate open; what it finds is heard
//                                                      on its cadence
//     void lap_done(const Tick&, Lines&)               last of all at the end of a lap: what belonged to it
//                                                      goes (the lines may be left out)
//     void accepted(const CoachingMessage&, double)    the queue took one of its lines
//     void new_session()                               in place of a fresh record
//
// No rule takes a lock. A record that is in use elsewhere sits out this tick.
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
    bool (*when)(const Tick&) = nullptr;  // and only then
    // With this category of level 1 it goes on watching when its own is off, without a word.
    std::string_view watches_for = {};
};

// With what a record begins anew, beside the session.
enum class BelongsTo : std::uint8_t { session, track, corners };

struct Analysis {
    std::string_view name;  // in the log, and in the tally of resets
    Cadence cadence;
    Gate gate;
    Sink sink;
    BelongsTo belongs_to = BelongsTo::session;

    // Null: the record has no such function. False: it was in use.
    bool (*observe)(CoachingState&, const Tick&) = nullptr;
    bool (*judge)(CoachingState&, const Tick&, Lines&) = nullptr;
    bool (*watch)(CoachingState&, const Tick&, Lines&) = nullptr;
    bool (*lap_done)(CoachingState&, const Tick&, Lines&) = nullptr;
    bool (*accepted)(CoachingState&, const coaching::CoachingMessage&, double now) = nullptr;
    bool (*new_session)(CoachingState&) = nullptr;
};

template <class Record>
Record record_of(Guarded<Record> CoachingState::*);

template <auto member>
constexpr Analysis analysis(std::string_view name, Cadence cadence, Gate gate, Sink sink,
                            BelongsTo belongs_to = BelongsTo::session) {
    using Record = decltype(record_of(member));
    Analysis row{.name = name, .cadence = cadence, .gate = gate, .sink = sink, .belongs_to = belongs_to};
    if constexpr (requires(Record r, const Tick& tick) { r.observe(tick); })
        row.observe = [](CoachingState& all, const Tick& tick) {
            return (all.*member).try_with([&](Record& r) { r.observe(tick); });
        };
    if constexpr (requires(Record r, const Tick& tick, Lines& lines) { r.judge(tick, lines); })
        row.judge = [](CoachingState& all, const Tick& tick, Lines& lines) {
            return (all.*member).try_with([&](Record& r) { r.judge(tick, lines); });
        };
    else if constexpr (requires(Record r, const Tick& tick, Lines& lines, CoachingState& all) {
                           r.judge(tick, lines, all);
                       })
        row.judge = [](CoachingState& all, const Tick& tick, Lines& lines) {
            return (all.*member).try_with([&](Record& r) { r.judge(tick, lines, all); });
        };
    if constexpr (requires(Record r, const Tick& tick, Lines& lines) { r.watch(tick, lines); })
        row.watch = [](CoachingState& all, const Tick& tick, Lines& lines) {
            return (all.*member).try_with([&](Record& r) { r.watch(tick, lines); });
        };
    if constexpr (requires(Record r, const Tick& tick, Lines& lines) { r.lap_done(tick, lines); })
        row.lap_done = [](CoachingState& all, const Tick& tick, Lines& lines) {
            return (all.*member).try_with([&](Record& r) { r.lap_done(tick, lines); });
        };
    else if constexpr (requires(Record r, const Tick& tick) { r.lap_done(tick); })
        row.lap_done = [](CoachingState& all, const Tick& tick, Lines&) {
            return (all.*member).try_with([&](Record& r) { r.lap_done(tick); });
        };
    if constexpr (requires(Record r, const coaching::CoachingMessage& line) { r.accepted(line, 0.0); })
        row.accepted = [](CoachingState& all, const coaching::CoachingMessage& line, double now) {
            return (all.*member).try_with([&](Record& r) { r.accepted(line, now); });
        };
    row.new_session = [](CoachingState& all) {
        return (all.*member).try_with([](Record& r) {
            if constexpr (requires { r.new_session(); })
                r.new_session();
            else
                r = Record();
        });
    };
    return row;
}

}
