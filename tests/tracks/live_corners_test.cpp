/*
 * Checks how the built-in circuits are put into the database and how LiveTrackCorners picks the
 * corners for the track being driven. The sources are tried in an order: the driver's own learned
 * corners win over section data, and the seeded table comes last, while Assetto Corsa tracks can
 * be read from the game's own line file. The caller can tell two failures apart: no value means
 * that the database could not be read and the question should be put again, and an empty list
 * means that nothing is known about the track.
 */
#include "base/log.h"
#include "base/reports.h"
#include "database/corners/corner_lists.h"
#include "database/store.h"
#include "names/track_identity.h"
#include "tracks/ac_line_file.h"
#include "tracks/builtin_tracks.h"
#include "tracks/live_track_corners.h"

#include <gmock/gmock.h>

using namespace tracks;
using names::GameKind;
using testing::ElementsAre;
using testing::Pair;

namespace {

class BuiltinTracks : public StoreTest {
protected:
    // The text is pasted behind FROM, so it may carry a WHERE clause as well as a table name.
    int count(const char* what) {
        return db.row<int>(database::Sql::assembled(std::string("SELECT COUNT(*) FROM ") + what)).value();
    }
};

TEST_F(BuiltinTracks, a_new_store_gets_fifteen_circuits) {
    const LogCapture log;
    init_corner_data(db);
    EXPECT_TRUE(
        log.has("[CORNERS] Corner data incomplete: 0/15 tracks have corners, re-initializing all..."));
    EXPECT_TRUE(log.has("  Loaded Le Mans No Chicanes: 19 corners"));
    EXPECT_EQ(log.count("  Loaded "), 15);
    EXPECT_TRUE(log.has("[CORNERS] Initialization complete: 15/15 tracks now have corners"));
    // The number of tracks alone would not show a circuit without corners, so the rows in both
    // tables are counted and one corner is checked in detail.
    EXPECT_EQ(count("tracks"), 15);
    EXPECT_EQ(count("corners"), 206);
    EXPECT_EQ(count("corners WHERE corner_type = 'chicane'"), 6);
    EXPECT_EQ(count("corners WHERE corner_name = 'Arnage' AND distance_apex = 10163 AND direction = 'right'"),
              1);
}

TEST_F(BuiltinTracks, are_seeded_again_only_when_one_is_missing) {
    init_corner_data(db);
    const LogCapture log;
    // The ids show whether rows were left alone or written anew, which equal row counts could not
    // tell.
    const auto ids = [&] { return db.rows<int>("SELECT corner_id FROM corners ORDER BY 1").value(); };
    const auto before = ids();
    init_corner_data(db);
    EXPECT_TRUE(log.has("[CORNERS] Corner data already initialized: 15/15 tracks"));
    EXPECT_EQ(ids(), before);

    const auto tracks = db.rows<int, std::string>("SELECT track_id, name FROM tracks ORDER BY 1").value();
    ASSERT_TRUE(db.run("UPDATE tracks SET display_name = 'La Sarthe' WHERE name = 'le_mans'"));
    // One circuit without corners is enough to start the seeding again for all fifteen.
    ASSERT_TRUE(database::delete_corners_of_track(db, {"fuji"}));
    init_corner_data(db);
    EXPECT_TRUE(log.has("[CORNERS] Corner data incomplete: 14/15"));
    EXPECT_EQ(ids().size(), 206);
    // The smallest new id is above the largest old one, so the corners of all circuits were
    // replaced and not just Fuji's. The rows in tracks must survive this with their ids and with a
    // display name changed by hand, because other data may refer to them.
    EXPECT_GT(ids().front(), before.back());
    EXPECT_EQ((db.rows<int, std::string>("SELECT track_id, name FROM tracks ORDER BY 1").value()), tracks);
    EXPECT_EQ(count("tracks WHERE display_name = 'La Sarthe'"), 1);
}

// Fifteen tracks with corners are the sign that all is well: half a last one must not give it.
TEST_F(BuiltinTracks, a_run_that_fails_in_the_last_circuit_is_repaired_by_the_next) {
    // The count in the condition lets "Turn 8" of earlier circuits through and stops the one in
    // the last. RAISE(ABORT) undoes just the failing insert, so the corners of that circuit
    // written before it have to be rolled back by the seeding itself.
    ASSERT_TRUE(db.run_script(
        "CREATE TRIGGER full BEFORE INSERT ON corners WHEN NEW.corner_name = 'Turn 8' "
        "AND (SELECT COUNT(*) FROM corners) > 186 BEGIN SELECT RAISE(ABORT, 'disk full'); END"));
    const LogCapture log;
    init_corner_data(db);
    EXPECT_TRUE(log.has("[CORNERS] Failed to initialize corner data: disk full"));
    // 206 less the 11 corners of the last circuit: the fourteen finished ones stay and the broken
    // one leaves nothing. The next run therefore counts 14 circuits and starts again.
    EXPECT_EQ(count("corners"), 195);
    ASSERT_TRUE(db.run_script("DROP TRIGGER full"));
    init_corner_data(db);
    EXPECT_EQ(count("corners"), 206);
}

TEST(BuiltinTrackData, keeps_its_bounds) {
    for (const BuiltinTrack& track : builtin_tracks()) {
        // The names are keys for lookups and must already be in the form without accents, or a
        // folded name would not find them.
        EXPECT_EQ(names::fold_name_accents(track.name), track.name);
        std::uint32_t last_entry = 0;
        for (std::size_t i = 0; i < track.corners.size(); ++i) {
            const names::CornerDefinition& c = track.corners[i];
            const auto at = track.name + ' ' + c.corner_name;
            EXPECT_EQ(c.corner_number, i + 1) << at;
            EXPECT_TRUE(c.distance_entry < c.distance_apex && c.distance_apex < c.distance_exit) << at;
            EXPECT_LE(static_cast<float>(c.distance_exit), track.length) << at;
            EXPECT_LE(c.typical_apex_speed, c.typical_entry_speed) << at;
            // A brake point of 0 means none. The subtraction is unsigned, so a brake point behind
            // the entry wraps to a huge number and fails the same check as one more than 250 m
            // ahead.
            EXPECT_TRUE(c.typical_brake_point == 0 || c.distance_entry - c.typical_brake_point <= 250) << at;
            // Le Mans is exempt from rising entries; for the other circuits they must rise
            // strictly, beginning above 0.
            if (track.name != "le_mans") {
                EXPECT_GT(c.distance_entry, last_entry) << at;
            }
            last_entry = c.distance_entry;
        }
    }
}

// Sets up a LiveTrackCorners on a temporary store, the built-in section data and a home folder
// that is empty at first. Its member corners is declared last because it is built from the three
// before it. The store is not seeded, so a test that needs the table calls init_corner_data
// itself.
class LiveCornersTest : public testing::Test {
protected:
    // Passes both the name as the game gives it and the key it resolves to, as the two serve
    // different lookups and messages.
    std::optional<LiveCorners> choose(GameKind game, const std::string& name) {
        return corners.choose({.game = game, .name = name, .key = names::resolve_track_alias(name).key});
    }
    database::Database& db() { return *store.lock(); }

    StoreFolder folder;
    Guarded<database::Database> store{std::in_place,
                                      database::Database::open(folder.files, folder.program).value()};
    SectionData sections = built_in_section_data();
    LiveTrackCorners corners{{.sections = sections, .database = store, .home = folder.path}};
};

TEST_F(LiveCornersTest, come_from_the_driver_s_laps_before_all_else) {
    const auto built_in = choose(GameKind::ACC, "Monza").value();
    EXPECT_EQ(built_in.corners.size(), 11);
    EXPECT_FALSE(built_in.learned);
    // The table has not been seeded in this test and the sections are set, so the eleven corners
    // come from the section data.
    ASSERT_NE(built_in.sections, nullptr);

    // The change is made behind the back of corners and must show in the next choose. Corner
    // numbers begin at 1, so number 2 is at index 1.
    ASSERT_TRUE(database::set_corner_direction_override(db(), {"monza"}, 2, names::CornerDirection::left));
    EXPECT_EQ(choose(GameKind::ACC, "Monza")->corners[1].direction, names::CornerDirection::left);

    // A single learned corner replaces all eleven and is not mixed with them. It is saved without
    // a name and gets "Parabolica" from its distance when it is chosen.
    const std::vector<names::CornerDefinition> one{{.corner_number = 1, .distance_apex = 5183}};
    ASSERT_TRUE(database::save_learned_corners(db(), {{"monza"}, {}, "acc"}, one, 5793));
    const auto learned = choose(GameKind::ACC, "Monza").value();
    EXPECT_TRUE(learned.learned);
    ASSERT_EQ(learned.corners.size(), 1);
    EXPECT_EQ(learned.corners[0].corner_name, "Parabolica");
}

TEST_F(LiveCornersTest, come_from_the_built_in_table_last) {
    init_corner_data(db());
    EXPECT_EQ(choose(GameKind::LMU, "Circuit de la Sarthe")->corners.size(), 24);
    EXPECT_EQ(choose(GameKind::LMU, "Fuji Speedway")->corners.size(), 12);
}

TEST_F(LiveCornersTest, of_assetto_corsa_come_from_its_ai_line) {
    // The path is the usual Steam one below the home folder, which the fixture points at its
    // temporary folder, so the search for the game runs as it would for a driver.
    install_ac_track(folder.path / ".steam/steam/steamapps/common/assettocorsa/content/tracks/two_bends");
    const LogCapture log;
    const auto found = choose(GameKind::AC, "two_bends").value();
    EXPECT_EQ(found.corners.size(), 2);
    EXPECT_TRUE(log.has("[AC_SPLINE] Loaded 2 corners for Two Bends (two_bends) from fast_lane.ai"));
    // This has to come before the lookup of "elsewhere", so that it speaks for the successful one
    // alone.
    EXPECT_EQ(log.count("WARN"), 0);
    EXPECT_TRUE(choose(GameKind::AC, "elsewhere")->corners.empty());
    EXPECT_TRUE(log.has("[AC_SPLINE] No fast_lane.ai for track 'elsewhere' layout none"));
}

TEST_F(LiveCornersTest, are_asked_for_again_while_the_database_fails) {
    init_corner_data(db());
    const LogCapture log;
    // Renaming the table makes the queries fail while the data stays intact, so the same lookup
    // can succeed once the name is put back.
    ASSERT_TRUE(db().run_script("ALTER TABLE corners RENAME TO away"));
    EXPECT_FALSE(choose(GameKind::LMU, "Fuji Speedway"));
    EXPECT_FALSE(choose(GameKind::LMU, "Fuji Speedway"));
    // Both calls fail, but the reason is logged once, so that repeated questions do not flood the
    // log. The failure itself must not be remembered, or the last lookup would still be empty.
    EXPECT_EQ(log.count("Corner lookup for 'fuji' could not read the database (no such table"), 1);
    ASSERT_TRUE(db().run_script("ALTER TABLE away RENAME TO corners"));
    EXPECT_TRUE(choose(GameKind::LMU, "Fuji Speedway"));
}

TEST_F(LiveCornersTest, a_track_without_any_is_reported_once) {
    std::vector<Report> reports;
    set_report_listener([&](const Report& report) { reports.push_back(report); });
    const LogCapture log;
    for (int i = 0; i < 2; ++i) EXPECT_TRUE(choose(GameKind::AMS2, "Cascavel")->corners.empty());
    // The listener holds a reference to the local reports, so it has to be removed before the test
    // ends. It is done ahead of the assertion below, which could leave the test early.
    set_report_listener({});
    EXPECT_EQ(log.count("overlays will not work"), 2);
    ASSERT_EQ(reports.size(), 1U);
    EXPECT_EQ(reports[0].message, "No corner data for track 'Cascavel' (db: 'cascavel')");
    EXPECT_THAT(reports[0].tags, ElementsAre(Pair("track_display", "Cascavel"),
                                             Pair("track_db_name", "cascavel"), Pair("game", "ams2")));
}

}
