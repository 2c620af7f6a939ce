/*
 * Registers the commands that set, delete and list lap-time goals for a track and car. Each
 * handler copies the fields of its argument struct into one database function and hands back that
 * function's result. Setting and deleting get their Database from store.write, while the listing
 * is registered with add_query, which supplies the Database itself.
 */
#include "database/coaching/goals.h"

#include "commands/all.h"
#include "commands/reading.h"

namespace commands {
namespace {

using database::Database;
using database::Store;

struct NewGoal {
    std::string track_name;
    std::string car_name;
    double target_lap_time = 0;
    std::optional<std::string> layout, game;
};
constexpr auto description(Of<NewGoal>) {
    return record("NewGoal", field<&NewGoal::track_name>("trackName"), field<&NewGoal::car_name>("carName"),
                  field<&NewGoal::target_lap_time>("targetLapTime"), field<&NewGoal::layout>(),
                  field<&NewGoal::game>());
}

// Track and car may be missing here, unlike in NewGoal, so the same query serves one combo, one
// track, one car or the whole list.
struct GoalChoice {
    std::optional<std::string> track_name;
    std::optional<std::string> car_name;
    std::optional<std::string> layout, game;  // none: all
};
constexpr auto description(Of<GoalChoice>) {
    return record("GoalChoice", field<&GoalChoice::track_name>("trackName"),
                  field<&GoalChoice::car_name>("carName"), field<&GoalChoice::layout>(),
                  field<&GoalChoice::game>());
}

// Keeps "not given" apart from a given name: no text stays nullopt, while a given text, even an
// empty one, becomes a Name.
template <class Name>
std::optional<Name> name_if_given(const std::optional<std::string>& text) {
    return text ? std::optional(Name{*text}) : std::nullopt;
}

}

void add_goals(Commands& commands) {
    commands.add<NewGoal>(In::pool, "set_user_goal", [](const NewGoal& goal, Store& store) {
        return store.write.with([&](Database& db) {
            // set_user_goal takes layout and game as plain text, so a missing one is filled in
            // here. The delete command below passes its optionals on unchanged.
            return database::set_user_goal(db, {goal.track_name}, {goal.car_name}, goal.target_lap_time,
                                           goal.layout.value_or(""), goal.game.value_or(""));
        });
    });
    commands.add<OfComboOnLayout>(
        In::pool, "delete_user_goal", [](const OfComboOnLayout& asked, Store& store) {
            return store.write.with([&](Database& db) {
                return database::delete_user_goal(db, {asked.track_name}, {asked.car_name}, asked.layout,
                                                  asked.game);
            });
        });
    add_query<GoalChoice>(commands, "get_user_goals", [](Database& db, const GoalChoice& asked) {
        return database::get_user_goals(db, name_if_given<names::TrackName>(asked.track_name),
                                        name_if_given<names::CarName>(asked.car_name), asked.layout,
                                        asked.game);
    });
}

}
