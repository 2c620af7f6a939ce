#include "database/driving/pit_stops.h"

#include "database/driving/car_models.h"
#include "database/driving/lap_rules.h"
#include "database/driving/sessions_and_laps.h"

#include <algorithm>
#include <span>

namespace database {
namespace {

using Laps = std::span<const LapData>;

Result<std::vector<std::vector<LapData>>> laps_of_sessions(Database& db, const TrackName& track,
                                                           const CarName& car,
                                                           std::optional<std::string_view> game,
                                                           bool only_races) {
    std::vector<std::vector<LapData>> sessions;
    for (const std::int64_t id : TRY(db.rows<std::int64_t>(
             {"SELECT session_id FROM sessions WHERE track_name = ?1 AND car_name", in_list_2,
              "AND (game IS NULL OR game = ?3) AND (NOT ?4 OR session_type >= 10)"},
             track.text, TRY(names_of_car(db, car.text)), game, only_races)))
        sessions.push_back(TRY(get_session_laps(db, id)));
    return sessions;
}

bool is_stint_lap(const LapData& lap) {
    return lap.lap_number >= 2 && lap.is_valid && !lap.visited_pit_lane && lap.lap_time > 0;
}

// The places of the in-laps: a stop touches the pit lane on two laps, one after the other.
template <class Counts>
std::vector<std::size_t> stops_in(Laps laps, Counts counts) {
    std::vector<std::size_t> stops;
    for (std::size_t i = 0; i + 1 < laps.size(); ++i)
        if (counts(laps[i]) && counts(laps[i + 1])) stops.push_back(i++);
    return stops;
}

// Of an even number the upper one of the two.
template <class T>
T middle(std::vector<T>& values) {
    const auto place = values.begin() + static_cast<std::ptrdiff_t>(values.size() / 2);
    std::ranges::nth_element(values, place);
    return *place;
}

std::vector<double> times_until_the_stint_ends(auto lap, auto end) {
    std::vector<double> times;
    for (; lap != end && is_stint_lap(*lap); ++lap) times.push_back(lap->lap_time);
    return times;
}

// None: too few laps around the stop.
std::optional<FreshTyreGain> gain_at(Laps laps, std::size_t in_lap) {
    constexpr std::size_t least = 2, most = 3;
    const Laps earlier = laps.first(in_lap), later = laps.subspan(in_lap + 2);
    auto before = times_until_the_stint_ends(earlier.rbegin(), earlier.rend());
    const auto after = times_until_the_stint_ends(later.begin(), later.end());
    if (before.size() < least || after.size() < least) return std::nullopt;
    before.resize(std::min(before.size(), most));
    const double worn = mean(before);
    const double fresh = mean(std::span(after).first(std::min(after.size(), most)));
    const auto level = std::ranges::find_if(after, [&](double time) { return time >= worn; });
    return FreshTyreGain{.seconds_per_lap = static_cast<float>(worn - fresh),
                         .laps = static_cast<std::uint32_t>(level - after.begin())};
}

}

Result<std::optional<float>> estimate_pit_lane_loss(Database& db, const TrackName& track, const CarName& car,
                                                    std::optional<std::string_view> game) {
    constexpr double longest = 200;
    std::vector<double> losses;
    for (const auto& laps : TRY(laps_of_sessions(db, track, car, game, false))) {
        std::vector<double> stint;
        for (const LapData& lap : laps)
            if (is_stint_lap(lap)) stint.push_back(lap.lap_time);
        if (stint.empty()) continue;
        const double usual = middle(stint);
        for (const std::size_t i :
             stops_in(laps, [](const LapData& lap) { return lap.visited_pit_lane && lap.lap_time > 0; })) {
            const double loss = laps[i].lap_time + laps[i + 1].lap_time - 2 * usual;
            if (loss >= 0 && loss < longest) losses.push_back(loss);
        }
    }
    if (losses.empty()) return std::nullopt;
    return static_cast<float>(middle(losses));
}

Result<std::optional<std::int64_t>> get_race_before_restart(Database& db, std::int64_t session,
                                                            std::int32_t lap) {
    const auto earlier = TRY(db.first_row<std::int64_t, std::int64_t>(R"sql(
        SELECT before.session_id, now.started_at
        FROM sessions now JOIN sessions before USING (track_name, car_name, game, session_type)
        WHERE now.session_id = ?1 AND before.session_id < ?1 AND session_type >= 10
            -- The program may have been started twice on one lap
            AND EXISTS (SELECT 1 FROM laps WHERE session_id = before.session_id
                        AND completed_at IS NOT NULL AND lap_time > 0)
        ORDER BY before.session_id DESC LIMIT 1)sql",
                                                                      session));
    if (!earlier) return std::nullopt;
    const auto& [id, resumed_at] = *earlier;
    const auto last = TRY(db.first_row<std::int32_t, std::int64_t, double>(
        "SELECT lap_number, completed_at, lap_time FROM laps WHERE session_id = ?1 AND completed_at IS NOT "
        "NULL AND lap_time > 0 ORDER BY lap_id DESC LIMIT 1",
        id));
    if (!last) return std::nullopt;
    // As many laps were driven since as there was time for: it is the same race.
    constexpr double quickest = 0.8, slowest = 3, stop_s = 120;
    const auto& [number, completed_at, lap_time] = *last;
    const double laps_since = lap - number - 1, away_s = static_cast<double>(resumed_at - completed_at);
    if (laps_since < 0 || away_s < quickest * laps_since * lap_time
        || away_s > slowest * (laps_since + 1) * lap_time + stop_s)
        return std::nullopt;
    return id;
}

Result<std::optional<StopsSoFar>> get_stops_before_restart(Database& db, std::int64_t session,
                                                           std::int32_t lap) {
    const auto earlier = TRY(get_race_before_restart(db, session, lap));
    if (!earlier) return std::nullopt;
    const auto laps = TRY(get_session_laps(db, *earlier));
    const std::int32_t first_lap = laps.front().lap_number;
    StopsSoFar so_far =
        TRY(get_stops_before_restart(db, *earlier, first_lap)).value_or(StopsSoFar{0, first_lap});
    for (const std::size_t i : stops_in(laps, [](const LapData& each) { return each.visited_pit_lane; })) {
        ++so_far.stops;
        so_far.stint_began_on = laps[i + 1].lap_number;
    }
    return so_far;
}

Result<std::optional<FreshTyreGain>> estimate_fresh_tyre_gain(Database& db, const TrackName& track,
                                                              const CarName& car) {
    constexpr std::size_t least_stops = 3;
    std::vector<float> gains;
    std::vector<std::uint32_t> advantages;
    for (const auto& laps : TRY(laps_of_sessions(db, track, car, db.last_game(), true)))
        for (const std::size_t i : stops_in(laps, [](const LapData& lap) { return lap.visited_pit_lane; }))
            if (const auto gain = gain_at(laps, i)) {
                gains.push_back(gain->seconds_per_lap);
                advantages.push_back(gain->laps);
            }
    if (gains.size() < least_stops) return std::nullopt;
    return FreshTyreGain{.seconds_per_lap = middle(gains), .laps = middle(advantages)};
}

}
