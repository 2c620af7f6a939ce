#include "database/corners/relearn_corners.h"
#include "database/upgrade/steps.h"

#include <array>

namespace database {
namespace {

constexpr std::array steps{
    // RaceRoom says of both aids that they are on, which was taken for their first level.
    Step{.version = 51,
         .sql = R"sql(
        DELETE FROM electronics_preferences AS p WHERE tc = 1 AND abs = 1 AND EXISTS (
            SELECT 1 FROM sessions s
            WHERE s.game = 'raceroom' AND s.car_name = p.car_name AND s.track_name = p.track_name))sql",
         .log = "[DB] migration v51: forgot {} electronics preference(s) of RaceRoom that nobody had chosen"},
    // Our files had engine map 0 and a TC cut as high as their TC, and what was driven counts as chosen. In
    // their place: what nearly everybody drives. Any other cut is the driver's own.
    Step{
        .version = 51,
        .sql = R"sql(
        UPDATE electronics_preferences AS p SET
            tc2 = CASE WHEN car_name IN ('mclaren_720s_gt3', 'amr_v8_vantage_gt3') THEN 6 ELSE 0 END,
            ecu_map = CASE car_name WHEN 'porsche_992_gt3_r' THEN 7 WHEN 'lamborghini_huracan_gt3_evo2' THEN 3 ELSE 0 END
        WHERE ecu_map = 0 AND tc2 = (weather = 'wet') + CASE car_name WHEN 'mercedes_amg_gt3_evo' THEN 4 ELSE 5 END
        AND EXISTS (
            SELECT 1 FROM sessions s
            WHERE s.game = 'acc' AND s.car_name = p.car_name AND s.track_name = p.track_name))sql",
        .log =
            "[DB] migration v51: put right the engine map and TC cut of {} electronics preference(s) of ACC"},
    Step{.version = 52, .run = give_back_corners},
    // In Forza the first lap begins wherever the car stands. Beside half a lap every later one was too slow
    // to
    // count.
    Step{.version = 52,
         .sql = R"sql(
        DELETE FROM personal_bests WHERE game = 'forza' AND lap_id IN (
            SELECT lap_id FROM laps first WHERE lap_number <= 1 AND NOT EXISTS (
                SELECT 1 FROM laps WHERE session_id = first.session_id AND lap_number > first.lap_number
                AND lap_time > 0 AND excluded_from_coaching = 0)))sql",
         .log = "[DB] migration v52: forgot {} best lap(s) of Forza that were a session's first one"},
    // What the driver asks for is one step now, not three.
    Step{.version = 52,
         .sql = "UPDATE setup_issues SET severity = 'low' WHERE source = 'driver' AND severity = 'high' AND "
                "applied_at IS NULL AND superseded_at IS NULL",
         .log = "[DB] migration v52: {} waiting request(s) of the driver ask for one step"},
    // It was set where his best lap is near it.
    Step{.version = 52,
         .fills = "user_goals.track_layout",
         .sql = R"sql(
        UPDATE user_goals AS g SET track_layout = IFNULL((
            SELECT track_layout FROM (
                SELECT track_layout, MIN(ABS(pb.best_lap_time - g.target_lap_time)) FROM personal_bests pb
                WHERE pb.track_name = g.track_name AND pb.car_name = g.car_name)), ''))sql",
         .log = "[DB] migration v52: {} goal(s) of the driver belong to a layout"},
    Step{.version = 53,
         .fills = "user_goals.game",
         .sql = R"sql(
        UPDATE user_goals AS g SET game = IFNULL((
            SELECT game FROM (
                SELECT game, MIN(ABS(pb.best_lap_time - g.target_lap_time)) FROM personal_bests pb
                WHERE pb.track_name = g.track_name AND pb.car_name = g.car_name
                AND IFNULL(pb.track_layout, '') = g.track_layout)), ''))sql",
         .log = "[DB] migration v53: {} goal(s) of the driver belong to a game"},
};

}

Result<> give_back_corners(Upgrade& upgrade) {
    std::int64_t returned = 0;
    const auto lists = TRY((upgrade.db.rows<std::string, std::string, std::string>(
        "SELECT DISTINCT track_name, layout, game FROM learned_corners WHERE game <> ''")));
    for (const auto& [track, layout, game] : lists)
        returned += TRY(give_back_corner_history(upgrade.db, {{track}, layout, game}));
    if (returned > 0)
        upgrade.say("[DB] migration v52: {} pass(es) and mistake(s) belong to a corner again", returned);
    return {};
}

constinit const std::span<const Step> steps_51_75 = steps;

}
