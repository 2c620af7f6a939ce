/*
 * Checks how a track's name, with or without a layout, leads to a key, a name to show and the
 * length of a lap. One group of tests covers tracks that are known, another those that are not,
 * which keep their name and get a default length marked as unknown. The last ones hold four ways
 * of writing a name apart, because each serves keys of its own and they do not agree with each
 * other.
 */
#include "names/track_identity.h"
#include "names/track_keys.h"

#include <gtest/gtest.h>

using namespace names;

namespace {

TEST(TrackIdentity, finds_the_circuit_behind_a_name) {
    struct Case {
        const char *name, *layout, *key;
        float length;
    };
    // A variant can be told in two ways, with different keys. "COTA National Circuit" has it in
    // the name and gets the key cota_national, while "Circuit of the Americas" with the layout
    // "National" stays cota. Both are 3644 m long. So a length needs the layout as well as the
    // key: vallelunga alone is 4085 m, with "Club" it is 1746 m.
    const Case cases[] = {
        {"Catalunya", nullptr, "barcelona", 4655},
        {"Austria", nullptr, "red_bull_ring", 4318},
        {"Texas", nullptr, "cota", 5513},
        {"Austria (Reverse)", nullptr, "red_bull_ring_reverse", 4318},
        {"Silverstone (Reverse)", nullptr, "silverstone_reverse", 5891},
        {"Zandvoort (Reverse)", nullptr, "zandvoort_reverse", 4259},
        {"Sebring School Circuit", nullptr, "sebring_school", 3049},
        {"Bahrain Paddock Circuit", nullptr, "bahrain_paddock", 3785},
        {"Lusail Short Circuit", nullptr, "lusail_short", 3655},
        {"Lusail International Circuit", nullptr, "lusail", 5419},
        {"COTA National Circuit", nullptr, "cota_national", 3644},
        {"Silverstone International Circuit", nullptr, "silverstone_international", 2939},
        {"Silverstone National Circuit", nullptr, "silverstone_national", 2607},
        {"Paul Ricard - 3A", nullptr, "paul_ricard_3a", 3735},
        {"Circuit de la Sarthe Mulsanne", nullptr, "le_mans_no_chicanes", 13650},
        {"Monza Curva Grande Circuit", nullptr, "monza_curva_grande", 5793},
        {"Baku (Azerbaijan)", nullptr, "baku", 6003},
        {"Nürburgring", nullptr, "nurburgring", 5137},
        {"Nurburgring", "24h", "nurburgring_24h", 25378},
        {"Nordschleife", "Tourist", "nurburgring_24h", 19150},
        {"ks_nordschleife_1971", nullptr, "nurburgring_24h", 22835},
        {"Nordschleife", nullptr, "nurburgring_24h", 20832},
        {"Vallelunga", "Club", "vallelunga", 1746},
        {"Vallelunga", "Classic", "vallelunga", 3222},
        {"Vallelunga", nullptr, "vallelunga", 4085},
        {"Le Mans Classic", nullptr, "le_mans_no_chicanes", 13650},
        {"Le Mans Bugatti", nullptr, "le_mans_bugatti", 4180},
        {"Circuit Ricardo Tormo", nullptr, "valencia", 4005},
        {"Circuit Paul Ricard", nullptr, "paul_ricard", 5842},
        {"Autódromo José Carlos Pace", nullptr, "interlagos", 4309},
        {"Bahrain International Circuit", "Outer", "bahrain", 3543},
        {"Brands Hatch", "Indy", "brands_hatch", 1929},
        {"Circuit of the Americas", "National", "cota", 3644},
        {"Suzuka", "East", "suzuka", 2243},
        {"Red Bull Ring", "National", "red_bull_ring", 2336},
        {"Bahrain Outer", nullptr, "bahrain_outer", 3543},
        {"Mugello", "GP", "mugello", 5245},
    };
    for (const Case& c : cases) {
        // A null pointer stands for no layout at all, which is not the same as a layout without
        // text.
        const auto layout = c.layout ? std::optional<std::string_view>(c.layout) : std::nullopt;
        const auto track = resolve_track_alias(c.name, layout);
        EXPECT_EQ(track.key, c.key) << c.name;
        EXPECT_EQ(track.known_length(), c.length) << c.name;
        // Names without a layout share this key at different lengths, 20832 m for "Nordschleife"
        // and 22835 m for the one of 1971. The key has lost that difference and gives 25378 m for
        // all, as the check below the loop shows, so going back from key to length cannot work
        // here.
        if (!layout && track.key == "nurburgring_24h") continue;  // the name alone has told the variant
        EXPECT_EQ(lap_length_of_key(track.key, layout), c.length) << c.name;
    }
    EXPECT_EQ(lap_length_of_key("nurburgring_24h", {}), 25378) << "as its name says";
    EXPECT_EQ(lap_length_of_key("le_mans", {}), 13626);
    EXPECT_EQ(lap_length_of_key("abu_dhabi", {}), 5281);
    EXPECT_EQ(lap_length_of_key("my backyard", {}), std::nullopt);
}

TEST(TrackIdentity, an_unknown_track_keeps_its_name_and_has_no_length) {
    struct Case {
        const char *name, *layout, *key, *display_name;
    };
    // The key is hardly touched: it gets small letters but keeps its blank in front, while the
    // name to show is trimmed and gets capitals and blanks. A circuit that is known becomes
    // unknown with a layout that is not, like "Mugello" with "Short". Bytes that are no valid
    // UTF-8 pass through unchanged.
    const Case cases[] = {
        {"Baku", "", "baku", "Baku"},
        {" Monaco", "", " monaco", "Monaco"},
        {"Losail International Circuit", "", "losail international circuit", "Losail International Circuit"},
        {"Mugello", "Short", "mugello", "Mugello"},
        {"my_custom-track", "", "my_custom-track", "My Custom Track"},
        {"ölberg ring", "", "ölberg ring", "Ölberg Ring"},
        {"", "", "", ""},
        {"\xFF\xFE", "", "\xFF\xFE", "\xFF\xFE"},
    };
    for (const Case& c : cases) {
        const auto track = resolve_track_alias(c.name, c.layout);
        EXPECT_FALSE(track.is_known) << c.name;
        EXPECT_EQ(track.key, c.key);
        EXPECT_EQ(track.display_name, c.display_name);
        // There is a number to calculate with in any case. Whoever must not trust it asks
        // known_length, which tells the default from a measured 5000 m.
        EXPECT_EQ(track.length_m, 5000);
        EXPECT_EQ(track.known_length(), std::nullopt);
    }
}

// Stored rows depend on each of these.
TEST(TrackKeys, are_four_different_things) {
    struct Case {
        const char *name, *live, *folded, *canonical, *section;
    };
    // The first row has four different results for one name. Note the prefix: fold_name_accents
    // takes "ks_" away only where it is written with an underscore, and canonical_track_key keeps
    // it in both rows. Making two of these functions one would change keys, and rows stored under
    // the old ones would no longer be found.
    const Case cases[] = {
        {"Nürburgring GP", "nurburgring", "nurburgring_gp", "nürburgring", "nürburgring gp"},
        {"Circuit of the Americas", "cota", "cota", "cota", "circuit of the americas"},
        {"Autodromo Enzo e Dino Ferrari", "imola", "autodromo_enzo_e_dino_ferrari",
         "autodromo_enzo_e_dino_ferrari", "autodromo enzo e dino ferrari"},
        {" Circuit de Spa-Francorchamps ", "spa", "spa", "_spa_francorchamps_",
         "circuit de spa francorchamps"},
        {"Circuit de Barcelona-Catalunya", "barcelona", "barcelona", "barcelona",
         "circuit de barcelona catalunya"},
        {"ks_brands_hatch", "brands_hatch", "brands_hatch", "ks_brands_hatch", "brands hatch"},
        {"KS Brands Hatch", "brands_hatch", "ks_brands_hatch", "ks_brands_hatch", "ks brands hatch"},
        {"Bathurst", "mount_panorama", "bathurst", "mount_panorama", "bathurst"},
        {"rss_spa_2023", "spa", "spa_2023", "rss_spa_2023", "spa"},
        {"Suzuka Circuit", "suzuka", "suzuka_circuit", "suzuka", "suzuka circuit"},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(resolve_track_alias(c.name).key, c.live) << c.name;
        EXPECT_EQ(fold_name_accents(c.name), c.folded) << c.name;
        EXPECT_EQ(canonical_track_key(c.name), c.canonical) << c.name;
        EXPECT_EQ(normalize_section_track_name(c.name), c.section) << c.name;
    }
}

TEST(TrackKeys, fold_as_the_stored_rows_were) {
    // Runs of signs become one underscore, and those at the ends are cut. The small ü is folded to
    // u, but the capital Ö only becomes a small ö. That looks uneven and must stay, as the rows
    // have it so.
    const std::pair<const char*, const char*> cases[] = {
        {"Nürburgring Nordschleife", "nurburgring_24h"},
        {"Sakhir (Bahrain)", "bahrain"},
        {"ks_lilski_x", "lilski_x"},
        {"A--B..C", "a_b_c"},
        {"__Monza__", "monza"},
        {"  ", ""},
        {"Österreichring", "österreichring"},
    };
    for (const auto& [name, key] : cases) EXPECT_EQ(fold_name_accents(name), key);
    // A year at the end is dropped for "rss_spa_2023" above, but 1999 and 2100 are kept as part of
    // the name.
    for (const auto& [name, kept] : {std::pair{"Spa 1999", "spa 1999"}, std::pair{"Spa 2100", "spa 2100"}})
        EXPECT_EQ(normalize_section_track_name(name), kept);
}

}
