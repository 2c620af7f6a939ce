/*
 * Asks the commands about sessions, games and best laps against a real store in a temporary
 * folder. The tests write their rows through the database functions and then read them back as the
 * JSON that a page would get. Here ask runs a command directly, without a Runner, so the answer is
 * there when it returns.
 */
#include "base/texts.h"
#include "commands/all.h"
#include "database/driving/personal_bests.h"
#include "database/driving/sessions_and_laps.h"
#include "database/open_at_start.h"
#include "database/store.h"
#include "driving/live_rows.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

namespace commands {
namespace {

class SessionCommands : public testing::Test {
protected:
    SessionCommands() {
        add_sessions(commands);
        add_laps(commands);
    }
    std::string ask(std::string_view command, const std::string& arguments = "{}") {
        // The result of find is used unchecked, so a command has to be registered in the
        // constructor before it can be asked.
        return commands.find(command)
            ->run({.window = "main", .arguments = arguments}, Modules(*store, live))
            .json;
    }

    // The folder comes before the store, which is opened in it and has to be closed before it
    // goes.
    StoreFolder folder;
    std::unique_ptr<database::Store> store = database::open_at_start({.folder = folder.path,
                                                                      .selected_game = "acc",
                                                                      .program = folder.program,
                                                                      .program_started = folder.clock.now()})
                                                 .value();
    driving::LiveRows live;
    Commands commands;
};

TEST_F(SessionCommands, list_what_was_driven) {
    EXPECT_EQ(ask("get_user_games"), "[]");
    ASSERT_TRUE(create_session(*store->write.lock(), {{"spa"}, {"BMW M4 GT3 #7"}, 10, "lmu"}));
    EXPECT_EQ(ask("get_user_games"), R"(["lmu"])");
    // By default a session without tips is left out; includeWithoutTips brings it in, but still
    // only for the games in the list.
    EXPECT_EQ(ask("get_sessions_with_tips"), "[]") << "the coach said nothing";
    EXPECT_EQ(ask("get_sessions_with_tips", R"({"games":["acc"],"includeWithoutTips":true})"), "[]");
    EXPECT_THAT(ask("get_sessions_with_tips", R"({"games":["lmu"],"includeWithoutTips":true})"),
                StartsWith(R"([{"session_id":1,"track_name":"spa","car_name":"BMW M4 GT3",)"));
    EXPECT_EQ(ask("get_session_lap_options", R"({"sessionId":1})"), "[]");
    EXPECT_EQ(ask("delete_session", R"({"sessionId":1})"), "null");
    EXPECT_EQ(ask("get_user_games"), "[]");
    EXPECT_THAT(*live.deleted_sessions.lock(), ElementsAre(1)) << "the loop may be writing to it";
}

TEST_F(SessionCommands, tell_the_best_lap_in_the_game_that_the_page_is_about) {
    {
        // The block gives the write lock back before the commands are asked.
        const auto db = store->write.lock();
        for (const auto& [lap, time, game, is_wet] :
             {std::tuple(1, 138, "acc", false), {2, 126, "lmu", false}, {3, 141, "lmu", true}})
            ASSERT_TRUE(update_personal_best(*db, {.track = {"spa"},
                                                   .car = {"BMW M4 GT3"},
                                                   .lap_id = lap,
                                                   .lap_time = static_cast<double>(time),
                                                   .is_wet = is_wet,
                                                   .game = game}));
    }
    // The closing brace is missing on purpose, so that each call can add its own fields.
    const std::string combo = R"({"trackName":"spa","carName":"BMW M4 GT3")";
    for (const auto* command : {"get_combo_pb", "get_personal_best"}) {
        // Without a game the store's selected one, acc, decides. That gives lap 1 with 138 s,
        // although lmu has a faster lap.
        EXPECT_THAT(ask(command, combo + "}"), HasSubstr(R"("lap_id":1,)")) << "the chosen game";
        EXPECT_THAT(ask(command, combo + R"(,"game":"lmu"})"), HasSubstr(R"("lap_id":2,)"));
        // Wet laps have a best of their own: 141 s is found here although the dry best is 126 s.
        EXPECT_THAT(ask(command, combo + R"(,"game":"lmu","wet":true})"), HasSubstr(R"("lap_id":3,)"));
    }
}

TEST(PageTexts, are_english_where_a_language_lacks_them) {
    const auto english = ui_texts_for_locale("en-us");
    // Without this, two empty lists would pass as equal below.
    EXPECT_GT(english.size(), 20);
    EXPECT_EQ(ui_texts_for_locale("../en-us"), english);
}

}
}
