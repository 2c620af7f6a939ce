/*
 * Checks how corner lists are stored and learned, and what happens to a driver's history when a
 * new list replaces an old one. Saving a learned list is the central step: it matches old corners
 * to new ones by distance, renumbers tips, passes, mistakes and focus outcomes, and can move
 * earlier laps to a layout of their own if the track was rebuilt. History therefore has to be in
 * the database before the new list is saved. The clock is moved between lists because rows from
 * before the first list are treated differently.
 */
#include "database/corners/corner_lists.h"

#include "database/coaching/goals.h"
#include "database/coaching/tip_trends.h"
#include "database/corners/relearn_corners.h"
#include "database/driving/personal_bests.h"
#include "database/driving/sessions_and_laps.h"
#include "database/store.h"

#include <gmock/gmock.h>

#include <cmath>

using namespace database;
using testing::ElementsAre;
using testing::Pair;

namespace {

// Has no layout. Rows written under "spa" belong to it as well, since track names are folded
// before they are compared.
const LearnedList spa{.track = {"Spa-Francorchamps"}, .game = "acc"};

// Numbers the corners from 1 in the order given, each reaching 40 m to both sides. Apexes must be
// at least 40, since the distances are unsigned and would wrap around below that.
std::vector<names::CornerDefinition> with_apexes(std::initializer_list<std::uint32_t> apexes) {
    std::vector<names::CornerDefinition> corners;
    for (const std::uint32_t apex : apexes)
        corners.push_back({.corner_number = static_cast<std::uint8_t>(corners.size() + 1),
                           .distance_entry = apex - 40,
                           .distance_apex = apex,
                           .distance_exit = apex + 40});
    return corners;
}

class CornerLists : public StoreTest {
protected:
    std::int64_t add_session(const char* track, const char* game) {
        return db
            .insert("INSERT INTO sessions (track_name, car_name, started_at, game) VALUES (?1, 'a', 1, ?2)",
                    track, game)
            .value();
    }
    // Without a layout the column stays null, which is how laps on an unnamed layout are stored.
    std::int64_t add_lap(std::int64_t session, const std::optional<std::string>& layout = {}) {
        return db
            .insert("INSERT INTO laps (session_id, lap_number, track_layout) VALUES (?1, 1, ?2)", session,
                    layout)
            .value();
    }
};

TEST_F(CornerLists, the_corners_of_a_circuit_keep_their_track_and_get_new_rows) {
    const NewTrack track{.name = {"spa"}, .display_name = "Spa", .length = 7004};
    const auto id = get_or_create_track_id(db, track).value();
    // Another spelling finds the same track, and the display name given first is not overwritten.
    EXPECT_EQ(get_or_create_track_id(db, {.name = {"Spa-Francorchamps"}, .display_name = "Other"}).value(),
              id);
    EXPECT_EQ(db.row<std::string>("SELECT display_name FROM tracks").value(), "Spa");

    names::CornerDefinition corner{.track_id = id,
                                   .corner_number = 2,
                                   .corner_name = "Raidillon",
                                   .distance_entry = 1000,
                                   .distance_apex = 1100,
                                   .distance_exit = 1200,
                                   .corner_type = names::CornerType::chicane,
                                   .direction = names::CornerDirection::left};
    const auto first = upsert_corner(db, corner).value();
    // The same corner saved again gets a new row id, but takes the place of the old row: only two
    // corners are listed further down.
    EXPECT_NE(upsert_corner(db, corner).value(), first);
    // Number 1 is saved after number 2, so the list has to be sorted by number and not by row.
    corner.corner_number = 1;
    ASSERT_TRUE(upsert_corner(db, corner));
    // Written past the API to see how odd text is read: 'hairpin' comes back as medium, and 'LEFT'
    // as left despite the capitals.
    ASSERT_TRUE(
        db.run("UPDATE corners SET corner_type = 'hairpin', direction = 'LEFT' WHERE corner_number = 1"));

    const auto corners = get_corners_for_track(db, {"Circuit de Spa-Francorchamps"}).value();
    ASSERT_EQ(corners.size(), 2);
    EXPECT_EQ(corners[0].corner_type, names::CornerType::medium);
    EXPECT_EQ(corners[0].direction, names::CornerDirection::left);
    EXPECT_EQ(corners[1].corner_type, names::CornerType::chicane);
    EXPECT_EQ(corners[1].corner_name, "Raidillon");
    EXPECT_EQ(count_tracks_with_corners(db).value(), 1);
    EXPECT_TRUE(get_corners_for_track(db, {"monza"})->empty());

    // A negative distance does not fit the unsigned field. The whole read fails instead of
    // returning a shortened list.
    ASSERT_TRUE(db.run("UPDATE corners SET distance_apex = -1"));
    EXPECT_FALSE(get_corners_for_track(db, {"spa"}));
}

TEST_F(CornerLists, a_learned_list_belongs_to_one_simulator_and_layout) {
    ASSERT_TRUE(save_learned_corners(db, spa, with_apexes({100, 500}), 7000));
    const auto corners = get_learned_corners(db, spa).value();
    ASSERT_EQ(corners.size(), 2);
    EXPECT_EQ(corners[0].corner_name, "Turn 1");
    // The brake point lies 100 m before the entry but not below 0. Entry 60 gives 0, entry 460
    // gives 360.
    EXPECT_EQ(corners[0].typical_brake_point, 0U);
    EXPECT_EQ(corners[1].typical_brake_point, 360U);
    EXPECT_EQ(corners[1].entry_tolerance, 30U);
    EXPECT_EQ(learned_corners_lap_length(db, spa).value(), 7000.F);

    for (const LearnedList& other :
         {LearnedList{spa.track, "short", "acc"}, LearnedList{spa.track, {}, "lmu"}}) {
        EXPECT_TRUE(get_learned_corners(db, other)->empty());
        EXPECT_EQ(learned_corners_learned_at(db, other).value(), std::nullopt);
    }
    // A length that is not a positive number is stored as none, and also replaces the 7000 saved
    // before.
    for (const float no_length : {0.F, -1.F, NAN}) {
        ASSERT_TRUE(save_learned_corners(db, spa, with_apexes({100}), no_length));
        EXPECT_EQ(learned_corners_lap_length(db, spa).value(), std::nullopt);
    }
    // A list without a game is refused with an error, even when it has no corners.
    EXPECT_EQ(save_learned_corners(db, {spa.track, {}, ""}, {}, {}).error().text,
              "CVX-6154: learned corners need the sim that learned them");
}

TEST_F(CornerLists, a_track_remembers_when_it_was_first_learned) {
    const auto first_learned = [&](const char* game) {
        return db.first_row<std::int64_t>(
            "SELECT first_learned_at FROM learned_corner_epochs WHERE game = ?1", game);
    };
    const std::int64_t start = db.now();
    ASSERT_TRUE(save_learned_corners(db, spa, with_apexes({100}), {}));
    clock.advance(std::chrono::hours(1));
    ASSERT_TRUE(save_learned_corners(db, spa, with_apexes({200}), {}));
    // The second save moves the time of learning by an hour, but not the time of first learning.
    EXPECT_EQ(first_learned("acc").value(), start);
    EXPECT_EQ(learned_corners_learned_at(db, spa).value(), start + 3600);

    // A row that names no game or layout. A list first saved for lmu on gp takes over its 77
    // instead of the current time.
    ASSERT_TRUE(
        db.run("INSERT INTO learned_corner_epochs (track_name, first_learned_at) VALUES ('spa', 77)"));
    ASSERT_TRUE(save_learned_corners(db, {spa.track, "gp", "lmu"}, with_apexes({100}), {}));
    EXPECT_EQ(first_learned("lmu").value(), 77);
}

TEST_F(CornerLists, the_last_five_laps_are_kept) {
    // Recorded for another game, to show at the end that each list has its own window.
    ASSERT_TRUE(record_learned_corner_lap(db, {spa.track, {}, "lmu"}, 1, {7}));
    std::vector<Apexes> window;
    for (std::uint32_t lap = 1; lap <= 6; ++lap)
        window = record_learned_corner_lap(db, spa, lap, {lap, lap * 100}).value();
    // Newest first, and lap 1 has dropped out as the sixth.
    EXPECT_THAT(window,
                ElementsAre(Apexes{6, 600}, Apexes{5, 500}, Apexes{4, 400}, Apexes{3, 300}, Apexes{2, 200}));
    // Parts that are empty or not a number are skipped, and a leading plus is accepted. Once lap 7
    // is recorded, this lap stands at index 1.
    ASSERT_TRUE(db.run("UPDATE learned_corner_laps SET apexes = '120,abc,+480,,900' WHERE lap_id = 6"));
    EXPECT_THAT(record_learned_corner_lap(db, spa, 7, {})->at(1), ElementsAre(120, 480, 900));
    // The six laps in acc have not pushed out the one recorded for lmu, and a lap without apexes
    // still counts as a lap.
    EXPECT_EQ(record_learned_corner_lap(db, {spa.track, {}, "lmu"}, 2, {})->size(), 2);
}

TEST_F(CornerLists, the_last_word_about_a_direction_counts) {
    ASSERT_TRUE(set_corner_direction_override(db, {"spa"}, 3, names::CornerDirection::left));
    ASSERT_TRUE(set_corner_direction_override(db, {"spa"}, 3, names::CornerDirection::right));
    ASSERT_TRUE(set_corner_direction_override(db, {"spa"}, 4, names::CornerDirection::left));
    // 'straight' is no direction and 256 does not fit an eight-bit corner number, so both rows are
    // passed over. 'LEFT' is read in spite of its case.
    ASSERT_TRUE(
        db.run("INSERT INTO corner_direction_overrides VALUES ('spa', 5, 'straight', 1), "
               "('spa', 256, 'left', 1), ('spa', 6, 'LEFT', 1)"));
    EXPECT_THAT(get_corner_direction_overrides(db, {"spa"}).value(),
                ElementsAre(Pair(3, names::CornerDirection::right), Pair(4, names::CornerDirection::left),
                            Pair(6, names::CornerDirection::left)));
}

// A game's update puts a chicane on the straight: the old times stand for ever, and for another track.
class RebuiltTrack : public CornerLists {
protected:
    using Corners = std::initializer_list<std::uint32_t>;

    // Three laps, after which the corners are learned
    void drive(const char* game, double lap_time, Corners apexes, float lap_length) {
        // A day apart, so that each batch of laps has a date of its own.
        clock.advance(std::chrono::hours(24));
        const names::CarName car{"a"};
        const std::int64_t session =
            create_session(db, {.track = spa.track, .car = car, .game = game}).value();
        const LearnedList list{.track = spa.track, .game = game};
        // Each lap is half a second slower than the one before, so the time passed in becomes the
        // best of the batch.
        for (int lap = 2; lap < 5; ++lap, lap_time += 0.5) {
            const std::int64_t id =
                db.insert(
                      "INSERT INTO laps (session_id, lap_number, lap_time, is_valid) VALUES (?1, ?2, ?3, 1)",
                      session, lap, lap_time)
                    .value();
            ASSERT_TRUE(update_personal_best(
                db, {.track = spa.track, .car = car, .lap_id = id, .lap_time = lap_time, .game = game}));
            ASSERT_TRUE(record_learned_corner_lap(db, list, id, apexes));
        }
        // Written without a layout, which the saving of a later list has to fill in if the track
        // turns out to be rebuilt.
        ASSERT_TRUE(
            db.run("INSERT INTO coaching_session_loss_contexts (session_id, car, track) VALUES (?1, 'a', ?2)",
                   session, spa.track.folded()));
        // Has to come last: this is where the new list is compared with the old one, and laps,
        // bests and goals can only move if they are already stored.
        ASSERT_TRUE(save_learned_corners(db, list, with_apexes(apexes), lap_length));
    }
    // Ordered by row id, so a best that is split off into a new row comes last.
    std::vector<std::tuple<double, std::string>> bests() {
        return db
            .rows<double, std::string>(
                "SELECT best_lap_time, IFNULL(track_layout, '') FROM personal_bests ORDER BY pb_id")
            .value();
    }
};

TEST_F(RebuiltTrack, leaves_what_was_driven_before_to_a_layout_of_its_own) {
    drive("lmu", 138, {400, 1100, 5000}, 7000);
    ASSERT_TRUE(set_user_goal(db, spa.track, {"a"}, 137, "", "lmu"));
    // Shifts of 10 m in corners and length are ordinary scatter. The track stays the same, and
    // 137.8 improves on 138.
    drive("lmu", 137.8, {410, 1090, 5000}, 7010);
    drive("iracing", 139, {400, 1100, 5000}, 7000);
    EXPECT_THAT(bests(), ElementsAre(std::tuple(137.8, ""), std::tuple(139, "")));

    // A new corner at 2500, and the last corner and the lap length both move by 90 m: the track
    // has really become longer there, so it counts as rebuilt.
    drive("lmu", 148, {400, 1100, 2500, 5090}, 7090);
    const auto before = db.row<std::string>("SELECT track_layout FROM laps WHERE lap_id = 1").value();
    EXPECT_THAT(before, testing::HasSubstr(" – ")) << "the days on which he drove it";
    // 148 is slower than 137.8 and still becomes the best on the unnamed layout, because the old
    // time has moved to its own. The time in iracing is left alone, since only lmu learned a new
    // list.
    EXPECT_THAT(bests(), ElementsAre(std::tuple(148, ""), std::tuple(139, ""), std::tuple(137.8, before)));
    EXPECT_EQ(get_learned_corners(db, {spa.track, {}, "lmu"})->size(), 4U);
    EXPECT_EQ(get_learned_corners(db, {spa.track, before, "lmu"})->size(), 3U);
    // The goal was set for the track as it was, so it goes with the old layout.
    EXPECT_EQ(get_user_goals(db, spa.track, {}, before, "lmu")->size(), 1U);
    EXPECT_THAT(db.rows<std::string>("SELECT IFNULL(layout, '') FROM coaching_session_loss_contexts").value(),
                ElementsAre(before, before, "", ""));
    EXPECT_THAT(
        db.rows<std::string>("SELECT DISTINCT IFNULL(track_layout, '') FROM laps ORDER BY lap_id").value(),
        ElementsAre(before, ""));
}

TEST_F(RebuiltTrack, is_none_that_the_game_only_measures_otherwise) {
    drive("forza", 138, {400, 1100, 5000}, 7000);
    // The new corner at 2500 is only one not noticed before, since the corner at 5000 has not
    // moved.
    drive("forza", 139, {400, 1100, 2500, 5000}, 7060);
    // Everything is 1.1 times as long as before, from 400 to 440 up to 7060 to 7766. That is
    // another measure, not another track.
    drive("forza", 139, {440, 1210, 2750, 5500}, 7766);
    drive("acc", 138, {400, 1100, 5000}, 7000);
    // Both at once: the old corners shrink by the same factor as the length, 5793 / 7000 or about
    // 0.828, so 5000 becomes 4138, and one corner is new.
    drive("acc", 139, {331, 910, 2700, 4138}, 5793);
    EXPECT_THAT(bests(), ElementsAre(std::tuple(138, ""), std::tuple(138, "")));
}

TEST(CornerRenumbering, follows_a_corner_only_where_it_is_certain) {
    // 100 goes to 120 and 900 to 950. Nothing new lies near 500. Both 1400 and 1450 are close to
    // 1430, and as it cannot be told which of them it is, neither gets a number.
    const auto numbers = build_corner_renumbering(with_apexes({100, 500, 900, 1400, 1450}),
                                                  with_apexes({120, 950, 1430, 2000, 2080}));
    EXPECT_THAT(numbers.numbers, ElementsAre(Pair(1, 1), Pair(2, std::nullopt), Pair(3, 2),
                                             Pair(4, std::nullopt), Pair(5, std::nullopt)));
    struct Case {
        int number;
        std::optional<double> distance;
        std::optional<std::uint8_t> becomes;
    };
    // The distance is used only for numbers the old list lacks. 1050 is just 100 m from the apex
    // at 950 and still counts, 1050.5 does not. 2040 lies midway between 2000 and 2080 and is left
    // undecided, as is a distance that is absent or not a number.
    const Case cases[] = {
        {1, 950, 1},  // the old list knows it
        {9, 1050, 2}, {9, 1050.5, {}}, {9, 2040, {}}, {9, {}, {}}, {9, NAN, {}}, {0, -5, {}},
    };
    for (const Case& c : cases)
        EXPECT_EQ(match_corner_by_distance(numbers, c.number, c.distance), c.becomes) << c.number;
}

TEST(CornerRenumbering, knows_the_corners_of_a_chicane_again) {
    // Corners only 36 m apart are still matched one to one, because each has a clear nearest
    // partner. 3489 goes to 3492, 3 m away, and not to the new corner at 3429, so the numbers
    // behind it move up by one.
    const auto numbers = build_corner_renumbering(with_apexes({1918, 2019, 3489, 3534, 3570}),
                                                  with_apexes({1936, 2023, 3429, 3492, 3534, 3570}));
    EXPECT_THAT(numbers.numbers, ElementsAre(Pair(1, 1), Pair(2, 2), Pair(3, 4), Pair(4, 5), Pair(5, 6)));
}

TEST_F(CornerLists, what_was_said_of_a_corner_follows_it) {
    const std::int64_t session = add_session("spa", "acc");
    add_lap(session);
    ASSERT_TRUE(save_learned_corners(db, spa, with_apexes({100, 500, 900}), {}));
    // Lets the tips fall after the first list, so that their numbers are known to refer to it.
    clock.advance(std::chrono::hours(1));
    const auto say = [&](const std::string& corner) {
        ASSERT_TRUE(
            db.run("INSERT INTO coaching_tips (session_id, category, coaching_level, priority, text, "
                   "corner_label, fingerprint, enqueue_time, created_at) "
                   "VALUES (?1, 'loop_action:L1:' || ?2, 1, 1, ?2 || ': no coasting. 2 of 12', ?2, 0, 0, ?3)",
                   session, corner, db.now()));
    };
    // A number written in two languages, one corner that will be gone, and a proper name that
    // merely ends in a number.
    for (const char* corner : {"Turn 1", "Kurve 2", "Turn 3", "Rivazza 2"}) say(corner);
    // 500 becomes 510 and thereby number 3, while 900 has no partner. The word before the number
    // stays as it was, and so does the "2 of 12" in the text. The tip for the lost corner keeps
    // its text but loses the corner in its category and label.
    ASSERT_TRUE(save_learned_corners(db, spa, with_apexes({100, 300, 510}), {}));
    EXPECT_THAT(
        (db.rows<std::string, std::string, std::string>(
               "SELECT category, text, IFNULL(corner_label, '-') FROM coaching_tips ORDER BY tip_id")
             .value()),
        ElementsAre(std::tuple("loop_action:L1:Turn 1", "Turn 1: no coasting. 2 of 12", "Turn 1"),
                    std::tuple("loop_action:L1:Kurve 3", "Kurve 3: no coasting. 2 of 12", "Kurve 3"),
                    std::tuple("loop_action:L1", "Turn 3: no coasting. 2 of 12", "-"),
                    std::tuple("loop_action:L1:Rivazza 2", "Rivazza 2: no coasting. 2 of 12", "Rivazza 2")));
    const auto trends =
        get_coaching_tip_trends(db, {"spa"}, {"a"}, 9, "acc", [](std::string_view) { return 1; }).value();
    EXPECT_EQ(trends.size(), 3U) << "a corner that is gone shows no progress";
}

TEST_F(CornerLists, history_follows_its_corner_onto_a_new_list) {
    const std::int64_t session = add_session("spa", "acc"), lap = add_lap(session);
    ASSERT_TRUE(save_learned_corners(db, spa, with_apexes({100, 500, 900}), {}));
    clock.advance(std::chrono::hours(1));
    // Stores one pass through a corner with its number, apex distance and time, the three things
    // that decide how it is renumbered.
    const auto add_pass = [&](int number, std::optional<double> apex, std::int64_t at) {
        return db
            .insert(
                "INSERT INTO corner_performance (track_name, car_name, corner_number, corner_name, lap_id, "
                "apex_distance, created_at, section_hash, game) "
                "VALUES ('spa', 'a', ?1, 'x', ?2, ?3, ?4, 'h', 'acc')",
                number, lap, apex, at)
            .value();
    };
    add_pass(1, 100, 5);  // from before the first list: numbered by something else
    add_pass(3, 900, db.now());
    add_pass(2, 500, db.now());
    // The old list has no corner 7, so only the apex helps: 930 is 20 m from the new corner at
    // 950.
    add_pass(7, 930, db.now());
    ASSERT_TRUE(
        db.run("INSERT INTO mistakes (session_id, lap_id, corner_number, mistake_type, severity, "
               "timestamp, created_at) VALUES (?1, ?2, 3, 'lockup', 1, 1, ?3)",
               session, lap, db.now()));
    // Segment 2 loses its corner and segment 1 keeps it. The row for monza must not be touched by
    // a list for spa.
    ASSERT_TRUE(
        db.run("INSERT INTO coaching_focus_outcomes (session_id, track, segment) VALUES (?1, 'spa', 2), "
               "(?1, 'spa', 1), (?1, 'monza', 1)",
               session));

    const LogCapture logged;
    ASSERT_TRUE(save_learned_corners(db, spa, with_apexes({120, 950}), {}));
    // Corner 3 and the unknown 7 both become 2 and lose their stored name. The pass through the
    // lost corner keeps number and name and is marked as removed instead, which tells it apart
    // from passes through the new corner 2.
    EXPECT_THAT(
        (db.rows<int, bool, bool>("SELECT corner_number, corner_removed_at IS NOT NULL, corner_name IS "
                                  "NULL FROM corner_performance ORDER BY id")
             .value()),
        ElementsAre(std::tuple(1, false, false), std::tuple(2, false, true), std::tuple(2, true, false),
                    std::tuple(2, false, true)));
    EXPECT_EQ(db.row<int>("SELECT corner_number FROM mistakes").value(), 2);
    EXPECT_THAT(
        (db.rows<int, bool>("SELECT segment, corner_removed_at IS NOT NULL FROM coaching_focus_outcomes "
                            "ORDER BY focus_id")
             .value()),
        ElementsAre(std::tuple(2, true), std::tuple(1, false), std::tuple(1, false)));
    // The three are the passes numbered 3 and 7 and the mistake at corner 3.
    EXPECT_TRUE(
        logged.has("[CORNERS] 'spa': 3 history rows renumbered onto the new list (3 to 2 corners), 1 kept"));

    ASSERT_TRUE(save_learned_corners(db, spa, with_apexes({120, 950}), {}));
    EXPECT_EQ(logged.count("[CORNERS] 'spa'"), 2) << "the same corners again";

    // Brings back a corner near 500. The removed pass still has its apex of 500, 10 m from the new
    // 510, so it becomes number 2 again and loses its mark, while the passes at 950 move from 2 to
    // 3.
    ASSERT_TRUE(save_learned_corners(db, spa, with_apexes({120, 510, 950}), {}));
    EXPECT_THAT(
        (db.rows<int, bool>("SELECT corner_number, corner_removed_at IS NOT NULL FROM corner_performance "
                            "ORDER BY id")
             .value()),
        ElementsAre(std::tuple(1, false), std::tuple(3, false), std::tuple(2, false), std::tuple(3, false)))
        << "the corner that was gone is back, and so are its passes";
}

}
