#include "coaching/segments/reference_worker.h"

#include "base/log.h"
#include "database/driving/lap_points.h"
#include "database/driving/sessions_and_laps.h"

#include <algorithm>

namespace coaching {
namespace {

using database::Database;
using database::LapPoint;

constexpr LogTarget log{"corvex_lumora_lib::coaching::segment_timing"};
// With the requested lap this makes at most 1 + 5 + 20 = 26 laps read in full.
constexpr std::uint32_t most_stand_ins = 5, most_best_laps = 20;

struct StoredLap {
    double lap_time_s = 0;
    std::vector<TelemetryPoint> points;

    // A game's clock may have stood still between two samples.
    bool add(const LapPoint& row, bool wet) {
        // points_between searches by halves, so time has to grow from point to point. A row that
        // is not later than the last one is left out, and the caller is told.
        if (!points.empty() && row.timestamp <= points.back().time_s) return false;
        const auto& [x, y, z] = row.world;
        points.push_back({row.timestamp, row.distance, row.speed, row.brake, row.throttle, row.rpms,
                          row.g_lat, row.gear,
                          x && y && z ? std::optional(std::array{*x, *y, *z}) : std::nullopt, wet});
        return true;
    }
};

// With the edges of the laps before and after it, so that it crosses the line twice.
Result<StoredLap> reference_lap_with_neighbours(Database& db, std::int64_t lap_id) {
    // In ACC the place on the lap may turn more than two seconds behind the line.
    constexpr std::int64_t edge_samples = 100;
    const auto [lap_time_s, wet] = TRY(get_lap_time_and_wetness(db, lap_id));
    StoredLap lap{lap_time_s};
    const std::vector<LapPoint> own = TRY(get_lap_points(db, lap_id));
    if (own.empty()) return lap;
    const auto [previous, next] = TRY(get_neighbour_laps(db, lap_id));
    // The last point of the lap before goes in only if it is older than this lap's first.
    // Otherwise add would turn away this lap's own rows until their time had passed it.
    if (const auto last = previous ? TRY(get_last_lap_point(db, *previous)) : std::nullopt)
        if (last->timestamp < own.front().timestamp) lap.add(*last, wet);
    for (const LapPoint& row : own) lap.add(row, wet);
    if (!next) return lap;
    // The row is added before its distance is looked at, so the first one seen beyond the line
    // still gets in and then ends the loop.
    for (const LapPoint& row : TRY(get_lap_points(db, *next, edge_samples)))
        if (!lap.add(row, wet) || row.distance < widest_gap_m) break;
    return lap;
}

// Each wrap gives one length, and the median keeps a single odd one from deciding. Of an even
// number the upper middle one wins: 5790 and 5794 give 5794. 0 means that no wrap told a length.
double estimate_length(Points lap) {
    std::vector<double> lengths;
    for (std::size_t i = 1; i < lap.size(); ++i)
        if (const auto length = length_at_wrap(lap[i - 1], lap[i])) lengths.push_back(*length);
    std::ranges::sort(lengths);
    return lengths.empty() ? 0 : lengths[lengths.size() / 2];
}

class Reader {
public:
    Reader(const ReferenceRequest& request, Database& db) : request_(request), db_(db) {
        found_.length_m = request.length_m;
    }

    Result<StoredReference> read() {
        found_.reference = TRY(adopt_lap(request_.lap_id));
        if (!found_.reference.measured) TRY(find_stand_in());
        TRY(seed_best_segments());
        log.info("[SEGMENTS] reference={} requested={} candidate_cap={} loaded_laps={}",
                 found_.reference.lap_id, request_.lap_id, most_stand_ins, loaded_.size());
        // A member is not moved out by itself on return. This empties the Reader, so read can be
        // called once.
        return std::move(found_);
    }

private:
    // The segments are cut anew for each lap, because the length may have become known only with
    // this one. Without both line crossings the result has a lap time but no measured part.
    Result<TimingReference> adopt_lap(std::int64_t lap_id) {
        StoredLap lap = TRY(reference_lap_with_neighbours(db_, lap_id));
        loaded_.insert(lap_id);
        double& length_m = found_.length_m;
        if (length_m == 0 && (length_m = estimate_length(lap.points)) != 0)
            log.info("[SEGMENTS] reference={} supplies uncurated length={:.1f}m", lap_id, length_m);
        complete_edges(lap.points, length_m);
        TimingReference reference{lap_id, lap.lap_time_s};
        if (const auto line = lap_line_crossings(lap.points, length_m))
            reference.measured = measure_lap(
                lap.points, *line, rebuild_segments(fit_into_lap(request_.corners, length_m), length_m),
                lap.lap_time_s);
        // A lap listed as merged can still be the reference, but its segments do not go in twice.
        // The others go in with 0 where SegmentTimer passes a lap id.
        if (reference.measured && !request_.merged_laps.contains(lap_id))
            found_.best.merge(*reference.measured, 0);
        return reference;
    }

    // The first candidate that can be measured wins, in the order of the search. If none can, the
    // requested lap stays the reference, unmeasured.
    Result<> find_stand_in() {
        database::ReferenceSearch search = request_.similar;
        search.except_lap = request_.lap_id;
        search.most_laps = most_stand_ins;
        for (const database::ReferenceLap& candidate : TRY(find_reference_laps(db_, search))) {
            TimingReference reference = TRY(adopt_lap(candidate.lap_id));
            if (!reference.measured) continue;
            found_.reference = std::move(reference);
            break;
        }
        return {};
    }

    // Laps loaded so far are passed over, since adopt_lap has already merged what they had to
    // give.
    Result<> seed_best_segments() {
        database::ReferenceSearch search = request_.similar;
        search.session_edges = true;
        search.most_laps = most_best_laps;
        for (const database::ReferenceLap& lap : TRY(find_reference_laps(db_, search)))
            if (!loaded_.contains(lap.lap_id) && !request_.merged_laps.contains(lap.lap_id))
                TRY(adopt_lap(lap.lap_id));
        return {};
    }

    const ReferenceRequest& request_;
    Database& db_;
    StoredReference found_;
    std::set<std::int64_t> loaded_;
};

}

Result<StoredReference> read_segment_reference(const ReferenceRequest& request, Database& db) {
    return Reader(request, db).read();
}

}
