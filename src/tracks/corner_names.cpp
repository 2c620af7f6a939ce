/*
 * Gives learned corners their names by comparing where they lie on the lap, as a fraction from 0
 * to 1, with places whose names are known. assign_corner_names first numbers every corner, then
 * lets the track's sections name them, then a public table, whose names replace those of the
 * sections. For tracks that the table lacks, the built-in corners can take its place. Both passes
 * pair corners through match_by_lap_fraction and note in a Naming, at the corner's own index,
 * which source named it and how closely. The clash check at the end needs those notes, so it must
 * run after both passes.
 */
#include "tracks/corner_names.h"

#include "base/assets.h"
#include "base/log.h"
#include "base/record/json.h"
#include "base/text.h"
#include "names/games.h"
#include "names/track_identity.h"
#include "tracks/builtin_tracks.h"
#include "tracks/section_data.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>

namespace tracks {
namespace {

struct NamedCorner {
    std::string name;
    float lap_fraction = 0;  // of its apex
};
constexpr auto description(Of<NamedCorner>) {
    return record("NamedCorner", field<&NamedCorner::name>(required),
                  field<&NamedCorner::lap_fraction>(required));
}
struct TrackNames {
    std::vector<NamedCorner> corners;
};
constexpr auto description(Of<TrackNames>) {
    return record("TrackNames", field<&TrackNames::corners>(required));
}
struct NamesFile {
    std::map<std::string, std::map<std::string, TrackNames>> tracks;  // by game id and track key
};
constexpr auto description(Of<NamesFile>) { return record("NamesFile", field<&NamesFile::tracks>(required)); }

// Names that everybody uses, with places measured on the laps of one simulator.
const NamesFile& public_names() {
    // Parsed once. If that fails the table stays empty, and each lookup goes on to the built-in
    // corners.
    static const NamesFile names = [] {
        auto read = asset("tracks/corner_names.json").and_then(from_json<NamesFile>);
        if (!read) log_info("[CORNER_NAMES] corner_names.json failed to parse: {}", read.error().text);
        return read.value_or(NamesFile{});
    }();
    return names;
}

// "Turn 7" in the data of a track says no more than the corner's own number.
bool is_only_a_number(std::string_view corner_name) {
    const std::string_view name = trim(corner_name);
    // Shorter names are no problem: substr then gives what there is, and the comparison fails.
    if (!equal_ignoring_ascii_case(name.substr(0, 4), "turn")) return false;
    const std::string_view number = trim(name.substr(4));
    // "Turn" alone and "Turn 7a" are not mere numbers and count as names; "Turn 7" and "turn7" do
    // not.
    return !number.empty() && std::ranges::all_of(number, [](char c) { return c >= '0' && c <= '9'; });
}

struct PublicNames {
    std::vector<NamedCorner> corners;
    // The corners' distances are divided by this length, so it must belong to the same lap as the
    // fractions above.
    float lap_length = 0;  // metres
};

// Else a corner would lose its built-in name as soon as the driver's own laps say where it is.
std::optional<PublicNames> built_in_names_of(const CornerNameSources& track) {
    const BuiltinTrack* known = find_builtin_track(track.track_key);
    const names::Game* game = names::game_with_id(track.game_id);
    // Places that are only estimates would put names on the wrong corners. A game id that is not
    // known is let through; only a known game with made-up tracks is turned away.
    if (!known || !known->measured || (game && game->has_made_up_tracks)) return std::nullopt;
    // Another layout may go by the same name.
    constexpr float same_lap = 0.02F;
    // Without a measured lap the known length is compared with itself, so the check below passes.
    // With one, a known length of 5000 m allows 100 m either way: 5080 m is accepted, 5120 m is
    // not.
    const float measured = track.measured_lap_length.value_or(known->length);
    if (std::fabs(measured - known->length) > same_lap * known->length) return std::nullopt;
    PublicNames names{.lap_length = known->length};
    for (const names::CornerDefinition& corner : known->corners)
        if (!is_only_a_number(corner.corner_name))
            names.corners.push_back(
                {corner.corner_name, static_cast<float>(corner.distance_apex) / known->length});
    return names;
}

std::optional<PublicNames> public_names_of(const CornerNameSources& track) {
    const auto& games = public_names().tracks;
    const auto game = games.find(std::string(track.game_id));
    if (game == games.end()) return built_in_names_of(track);
    const auto names = game->second.find(std::string(track.track_key));
    if (names == game->second.end()) return built_in_names_of(track);
    const auto lap_length = names::resolve_track_alias(track.track_key).known_length();
    // A track that is in the table but whose lap length is not known gets no names here, and does
    // not fall back to the built-in ones: without a length its corners cannot be turned into
    // fractions.
    return lap_length ? std::optional(PublicNames{names->second.corners, *lap_length}) : std::nullopt;
}

float lap_fraction_distance(float a, float b) {
    // fmod keeps the sign of a - b, hence the step below. For 0.01 and 0.99 it gives -0.98, which
    // becomes 0.02; the other way round the lap is 0.98, and the shorter one is returned.
    float rest = std::fmod(a - b, 1.F);
    if (rest < 0) rest += 1;
    return std::min(rest, 1 - rest);
}

// How far b lies behind a, over the line too: -0.5 to 0.5
float way_between(float a, float b) { return std::remainder(b - a, 1.F); }

// Where a lap is shifted against the references, the nearest pairs of a chicane cross. Exchanging two that
// cross brings neither farther apart than the farther was.
void keep_order_of_lap(std::span<std::optional<std::size_t>> matches, std::span<const float> references,
                       std::span<const float> detected) {
    // Two matches cross when the corners follow each other in one order and their references in
    // the other: the two signed ways then have opposite signs and their product is negative.
    // Corners without a match cross nothing.
    const auto cross = [&](std::size_t a, std::size_t b) {
        constexpr float near = 0.25F;  // across the circuit there is no before and after
        if (!matches[a] || !matches[b]) return false;
        const float way = way_between(detected[a], detected[b]);
        return std::fabs(way) < near
               && way * way_between(references[*matches[a]], references[*matches[b]]) < 0;
    };
    // The flag is cleared as each pass begins and set again by an exchange, so the passes go on
    // until one finds nothing that crosses. One pass is not enough, since an exchange can make a
    // pair cross that was already checked.
    for (bool exchanged = true; std::exchange(exchanged, false);)
        for (std::size_t a = 0; a < matches.size(); ++a)
            for (std::size_t b = a + 1; b < matches.size(); ++b)
                if (cross(a, b)) {
                    // Corners at 0.100 and 0.110 with references at 0.108 and 0.118: the closest
                    // pair is 0.110 with 0.108, which leaves 0.100 with 0.118. After the exchange
                    // each corner is 0.008 from its reference, in the order of the lap.
                    std::swap(matches[a], matches[b]);
                    exchanged = true;
                }
}

// Where a corner's name comes from. The later source wins.
enum class Source : std::uint8_t { none, sections, public_table };
struct Naming {
    // Compared with > when names clash, so the order of the enumerators is their rank. With none
    // the corner has just its number.
    Source source = Source::none;
    float distance = 0;  // between the corner and what it was named after, as a fraction of the lap
};

std::string numbered(const names::CornerDefinition& corner) {
    return fmt::format("Turn {}", corner.corner_number);
}

std::vector<float> fractions_of(std::span<const names::CornerDefinition> corners, float lap_length) {
    std::vector<float> fractions(corners.size());
    std::ranges::transform(corners, fractions.begin(), [&](const names::CornerDefinition& corner) {
        // Can come out above 1 when a corner lies beyond the given length; match_by_lap_fraction
        // leaves such corners without a match.
        return static_cast<float>(corner.distance_apex) / lap_length;
    });
    return fractions;
}

void name_after_sections(const CornerNameSources& track, std::span<names::CornerDefinition> corners,
                         std::span<Naming> namings) {
    if (!track.sections) return;
    const float measured = track.measured_lap_length.value_or(0);
    // The measured lap goes first, because the corners' distances were taken on it. The length of
    // the section data is the fallback.
    const float lap_length = measured > 0 ? measured : track.sections->length;
    // Written as a negation so that NaN is turned away as well as 0.
    if (!(lap_length > 0)) return;

    const auto& sections = track.sections->sections;
    std::vector<float> references;
    references.reserve(sections.size());
    // A section has no apex, so its middle stands for it: 0.30 to 0.34 gives 0.32.
    for (const RawSection& section : sections) references.push_back((section.in + section.out) / 2);
    const auto detected = fractions_of(corners, lap_length);
    // On a lap of 5000 m this tolerance reaches 100 m.
    const auto matches = match_by_lap_fraction(references, detected, 0.02F);
    for (std::size_t i = 0; i < corners.size(); ++i) {
        if (!matches[i]) continue;
        const RawSection& section = sections[*matches[i]];
        // The flags are taken over before the name is looked at, so a section called "Turn 5"
        // still passes them on although it names nothing.
        corners[i].cuttable = section.cuttable;
        corners[i].overtaking_zone = section.overtaking_zone;
        corners[i].no_strict_when_wet = section.no_strict_when_wet;
        if (is_only_a_number(section.name)) continue;
        corners[i].corner_name = section.name;
        namings[i] = {Source::sections, lap_fraction_distance(detected[i], references[*matches[i]])};
    }
}

void name_after_public_table(const CornerNameSources& track, std::span<names::CornerDefinition> corners,
                             std::span<Naming> namings) {
    // Without public names the names from the sections stay as they are.
    const auto names = public_names_of(track);
    if (!names) return;

    std::vector<float> references;
    for (const NamedCorner& corner : names->corners) references.push_back(corner.lap_fraction);
    const auto detected = fractions_of(corners, names->lap_length);
    // Half the reach of the sections: 50 m on a lap of 5000 m.
    const auto matches = match_by_lap_fraction(references, detected, 0.01F);
    // The table reaches less far than the sections. Where it finds only one half of a shifted chicane, it
    // must not take the other half's name.
    const auto takes_neighbour_s_name = [&](std::size_t i) {
        // Needs a match for i, which the loop below checks first.
        const std::string& name = names->corners[*matches[i]].name;
        const auto has_it = [&](std::size_t other) {
            // A neighbour that has a match of its own is not counted, since the table has a name
            // for it too. For i = 0 the index i - 1 wraps round to the largest value, and the
            // comparison with the size rejects it before anything is read.
            return other < corners.size() && !matches[other] && corners[other].corner_name == name;
        };
        // Say the sections named two corners A and B, and the table matches only the second, with
        // A. The first still holds A, so the second keeps B.
        return namings[i].source == Source::sections && (has_it(i - 1) || has_it(i + 1));
    };
    for (std::size_t i = 0; i < corners.size(); ++i) {
        if (!matches[i] || takes_neighbour_s_name(i)) continue;
        // Only the name changes; flags that came from a section stay on the corner.
        corners[i].corner_name = names->corners[*matches[i]].name;
        namings[i] = {Source::public_table, lap_fraction_distance(detected[i], references[*matches[i]])};
    }
    log_info("[CORNER_NAMES] {}: named {} of {} learned corners from {} public names", track.track_key,
             std::ranges::count_if(matches, [](const auto& match) { return match.has_value(); }),
             corners.size(), names->corners.size());
}

// Of two corners with one name the better matched keeps it. The number of names dropped.
std::size_t drop_clashing_names(std::span<names::CornerDefinition> corners, std::span<Naming> namings) {
    // From a name to the index of the corner that holds it at the moment.
    std::map<std::string, std::size_t> holders;
    std::size_t dropped = 0;
    for (std::size_t i = 0; i < corners.size(); ++i) {
        // Corners with just a number take no part: they hold no name that could be lost.
        if (namings[i].source == Source::none) continue;
        const auto [holder, is_new] = holders.try_emplace(corners[i].corner_name, i);
        if (is_new) continue;
        const Naming &held = namings[holder->second], &other = namings[i];
        // A higher source wins whatever the distances. Within one source the smaller distance
        // wins, 0.004 over 0.009, and on a tie the earlier corner keeps the name.
        const bool other_wins =
            other.source != held.source ? other.source > held.source : other.distance < held.distance;
        // When the newcomer wins, exchange makes it the holder and returns the former one as the
        // loser, so a third corner with this name is compared with the winner.
        const std::size_t loser = other_wins ? std::exchange(holder->second, i) : i;
        corners[loser].corner_name = numbered(corners[loser]);
        // Cleared so that the counts in the closing log line leave this corner out.
        namings[loser] = {};
        ++dropped;
    }
    return dropped;
}

}

std::vector<std::optional<std::size_t>> match_by_lap_fraction(std::span<const float> references,
                                                              std::span<const float> detected,
                                                              float tolerance) {
    struct Pair {
        std::size_t detected, reference;
        float distance;
    };
    std::vector<Pair> pairs;
    for (std::size_t i = 0; i < detected.size(); ++i) {
        // Also turns away NaN and infinity, which a lap length of 0 would lead to.
        if (!(detected[i] >= 0 && detected[i] <= 1)) continue;
        for (std::size_t j = 0; j < references.size(); ++j) {
            const float distance = lap_fraction_distance(detected[i], references[j]);
            if (distance <= tolerance) pairs.push_back({i, j, distance});
        }
    }
    // Stable, so that equal distances keep the order in which they were collected and the same
    // input gives the same matches.
    std::ranges::stable_sort(pairs, {}, &Pair::distance);

    std::vector<std::optional<std::size_t>> matches(detected.size());
    std::vector<bool> taken(references.size());
    for (const Pair& pair : pairs) {
        // The closest pair is settled first, and later pairs that need either side of it are
        // passed over. A corner whose references are all taken stays without a match.
        if (matches[pair.detected] || taken[pair.reference]) continue;
        matches[pair.detected] = pair.reference;
        taken[pair.reference] = true;
    }
    // Comes last, because it exchanges finished matches and neither adds nor removes any.
    keep_order_of_lap(matches, references, detected);
    return matches;
}

bool is_chicane_name(std::string_view name) {
    const std::string lowered = lower(name);
    // The word may stand anywhere in the name, so "Variante Ascari" counts.
    return std::ranges::any_of(std::array<std::string_view, 4>{"chicane", "bus stop", "variante", "schikane"},
                               [&](auto word) { return lowered.find(word) != std::string::npos; });
}

void assign_corner_names(const CornerNameSources& track, std::span<names::CornerDefinition> corners) {
    // Overwrites whatever names came in, so each corner has a name even when neither source knows
    // it.
    for (names::CornerDefinition& corner : corners) corner.corner_name = numbered(corner);
    std::vector<Naming> namings(corners.size());
    name_after_sections(track, corners, namings);
    name_after_public_table(track, corners, namings);
    const std::size_t dropped = drop_clashing_names(corners, namings);
    // Done after the clashes are settled, so a corner that has lost a chicane's name is not marked
    // because of it. Other corners keep the type they came with.
    for (names::CornerDefinition& corner : corners)
        if (is_chicane_name(corner.corner_name)) corner.corner_type = names::CornerType::chicane;
    log_info(
        "[CORNER_NAMES] {} ({}): {} learned corners, {} named from CrewChief, {} from the public table, {} "
        "clashing names dropped",
        track.track_key, track.game_id, corners.size(),
        std::ranges::count(namings, Source::sections, &Naming::source),
        std::ranges::count(namings, Source::public_table, &Naming::source), dropped);
}

}
