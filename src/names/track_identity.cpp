/*
 * Turns a simulator's track name into a key, a display name and a lap length. The name is lowered
 * and stripped of accents, then tried in three steps: exact nicknames are swapped for a usual
 * name, exact whole names answer at once, and the ordered rules look for words inside the name. A
 * rule's length is refined by the layout, but its key isn't. What fits nowhere keeps its own name
 * as key and is marked unknown. The way from a key back to a length goes through its display name
 * and the same steps, unless the key belongs to a whole name.
 */
#include "names/track_identity.h"

#include "base/text.h"
#include "names/letters.h"

#include <algorithm>
#include <array>
#include <utility>

namespace names {
namespace {

// The rules search in this. Which circuit it is depends mostly on `names`; `mentions` also accepts
// a word that stands only in the layout.
struct Query {
    std::string name;  // in lower case and without accents
    // In lower case but with its accents; empty if the simulator gave none.
    std::string layout;

    [[nodiscard]] bool names(std::string_view word) const { return name.find(word) != std::string::npos; }
    [[nodiscard]] bool mentions(std::string_view word) const {
        return names(word) || layout.find(word) != std::string::npos;
    }
    template <std::size_t n>
    [[nodiscard]] bool names_one_of(const std::array<std::string_view, n>& words) const {
        // Rows with fewer words than the array holds are padded with empty ones. find("") succeeds
        // in any text, so without the check such a row would fit every track.
        return std::ranges::any_of(words, [&](auto word) { return !word.empty() && names(word); });
    }
    template <std::size_t n>
    [[nodiscard]] bool mentions_one_of(const std::string_view (&words)[n]) const {
        return std::ranges::any_of(words, [&](auto word) { return mentions(word); });
    }
};

// Compared with the whole name: "austria" becomes "red bull ring" and goes on to the rules, while
// "austria (reverse)" stays as it is and is found in whole_names.
constexpr std::array<std::pair<std::string_view, std::string_view>, 5> other_names{
    {{"catalunya", "barcelona"},
     {"austria", "red bull ring"},
     {"texas", "cota"},
     {"brazil", "interlagos"},
     {"losail", "lusail"}}};

struct WholeName {
    std::string_view name, key, display_name;
    float length_m;
};
// These fit only when the entire folded name is equal: "Hockenheim" is known, "Hockenheim GP"
// isn't, as no rule has a word for it either.
constexpr std::array<WholeName, 15> whole_names{{
    {"melbourne", "melbourne", "Melbourne", 5278},
    {"shanghai", "shanghai", "Shanghai", 5451},
    {"monaco", "monaco", "Monaco", 3337},
    {"montreal", "montreal", "Montreal", 4361},
    {"hockenheim", "hockenheim", "Hockenheim", 4574},
    {"singapore", "singapore", "Singapore", 4940},
    {"abu dhabi", "abu_dhabi", "Abu Dhabi", 5281},
    {"sochi", "sochi", "Sochi", 5848},
    {"mexico", "mexico", "Mexico", 4304},
    {"baku (azerbaijan)", "baku", "Baku", 6003},
    {"hanoi", "hanoi", "Hanoi", 5607},
    {"jeddah", "jeddah", "Jeddah", 6174},
    {"miami", "miami", "Miami", 5412},
    {"las vegas", "las_vegas", "Las Vegas", 6201},
    {"austria (reverse)", "red_bull_ring_reverse", "Red Bull Ring Reverse", 4318},
}};

// The layout counts only once the name says "nurburg". "Nürburgring" with the layout
// "Nordschleife" fits through "nords"; with the layout "GP" it falls through to the plain
// "nurburgring" row.
bool is_nordschleife(const Query& query) {
    return query.names("nordschleife") || query.names("gesamtstrecke")
           || (query.names("nurburg")
               && query.mentions_one_of({"24h", "24 hours", "vln", "nls", "combined", "gesamt", "nords",
                                         "tourist", "industriefahrten"}));
}

// The order matters, as several words may be present: "shortb" has to be tried before "short",
// which it contains, and "endurance long" is 25947 because "long" comes before "endurance". With
// none of the words it is 20832.
float nordschleife_length(const Query& query) {
    if (query.mentions("1971")) return query.mentions("gesamt") ? 28265 : 22835;
    if (query.mentions("tourist")) return 19150;
    if (query.mentions_one_of({"vln", "nls", "shortb"})) return 24358;
    if (query.mentions("short")) return 23865;
    if (query.mentions("long")) return 25947;
    if (query.mentions_one_of({"24h", "24 hours", "endurance", "combined"})) return 25378;
    return 20832;
}

// Looks at the layout alone, so "classic" in the track's name doesn't change the length.
float vallelunga_length(const Query& query) {
    if (query.layout.find("classic") != std::string::npos) return 3222;
    return query.layout.find("club") != std::string::npos ? 1746 : 4085;
}

// Keeps the short variant from getting 5245 m: "mugello short" fits no row and ends up unknown.
bool is_long_mugello(const Query& query) { return !query.mentions("short"); }
// "ricardo tormo" contains "ricard" and would be taken for Paul Ricard; turned away here, it
// reaches the Valencia row further down.
bool is_not_valencia(const Query& query) { return !query.names("ricardo tormo"); }

// The first row that fits is the track: one of `words` in the name, one of `and_words` if there are any, and
// `when`. Words count anywhere in the name, inside other words too.
struct Rule {
    // An empty first entry means that the row asks for no word, so entries have to be filled from
    // the front.
    std::array<std::string_view, 4> words;
    std::array<std::string_view, 3> and_words;
    std::string_view key, display_name;
    float length_m;
    bool (*when)(const Query&) = nullptr;
    // Takes precedence over length_m, which is why the rows that set it have 0 there.
    float (*length_of)(const Query&) = nullptr;

    [[nodiscard]] bool fits(const Query& query) const {
        // The Nordschleife row has no words at all and rests on `when` alone.
        return (words[0].empty() || query.names_one_of(words))
               && (and_words[0].empty() || query.names_one_of(and_words)) && (!when || when(query));
    }
};

// clang-format off
constexpr std::array<Rule, 61> rules{{
    {{"silverstone"}, {"reverse"}, "silverstone_reverse", "Silverstone Reverse", 5891},
    {{"red bull", "red_bull"}, {"reverse"}, "red_bull_ring_reverse", "Red Bull Ring Reverse", 4318},
    {{"zandvoort"}, {"reverse"}, "zandvoort_reverse", "Zandvoort Reverse", 4259},
    {{"sebring"}, {"school"}, "sebring_school", "Sebring School", 3049},
    {{"bahrain"}, {"paddock"}, "bahrain_paddock", "Bahrain Paddock", 3785},
    {{"lusail"}, {"short"}, "lusail_short", "Lusail Short", 3655},
    {{"cota", "circuit of the americas"}, {" national", "_national"}, "cota_national", "COTA National", 3644},
    {{"silverstone"}, {"international"}, "silverstone_international", "Silverstone International", 2939},
    {{"silverstone"}, {"national"}, "silverstone_national", "Silverstone National", 2607},
    {{"paul ricard", "paul_ricard"}, {"3a"}, "paul_ricard_3a", "Paul Ricard 3A", 3735},
    {{"monza"}, {"curva grande", "curva_grande"}, "monza_curva_grande", "Monza Curva Grande", 5793},
    {{"bugatti"}, {}, "le_mans_bugatti", "Le Mans Bugatti Circuit", 4180},
    {{"le mans", "lemans", "sarthe"}, {"no chicane", "classic", "mulsanne"}, "le_mans_no_chicanes", "Le Mans No Chicanes", 13650},
    {{"le mans", "lemans", "sarthe"}, {}, "le_mans", "Circuit de la Sarthe", 13626},
    {{"bahrain"}, {"outer"}, "bahrain_outer", "Bahrain Outer Circuit", 3543},
    {{"bahrain"}, {"endurance", "long"}, "bahrain_endurance", "Bahrain Endurance Circuit", 6299},
    {{"bahrain"}, {"inner"}, "bahrain_inner", "Bahrain Inner Circuit", 2550},
    {{"bahrain"}, {}, "bahrain", "Bahrain International Circuit", 5412},
    {{"monza"}, {"junior"}, "monza_junior", "Monza Junior", 2410},
    {{"monza"}, {}, "monza", "Monza", 5793},
    {{"fuji"}, {"short"}, "fuji_short", "Fuji Short", 2390},
    {{"fuji"}, {}, "fuji", "Fuji Speedway", 4563},
    {{"sebring"}, {"short"}, "sebring_short", "Sebring Short", 2950},
    {{"sebring"}, {}, "sebring", "Sebring International Raceway", 6019},
    {{"portimao", "algarve"}, {}, "portimao", "Portimao", 4653},
    {{"interlagos", "sao paulo", "jose carlos pace"}, {}, "interlagos", "Interlagos", 4309},
    {{"lusail", "qatar"}, {}, "lusail", "Lusail International Circuit", 5419},
    {{"spa"}, {}, "spa", "Spa-Francorchamps", 7004},
    {{"silverstone"}, {"short"}, "silverstone_short", "Silverstone Short", 2639},
    {{"silverstone"}, {}, "silverstone", "Silverstone", 5891},
    {{"brand"}, {"indy"}, "brands_hatch_indy", "Brands Hatch Indy", 1929},
    {{"brand"}, {}, "brands_hatch", "Brands Hatch", 3908},
    {{}, {}, "nurburgring_24h", "Nürburgring Nordschleife", 0, is_nordschleife, nordschleife_length},
    {{"nurburgring"}, {}, "nurburgring", "Nürburgring", 5137},
    {{"barcelona"}, {}, "barcelona", "Barcelona", 4655},
    {{"paul ricard"}, {}, "paul_ricard", "Paul Ricard", 5842},
    {{"ricard"}, {}, "paul_ricard", "Paul Ricard", 5842, is_not_valencia},
    {{"zandvoort"}, {}, "zandvoort", "Zandvoort", 4259},
    {{"imola"}, {}, "imola", "Imola", 4909},
    {{"hungaroring"}, {}, "hungaroring", "Hungaroring", 4381},
    {{"red bull", "red_bull", "redbull", "spielberg"}, {}, "red_bull_ring", "Red Bull Ring", 4318},
    {{"road atlanta", "road_atlanta", "michelin raceway"}, {}, "road_atlanta", "Road Atlanta", 4088},
    {{"mugello"}, {}, "mugello", "Mugello", 5245, is_long_mugello},
    {{"magione"}, {}, "magione", "Magione", 2507},
    {{"vallelunga"}, {}, "vallelunga", "Vallelunga", 0, nullptr, vallelunga_length},
    {{"oulton"}, {}, "oulton_park", "Oulton Park", 4332},
    {{"laguna seca", "laguna_seca", "weathertech"}, {}, "laguna_seca", "Laguna Seca", 3602},
    {{"watkins"}, {}, "watkins_glen", "Watkins Glen", 5552},
    {{"donington"}, {}, "donington", "Donington Park", 4020},
    {{"mount panorama", "mount_panorama", "bathurst"}, {}, "mount_panorama", "Mount Panorama", 6213},
    {{"suzuka"}, {"short"}, "suzuka_short", "Suzuka Short", 2243},
    {{"suzuka"}, {}, "suzuka", "Suzuka", 5807},
    {{"misano"}, {}, "misano", "Misano", 4226},
    {{"snetterton"}, {}, "snetterton", "Snetterton", 4778},
    {{"zolder"}, {}, "zolder", "Zolder", 4011},
    {{"kyalami"}, {}, "kyalami", "Kyalami", 4522},
    {{"indianapolis"}, {"oval"}, "indianapolis_oval", "Indianapolis Oval", 4023},
    {{"indianapolis"}, {}, "indianapolis", "Indianapolis", 4192},
    {{"valencia", "ricardo tormo"}, {}, "valencia", "Valencia", 4005},
    {{"cota", "circuit of the americas", "circuit_of_the_americas"}, {}, "cota", "Circuit of the Americas", 5513},
    {{"enzo e dino ferrari", "autodromo enzo"}, {}, "imola", "Imola", 4909},
}};
// clang-format on

// Layouts that share their key with the whole circuit
struct Layout {
    // The key is that of the rule that length_of settles on; the word may stand in the name or in
    // the layout.
    std::string_view key, word;
    float length_m;
};
constexpr std::array<Layout, 6> short_layouts{{{"suzuka", "east", 2243},
                                               {"suzuka", "west", 3475},
                                               {"red_bull_ring", "national", 2336},
                                               {"oulton_park", "foster", 2672},
                                               {"watkins_glen", "short", 3943},
                                               {"donington", "national", 3149}}};

// A simulator may name the layout in a text of its own. The key stays that of the circuit, since laps are
// stored under it.
float length_of(const Rule& track, const Query& query) {
    // and_words are sought in the name only, so the layout is appended to it and the rules are
    // asked again: "silverstone" with the layout "national" finds the 2607 m row, while the caller
    // still returns the key "silverstone".
    const Query both{query.name + " " + query.layout, query.layout};
    const auto layout = std::ranges::find_if(rules, [&](const Rule& r) { return r.fits(both); });
    // A layout may happen to contain another circuit's word. Its row is taken only if the key
    // extends the one already found, as "le_mans_bugatti" does "le_mans"; otherwise the first row
    // stands.
    const Rule& rule = layout != rules.end() && layout->key.starts_with(track.key) ? *layout : track;
    const auto named = std::ranges::find_if(
        short_layouts, [&](const Layout& each) { return each.key == rule.key && both.names(each.word); });
    // "suzuka" with "east" stays on the general row, 5807 m, and gets its 2243 m here.
    if (named != short_layouts.end()) return named->length_m;
    return rule.length_of ? rule.length_of(query) : rule.length_m;
}

std::string display_name_of_unknown(std::string_view name) {
    const std::string_view trimmed = trim(name);
    // A name that already looks written for people is kept as it is; "road_america" is respelt as
    // "Road America".
    if (trimmed.find_first_of("_-") == std::string_view::npos && starts_with_capital(trimmed))
        return std::string(trimmed);
    const std::string spaced = replace_all(replace_all(trimmed, "_", " "), "-", " ");
    std::string shown;
    for (const auto word : words(spaced)) shown.append(shown.empty() ? "" : " ").append(capitalised(word));
    return shown;
}

}

TrackIdentity resolve_track_alias(std::string_view name, std::optional<std::string_view> layout) {
    // Kept apart from the folded form, since it becomes the key of an unknown track, accents
    // included.
    std::string lowered = lower(name);
    Query query{fold_letters(lowered, track_letters), lower(layout.value_or(""))};
    const auto other = std::ranges::find(other_names, query.name, &decltype(other_names)::value_type::first);
    if (other != other_names.end()) query.name = other->second;

    const auto whole = std::ranges::find(whole_names, query.name, &WholeName::name);
    if (whole != whole_names.end())
        return {std::string(whole->key), std::string(whole->display_name), whole->length_m, true};

    // Narrow rows must stand above wider ones: "silverstone international" also contains
    // "national" and would get 2607 m instead of 2939 if those two rows were swapped.
    const auto rule = std::ranges::find_if(rules, [&](const Rule& r) { return r.fits(query); });
    if (rule != rules.end())
        return {std::string(rule->key), std::string(rule->display_name), length_of(*rule, query), true};
    // length_m and is_known keep their defaults, 5000 and false.
    return {.key = std::move(lowered), .display_name = display_name_of_unknown(name)};
}

std::optional<float> lap_length_of_key(std::string_view key, std::optional<std::string_view> layout) {
    // Asked by key first because a display name needn't resolve: "Baku" isn't the whole name "baku
    // (azerbaijan)". The layout plays no part for these.
    const auto whole = std::ranges::find(whole_names, key, &WholeName::key);
    if (whole != whole_names.end()) return whole->length_m;
    const auto names = track_display_names();
    const auto name = names.find(key);
    // "le_mans" fits no rule, but its display name contains "sarthe". Without a layout the key
    // serves as one: "nurburgring_24h" brings in "24h" and gives 25378 rather than 20832. An
    // unknown track gives no length, not the 5000.
    return resolve_track_alias(name != names.end() ? name->second : key, layout.value_or(key)).known_length();
}

std::map<std::string_view, std::string_view> track_display_names() {
    std::map<std::string_view, std::string_view> names;
    for (const WholeName& track : whole_names) names.emplace(track.key, track.display_name);
    // emplace leaves an existing key alone, so the first row counts for repeated ones such as
    // "imola". The views point into the constant tables and stay valid.
    for (const Rule& track : rules) names.emplace(track.key, track.display_name);
    return names;
}

}
