#pragma once
#include "database/database.h"

namespace database {

extern const Sql goals_tables;

// The lap time that the driver wants to reach with a car on a layout of a track, which is empty where there
// are none. One without a game, as an older program sets it, holds in every game. Names may come in any form.
struct UserGoalRow {
    std::string track_name;  // keys
    std::string car_name;
    double target_lap_time = 0;  // seconds, as the bests
    std::int64_t set_at = 0;
    double current_pb = 0;  // 0: none
    double start_pb = 0;    // when the goal was set
};
constexpr auto description(Of<UserGoalRow>) {
    using R = UserGoalRow;
    return record("UserGoalRow", field<&R::track_name>(), field<&R::car_name>(), field<&R::target_lap_time>(),
                  field<&R::set_at>(), field<&R::current_pb>(), field<&R::start_pb>());
}

Result<> set_user_goal(Database& db, const TrackName& track, const CarName& car, double target_lap_time,
                       std::string_view layout = "", std::string_view game = "");
Result<> delete_user_goal(Database& db, const TrackName& track, const CarName& car,
                          std::optional<std::string_view> layout = {},
                          std::optional<std::string_view> game = {});
// The newest first. What is left out may be any.
Result<std::vector<UserGoalRow>> get_user_goals(Database& db, const std::optional<TrackName>& track,
                                                const std::optional<CarName>& car,
                                                std::optional<std::string_view> layout = {},
                                                std::optional<std::string_view> game = {});

}
