/*
 * Asks the track commands for briefings, geometry and corner names, with real track data and a
 * store in a temporary folder. Most of the tests are about what a page gets when there is nothing
 * to show: null, an empty list, a result that says it was not built, or an error text.
 */
#include "base/texts.h"
#include "commands/all.h"
#include "database/corners/corner_lists.h"
#include "database/open_at_start.h"
#include "database/store.h"
#include "tracks/track_data.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::StartsWith;

namespace commands {
namespace {

class TrackCommands : public testing::Test {
protected:
    TrackCommands() { add_tracks(commands); }
    std::string ask(std::string_view command, const std::string& arguments) {
        // The three modules are everything that the track commands may ask for; one that needs
        // another would not find it here.
        return commands.find(command)
            ->run({.window = "main", .arguments = arguments}, Modules(data, *store, texts))
            .json;
    }

    StoreFolder folder;
    std::unique_ptr<database::Store> store = database::open_at_start({.folder = folder.path,
                                                                      .selected_game = "acc",
                                                                      .program = folder.program,
                                                                      .program_started = folder.clock.now()})
                                                 .value();
    tracks::TrackData data;
    Texts texts{1};
    Commands commands;
};

TEST_F(TrackCommands, answer_a_briefing_or_null) {
    EXPECT_THAT(ask("get_track_briefing", R"({"trackName":"Spa-Francorchamps"})"),
                StartsWith(R"({"name":"Spa-Francorchamps","country":"Belgium",)"));
    EXPECT_THAT(ask("get_track_briefing", R"({"trackName":"Nordschleife"})"),
                HasSubstr(R"("length_km":25.3,)"));
    // A track without a briefing is no error, so the page gets null and not a refusal.
    for (const char* name : {"Le Mans", "Nürburgring GP"})
        EXPECT_EQ(ask("get_track_briefing", fmt::format(R"({{"trackName":"{}"}})", name)), "null");
}

TEST_F(TrackCommands, say_why_there_is_no_geometry) {
    EXPECT_EQ(ask("get_track_geometry", R"({"track":"spa","game":"acc"})"), "null");
    // The name is folded before use, so Spa comes back as spa. A failed build is still an answer,
    // with built set to false, whereas an empty game below is refused with a text.
    EXPECT_THAT(ask("recompute_track_geometry", R"({"track":"Spa","game":"acc"})"),
                StartsWith(R"({"track":"spa","game":"acc","built":false,)"));
    EXPECT_EQ(ask("recompute_track_geometry", R"({"track":"Spa","game":""})"), R"("Choose a game first.")");
}

TEST_F(TrackCommands, list_the_names_of_learned_corners) {
    // The learned corner carries distances but no name.
    const std::vector<names::CornerDefinition> corners{
        {.corner_number = 1, .distance_entry = 5000, .distance_apex = 5183, .distance_exit = 5300}};
    ASSERT_TRUE(database::save_learned_corners(*store->write.lock(), {{"monza"}, {}, "acc"}, corners, {}));
    // The name is found for the corner of this track, while the start and the end are the learned
    // 5000 m and 5300 m.
    EXPECT_EQ(ask("get_corner_names", R"({"track":"Monza","game":"acc"})"),
              R"([{"name":"Parabolica","start_m":5000.0,"end_m":5300.0}])");
    EXPECT_EQ(ask("get_corner_names", R"({"track":"","game":""})"), "[]");
}

}
}
