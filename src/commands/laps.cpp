/*
 * Registers the commands that read recorded laps: personal bests, optimal laps, corner speeds,
 * traces, inputs and opponents. The handlers go through add_query or store.read and none of them
 * writes. Most return what one database function finds; get_delta_trace also computes with the
 * traces after reading them. The best-lap queries differ mainly in how a missing layout is passed
 * on.
 */
#include "base/texts.h"
#include "commands/all.h"
#include "commands/reading.h"
#include "database/corners/corner_performance.h"
#include "database/driving/personal_bests.h"
#include "database/driving/reference_laps.h"
#include "driving/laps/delta_trace.h"

namespace commands {
namespace {

using database::Database;
using database::Store;

struct OfLap {
    std::int64_t lap_id = 0;
};
constexpr auto description(Of<OfLap>) { return record("OfLap", field<&OfLap::lap_id>("lapId")); }

// The lap's id does not come alone: track and car go into the same lookup, as the traces to
// compare are fetched for that combo.
struct OfLapOfCombo {
    std::int64_t lap_id = 0;
    std::string track_name;
    std::string car_name;
};
constexpr auto description(Of<OfLapOfCombo>) {
    return record("OfLapOfCombo", field<&OfLapOfCombo::lap_id>("lapId"),
                  field<&OfLapOfCombo::track_name>("trackName"), field<&OfLapOfCombo::car_name>("carName"));
}

// Without a game: in the one that is chosen now, which need not be that of the session on the page.
struct BestOfCombo {
    std::string track_name;
    std::string car_name;
    // Three cases: true, false, or not given. The missing value is passed on as such and not
    // turned into false, which would mean asking for dry laps.
    std::optional<bool> wet;
    std::optional<std::string> game;
};
constexpr auto description(Of<BestOfCombo>) {
    return record("BestOfCombo", field<&BestOfCombo::track_name>("trackName"),
                  field<&BestOfCombo::car_name>("carName"), field<&BestOfCombo::wet>(),
                  field<&BestOfCombo::game>());
}

// The same question as BestOfCombo with a layout added. It is a struct of its own because the two
// commands treat the layout differently even when none is given.
struct BestOfLayout {
    std::string track_name;
    std::string car_name;
    std::optional<bool> wet;
    std::optional<std::string> layout;
    std::optional<std::string> game;
};
constexpr auto description(Of<BestOfLayout>) {
    return record("BestOfLayout", field<&BestOfLayout::track_name>("trackName"),
                  field<&BestOfLayout::car_name>("carName"), field<&BestOfLayout::wet>(),
                  field<&BestOfLayout::layout>(), field<&BestOfLayout::game>());
}

// Has three outcomes: an error when the read fails, nullopt when there are no traces for the lap,
// and otherwise the result of driving::delta_trace.
Result<std::optional<driving::DeltaTraceData>> get_delta_trace(const OfLapOfCombo& asked, Store& store,
                                                               const Texts& texts) {
    // TRY leaves the function with the error if the read fails. What remains is still an optional,
    // hence the separate check below.
    const auto traces = TRY(store.read.with([&](Database& db) {
        return database::get_delta_traces(db, asked.lap_id, {asked.track_name}, {asked.car_name});
    }));
    if (!traces) return std::nullopt;
    // Runs after the read lambda has returned, so the Database is not held during the calculation.
    // That works because the traces were brought out as a value of their own.
    return driving::delta_trace(asked.lap_id, *traces, texts);
}

}

void add_laps(Commands& commands) {
    // Leaves .layout out of the query, so it keeps its default. That is not the same as
    // get_personal_best, which fills it in each time.
    add_query<BestOfCombo>(commands, "get_combo_pb", [](Database& db, const BestOfCombo& asked) {
        return database::get_personal_best(
            db, {.track = {asked.track_name}, .car = {asked.car_name}, .wet = asked.wet, .game = asked.game});
    });
    add_query<BestOfLayout>(commands, "get_personal_best", [](Database& db, const BestOfLayout& asked) {
        // Wraps the layout even if none was given: the query then gets a Layout with nothing in
        // it, rather than no Layout at all.
        return database::get_personal_best(db, {.track = {asked.track_name},
                                                .car = {asked.car_name},
                                                .wet = asked.wet,
                                                .layout = database::Layout{asked.layout},
                                                .game = asked.game});
    });
    add_query<OfComboOnLayout>(
        commands, "get_optimal_lap_data", [](Database& db, const OfComboOnLayout& asked) {
            // Keeps the two levels apart. With a layout given, the query gets a Layout holding it;
            // without one it gets nullopt. Writing database::Layout{asked.layout} in both cases
            // would pass an empty Layout instead, which is a different value.
            const auto layout = asked.layout ? std::optional(database::Layout{asked.layout}) : std::nullopt;
            return database::get_optimal_lap_data(db, {asked.track_name}, {asked.car_name}, asked.game,
                                                  layout);
        });
    add_query<OfComboOnLayout>(commands, "get_corner_speed_summary",
                               [](Database& db, const OfComboOnLayout& asked) {
                                   return database::get_corner_speed_summary(
                                       db, {asked.track_name}, {asked.car_name}, asked.game, asked.layout);
                               });
    commands.add(In::pool, "get_latest_traced_lap",
                 [](Store& store) { return store.read.with(database::latest_traced_lap); });
    commands.add(In::pool, "list_viewer_targets", [](Store& store) {
        // The inner lambda uses this without capturing it, which is allowed because it is
        // constexpr. A value computed at run time would have to be captured.
        constexpr std::int64_t laps_that_show_a_track = 20;
        return store.read.with(
            [](Database& db) { return database::list_viewer_targets(db, laps_that_show_a_track); });
    });
    add_query<OfLap>(commands, "get_lap_trace_3d", [](Database& db, const OfLap& asked) {
        return database::get_lap_trace_3d(db, asked.lap_id);
    });
    add_query<OfLap>(commands, "get_lap_inputs", [](Database& db, const OfLap& asked) {
        return database::get_lap_inputs(db, asked.lap_id);
    });
    add_query<OfLap>(commands, "get_lap_opponents_3d", [](Database& db, const OfLap& asked) {
        return database::get_lap_opponents_3d(db, asked.lap_id);
    });
    // The named function is registered as it stands; its parameters ask for the Store and the
    // Texts just as those of the lambdas do.
    commands.add<OfLapOfCombo>(In::pool, "get_delta_trace", get_delta_trace);
}

}
