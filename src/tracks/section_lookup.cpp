/*
 * Finds the section document for a track as a game names it, trying strict matches before loose
 * ones. After the exact key with its layout come the normalised name, a run of whole words, and at
 * last single words in common. For games with made-up tracks the search ends after the exact step
 * if the table tells the track's layouts apart. The results point into the SectionData passed in
 * and live no longer than it does.
 */
#include "tracks/section_lookup.h"

#include "base/log.h"
#include "base/text.h"
#include "names/track_keys.h"

#include <algorithm>
#include <tuple>

namespace tracks {
namespace {

using Words = std::vector<std::string>;

const SectionData::Names* names_of(const SectionData& data, std::string_view game_id) {
    const auto names = data.names.find(std::string(game_id));
    return names == data.names.end() ? nullptr : &names->second;
}

// Null also when the table names a document that did not parse, so callers test the result instead
// of relying on the table.
const TrackSections* document(const SectionData& data, const std::string& name) {
    const auto sections = data.tracks.find(name);
    return sections == data.tracks.end() ? nullptr : &sections->second;
}

// "monza:gp" and, since Assetto Corsa calls its own content so, "ks_monza:gp"
std::vector<std::string> section_lookup_keys(std::string_view track_name,
                                             std::optional<std::string_view> layout) {
    const std::string track = lower(trim(track_name));
    // Without a layout the key still ends in a colon: "Monza" gives "monza:" and then "ks_monza:".
    const std::string key = track + ':' + lower(trim(layout.value_or("")));
    if (track.starts_with("ks_")) return {key};
    return {key, "ks_" + key};
}

Words section_name_words(std::string_view name) {
    // The colon becomes a blank first, so that track and layout do not stick together as one word.
    const std::string normalised = names::normalize_section_track_name(replace_all(name, ":", " "));
    const auto found = words(normalised);
    return {found.begin(), found.end()};
}

// The words must follow each other without a gap: {"a", "b", "c"} matches {"a", "b"} but not {"a",
// "c"}.
bool contiguous_word_match(const Words& track, const Words& key) {
    const auto holds = [](const Words& all, const Words& run) {
        return std::search(all.begin(), all.end(), run.begin(), run.end()) != all.end();
    };
    // std::search finds an empty run anywhere, so a key without words would otherwise match every
    // track.
    return !key.empty() && (holds(track, key) || holds(key, track));
}

// The best name whose words stand in the track's name, or the other way round.
const TrackSections* find_by_run_of_words(const SectionData& data, const SectionData::Names& names,
                                          std::string_view track_name, const Words& track) {
    // Compared from left to right: the same name wins, then more words, then the longer key. For
    // the track "spa gp" the key "spa gp" thus beats "spa".
    const auto rank = [&](const std::string& key, const Words& key_words) {
        const bool same = equal_ignoring_ascii_case(trim(key), trim(track_name));
        return std::tuple(same, key_words.size(), key.size());
    };
    const TrackSections* best = nullptr;
    std::tuple<bool, std::size_t, std::size_t> best_rank;
    for (const auto& [key, name] : names) {  // in byte order, so that the first of equals wins
        const TrackSections* sections = document(data, name);
        const Words key_words = section_name_words(key);
        if (!sections || !contiguous_word_match(track, key_words)) continue;
        // best_rank holds a real rank only once best is set, hence the test of best first.
        if (const auto r = rank(key, key_words); !best || r > best_rank) {
            best = sections;
            best_rank = r;
        }
    }
    return best;
}

// The length of what two words have in common; 0 when they do not match. Short words must be equal.
std::size_t match_length(const std::string& a, const std::string& b) {
    // So "gp" is not found inside a longer word, while "monza" and "monzagp" match with a length
    // of 5.
    if (a.size() <= 2 || b.size() <= 2) return a == b ? a.size() : 0;
    const bool match = a.find(b) != std::string::npos || b.find(a) != std::string::npos;
    return match ? std::min(a.size(), b.size()) : 0;
}

struct Overlap {
    std::size_t words = 0, longest = 0;
    // Two common words are enough whatever their length. One alone needs six letters: "suzuka"
    // passes, "spa" does not.
    [[nodiscard]] bool is_enough() const { return words >= 2 || (words == 1 && longest >= 6); }
};

Overlap overlap_of(const Words& track, const Words& key) {
    Overlap overlap;
    for (const std::string& word : track) {
        // Takes the first word of the key that matches, not the longest. Words of the track are
        // counted, so two of them may match the same word of the key.
        const auto match = std::ranges::find_if(
            key, [&](const std::string& other) { return match_length(word, other) > 0; });
        if (match == key.end()) continue;
        ++overlap.words;
        overlap.longest = std::max(overlap.longest, match_length(word, *match));
    }
    return overlap;
}

const TrackSections* find_by_common_words(const SectionData& data, const SectionData::Names& names,
                                          std::string_view track_name, const Words& track) {
    // Keeps the entry, not the document, because the ranking needs its key and the log its name.
    const SectionData::Names::value_type* best = nullptr;
    Overlap most;
    // More common words win, then the longest match, then the longer key. The comparison below is
    // strict, so the earlier of equals stays.
    const auto rank = [](const Overlap& overlap, const std::string& key) {
        return std::tuple(overlap.words, overlap.longest, key.size());
    };
    for (const auto& entry : names) {
        const Overlap overlap = overlap_of(track, section_name_words(entry.first));
        if (!overlap.is_enough()) continue;
        if (!best || rank(overlap, entry.first) > rank(most, best->first)) {
            best = &entry;
            most = overlap;
        }
    }
    if (!best) return nullptr;
    log_info("[CREWCHIEF] Fuzzy matched '{}' -> '{}' (overlap={}, max_match_len={})",
             names::normalize_section_track_name(track_name), best->second, most.words, most.longest);
    return document(data, best->second);
}

}

const TrackSections* find_sections_exact(const SectionData& data, std::string_view game_id,
                                         std::string_view track_name,
                                         std::optional<std::string_view> layout) {
    const auto* names = names_of(data, game_id);
    if (!names) return nullptr;
    // The keys of the table are compared in lower case, which is why it is walked and not searched
    // with find. The key without an added "ks_" has precedence, and a name whose document is
    // absent does not end the search.
    for (const std::string& wanted : section_lookup_keys(track_name, layout))
        for (const auto& [key, name] : *names)
            if (lower(key) == wanted)
                if (const TrackSections* sections = document(data, name)) return sections;
    return nullptr;
}

bool has_layout_specific_keys(const SectionData& data, std::string_view game_id,
                              std::string_view track_name) {
    const auto* names = names_of(data, game_id);
    if (!names) return false;
    // With no layout the wanted keys end in a colon, so "monza:" is a prefix of "monza:gp" but not
    // of "monza2:gp".
    return std::ranges::any_of(section_lookup_keys(track_name, {}), [&](const std::string& without_layout) {
        return std::ranges::any_of(*names, [&](const auto& entry) {
            const std::string key = lower(entry.first);
            // The key must be longer, since a bare "monza:" names no layout.
            return key.size() > without_layout.size() && key.starts_with(without_layout);
        });
    });
}

const TrackSections* find_sections_by_name(const SectionData& data, std::string_view game_id,
                                           std::string_view track_name,
                                           std::optional<std::string_view> layout) {
    const auto* names = names_of(data, game_id);
    if (!names) return nullptr;
    if (const TrackSections* sections = find_sections_exact(data, game_id, track_name, layout))
        return sections;
    // Here the table's keys are taken with their case as written, so only a key already in
    // normalised form is hit.
    if (const auto entry = names->find(names::normalize_section_track_name(track_name));
        entry != names->end())
        if (const TrackSections* sections = document(data, entry->second)) return sections;
    const Words track = section_name_words(track_name);
    // An empty run of words would be found in every key with words.
    if (track.empty()) return nullptr;
    if (const TrackSections* sections = find_by_run_of_words(data, *names, track_name, track))
        return sections;
    return find_by_common_words(data, *names, track_name, track);
}

const TrackSections* lookup_track_sections(const SectionData& data, names::GameKind game,
                                           std::string_view track_name,
                                           std::optional<std::string_view> layout) {
    const std::string_view id = names::game(game).id;
    // This comes before the test for "reverse", so a reversed track with an entry of its own is
    // still found.
    if (names::game(game).has_made_up_tracks) {
        if (const TrackSections* sections = find_sections_exact(data, id, track_name, layout))
            return sections;
        // If the table has "x:gp" and the game reports "x" with the layout "club", matching by
        // words could return the corners of "gp".
        if (has_layout_specific_keys(data, id, track_name)) return nullptr;
    }
    // Driven the other way round, a circuit keeps its name but none of its corners' places.
    if (lower(track_name).find("reverse") != std::string::npos) return nullptr;
    return find_sections_by_name(data, id, track_name, layout);
}

}
