// What the pages ask of the store after years of driving. Goal: each answer within 100 ms.
#include "database/coaching/goals.h"
#include "database/coaching/tip_trends.h"
#include "database/coaching/tips.h"
#include "database/corners/corner_performance.h"
#include "database/driving/lap_samples.h"
#include "database/driving/lap_traces.h"
#include "database/reports/delta_trace.h"
#include "database/reports/progression.h"
#include "database/reports/session_report.h"
#include "database/setups/history.h"
#include "database/store_folder.h"

#include <benchmark/benchmark.h>

#include <cstdio>

namespace database {
namespace {

// A benchmark measures nothing that failed.
template <class T>
void check(const Result<T>& done) {
    // Setup steps and timed answers alike go through here. A failure prints its text and ends the
    // process, so a query that fails early can't pass for a fast one.
    if (!done) {
        std::fputs((done.error().text + '\n').c_str(), stderr);
        std::abort();
    }
    // Nobody reads the answer, so without this the compiler would be free to drop work that leads
    // to it.
    benchmark::DoNotOptimize(done);
}

int level(std::string_view) { return 2; }

// 2,000 sessions of 20 laps, on 12 tracks with 7 cars. The last two laps are of the Nordschleife's length.
struct Years {
    // The newest ids of a fresh store, and they belong together: lap 40,000 comes from i = 39,999,
    // which gives session 39,999 / 20 + 1 = 2,000.
    static constexpr std::int64_t session = 2000, lap = 40'000;
    // The track and car of session 2,000: 2,000 % 12 = 8 and 2,000 % 7 = 5. Change the session and
    // these two have to follow.
    const TrackName track{"track8"};
    const CarName car{"car5"};
    // Declared before both databases, because members are built in this order and destroyed in
    // reverse: the folder has to outlast the handles on its files.
    StoreFolder folder;
    Database db = Database::open(folder.files, folder.program).value();
    Database samples = Database::open_samples(folder.files, folder.program).value();

    Years() {
        // Table n holds 0 to 199,999, and each insert takes as many rows as it needs. The ids have
        // to agree across tables: the personal best names lap 39,999, whose i = 39,998 is a
        // multiple of 7 and so gives exactly the 480 s stored as the best time.
        check(db.run_script(R"sql(
            CREATE TEMP TABLE n AS WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < 199999)
                SELECT i FROM n;
            INSERT INTO sessions (track_name, car_name, started_at, session_type, game)
                SELECT 'track' || (i % 12), 'car' || (i % 7), i * 9000, 0, 'acc' FROM n WHERE i BETWEEN 1 AND 2000;
            INSERT INTO laps (session_id, lap_number, lap_time, sector_1_time, sector_2_time, sector_3_time,
                              completed_at, is_valid, start_speed)
                SELECT i / 20 + 1, i % 20 + 1, 480 + i % 7, 160, 160, 160 + i % 7, i * 450, 1, 180 FROM n WHERE i < 40000;
            INSERT INTO corner_performance (track_name, car_name, corner_number, lap_id, entry_speed, apex_speed,
                                            exit_speed, time_in_corner, time_loss_vs_pb, created_at, game)
                SELECT track_name, car_name, i % 5 + 1, i / 5 + 1, 150, 90, 130, 5, 0.1, i * 90, game
                FROM n JOIN sessions ON session_id = i / 100 + 1;
            INSERT INTO coaching_tips (session_id, lap_number, category, coaching_level, priority, text, corner_label,
                                       fingerprint, status, enqueue_time, created_at)
                SELECT i / 50 + 1, i % 20 + 1, 'topic' || (i % 9), 2, 1, 'Brake ten metres later.', 'T' || (i % 5), i,
                       'played', i, i * 180 FROM n WHERE i < 100000;
            INSERT INTO personal_bests (track_name, car_name, best_lap_time, lap_id, achieved_at, game)
                VALUES ('track8', 'car5', 480, 39999, 1, 'acc');
            INSERT INTO user_goals (track_name, car_name, target_lap_time, set_at)
                SELECT 'track' || (i % 12), 'car' || (i % 7), 470, 9000000 FROM n WHERE i < 20)sql"));
        check(db.attach_samples());
        // 2,001 laps get samples. Laps 39,999 (the personal best) and 40,000 (the one that the
        // trace questions name) get 4,800 frames, which reach 4,799 * 4.34 = 20,828 m; the others
        // get 50 and end at 213 m.
        for (std::int64_t each = lap - 2000; each <= lap; ++each) record(each, each < lap - 1 ? 50 : 4800);
    }

    void record(std::int64_t lap_id, int count) {
        std::vector<SampleBatchEntry> frames;
        for (int i = 0; i < count; ++i) {
            // 4.34 m in each 0.1 s is 43.4 m/s, which agrees with the speed of 156 km/h below.
            const float metres = static_cast<float>(i) * 4.34F;
            frames.push_back(
                {lap_id, std::make_shared<const telemetry::TelemetryData>(telemetry::TelemetryData{
                             .timestamp = i * 0.1,
                             .distance = metres,
                             .is_valid_lap = true,
                             .speed = 156,
                             .player_world_position = telemetry::Vec3{metres, 2, 3}})});
        }
        check(insert_sample_batch(samples, frames));
    }
};

// Filled at the first call and then shared by all the questions, so whatever one of them writes is
// there for those that run after it.
Years& years() {
    static Years only;
    return only;
}

template <class Ask>
void ask(benchmark::State& state, Ask question) {
    // Fetched ahead of the loop, which keeps the filling out of the measured time.
    Years& of = years();
    for (auto _ : state) check(question(of));
}
// The question is an expression over `y`. Its commas have to stand inside the parentheses of a
// call, since braces alone don't keep the preprocessor from splitting an argument.
#define ASK(name, question)                                         \
    BENCHMARK_CAPTURE(ask, name, [](Years& y) { return question; }) \
        ->Unit(benchmark::kMillisecond)                             \
        ->Iterations(10)

ASK(session_report, get_session_report(y.db, y.session, level));
ASK(progression, get_session_progression(y.db, y.track, y.car, "acc"));
ASK(trends_of_a_track, get_coaching_tip_trends(y.db, y.track, y.car, 30, "acc", level));
ASK(trends_of_all, get_coaching_tip_trends_aggregate(y.db, 30, level));
// Track and car meet in every 84th session, 68 to 2,000, so 24 sessions of 20 laps give 480 passes
// to choose from.
ASK(passes_of_a_corner, get_corner_comparison(y.db, {y.track, {}, y.car, 3}, 20, false));
ASK(latest_tips, get_all_coaching_tips(y.db, 100, true, level));
// The twenty goals lie on different pairs: 12 and 7 share no factor, so a pair returns only after
// 84 rows.
ASK(twenty_goals, get_user_goals(y.db, {}, {}));
ASK(viewer_targets, list_viewer_targets(y.db, 20));
ASK(delta_traces, get_delta_traces(y.db, y.lap, y.track, y.car));
ASK(trace_3d, get_lap_trace_3d(y.db, y.lap));
ASK(save_setup_history,
    save_setup_history(y.db, {.car = "car5", .track = "track8", .condition_key = "practice_dry_dry"}));

}
}
