/*
 * Turns corner labels into text in the driver's language and finds the corner that belongs to a
 * distance along the lap. Labels pass through a chain of checks that decides between the number,
 * the name and both. For positions, active_corner_at builds a window around each corner that can
 * reach back to its brake point, while corner_to_name_at looks between entry and exit first and
 * falls back to those windows. Distances are compared as plain metres, so nothing here carries on
 * over the start line.
 */
#include "tracks/corner_position.h"

#include "base/numbers.h"
#include "base/text.h"
#include "base/texts.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <tuple>

namespace tracks {
namespace {

bool is_number(std::string_view text) {
    // An empty text is no number, which keeps a bare "T" from passing as a turn label.
    return !text.empty() && std::ranges::all_of(text, [](char c) { return c >= '0' && c <= '9'; });
}

// "T5", "T13+14", "T1+T2"
bool is_turn_label(std::string_view label) {
    if (!label.starts_with('T')) return false;
    // "T13+14" is split into "T13" and "14"; each piece may have its own T, and the rest must be
    // digits. "Tarzan" fails on its letters.
    return std::ranges::all_of(split(label, '+'), [](std::string_view part) {
        return is_number(part.starts_with('T') ? part.substr(1) : part);
    });
}

// Whether the label only repeats the number: "Turn 3", or with `short_form` also "t 3".
bool says_only_the_number(std::string_view label, std::uint8_t number, bool short_form) {
    const std::string lowered = lower(label);
    std::string_view rest = lowered;
    if (rest.starts_with("turn"))
        rest.remove_prefix(4);
    else if (short_form && rest.starts_with('t'))
        rest.remove_prefix(1);
    else
        return false;
    rest = trim(rest);
    if (rest.starts_with('+')) rest.remove_prefix(1);
    // The number has to be the corner's own. "Turn 3" on corner 4 says something else and is kept
    // as a name.
    return number_from<std::uint8_t>(rest) == number;
}

// Of a corner, with its text
struct Part {
    std::string_view word, key;
};
// Words are compared exactly, capitals included. The long and the short form of a side share one
// text.
constexpr std::array parts{Part{"Left", "left"}, Part{"L", "left"},      Part{"Right", "right"},
                           Part{"R", "right"},   Part{"Entry", "entry"}, Part{"Mid", "mid"},
                           Part{"Apex", "apex"}, Part{"Exit", "exit"}};

// "Les Combes Right", "Variante Ascari (Exit)", "Fagnes Right 1": the last word is no name.
std::string with_its_part_translated(const Texts& texts, std::string_view label) {
    // For "Fagnes Right 1" the end falls after "Right" and the start after the space before it, so
    // "Right" is replaced while "Fagnes " and " 1" stay. When nothing is found, npos + 1 gives 0,
    // so a label of digits alone ends up with start 0 and comes back unchanged.
    const std::size_t end = label.find_last_not_of(" )0123456789") + 1;
    const std::size_t start = label.substr(0, end).find_last_of(" (") + 1;
    const auto part = std::ranges::find(parts, label.substr(start, end - start), &Part::word);
    // A start of 0 means that the word is the whole label, with no name in front of it.
    if (start == 0 || part == parts.end()) return std::string(label);
    return fmt::format("{}{}{}", label.substr(0, start),
                       texts.translate(fmt::format("corner.part.{}", part->key)), label.substr(end));
}

// "Hairpin Entry", "Final Corner": no name at all, but what an English driver calls it.
bool is_plain_english(std::string_view label) {
    constexpr std::array<std::string_view, 8> words{"Final", "Corner", "Curve",   "Turn",
                                                    "Kink",  "Esses",  "Hairpin", "Chicane"};
    // One word outside both lists makes it a name: "Hairpin Entry" is plain English, "Parabolica
    // Entry" is not.
    return std::ranges::all_of(split(label, ' '), [&](std::string_view word) {
        return std::ranges::find(words, word) != words.end()
               || std::ranges::find(parts, word, &Part::word) != parts.end();
    });
}

// Where a car is dealing with the corner: from its brake point, or a little before its entry, to a little
// after its exit.
struct Window {
    // Points into the caller's list, which must outlive the window.
    const names::CornerDefinition* corner;
    float start, end;
};

Window window_of(const names::CornerDefinition& corner, const names::CornerDefinition* previous) {
    const std::uint32_t entry = corner.distance_entry;
    // The distances are unsigned, so no more than the entry itself is taken off: entry 30 with
    // tolerance 50 starts at 0 and does not wrap round.
    std::uint32_t start = entry - std::min(entry, corner.entry_tolerance);
    // The tolerance must not reach back over the previous apex. With that apex at 950, its exit at
    // 990, and an entry at 1000 with tolerance 80, the start of 920 moves to 990.
    if (previous && start < std::min(previous->distance_apex, entry))
        start = std::min(previous->distance_exit, entry);
    const std::uint32_t brake = corner.typical_brake_point;
    // 0 stands for no brake point. A real one may lie inside the previous corner, but not at or
    // before its entry; this is how windows come to overlap.
    if (brake != 0 && brake <= entry && (!previous || brake > previous->distance_entry))
        start = std::min(start, brake);
    return {&corner, static_cast<float>(start),
            static_cast<float>(corner.distance_exit) + static_cast<float>(corner.entry_tolerance)};
}

// Does not need a sorted list. The first corner of the lap gets null, since the last one of the
// lap before is not considered.
const names::CornerDefinition* corner_before(std::span<const names::CornerDefinition> corners,
                                             const names::CornerDefinition& corner) {
    const names::CornerDefinition* previous = nullptr;
    for (const names::CornerDefinition& other : corners)
        if (other.distance_entry < corner.distance_entry
            && (!previous || other.distance_entry >= previous->distance_entry))
            previous = &other;
    return previous;
}

}

std::string localize_corner_label(const Texts& texts, std::string_view label, std::uint8_t corner_number,
                                  settings::CornerNaming naming) {
    using settings::CornerNaming;
    label = trim(label);
    // Checked before the driver's choice of naming, so such a label stays even where only numbers
    // are wanted.
    if (is_turn_label(label)) return std::string(label);
    std::string turn = texts.translate("corner.turn_n", {{"n", std::to_string(corner_number)}});
    // With both, "T 3" is dropped too, or the result would be "Turn 3, T 3". The list of plain
    // words is English, so in other languages such a label gives way to the translated number.
    if (naming == CornerNaming::numbers || label.empty()
        || says_only_the_number(label, corner_number, naming == CornerNaming::both)
        || (texts.language() != Texts::english && is_plain_english(label)))
        return turn;
    const std::string name = with_its_part_translated(texts, label);
    return naming == CornerNaming::names ? name : turn.append(", ").append(name);
}

std::string corner_label(const Texts& texts, const names::CornerDefinition& corner,
                         settings::CornerNaming naming) {
    return localize_corner_label(texts, corner.corner_name, corner.corner_number, naming);
}

const names::CornerDefinition* active_corner_at(std::span<const names::CornerDefinition> corners,
                                                float position) {
    // Of windows that overlap, the one that began last; then a corner that the car has entered, the last of
    // those, or else the next one to come.
    const auto rank = [position](const Window& window) {
        const auto entry = static_cast<float>(window.corner->distance_entry);
        const bool entered = position >= entry;
        // Tuples compare from left to right. The entry is negated for corners still to come, so
        // that the nearest of them ranks highest.
        return std::tuple(window.start, entered, entered ? entry : -entry);
    };
    std::optional<Window> best;
    for (const names::CornerDefinition& corner : corners) {
        const Window window = window_of(corner, corner_before(corners, corner));
        // >= lets the later corner in the list win when all three values are equal.
        if (position >= window.start && position <= window.end && (!best || rank(window) >= rank(*best)))
            best = window;
    }
    return best ? best->corner : nullptr;
}

const names::CornerDefinition* corner_to_name_at(std::span<const names::CornerDefinition> corners,
                                                 float position) {
    const auto to_apex = [position](const names::CornerDefinition& corner) {
        return std::fabs(static_cast<float>(corner.distance_apex) - position);
    };
    const names::CornerDefinition* taken = nullptr;
    // Where two corners overlap, the nearer apex decides. With a corner that ends at 1080 and a
    // next one whose window starts at 1050, position 1070 still gets the first, while
    // active_corner_at gives the second.
    for (const names::CornerDefinition& corner : corners)
        if (position >= static_cast<float>(corner.distance_entry)
            && position <= static_cast<float>(corner.distance_exit)
            && (!taken || to_apex(corner) < to_apex(*taken)))
            taken = &corner;
    return taken ? taken : active_corner_at(corners, position);
}

const names::CornerDefinition* nearest_corner(std::span<const names::CornerDefinition> corners,
                                              float position) {
    const auto off = [position](const names::CornerDefinition& corner) {
        // 0 inside the corner, else the metres to its nearer end: for 1000 to 1100, position 970
        // is 30 off and 1120 is 20 off.
        return std::max({static_cast<float>(corner.distance_entry) - position,
                         position - static_cast<float>(corner.distance_exit), 0.0F});
    };
    const names::CornerDefinition* nearest = nullptr;
    for (const names::CornerDefinition& corner : corners)
        if (off(corner) <= static_cast<float>(corner.entry_tolerance)
            && (!nearest || off(corner) < off(*nearest)))
            nearest = &corner;
    return nearest;
}

std::uint8_t speed_band(float speed) {
    std::uint8_t band = 1;
    for (const float limit : {50.F, 90.F, 130.F, 170.F, 210.F}) {
        // A limit belongs to the band above it: 89 is in band 2, 90 in band 3, and 210 or more in
        // band 6.
        if (speed < limit) break;
        ++band;
    }
    return band;
}

}
