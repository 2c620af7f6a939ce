/*
 * Presses buttons on an Actions object wired to recording callbacks and checks what comes out. The
 * callbacks write lines into a shared list, a settings store in a temporary folder holds the
 * configuration, and two flags stand for the state of the overlays. A test sends an action, takes
 * the recorded lines out of the list and compares them, and looks into the store or the log where
 * the effect ends up there. As the list is emptied each time it is taken, a comparison sees only
 * what happened since the one before.
 */
#include "input/buttons/actions.h"

#include "base/log.h"
#include "settings/temporary_settings.h"

#include <gmock/gmock.h>

namespace input {
namespace {

using testing::ElementsAre;

struct ActionsTest : testing::Test, settings::TemporarySettings {
    LogCapture log;
    std::unique_ptr<settings::SettingsStore> store = start();
    std::vector<std::string> told;
    bool ready = true, hidden = false;

    // Returns an empty success, so that the callbacks which owe a result can pass it straight on.
    template <class... Value>
    Result<> note(fmt::format_string<Value...> text, Value&&... values) {
        told.push_back(fmt::format(text, std::forward<Value>(values)...));
        return {};
    }
    // Stays below the store and the flags: members are initialised in order of declaration, and
    // this one dereferences the store at once.
    const Actions actions{
        .settings = *store,
        .pages = [this](EventName event, const std::string& json) { note("{} {}", event.text, json); },
        .request_race_update = [this] { note("race update"); },
        .overlays = {.ready = [this] { return ready; },
                     .hidden = [this] { return hidden; },
                     .hide =
                         [this](bool hide) {
                             hidden = hide;
                             // The count returned here is the 3 in the "hidden (3 window(s))" log
                             // line expected further down.
                             return 3U;
                         },
                     .unlock = [this](bool held) { note("unlock {}", held); },
                     .set_positioning = [this](bool on) { return note("positioning {}", on); },
                     .set_enabled = [this](std::string_view name,
                                           bool on) { return note("{} {}", name, on); }}};

    // Sends the press and then the release, so an action that works once per tap must ignore one
    // of the two.
    std::vector<std::string> tap(Action action) {
        for (const bool held : {true, false}) actions.carry_out(ActionChanged{action, held});
        return std::exchange(told, {});
    }
};

TEST_F(ActionsTest, toggles_save_and_tell) {
    EXPECT_THAT(tap(Action::toggle_coaching),
                ElementsAre(R"(coaching-warning {"message_key":"toast.coaching_disabled"})"));
    EXPECT_THAT(tap(Action::toggle_race_engineer),
                ElementsAre(R"(coaching-warning {"message_key":"toast.race_engineer_enabled"})"));
    // Starts a second store instead of asking the live one, so the values must have been saved to
    // be found.
    const auto saved = start()->get();
    EXPECT_FALSE(saved->coaching.enabled);
    EXPECT_TRUE(saved->coaching.levels.at("6").enabled);

    // Without the level "6" the race engineer has nothing to switch: the toggle tells nothing and
    // must not create the level anew.
    ASSERT_TRUE(store->change([](settings::Config& config) { config.coaching.levels.erase("6"); }));
    EXPECT_THAT(tap(Action::toggle_race_engineer), ElementsAre());
    EXPECT_FALSE(store->get()->coaching.levels.contains("6"));
}

TEST_F(ActionsTest, a_toggle_that_cannot_be_saved_holds_all_the_same) {
    // A plain file takes the place of the settings folder, so that saving fails while the change
    // in memory and its message still go through.
    std::filesystem::remove_all(folder);
    std::ofstream(folder) << "no folder";
    EXPECT_EQ(tap(Action::toggle_coaching).size(), 1);
    EXPECT_FALSE(store->get()->coaching.enabled);
    EXPECT_TRUE(log.has("[ACTION] ToggleCoaching save failed: "));
}

TEST_F(ActionsTest, each_reaches_what_it_works) {
    ASSERT_TRUE(store->change([](settings::Config& config) { config.ui.always_display_overlays = false; }));
    EXPECT_THAT(tap(Action::push_to_talk), ElementsAre());
    EXPECT_THAT(tap(Action::request_race_update), ElementsAre("race update", "race-update-requested null"));
    // The one action here that passes on both edges, as the overlays stay unlocked just while the
    // button is held.
    EXPECT_THAT(tap(Action::position_overlays), ElementsAre("unlock true", "unlock false"));
    EXPECT_THAT(tap(Action::toggle_positioning_mode), ElementsAre("positioning true"));
    EXPECT_THAT(tap(Action::toggle_overlays),
                ElementsAre(R"(coaching-warning {"message_key":"toast.overlays_hidden"})"));
    // The flag changes behind the back of Actions. The next toggle must hide again, which works
    // only if the state is asked for through the callback each time; hence two "hidden" lines in
    // the log.
    hidden = false;  // the game came back
    tap(Action::toggle_overlays);
    EXPECT_EQ(log.count("[ACTION] ToggleOverlays -> hidden (3 window(s))"), 2);
    EXPECT_THAT(tap(Action::toggle_overlays),
                ElementsAre(R"(coaching-warning {"message_key":"toast.overlays_shown"})"));
    EXPECT_FALSE(hidden);

    // While the overlays are not ready, neither hiding nor positioning may reach them.
    ready = false;
    tap(Action::toggle_overlays);
    EXPECT_FALSE(hidden);
    EXPECT_THAT(tap(Action::toggle_positioning_mode), ElementsAre());
}

TEST_F(ActionsTest, a_hotkey_finds_its_overlay_by_either_name) {
    // The unknown name leaves no line in the list, only a log entry.
    for (const char* name : {"pit-weather", "gone"}) actions.carry_out(HotkeyPressed{name});
    EXPECT_THAT(told, ElementsAre("pit-weather true",
                                  R"(overlay-hotkey-fired {"overlay_name":"pit-weather","enabled":true})"));
    EXPECT_TRUE(log.has("[OVERLAY-HOTKEY] Unknown overlay 'gone', binding stale?"));
}

TEST_F(ActionsTest, the_hotkey_of_an_overlay_that_is_hidden_with_all_others_leaves_it_on) {
    ASSERT_TRUE(
        store->change([](settings::Config& config) { config.ui.overlays.find("fuel")->enabled = true; }));
    // The hidden pass must come first. It leaves "fuel" on, so the second pass again starts from
    // an overlay that is on and turns it off.
    for (const bool all_hidden : {true, false}) {
        hidden = all_hidden;
        actions.carry_out(HotkeyPressed{"fuel"});
        EXPECT_EQ(std::exchange(told, {}).front(), all_hidden ? "fuel true" : "fuel false");
    }
}

}
}
