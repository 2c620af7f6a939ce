/*
 * Checks how section data is read, how the right track is found in it, and how a section becomes a
 * corner. Reading joins two things: a mapping from each game's track names to document names, and
 * the documents themselves. The lookup goes through that mapping and returns a pointer into the
 * data, or null when no track fits. The built-in data is put through the same lookup, and its
 * sections are checked to be in lap order, since corners are made from them.
 */
#include "base/log.h"
#include "base/record/json.h"
#include "tracks/section_corners.h"
#include "tracks/section_lookup.h"

#include <gtest/gtest.h>

using namespace tracks;
using names::GameKind;

namespace {

TrackSections named(const char* name) { return {.display_name = name, .length = 5000}; }

// The track that the sections belong to; "" for none.
std::string found(const TrackSections* sections) { return sections ? sections->display_name : ""; }

TEST(SectionData, a_document_that_does_not_parse_is_left_out_alone) {
    const LogCapture log;
    const std::string good = to_json(named("Good"));
    const SectionData data =
        read_section_data(R"({"acc":{"good":"good"},"lmu":{}})",
                          {{"good", good}, {"half", R"({"source":"x"})"}, {"worse", "{"}});
    EXPECT_EQ(data.tracks.size(), 1);
    EXPECT_TRUE(log.has("[CREWCHIEF] Failed to parse half: missing field"));
    EXPECT_TRUE(log.has("[CREWCHIEF] 0 track mappings for lmu"));
    EXPECT_TRUE(log.has("[CREWCHIEF] Loaded section data for 1 tracks across 2 games"));

    // Without a mapping no track can be looked up, so a failure here leaves the data empty and is
    // logged, but does not throw.
    EXPECT_TRUE(read_section_data(fail("gone"), {}).names.empty());
    EXPECT_TRUE(log.has("[CREWCHIEF] Failed to load track name mapping: gone"));
    EXPECT_TRUE(log.has("[CREWCHIEF] No CrewChief track data available"));
}

TEST(SectionData, needs_every_speed_but_no_flag) {
    // The text stops right after the key "Generic", and each case below supplies the speeds and
    // the closing braces. A flag that is null reads as unknown, which is not the same as false.
    const std::string section =
        R"({"name":"A","in":0.1,"out":0.2,"type":"corner","cuttable":null,"speeds":{"Generic":)";
    const auto read = from_json<RawSection>(
        section + R"({"brakeAt":0.1,"peakSpeed":200,"entrySpeed":100,"apexSpeed":80,"sectionTime":5}}})");
    ASSERT_TRUE(read);
    EXPECT_EQ(read->cuttable, std::nullopt);
    // Leaving out the brake point and two speeds makes the whole section unreadable; they are not
    // filled in with 0.
    EXPECT_FALSE(from_json<RawSection>(section + R"({"apexSpeed":80,"sectionTime":5}}})"));
}

TEST(SectionLookup, finds_a_track_by_key_then_by_name_then_by_words) {
    SectionData data;
    for (const char* name : {"Monza", "Spa", "Spa short", "Brands"}) data.tracks[name] = named(name);
    // Keys for ac are a track and a layout with a colon between, and nothing after the colon means
    // no particular layout. The key "gone" leads to a document that does not exist and must give
    // null, not a crash.
    data.names["ac"] = {{"ks_Monza:GP", "Monza"}, {"spa:", "Spa"}, {"ks_brands_hatch:indy", "Brands"}};
    data.names["lmu"] = {{"spa", "Spa"},
                         {"spa short", "Spa short"},
                         {"gone", "no such document"},
                         {"hatch of brands", "Brands"},
                         {"monza:", "Monza"}};
    struct Case {
        GameKind game;
        const char *track, *layout, *sections;
    };
    // Blanks, case and the prefix ks_ do not matter for a key. Once the mapping has a track with a
    // layout, another layout of it gives nothing, because its corners may lie elsewhere. "Spa
    // Short 2024" matches both "spa" and "spa short", and the longer one has to win. F1 has no
    // mapping here at all.
    const Case cases[] = {
        {GameKind::AC, " monza ", "gp", "Monza"},
        {GameKind::AC, "ks_monza", "junior", ""},  // the table knows the layouts of this one
        {GameKind::AC, "ks_brands_hatch", "gp", ""},
        {GameKind::AC, "rss_spa_2023", "", "Spa"},
        {GameKind::LMU, "Monza", nullptr, "Monza"},
        {GameKind::LMU, "Circuit de Spa-Francorchamps", nullptr, "Spa"},
        {GameKind::LMU, "Spa Short 2024", nullptr, "Spa short"},
        {GameKind::LMU, "Brands Hatch", nullptr, "Brands"},  // two words in common
        {GameKind::LMU, "Gone", nullptr, ""},
        {GameKind::LMU, "  ", nullptr, ""},
        {GameKind::F1, "Monza", nullptr, ""},
    };
    for (const Case& c : cases) {
        // A layout that is absent and one that is empty are kept apart: nullptr becomes nullopt,
        // and "" is passed on as a name.
        const auto layout = c.layout ? std::optional<std::string_view>(c.layout) : std::nullopt;
        EXPECT_EQ(found(lookup_track_sections(data, c.game, c.track, layout)), c.sections) << c.track;
    }
}

// A word in common must not give one circuit the corners of another.
TEST(SectionLookup, the_built_in_names_mean_no_other_track) {
    const SectionData data = built_in_section_data();
    EXPECT_EQ(data.tracks.size(), 9);
    struct Case {
        GameKind game;
        const char *track, *short_name;
    };
    // An empty short name means that no track may be found. The LMU names share words such as
    // "Autodromo" and "Circuit", which must not be enough for a match. A reversed track gets
    // nothing even though its forward version is known, since the places would come in the
    // opposite order.
    const Case cases[] = {
        {GameKind::ACC, "Laguna_Seca", "Laguna Seca"},
        {GameKind::ACC, "red_bull_ring", "Red Bull Ring"},
        {GameKind::ACC, "nurburgring", ""},
        {GameKind::ACC, "nurburgring_24h", ""},
        {GameKind::ACC, "Hungaroring", ""},
        {GameKind::ACC, "Paul_Ricard", ""},
        {GameKind::ACC, "Silverstone", "Silverstone"},
        {GameKind::F1, "Silverstone Short", ""},
        {GameKind::F1, "Catalunya", ""},
        {GameKind::F1, "Austria", "Red Bull Ring"},
        {GameKind::F1, "Austria (Reverse)", ""},
        {GameKind::F1, "Zandvoort (Reverse)", ""},
        {GameKind::LMU, "Circuit de la Sarthe", ""},
        {GameKind::LMU, "Autodromo Jose Carlos Pace", ""},
        {GameKind::LMU, "Autodromo Enzo e Dino Ferrari", "Imola"},
        {GameKind::LMU, "Autodromo Nazionale Monza", "Monza"},
        {GameKind::LMU, "Monza Curva Grande Circuit", ""},  // without the first chicane
        {GameKind::LMU, "Circuit de Barcelona-Catalunya", ""},
    };
    for (const Case& c : cases) {
        const TrackSections* sections = lookup_track_sections(data, c.game, c.track, {});
        EXPECT_EQ(sections ? sections->display_name_short : "", c.short_name) << c.track;
    }
}

TEST(SectionCorners, come_from_the_figures_or_from_what_is_usual) {
    const RawSection plain{.name = "T1", .in = 0.1F, .out = 0.2F};
    // The index counts from 0 and the corner number from 1. On 5000 m, 0.1 and 0.2 give 500 and
    // 1000, and the apex is put halfway, at 750. With no speeds to go by, the brake point falls 25
    // m before the entry, and type and gear take middling values.
    const names::CornerDefinition corner = corner_definition_from_section(plain, 2, 5000);
    EXPECT_EQ(corner.corner_number, 3);
    EXPECT_EQ(corner.distance_entry, 500U);
    EXPECT_EQ(corner.distance_apex, 750U);
    EXPECT_EQ(corner.distance_exit, 1000U);
    EXPECT_EQ(corner.typical_brake_point, 475U);
    EXPECT_EQ(corner.corner_type, names::CornerType::medium);
    EXPECT_EQ(corner.gear_at_apex, 3);

    RawSection ascari{.name = "Variante Ascari", .in = 0.5F, .out = 0.6F, .cuttable = true};
    // Figures for two car classes are present and GT3 is the one used: 140 and not 150.
    ascari.speeds = {{"GTE", {.apex_speed = 150}}, {"GT3", {.apex_speed = 140, .section_time = 4}}};
    const names::CornerDefinition chicane = corner_definition_from_section(ascari, 0, 5000);
    EXPECT_EQ(chicane.corner_type, names::CornerType::chicane);
    EXPECT_EQ(chicane.typical_apex_speed, 140);
    EXPECT_EQ(chicane.section_time_s, 4);
    EXPECT_EQ(chicane.section_name, "Variante Ascari");
    EXPECT_EQ(chicane.cuttable, true);
}

// These lists become the corners of a track that the driver has never driven.
TEST(SectionCorners, the_built_in_sections_follow_the_lap) {
    // Each section may begin where the last one ended but not before, and must brake no later than
    // it begins. The speeds for "Generic" are read with at, which throws if a section lacks them.
    // The last check keeps a section from running past the finish line.
    for (const auto& [name, track] : built_in_section_data().tracks) {
        float end = 0;
        for (const RawSection& section : track.sections) {
            EXPECT_GE(section.in, end) << name << ' ' << section.name;
            EXPECT_LT(section.in, section.out) << name << ' ' << section.name;
            EXPECT_LE(section.speeds.at("Generic").brake_at, section.in) << name << ' ' << section.name;
            end = section.out;
        }
        EXPECT_LE(end, 1) << name;
    }
}

}
