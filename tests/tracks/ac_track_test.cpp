/*
 * Checks how a track is read from an Assetto Corsa install, first the bytes of a line file and
 * then the whole folder. The AiLine tests build files in memory with line_file and damage them
 * with put. The AcTrackFolder tests write an install to disk, read it back and look at the corners
 * and at the log, for which a LogCapture has to exist before the read.
 */
#include "base/log.h"
#include "new_folder.h"
#include "tracks/ac_line_file.h"
#include "tracks/ac_track_folder.h"

#include <gtest/gtest.h>

#include <array>

using namespace tracks;
using Path = std::filesystem::path;

namespace {

// Three points make 20 + 92 * 3 = 296 bytes. The NAN is a speed, which a good file may hold; in a
// position it is refused.
TEST(AiLine, refuses_damaged_files) {
    const std::string good = line_file({{0, 0, 1}, {10, 0, 1}, {20, 0, NAN}});
    ASSERT_EQ(good.size(), 296);
    ASSERT_TRUE(read_ai_line(good));
    // Patches a copy, so the cases do not affect one another. put checks no bounds: offset and
    // value must lie within the 296 bytes.
    const auto with = [&](std::size_t at, auto value) {
        std::string file = good;
        put(file, at, value);
        return file;
    };
    // The second count lies at 16 + 20 * 3 = 76. The count 0x7FFFFFFF asks for some 198 billion
    // bytes, so the size must be reckoned in more than 32 bits to be found too large.
    const std::pair<std::string, const char*> cases[] = {
        {"", "fast_lane.ai truncated (0 bytes)"},
        {with(0, std::int32_t{6}), "fast_lane.ai version 6 not supported"},
        {with(4, std::int32_t{2}), "fast_lane.ai point count 2"},
        {with(4, std::int32_t{-5}), "fast_lane.ai point count -5"},
        {with(4, std::int32_t{0x7FFFFFFF}), "fast_lane.ai truncated (296 bytes)"},
        {with(76, std::int32_t{4}), "fast_lane.ai extra count 4 != 3"},
        {with(16, NAN), "fast_lane.ai holds non-finite positions"},
        {good.substr(0, 295), "fast_lane.ai truncated (295 bytes)"},
    };
    for (const auto& [file, error] : cases) {
        const auto line = read_ai_line(file);
        // Stops here, because error() may not be asked of a result that holds a line.
        ASSERT_FALSE(line) << error;
        EXPECT_EQ(line.error().text, error);
    }
}

TEST(AiLine, is_closed_when_its_ends_are_near_and_takes_in_what_lies_beside_it) {
    // The gap between last and first point decides: 49 m closes the line, 50 m leaves it open.
    EXPECT_TRUE(read_ai_line(line_file({{0, 0, 1}, {100, 0, 1}, {0, 49, 1}}))->closed);
    const AiLine open = read_ai_line(line_file({{0, 0, 1}, {100, 0, 1}, {0, 50, 1}})).value();
    EXPECT_FALSE(open.closed);
    // A point 15 m to the side still belongs to the line, and its place is the 30 m along it; at
    // 15.1 m it has none.
    EXPECT_NEAR(project_onto_ai_line(open, 30, -15).value(), 30, 0.001);
    EXPECT_EQ(project_onto_ai_line(open, 30, -15.1F), std::nullopt);
}

// All steps have length zero, so there is no direction to work out a bend from.
TEST(AiLine, a_line_that_stands_still_has_no_corners) {
    const std::vector<LinePoint> still(20'000, {5, 5, 1});
    EXPECT_TRUE(corners_of_ai_line(*read_ai_line(line_file(still)), RunDirection::unknown).empty());
}

class AcTrackFolder : public testing::Test {
protected:
    AcTrackFolder() { install = new_folder("ac"); }
    ~AcTrackFolder() override { std::filesystem::remove_all(install); }
    // The first root does not exist, so each read also shows that a missing install is passed over
    // for the next.
    std::optional<AcTrack> read(std::string_view track, std::optional<std::string_view> layout = {}) {
        return read_ac_track(std::array{Path("/nowhere"), install}, track, layout);
    }
    Path install;
};

TEST_F(AcTrackFolder, gives_the_bends_of_the_line_and_the_pit_lane) {
    install_ac_track(install / "content/tracks/Two_Bends");
    const LogCapture log;
    // The folder is found despite its capitals, and a layout that is no plain name falls back to
    // the track's own files without a warning.
    const auto track = read("two_bends", "../../x").value();
    EXPECT_TRUE(log.has("[AC_SPLINE] pit lane entry=50.0 exit=350.0 length=300.0 m"));
    EXPECT_EQ(log.count("WARN"), 0);
    EXPECT_EQ(track.display_name, "Two Bends");
    ASSERT_EQ(track.corners.size(), 2);
    // Brake point, entry and exit in metres. Points lie 3 m apart, so the last one before the bend
    // at 401 m is 399, and braking starts 100 m earlier. The chords are slightly shorter than the
    // arc, so the point at 957 m comes out just below and is cut to 956.
    const std::array<std::array<std::uint32_t, 3>, 2> places{{{299, 399, 557}, {856, 956, 1112}}};
    for (std::size_t i = 0; i < 2; ++i) {
        const names::CornerDefinition& corner = track.corners[i];
        EXPECT_EQ(corner.corner_number, i + 1);
        EXPECT_EQ(corner.typical_brake_point, places[i][0]);
        EXPECT_EQ(corner.distance_entry, places[i][1]);
        EXPECT_EQ(corner.distance_exit, places[i][2]);
        EXPECT_EQ(corner.direction, names::CornerDirection::right);
        EXPECT_TRUE(corner.direction_trusted);
        EXPECT_EQ(corner.corner_type, names::CornerType::slow);
        // Speeds turn from m/s to km/h: 18 * 3.6 = 64.8 in the bend and 60 * 3.6 = 216 on the
        // straight.
        EXPECT_NEAR(corner.typical_apex_speed, 64.8, 0.01);
        EXPECT_NEAR(corner.peak_speed.value(), 216, 0.01);
        EXPECT_EQ(corner.gear_at_apex, 2);
    }
}

TEST_F(AcTrackFolder, doubts_a_direction_that_the_line_denies) {
    const Path folder = install / "content/tracks/x";
    install_ac_track(folder);
    // The layout brings its own description but no line, so the track's line is used with it.
    write_file(folder / "ui/short/ui_track.json", R"({"run":" Anticlockwise "})");
    const LogCapture log;
    EXPECT_FALSE(read("x", "short")->corners[0].direction_trusted);
    EXPECT_TRUE(log.has("ui_track.json says clockwise=false but the line integrates to clockwise=true"));
    write_file(folder / "ui/ui_track.json", R"({"run":5})");
    EXPECT_FALSE(read("x")->corners[0].direction_trusted);
    EXPECT_TRUE(log.has("ui_track.json unreadable: invalid type"));
    // The run inside tags must not count: it would give an invalid type, where the second run at
    // the top gives the duplicate.
    write_file(folder / "ui/ui_track.json", R"({"run":"clockwise","tags":{"run":1},"run":"clockwise"})");
    EXPECT_FALSE(read("x")->corners[0].direction_trusted);
    EXPECT_TRUE(log.has("ui_track.json unreadable: duplicate field `run`"));
}

TEST_F(AcTrackFolder, is_looked_for_by_plain_names_only) {
    install_ac_track(install / "content/tracks/x");
    for (const char* name : {"", ".", "..", "x/", "..\\x", "y"}) EXPECT_FALSE(read(name)) << name;
    // A layout's own damaged line is not replaced by the track's good one. Five bytes are enough
    // to read a version, so that is what the error names.
    write_file(install / "content/tracks/x/gp/ai/fast_lane.ai", "short");
    const LogCapture log;
    EXPECT_FALSE(read("x", "gp"));
    EXPECT_TRUE(log.has("fast_lane.ai: fast_lane.ai version"));
}

}
