/*
 * Checks how a track's middle line and width are worked out from recorded laps, and how the result
 * is stored and read back. The first tests hand synthetic laps straight to build_track_geometry.
 * The TrackViewer tests write laps into a temporary store and go through recompute_track_geometry,
 * which has to find those laps by track and game. Both use the same twenty circular laps, whose
 * radius, spread and height are known, so that the expected figures can be worked out by hand.
 */
#include "base/texts.h"
#include "database/corners/corner_lists.h"
#include "database/store.h"
#include "tracks/section_data.h"
#include "tracks/track_geometry.h"
#include "tracks/track_viewer.h"

#include <gmock/gmock.h>

#include <cmath>

using namespace tracks;
using database::DistancePosition;
using database::WorldPoint;

namespace {

// A lap on a wide circle that rises and falls, 2510 m long, with a sample every 5 m.
std::vector<DistancePosition> lap_at(float radius) {
    // The angle depends on the distance and not on the radius, so laps of different radius are
    // side by side at equal distances. At radius 400 a full circle is about 2513 m, which leaves
    // the lap some 3 m short of closing.
    std::vector<DistancePosition> lap;
    for (float d = 0; d <= 2510; d += 5)
        lap.push_back(
            {d, radius * std::cos(d / 400), 10 + 5 * std::sin(d / 400), radius * std::sin(d / 400)});
    return lap;
}

// The radii run from 398.1 to 401.9 in steps of 0.2 and are centred on 400. Their spread of 3.8 m
// is the width that the tests below expect.
std::vector<std::vector<DistancePosition>> twenty_laps() {
    std::vector<std::vector<DistancePosition>> laps;
    laps.reserve(20);
    for (int i = 0; i < 20; ++i) laps.push_back(lap_at(400 + 0.2F * (static_cast<float>(i) - 9.5F)));
    return laps;
}

TEST(TrackGeometry, needs_laps_that_belong_together) {
    // One lap has nothing to be compared with, so even a perfect one gives no geometry.
    EXPECT_FALSE(build_track_geometry({.laps = {lap_at(400)}}));
    for (const float step : {0.F, -3.F, NAN, INFINITY})
        EXPECT_FALSE(build_track_geometry({.laps = twenty_laps(), .step_m = step}));
    // The half lap has positions up to 1250 m and then one sample at 2510 without a usable x. Its
    // last distance looks like a whole lap, so it has to be judged by the positions it covers.
    auto half = lap_at(400);
    half.resize(half.size() / 2);
    half.push_back({.distance = 2510, .x = NAN});
    EXPECT_FALSE(build_track_geometry({.laps = {half, lap_at(400)}})) << "half a lap shows too little";
    // Twenty samples 5 m apart make a lap of 95 m, too short for a track although the two laps
    // agree perfectly.
    std::vector<DistancePosition> short_lap(20);
    for (int i = 0; i < 20; ++i)
        short_lap[static_cast<std::size_t>(i)].distance = 5.F * static_cast<float>(i);
    EXPECT_FALSE(build_track_geometry({.laps = {short_lap, short_lap}}));
}

TEST(TrackGeometry, goes_round_the_middle_of_the_laps) {
    const auto geometry = build_track_geometry({.track = "x", .game = "acc", .laps = twenty_laps()}).value();
    // No step is given, so the default applies: 837 steps of 3 m reach 2511, the first multiple of
    // 3 past 2510, and the station at 0 makes 838.
    ASSERT_EQ(geometry.stations.size(), 838);
    EXPECT_EQ(geometry.stations.back().s, 2511);
    EXPECT_EQ(geometry.stations.back().curvature, 0);
    // Index 300 is 900 m into the lap, well away from both ends. On a circle the curvature is one
    // over the radius, hence 1/400.
    const database::Station& station = geometry.stations[300];
    EXPECT_NEAR(std::hypot(*station.cx, *station.cz), 400, 0.2);
    EXPECT_NEAR(station.curvature, 1 / 400.0, 0.0002);
    EXPECT_EQ(station.sample_count, 20U);
    EXPECT_GT(station.confidence, 0.5F);
    EXPECT_EQ(station.elevation, station.cy);
}

TEST(TrackGeometry, a_gap_in_every_lap_is_a_hole_and_other_cars_show_the_edges) {
    auto laps = twenty_laps();
    // Samples at exactly 1000 and 1100 stay, so the hole in each lap is the open stretch between
    // them.
    for (auto& lap : laps)
        std::erase_if(lap, [](const DistancePosition& p) { return p.distance > 1000 && p.distance < 1100; });
    int pieces = 0;
    // Hands out other cars' positions piece by piece; the empty piece after the tenth call marks
    // the end, and without it the reader would have no sign to stop.
    const auto next = [&]() -> std::vector<WorldPoint> {
        if (++pieces > 10) return {};
        return {{.x = 407}, {.x = 394}, {.x = 420}, {.x = 500}, {.x = NAN}};  // on, on, too far, off, nowhere
    };
    const auto geometry = build_track_geometry({.laps = laps, .next_opponents = next}).value();
    // Index 350 is at 1050 m, in the middle of the hole. The station still exists, so the indices
    // after it do not shift, but it has no position or heading and a confidence of 0.
    EXPECT_EQ(geometry.stations[350].cx, std::nullopt);
    EXPECT_EQ(geometry.stations[350].heading, std::nullopt);
    EXPECT_EQ(geometry.stations[350].confidence, 0);
    const auto width = [](const database::Station& s) { return s.half_width_l + s.half_width_r; };
    // The cars at 407 and 394 are 13 m apart and widen the start of the lap to more than 12 m.
    // Station 100, at 300 m, had no other car near it and keeps the spread of the laps, about 3.8
    // m.
    EXPECT_GT(width(geometry.stations[0]), 12);
    EXPECT_LT(width(geometry.stations[100]), 4);
}

// Gives each test a fresh store with one session on "testring" in acc, and helpers to add laps to
// it and compute the geometry. The session is the first row of a new database, which is why
// store_lap can name it as session 1.
class TrackViewer : public testing::Test {
protected:
    // The members are built before this runs, so the samples database has already been opened when
    // the store attaches it. Without the attachment, the inserts into samples.telemetry_samples
    // would fail.
    void SetUp() override {
        ASSERT_TRUE(store.lock()->attach_samples());
        ASSERT_TRUE(
            run("INSERT INTO sessions (track_name, car_name, started_at, game) "
                "VALUES ('testring', 'a', 1, 'acc')"));
    }
    template <class... Values>
    bool run(const database::Sql& sql, const Values&... values) {
        return store.lock()->run(sql, values...).has_value();
    }
    // The lock is held to the end, and the statements go through db and not through run, which
    // takes the lock for itself. The lap time is the mark by which a test can find and delete a
    // particular lap later.
    void store_lap(const std::vector<DistancePosition>& lap, double time) {
        const auto db = store.lock();
        const auto id = db->insert(
                              "INSERT INTO laps (session_id, lap_number, lap_time, is_valid, completed_at) "
                              "VALUES (1, 1, ?1, 1, 1)",
                              time)
                            .value();
        auto insert = db->prepare(
                            "INSERT INTO samples.telemetry_samples (lap_id, timestamp, distance, speed, "
                            "world_x, world_y, world_z) VALUES (?1, 0, ?2, 100, ?3, ?4, ?5)")
                          .value();
        // One transaction takes all 503 samples of a lap. If an insert fails, the assertion leaves
        // this helper before the commit, but the calling test goes on.
        auto transaction = db->begin().value();
        for (const DistancePosition& p : lap)
            ASSERT_TRUE(insert.run(id, static_cast<std::int64_t>(p.distance), p.x, p.y, p.z));
        ASSERT_TRUE(transaction.commit());
    }
    // Passes on the guarded store itself and not a locked database; the tests call it while they
    // hold no lock.
    Result<GeometryStats> recompute(const char* track, const char* game) {
        return recompute_track_geometry(store, texts, {track, game});
    }

    // The folder has to be declared before the two databases, since they open files in it and must
    // be closed before it goes.
    StoreFolder folder;
    Guarded<database::Database> store{std::in_place,
                                      database::Database::open(folder.files, folder.program).value()};
    database::Database samples = database::Database::open_samples(folder.files, folder.program).value();
    Texts texts{1};
};

TEST_F(TrackViewer, says_what_is_missing) {
    // Too few laps is an ordinary answer with built unset and a message for the driver, whereas an
    // empty game is an error. The track name is matched in lower case.
    const auto stats = recompute("Testring", "acc").value();
    EXPECT_FALSE(stats.built);
    EXPECT_EQ(stats.track, "testring");
    EXPECT_THAT(stats.message, testing::AllOf(testing::HasSubstr("20"), testing::HasSubstr("0")));
    EXPECT_FALSE(recompute("Testring", ""));
}

TEST_F(TrackViewer, builds_stores_and_reads_back_a_geometry) {
    const auto laps = twenty_laps();
    // Nineteen laps take 100 to 101.8 s and the widest takes 120 s, a time of its own by which it
    // is deleted further down.
    for (std::size_t i = 0; i < 19; ++i) store_lap(laps[i], 100 + 0.1 * static_cast<double>(i));
    store_lap(laps[19], 120);
    const auto stats = recompute("testring", "acc").value();
    EXPECT_TRUE(stats.built);
    EXPECT_EQ(stats.lap_count, 20U);
    EXPECT_EQ(stats.track_length, 2510);
    EXPECT_EQ(stats.station_count, 838U);
    EXPECT_EQ(stats.low_confidence_stations, 0U);
    // The width is 401.9 - 398.1 = 3.8 m. The height runs from 10 - 5 to 10 + 5, a range of 10 m.
    EXPECT_NEAR(stats.mean_width, 3.80, 0.02);
    EXPECT_NEAR(stats.elevation_range, 10.00, 0.02);
    EXPECT_EQ(stats.message, "ok");
    const auto stored = database::get_track_geometry(*store.lock(), {"testring"}, "acc").value().value();
    EXPECT_EQ(stored.stations.size(), 838);
    EXPECT_EQ(stored.updated_at, store.lock()->now());

    ASSERT_TRUE(run("DELETE FROM laps WHERE lap_time = 120"));
    store_lap(lap_at(430), 120);  // a whole lap beside the track
    // There are twenty laps in the store again, but the one 30 m outside is dropped. The widest
    // radius left is 401.7, so the width becomes 401.7 - 398.1 = 3.6 m.
    const auto without = recompute("testring", "acc").value();
    EXPECT_EQ(without.lap_count, 19U);
    EXPECT_NEAR(without.mean_width, 3.60, 0.02);
}

TEST_F(TrackViewer, a_geometry_with_a_hole_reads_back) {
    const auto db = store.lock();
    ASSERT_TRUE(database::save_track_geometry(*db, {.track = "x", .game = "acc", .stations = {{.s = 1}}}));
    // Reading has three outcomes: a geometry, an empty value when none is stored for the game, and
    // an error when the stored text cannot be read. A hole that was saved properly comes back as a
    // station without a position; JSON in which the other fields are missing altogether is an
    // error.
    EXPECT_EQ(database::get_track_geometry(*db, {"x"}, "acc")->value().stations.at(0).cx, std::nullopt);
    ASSERT_TRUE(db->run("UPDATE track_geometry SET stations_json = '[{\"s\":1}]'"));
    EXPECT_FALSE(database::get_track_geometry(*db, {"x"}, "acc"));
    EXPECT_FALSE(database::get_track_geometry(*db, {"x"}, "lmu")->has_value());
}

TEST_F(TrackViewer, lists_the_corners_that_have_a_name) {
    std::vector<names::CornerDefinition> corners;
    // The corner at 3400, between Lesmo 2 and the Variante Ascari, has no public name. It is the
    // one that the plain list leaves out and that the last argument, true, brings back: 10 against
    // 11.
    for (const std::uint32_t apex :
         {936U, 969U, 2145U, 2181U, 2538U, 2872U, 3400U, 3961U, 4026U, 4127U, 5183U})
        corners.push_back({.corner_number = static_cast<std::uint8_t>(corners.size() + 1),
                           .distance_entry = apex - 10,
                           .distance_apex = apex,
                           .distance_exit = apex + 10});
    const auto db = store.lock();
    ASSERT_TRUE(database::save_learned_corners(*db, {{"monza"}, {}, "acc"}, corners, {}));
    const auto names = get_corner_names(*db, {}, {"monza", "acc"});
    ASSERT_EQ(names.size(), 10);
    EXPECT_EQ(names.front().name, "Variante del Rettifilo (Right)");
    EXPECT_EQ(names.back().name, "Parabolica");
    // Start and end are the learned entry and exit, 5183 less and plus 10, and not distances from
    // the table of names.
    EXPECT_EQ(names.back().start_m, 5173);
    EXPECT_EQ(names.back().end_m, 5193);
    EXPECT_EQ(get_corner_names(*db, {}, {"monza", "acc"}, {}, true).size(), corners.size());
    EXPECT_TRUE(get_corner_names(*db, {}, {"", ""}).empty());
}

}
