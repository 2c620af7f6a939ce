#pragma once
#include "database/database.h"
#include "database/driving/lap_rules.h"

namespace database {

extern const Sql personal_bests_tables;

struct PersonalBest {
    std::string track_name;  // keys, as they were searched for
    std::string car_name;
    double best_lap_time = 0;  // seconds, as the sectors
    std::optional<double> best_sector_1, best_sector_2, best_sector_3;
    std::int64_t lap_id = 0;
    std::int64_t achieved_at = 0;
};
constexpr auto description(Of<PersonalBest>) {
    using P = PersonalBest;
    return record("PersonalBest", field<&P::track_name>(), field<&P::car_name>(), field<&P::best_lap_time>(),
                  field<&P::best_sector_1>(), field<&P::best_sector_2>(), field<&P::best_sector_3>(),
                  field<&P::lap_id>(), field<&P::achieved_at>());
}

// The layout of a track; a track without layouts has the empty one.
struct Layout {
    std::optional<std::string> name;
};

// Whose best is asked for. What is left out may be any: without a layout a lap of the short circuit beats
// all others.
struct BestOf {
    TrackName track;  // in whatever form, as the car
    CarName car;
    std::optional<std::uint8_t> session_type = {};
    std::optional<bool> wet = {};
    std::optional<Layout> layout = {};
    std::optional<std::string> game = {};  // none: the current one
};
// The fastest lap on this layout in such weather, in whatever car; none in a game that is not this one.
Result<std::optional<std::int64_t>> fastest_lap_here(Database& db, const TrackName& track,
                                                     const std::optional<std::string>& layout,
                                                     std::optional<std::string_view> game, bool wet);
// The one place that knows which lap is the driver's best.
Result<std::optional<PersonalBest>> get_personal_best(Database& db, const BestOf& wanted);

struct BestCandidate {
    TrackName track;
    CarName car;
    std::int64_t lap_id = 0;
    double lap_time = 0;
    std::array<double, 3> sectors{};
    std::optional<std::uint8_t> session_type = {};
    bool is_wet = false;
    std::optional<std::string> game = {};  // none: that of the session being recorded
};
// Whether the lap is the new best of its kind. A lap that is excluded from coaching never is.
Result<bool> update_personal_best(Database& db, const BestCandidate& lap);

// ---- the optimal lap --------------------------------------------------------------------------------------

struct SectorBestInfo {
    double sector_time = 0;
    std::int64_t lap_id = 0;
    std::int64_t lap_number = 0;
    std::int64_t session_id = 0;
    std::int64_t achieved_at = 0;
};
constexpr auto description(Of<SectorBestInfo>) {
    using S = SectorBestInfo;
    return record("SectorBestInfo", field<&S::sector_time>(), field<&S::lap_id>(), field<&S::lap_number>(),
                  field<&S::session_id>(), field<&S::achieved_at>());
}

struct OptimalLapData {
    double optimal_lap_time = 0;  // of the best sectors
    double current_pb_time = 0;
    double gap_to_optimal = 0;
    double percentage_unlocked = 0;
    SectorBestInfo best_sector_1, best_sector_2, best_sector_3;
    std::optional<double> pb_sector_1, pb_sector_2, pb_sector_3;
};
constexpr auto description(Of<OptimalLapData>) {
    using O = OptimalLapData;
    return record("OptimalLapData", field<&O::optimal_lap_time>(), field<&O::current_pb_time>(),
                  field<&O::gap_to_optimal>(), field<&O::percentage_unlocked>(), field<&O::best_sector_1>(),
                  field<&O::best_sector_2>(), field<&O::best_sector_3>(), field<&O::pb_sector_1>(),
                  field<&O::pb_sector_2>(), field<&O::pb_sector_3>());
}
// The track by its stored name. Without a game those of all games, without a layout all layouts.
Result<std::optional<OptimalLapData>> get_optimal_lap_data(Database& db, const TrackName& track,
                                                           const CarName& car,
                                                           std::optional<std::string_view> game,
                                                           const std::optional<Layout>& layout = {});

// The laps with the fastest first, second and third sector of each track, car and game: an optimal lap is
// made of them.
Result<std::vector<std::int64_t>> get_best_sector_lap_ids(Database& db);

}
