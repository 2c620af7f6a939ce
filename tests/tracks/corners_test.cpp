/*
 * Checks how learned corners get their names, how a corner label is put into the driver's
 * language, and which corner counts as current at a position on the lap. The naming tests build
 * corners from bare apex distances, let assign_corner_names write into that same vector, and
 * compare the names in lap order. Several tests name one vector twice, so a later call has to
 * replace what an earlier one wrote. The label and position tests run tables of cases that hold
 * input and expected result side by side.
 */
#include "base/log.h"
#include "base/texts.h"
#include "tracks/corner_names.h"
#include "tracks/corner_position.h"
#include "tracks/section_data.h"

#include <gmock/gmock.h>

using namespace tracks;
using settings::CornerNaming;
using testing::ElementsAre;

namespace {

// Numbers the corners from 1 in the order given and puts entry and exit 30 m to either side of the
// apex, so 936 becomes 906 to 966. The distances are unsigned: an apex below 30 would wrap round
// to a huge entry.
std::vector<names::CornerDefinition> learned(std::initializer_list<std::uint32_t> apexes) {
    std::vector<names::CornerDefinition> corners;
    for (const std::uint32_t apex : apexes)
        corners.push_back({.corner_number = static_cast<std::uint8_t>(corners.size() + 1),
                           .distance_entry = apex - 30,
                           .distance_apex = apex,
                           .distance_exit = apex + 30});
    return corners;
}

std::vector<std::string> names_of(const std::vector<names::CornerDefinition>& corners) {
    std::vector<std::string> names;
    names.reserve(corners.size());
    for (const auto& corner : corners) names.push_back(corner.corner_name);
    return names;
}

TEST(CornerNames, monza_gets_the_names_that_everybody_uses) {
    const LogCapture log;
    auto corners = learned({936, 969, 2145, 2181, 2538, 2872, 3961, 4026, 4127, 5183});
    assign_corner_names({.game_id = "acc", .track_key = "monza"}, corners);
    EXPECT_THAT(names_of(corners),
                ElementsAre("Variante del Rettifilo (Right)", "Variante del Rettifilo (Left)",
                            "Variante della Roggia (Left)", "Variante della Roggia (Right)", "Lesmo 1",
                            "Lesmo 2", "Variante Ascari (Left)", "Variante Ascari (Right)",
                            "Variante Ascari (Exit)", "Parabolica"));
    // The three Variantes have 2, 2 and 3 parts, which makes seven; Lesmo 1, Lesmo 2 and
    // Parabolica must not be typed as chicanes.
    EXPECT_EQ(std::ranges::count(corners, names::CornerType::chicane, &names::CornerDefinition::corner_type),
              7);
    EXPECT_TRUE(log.has("[CORNER_NAMES] monza: named 10 of 10 learned corners from 10 public names"));

    // The vector still holds the names from the first call, so "Lesmo 1" has to give way to the
    // plain number here.
    assign_corner_names({.game_id = "lmu", .track_key = "monza"}, corners);
    EXPECT_EQ(corners[4].corner_name, "Turn 5");
}

TEST(CornerNames, sections_name_the_corner_that_lies_nearest) {
    TrackSections sections{.length = 1000};
    sections.sections = {{.name = "turn  7", .in = 0.10F, .out = 0.12F, .cuttable = true},
                         {.name = "Hairpin", .in = 0.50F, .out = 0.52F},
                         {.name = "Hairpin", .in = 0.60F, .out = 0.62F},
                         {.name = "Last", .in = 0.0F, .out = 0.008F}};
    auto corners = learned({110, 500, 515, 612, 985, 1100});
    assign_corner_names({.game_id = "ams2", .track_key = "x", .sections = &sections}, corners);
    // With 1000 m to the lap, the corner at 110 lies in the middle of "turn  7": it takes the
    // cuttable flag, but that name is a mere number and its own number wins. Two sections are
    // called Hairpin, with middles at 510 and 610; the name is given once, to 612, which is 2 m
    // off, and not to 515, which is 5 m off. The corner at 985 reaches "Last", which begins at 0,
    // across the finish line.
    EXPECT_THAT(names_of(corners), ElementsAre("Turn 1", "Turn 2", "Turn 3", "Hairpin", "Last", "Turn 6"));
    EXPECT_EQ(corners[0].cuttable, true);
    EXPECT_EQ(corners[1].cuttable, std::nullopt);

    // A measured lap length takes the place of the sections' own 1000 m. On 2000 m, 985 is 0.4925
    // of the lap and so close to the first Hairpin, while 1100 is 0.55 and falls between the two.
    assign_corner_names(
        {.game_id = "ams2", .track_key = "x", .sections = &sections, .measured_lap_length = 2000}, corners);
    EXPECT_EQ(corners[5].corner_name, "Turn 6") << "0.55 of this lap";
    EXPECT_EQ(corners[4].corner_name, "Hairpin");
}

// What was "Arnage" on the first lap must not become "Turn 3" on the second.
TEST(CornerNames, of_the_built_in_circuits_stay_when_the_places_are_learned) {
    auto corners = learned({713, 842, 10'166, 13'262, 13'415, 13'438});
    // Names the same corners anew on each call, so the expectations below also show that no name
    // from the previous call is left behind.
    const auto named = [&](std::string_view game, float lap_length) {
        assign_corner_names({.game_id = game, .track_key = "le_mans", .measured_lap_length = lap_length},
                            corners);
        return names_of(corners);
    };
    // The learned apexes need not equal the table's: Arnage stands there at 10163 and was learned
    // at 10166. A corner without a name in the table, such as the fourth, keeps its number.
    EXPECT_THAT(named("lmu", 13'620), ElementsAre("Dunlop Curve", "Dunlop Chicane L", "Arnage", "Turn 4",
                                                  "Ford Chicane L", "Ford Chicane R"));
    const auto numbers = ElementsAre("Turn 1", "Turn 2", "Turn 3", "Turn 4", "Turn 5", "Turn 6");
    EXPECT_THAT(named("lmu", 13'200), numbers) << "another layout";
    EXPECT_THAT(named("ac", 13'620), numbers) << "its laps may begin elsewhere";

    corners = learned({2662});
    assign_corner_names({.game_id = "lmu", .track_key = "bahrain"}, corners);
    EXPECT_THAT(names_of(corners), ElementsAre("Turn 1")) << "and not the table's Turn 9";
}

TEST(CornerNames, keep_the_order_of_the_lap) {
    auto corners = learned({2450, 2520, 2660, 6775, 6815});  // 30 to 40 m later than the table's
    const SectionData data = built_in_section_data();
    // Going by the learned and table distances, the table has the second part of the Bus Stop at
    // 6775 to 6785, so the learned first part at 6775 is almost on top of it. Matching each corner
    // to its nearest place would shift the names by one; the order of the lap prevents that.
    assign_corner_names({.game_id = "acc", .track_key = "spa", .sections = &data.tracks.at("spa")}, corners);
    EXPECT_THAT(names_of(corners),
                ElementsAre("Les Combes Right", "Les Combes Left", "Malmedy", "Bus Stop 1", "Bus Stop 2"));

    const std::array references{0.995F, 0.003F}, detected{0.002F, 0.01F};  // over the line
    EXPECT_THAT(match_by_lap_fraction(references, detected, 0.02F), ElementsAre(0U, 1U));
}

TEST(CornerLabels, follow_the_driver_s_choice) {
    // The texts hold a pattern for numbered turns and a word for "exit", and nothing else, so the
    // other words in the labels below have no translation to fall back on.
    const Texts texts(1, {{"en-us", {{"corner.turn_n", {"corner {n}"}}, {"corner.part.exit", {"way out"}}}}});
    struct Case {
        const char* label;
        std::uint8_t number;
        const char *names, *numbers, *both;
    };
    // A label for joined corners, such as "T13+14", stays as it is under each of the three
    // choices, with blanks at its ends cut off. "Turn 3" is a plain number when the corner is
    // number 3, but counts as a name when it is number 4. "Exit" is translated where it follows a
    // name, even with a digit after it, and not where it is the whole label.
    const Case cases[] = {
        {"T13+14", 2, "T13+14", "T13+14", "T13+14"},
        {" T1+T2 ", 2, "T1+T2", "T1+T2", "T1+T2"},
        {"Parabolica", 11, "Parabolica", "corner 11", "corner 11, Parabolica"},
        {"Turn 3", 3, "corner 3", "corner 3", "corner 3"},
        {"Turn 3", 4, "Turn 3", "corner 4", "corner 4, Turn 3"},
        {"t 3", 3, "t 3", "corner 3", "corner 3"},
        {"T5+", 5, "T5+", "corner 5", "corner 5, T5+"},
        {"", 5, "corner 5", "corner 5", "corner 5"},
        {"Raidillon Exit", 4, "Raidillon way out", "corner 4", "corner 4, Raidillon way out"},
        {"Ascari (Exit)", 10, "Ascari (way out)", "corner 10", "corner 10, Ascari (way out)"},
        {"Fagnes Exit 1", 8, "Fagnes way out 1", "corner 8", "corner 8, Fagnes way out 1"},
        {"Exit", 4, "Exit", "corner 4", "corner 4, Exit"},
        {"Final Corner", 4, "Final Corner", "corner 4", "corner 4, Final Corner"},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(localize_corner_label(texts, c.label, c.number, CornerNaming::names), c.names);
        EXPECT_EQ(localize_corner_label(texts, c.label, c.number, CornerNaming::numbers), c.numbers);
        EXPECT_EQ(localize_corner_label(texts, c.label, c.number, CornerNaming::both), c.both);
    }
}

TEST(CornerLabels, are_not_half_english_elsewhere) {
    Texts texts(1);
    texts.set_language("de");
    // A side after a proper name is translated and the name stays. Labels made of ordinary English
    // words, such as "Final Corner", give way to the translated number. Only the first pair spells
    // out its type; the braces after it are built as that same type.
    for (const auto& [label, words] : {std::pair("Fagnes Right 1", "Fagnes rechts 1"),
                                       {"Ford Chicane L", "Ford Chicane links"},
                                       {"Andretti Hairpin", "Andretti Hairpin"},
                                       {"Hairpin Entry", "Kurve 7"},
                                       {"Final Corner", "Kurve 7"}})
        EXPECT_EQ(localize_corner_label(texts, label, 7, CornerNaming::names), words);
}

TEST(ActiveCorner, is_the_one_being_braked_for_or_taken) {
    // A brake point of 0 means that none is known, and the corner then begins at its entry less
    // the tolerance of 30 m.
    const auto corner = [](std::uint8_t number, std::uint32_t entry, std::uint32_t apex, std::uint32_t exit,
                           std::uint32_t brake = 0) {
        return names::CornerDefinition{.corner_number = number,
                                       .distance_entry = entry,
                                       .distance_apex = apex,
                                       .distance_exit = exit,
                                       .typical_brake_point = brake,
                                       .entry_tolerance = 30};
    };
    struct Case {
        std::vector<names::CornerDefinition> corners;
        float position;
        int number;
    };
    // Number 0 stands for no corner. A corner from 100 to 140 is active from 70 to 170, both ends
    // included, and a brake point at 60 moves the start forward to 60. Where two overlap, the
    // earlier on the lap holds until its exit, whatever their order in the list: here the change
    // from 1 to 2 comes at 90.
    const Case cases[] = {
        {{}, 100, 0},
        {{corner(1, 100, 120, 140)}, 69.9F, 0},
        {{corner(1, 100, 120, 140)}, 70, 1},
        {{corner(1, 100, 120, 140)}, 170, 1},
        {{corner(1, 100, 120, 140)}, 170.1F, 0},
        {{corner(1, 100, 120, 140, 60)}, 60, 1},
        {{corner(2, 100, 120, 140), corner(1, 50, 80, 90)}, 89, 1},  // the second begins at the first's exit
        {{corner(2, 100, 120, 140), corner(1, 50, 80, 90)}, 91, 2},
        {{corner(1, 1000, 1010, 1020, 900), corner(2, 1050, 1060, 1070, 900)}, 950, 1},
    };
    for (const Case& c : cases) {
        const names::CornerDefinition* active = active_corner_at(c.corners, c.position);
        EXPECT_EQ(active ? active->corner_number : 0, c.number) << c.position;
    }
    // A limit belongs to the band above it, as 50 and 210 show. NaN ends up in the top band.
    for (const auto& [speed, band] : {std::pair{49.9F, 1}, {50.F, 2}, {209.9F, 5}, {210.F, 6}, {NAN, 6}})
        EXPECT_EQ(speed_band(speed), band);
}

// Corners learned from laps have their brake point 100 m before the entry.
TEST(ActiveCorner, keeps_its_name_to_its_exit_though_the_next_is_braked_for) {
    const std::vector<names::CornerDefinition> corners{{.corner_number = 5,
                                                        .distance_entry = 2300,
                                                        .distance_apex = 2360,
                                                        .distance_exit = 2400,
                                                        .typical_brake_point = 2200,
                                                        .entry_tolerance = 30},
                                                       {.corner_number = 6,
                                                        .distance_entry = 2420,
                                                        .distance_apex = 2470,
                                                        .distance_exit = 2520,
                                                        .typical_brake_point = 2320,
                                                        .entry_tolerance = 30}};
    // Corner 6 is braked for from 2320 on, yet corner 5 keeps the name up to and including its
    // exit at 2400. After that corner 6 takes over, although 2410 is still within the 30 m
    // tolerance of corner 5. The name then lasts past the exit at 2520, but not as far as 2600.
    for (const auto& [position, number] : {std::pair{2250.F, 5},
                                           {2310.F, 5},
                                           {2360.F, 5},
                                           {2400.F, 5},
                                           {2410.F, 6},
                                           {2470.F, 6},
                                           {2540.F, 6}}) {
        const names::CornerDefinition* corner = corner_to_name_at(corners, position);
        ASSERT_TRUE(corner);
        EXPECT_EQ(corner->corner_number, number) << position;
    }
    // The positions above prove something only as long as active_corner_at already answers 6 at
    // 2360, where corner_to_name_at still answers 5.
    EXPECT_EQ(active_corner_at(corners, 2360)->corner_number, 6) << "the case is no longer the one meant";
    EXPECT_EQ(corner_to_name_at(corners, 2600), nullptr);
}

}
