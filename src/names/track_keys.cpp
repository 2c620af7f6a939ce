/*
 * Builds three different keys from a track's name by plain text steps, without asking which
 * circuit it is. All three lower the name and unify its separators; they differ in whether
 * accents, mod prefixes, years and words like "circuit" survive. Two of them end with an exact
 * lookup in an alias table of their own. Since stored rows depend on the results, a changed step
 * or alias can leave existing rows unfound.
 */
#include "names/track_keys.h"

#include "base/numbers.h"
#include "base/text.h"
#include "names/letters.h"

#include <algorithm>
#include <array>
#include <span>

namespace names {
namespace {

struct Alias {
    std::string_view name, key;
};

// Looked up after folding, so names here need lower case, no accents and single underscores.
// Brackets survive folding and have to be written out.
constexpr std::array folded_aliases{Alias{"spa_francorchamps", "spa"},
                                    Alias{"circuit_de_spa_francorchamps", "spa"},
                                    Alias{"sebring_international_raceway", "sebring"},
                                    Alias{"autodromo_jose_carlos_pace", "interlagos"},
                                    Alias{"circuit_de_barcelona_catalunya", "barcelona"},
                                    Alias{"barcelona_catalunya", "barcelona"},
                                    Alias{"circuit_de_la_sarthe", "le_mans"},
                                    Alias{"le_mans_bugatti_circuit", "le_mans_bugatti"},
                                    Alias{"bahrain_international_circuit", "bahrain"},
                                    Alias{"bahrain_outer_circuit", "bahrain_outer"},
                                    Alias{"bahrain_endurance_circuit", "bahrain_endurance"},
                                    Alias{"bahrain_inner_circuit", "bahrain_inner"},
                                    Alias{"fuji_speedway", "fuji"},
                                    Alias{"lusail_international_circuit", "lusail"},
                                    Alias{"nurburgring_nordschleife", "nurburgring_24h"},
                                    Alias{"donington_park", "donington"},
                                    Alias{"circuit_of_the_americas", "cota"},
                                    Alias{"catalunya", "barcelona"},
                                    Alias{"austria", "red_bull_ring"},
                                    Alias{"redbull_ring", "red_bull_ring"},
                                    Alias{"texas", "cota"},
                                    Alias{"brazil", "interlagos"},
                                    Alias{"losail", "lusail"},
                                    Alias{"sakhir_(bahrain)", "bahrain"},
                                    Alias{"baku_(azerbaijan)", "baku"},
                                    Alias{"silverstone_(reverse)", "silverstone_reverse"},
                                    Alias{"austria_(reverse)", "red_bull_ring_reverse"},
                                    Alias{"zandvoort_(reverse)", "zandvoort_reverse"}};

// Names as they look once the "circuit" parts are gone: "Circuit de Barcelona-Catalunya" arrives
// as "barcelona_catalunya".
constexpr std::array canonical_aliases{
    Alias{"spa_francorchamps", "spa"},        Alias{"barcelona_catalunya", "barcelona"},
    Alias{"nordschleife", "nurburgring_24h"}, Alias{"autodromo_nazionale_monza", "monza"},
    Alias{"bathurst", "mount_panorama"},      Alias{"weathertech_raceway", "laguna_seca"},
    Alias{"spielberg", "red_bull_ring"},      Alias{"the_glen", "watkins_glen"}};

// One exact lookup; a name without an alias is its own key.
std::string key_of(std::string name, std::span<const Alias> aliases) {
    const auto alias = std::ranges::find(aliases, name, &Alias::name);
    return alias == aliases.end() ? std::move(name) : std::string(alias->key);
}

// Of tracks that modders made for Assetto Corsa; one of them is dropped at most.
std::string_view without_mod_prefix(std::string_view name) {
    // Expects lower case. The result is a view into the caller's text, which has to outlive it.
    for (const std::string_view prefix : {"ks_", "lilski_", "rss_", "acf_", "urd_"})
        if (name.starts_with(prefix)) return name.substr(prefix.size());
    return name;
}

void replace_each_of(std::string& text, std::string_view letters, char with) {
    std::ranges::replace_if(
        text, [&](char c) { return letters.find(c) != std::string_view::npos; }, with);
}

std::string_view without_year(std::string_view name) {
    // For a shorter name, size() - 4 would wrap around and substr would throw.
    if (name.size() < 4) return name;
    const auto year = number_from<unsigned>(name.substr(name.size() - 4));
    // Only 2000 to 2099 counts as a year: "monza 2021" becomes "monza", while "nordschleife 1971"
    // keeps its number.
    return year && *year >= 2000 && *year < 2100 ? trim(name.substr(0, name.size() - 4)) : name;
}

}

std::string fold_name_accents(std::string_view name) {
    const std::string lowered = fold_letters(lower(trim(name)), track_letters);
    std::string spaced(without_mod_prefix(lowered));
    replace_each_of(spaced, " -.", '_');
    std::string key;
    // Skipping empty parts merges runs of separators and drops them at the ends: "a - b" turns
    // into "a___b" and then "a_b".
    for (const auto part : split(spaced, '_'))
        if (!part.empty()) key.append(key.empty() ? "" : "_").append(part);
    return key_of(std::move(key), folded_aliases);
}

std::string canonical_track_key(std::string_view name) {
    std::string key = lower(name);
    replace_each_of(key, " -", '_');
    // Has to come before the loop, which would leave "of_the_americas".
    if (key == "circuit_of_the_americas") return "cota";
    // The longer "circuit_de_" goes first, or "circuit_de_spa" would end as "de_spa". Parts are
    // removed wherever they stand, not only at the ends.
    for (const std::string_view part : {"circuit_de_", "circuit_", "_circuit", "_gp"})
        key = replace_all(key, part, "");
    return key_of(std::move(key), canonical_aliases);
}

std::string normalize_section_track_name(std::string_view name) {
    const std::string lowered = lower(trim(name));
    std::string spaced(without_mod_prefix(lowered));
    replace_each_of(spaced, "_-", ' ');
    std::string joined;
    // The year is recognised only at the very end, hence the trim before it: "ks_monza_2021_" is
    // "monza 2021 " by now and becomes "monza".
    for (const auto word : words(without_year(trim(spaced))))
        joined.append(joined.empty() ? "" : " ").append(word);
    return joined;
}

}
