/*
 * Moves stored history from the numbers of one corner list to those of another. A renumbering is
 * built from the apexes of both lists, and each kind of row is then read in full, matched and
 * either given its new number or marked as gone. Rows that were marked gone earlier are collected
 * before this starts and tried against the new list at the end, by their place alone. Passes,
 * mistakes and tips go by the list that the history is numbered by, focus outcomes by the list
 * that is being replaced, so the two groups are decided separately.
 */
#include "database/corners/relearn_corners.h"

#include "base/numbers.h"
#include "base/text.h"
#include "database/corners/corner_performance.h"
#include "database/driving/lap_rules.h"
#include "names/corner_words.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace database {
namespace {

bool is_near(const names::CornerDefinition& corner, float distance) {
    return std::abs(static_cast<float>(corner.distance_apex) - distance) <= 100;
}

// The only corner near this place that no other old corner could have become.
std::optional<std::uint8_t> only_corner_near(std::span<const names::CornerDefinition> new_corners,
                                             std::span<const names::CornerDefinition> old_corners,
                                             float distance) {
    // Makes a test for a given place, since the same test is needed around the recorded distance
    // and then around the apex that was found.
    const auto near = [](float place) {
        return [place](const names::CornerDefinition& corner) { return is_near(corner, place); };
    };
    // With new apexes at 500 and 580 m, a row at 540 m is near both and gets no number. Exactly
    // one match also means that the search below cannot come back empty.
    if (std::ranges::count_if(new_corners, near(distance)) != 1) return std::nullopt;
    const names::CornerDefinition& found = *std::ranges::find_if(new_corners, near(distance));
    const auto apex = static_cast<float>(found.distance_apex);
    // Looks back from the new corner: if old apexes at 450 and 560 m are both near a new one at
    // 500 m, either could have become it. An empty old list passes this test.
    if (std::ranges::count_if(old_corners, near(apex)) > 1) return std::nullopt;
    return found.corner_number;
}

// What an old corner is in the new list. In a chicane others are near, too: there it is the one that is far
// nearer than any other.
std::optional<std::uint8_t> same_corner(std::span<const names::CornerDefinition> new_corners,
                                        std::span<const names::CornerDefinition> old_corners, float apex) {
    const auto apart = [](const names::CornerDefinition& corner, float place) {
        return std::abs(static_cast<float>(corner.distance_apex) - place);
    };
    const auto found =
        std::ranges::min_element(new_corners, {}, [&](const auto& corner) { return apart(corner, apex); });
    // An empty new list ends here, as does one whose nearest apex is more than 100 m away.
    if (found == new_corners.end() || !is_near(*found, apex)) return std::nullopt;
    // Say the old apex is at 1000 m and the new ones are at 1010 and 1060 m. The nearest is 10 m
    // away, so the reach is 20 m and the other one does not count. With new apexes at 1030 and
    // 1050 m the reach is 60 m, both count, and the corner has no certain successor.
    const float reach = 2 * apart(*found, apex);
    const auto candidates = [&](std::span<const names::CornerDefinition> corners, float place) {
        return std::ranges::count_if(corners, [&](const names::CornerDefinition& corner) {
            return is_near(corner, place) && apart(corner, place) <= reach;
        });
    };
    // The second count asks the same from the new corner's side. Of two old corners that share a
    // nearest new one, each would have to be more than twice as near as the other, so they can
    // never both become it.
    const bool is_certain = candidates(new_corners, apex) == 1
                            && candidates(old_corners, static_cast<float>(found->distance_apex)) == 1;
    return is_certain ? std::optional(found->corner_number) : std::nullopt;
}

// Compares only places, in order. Lists that differ in nothing but names or numbers count as the
// same, and then no history is moved.
bool same_apexes(std::span<const names::CornerDefinition> a, std::span<const names::CornerDefinition> b) {
    return std::ranges::equal(a, b, {}, &names::CornerDefinition::distance_apex,
                              &names::CornerDefinition::distance_apex);
}

// Rows that were recorded since corners were first learned here: the older ones go by other numbers.
constexpr std::string_view since_first_learned =
    "EXISTS (SELECT 1 FROM learned_corner_epochs e WHERE e.track_name = ?1 AND e.layout = ?2 "
    "AND e.game IN ('', ?3) AND e.first_learned_at <";

using Recorded = std::tuple<std::int64_t, std::int64_t, std::optional<double>>;  // row, corner, distance

// Counts for the log: rows that got a number from the new list, and rows whose corner is not in
// it.
struct Carried {
    std::int64_t renumbered = 0, gone = 0;
};

// `renumber` gets the row and its new number, `mark_gone` the row and the time.
Result<Carried> carry(const std::vector<Recorded>& rows, const CornerRenumbering& numbers, std::int64_t now,
                      const std::function<Result<>(std::int64_t, std::uint8_t)>& renumber,
                      Statement mark_gone) {
    // The rows were all read before the first one is changed, so each moves once. If 3 becomes 4
    // and 4 becomes 5, a row that has just become 4 is not taken for an old 4 and moved on to 5.
    Carried carried;
    for (const auto& [id, old_number, distance] : rows) {
        const auto number = match_corner_by_distance(numbers, old_number, distance);
        TRY(number ? renumber(id, *number) : mark_gone.run(id, now));
        ++(number ? carried.renumbered : carried.gone);
    }
    return carried;
}

// Gives either the passes that still count or those marked as gone, as are_gone says. Number 0 is
// left out, as it stands for no corner of the list. The parameters must keep this order, because
// since_first_learned relies on track, layout and game being the first three.
Result<std::vector<Recorded>> passes_here(Database& db, const LearnedList& list, bool are_gone) {
    return db.rows<std::int64_t, std::int64_t, std::optional<double>>(
        {"SELECT cp.id, cp.corner_number, cp.apex_distance FROM", corner_performance_with_laps,
         "WHERE cp.track_name = ?1 AND cp.corner_number > 0 AND (cp.corner_removed_at IS NOT NULL) = ?4",
         "AND (cp.game IS NULL OR cp.game = ?3) AND", lap_has_the_layout, "AND", since_first_learned,
         "cp.created_at)"},
        list.track.folded(), list.layout.value_or(""), list.game, are_gone);
}

// The name and the section hash belonged to the former numbering and are cleared with it. Clearing
// the removal time as well lets the same statement bring back a pass that was gone.
Result<> renumber_pass(Database& db, std::int64_t id, std::uint8_t number, std::size_t corners) {
    return db.run(
        "UPDATE corner_performance SET corner_number = ?2, corner_name = NULL, "
        "section_hash = NULL, section_count = ?3, corner_removed_at = NULL WHERE id = ?1",
        id, number, static_cast<std::int64_t>(corners));
}

Result<Carried> carry_performance(Database& db, const LearnedList& list, const CornerRenumbering& numbers) {
    const auto rows = TRY(passes_here(db, list, false));
    const auto renumber = [&](std::int64_t id, std::uint8_t number) {
        return renumber_pass(db, id, number, numbers.new_corners.size());
    };
    // A pass that is gone keeps its old number and its name; the time in corner_removed_at is what
    // sets it apart. Without a section hash it is also left alone by the moves by name in
    // section_versions.cpp.
    return carry(rows, numbers, db.now(), renumber,
                 TRY(db.prepare("UPDATE corner_performance SET corner_removed_at = ?2, section_hash = NULL "
                                "WHERE id = ?1")));
}

// The left join keeps a mistake whose lap is not stored in the reading; the conditions that follow
// then decide about it. The track cannot be compared in the query, so its name is read along and
// folded below.
Result<std::vector<Recorded>> mistakes_here(Database& db, const LearnedList& list, bool are_gone) {
    const auto mistakes = TRY((db.rows<std::int64_t, std::int64_t, std::optional<double>, std::string>(
        {"SELECT m.id, m.corner_number, m.distance, s.track_name FROM mistakes m",
         "JOIN sessions s ON s.session_id = m.session_id LEFT JOIN laps l ON l.lap_id = m.lap_id",
         "WHERE m.corner_number > 0 AND (m.corner_removed_at IS NOT NULL) = ?4 AND (s.game IS NULL OR s.game "
         "= ?3) AND",
         lap_has_the_layout, "AND", since_first_learned, "m.created_at)"},
        list.track.folded(), list.layout.value_or(""), list.game, are_gone)));
    std::vector<Recorded> here;  // sessions hold the track's name as it was given
    for (const auto& [id, number, distance, track] : mistakes)
        if (TrackName{track}.folded() == list.track.folded()) here.emplace_back(id, number, distance);
    return here;
}

// Serves both uses: for a mistake that still counts the removal time is already NULL, and for one
// that was gone clearing it brings the mistake back.
Result<> renumber_mistake(Database& db, std::int64_t id, std::uint8_t number) {
    return db.run("UPDATE mistakes SET corner_number = ?2, corner_removed_at = NULL WHERE id = ?1", id,
                  number);
}

Result<Carried> carry_mistakes(Database& db, const LearnedList& list, const CornerRenumbering& numbers) {
    const auto rows = TRY(mistakes_here(db, list, false));
    const auto renumber = [&](std::int64_t id, std::uint8_t number) {
        return renumber_mistake(db, id, number);
    };
    return carry(rows, numbers, db.now(), renumber,
                 TRY(db.prepare("UPDATE mistakes SET corner_removed_at = ?2 WHERE id = ?1")));
}

// But not "Turn 1" in "Turn 12"
std::string with_other_corner(std::string text, std::string_view corner, std::string_view other) {
    for (std::size_t at = text.find(corner); at != text.npos; at = text.find(corner, at)) {
        const std::size_t end = at + corner.size();
        // A digit right after the match means a longer number: looking for "Turn 1", the text
        // "Turn 1, then Turn 12" has only its first corner replaced.
        const bool is_longer = end < text.size() && text[end] >= '0' && text[end] <= '9';
        if (!is_longer) text.replace(at, corner.size(), other);
        // Goes on behind what was just written. When "Turn 1" becomes "Turn 12", a search from the
        // same place would find "Turn 1" again and never end.
        at += is_longer ? corner.size() : other.size();
    }
    return text;
}

struct SaidOfCorner {
    std::int64_t tip_id = 0;
    std::string label, category, text;
};
// Finds the sessions of this track and layout first and then reads the tips of each. The two
// queries number their parameters differently: the layout is ?1 in the first but ?2 in the second,
// where since_first_learned needs the track in front.
Result<std::vector<SaidOfCorner>> said_here(Database& db, const LearnedList& list) {
    const std::string track = list.track.folded(), layout = list.layout.value_or("");
    std::vector<SaidOfCorner> here;
    for (const auto& [session, its_track] : TRY((db.rows<std::int64_t, std::string>(
             {"SELECT s.session_id, s.track_name FROM sessions s WHERE (s.game IS NULL OR s.game = ?2)",
              "AND IFNULL(", layout_of_session, ", '') = ?1"},
             layout, list.game)))) {
        if (TrackName{its_track}.folded() != track) continue;
        for (auto& [id, label, category, text] :
             TRY((db.rows<std::int64_t, std::string, std::string, std::string>(
                 {"SELECT tip_id, corner_label, IFNULL(category, ''), text FROM coaching_tips",
                  "WHERE session_id = ?4 AND corner_label <> '' AND", since_first_learned, "created_at)"},
                 track, layout, list.game, session))))
            here.push_back({id, std::move(label), std::move(category), std::move(text)});
    }
    return here;
}

// What was said of "Turn 12" stands beside the corner that has its number, and is repeated with that. Of one
// that is gone it stays as it was said, beside none.
Result<> carry_tips(Database& db, const LearnedList& list, const CornerRenumbering& numbers) {
    constexpr std::string_view turn = "Turn ";
    auto rename = TRY(
        db.prepare("UPDATE coaching_tips SET corner_label = ?2, category = ?3, text = ?4 WHERE tip_id = ?1"));
    auto set_apart =
        TRY(db.prepare("UPDATE coaching_tips SET corner_label = NULL, category = ?2 WHERE tip_id = ?1"));
    for (const auto& [id, label, category, text] : TRY(said_here(db, list))) {
        const std::string corner = names::corner_in_english(label);
        if (!corner.starts_with(turn)) continue;
        // This is a view into corner, which therefore has to live as long as digits is used.
        const std::string_view digits = std::string_view(corner).substr(turn.size());
        // If no number can be read, 0 is looked up instead, and unless the old list has a corner 0
        // the tip stays as it is.
        const auto carried = numbers.numbers.find(number_from<std::uint8_t>(digits).value_or(0));
        // Leaves alone tips whose corner the old list does not know or whose number stays the
        // same. A corner that is gone has an empty value, which equals no number, so it gets past
        // this line.
        if (carried == numbers.numbers.end() || carried->first == carried->second) continue;
        const std::string of_corner = ":" + label;
        // The category may name the corner too, after a colon, and that part is taken out. With
        // its label NULL the tip is no longer found by said_here, so later lists do not touch it.
        if (!carried->second) {
            TRY(set_apart.run(id, replace_all(category, of_corner, "")));
            continue;
        }
        // Only the digits at the end of the label are exchanged, and the word before them stays in
        // its own language. If "Kurve 12" is read as "Turn 12" and 12 becomes 14, the label is cut
        // to "Kurve " and ends as "Kurve 14".
        const std::string now =
            fmt::format("{}{}", label.substr(0, label.size() - digits.size()), *carried->second);
        TRY(rename.run(id, now, replace_all(category, of_corner, ":" + now),
                       with_other_corner(text, label, now)));
    }
    return {};
}

// What belonged to a corner that was gone.
struct Gone {
    std::vector<Recorded> passes, mistakes;
};
Result<Gone> gone_here(Database& db, const LearnedList& list) {
    return Gone{TRY(passes_here(db, list, true)), TRY(mistakes_here(db, list, true))};
}

// Nobody knows any more by which list they were numbered: only their place on the lap counts.
Result<std::int64_t> give_back(Database& db, const Gone& gone,
                               std::span<const names::CornerDefinition> corners) {
    std::int64_t returned = 0;
    const auto each = [&](const std::vector<Recorded>& rows, const auto& renumber) -> Result<> {
        for (const auto& [id, old_number, distance] : rows) {
            // A distance that is missing, not finite, zero or negative says nothing about the
            // place; such a row stays gone.
            const bool has_place = distance && std::isfinite(*distance) && *distance > 0;
            // The old list is passed as empty on purpose, as there is none to compare with. The
            // row comes back if exactly one corner of the present list is within 100 m.
            const auto number =
                has_place ? only_corner_near(corners, {}, static_cast<float>(*distance)) : std::nullopt;
            if (!number) continue;
            TRY(renumber(id, *number));
            ++returned;
        }
        return {};
    };
    TRY(each(gone.passes, [&](std::int64_t id, std::uint8_t number) {
        return renumber_pass(db, id, number, corners.size());
    }));
    TRY(each(gone.mistakes,
             [&](std::int64_t id, std::uint8_t number) { return renumber_mistake(db, id, number); }));
    return returned;
}

Result<Carried> carry_focus_outcomes(Database& db, const LearnedList& list,
                                     const CornerRenumbering& numbers) {
    // These rows are read with NULL for their distance, so the number alone decides. A segment
    // that the old list does not have cannot be found by its place and is marked as gone.
    const auto rows = TRY((db.rows<std::int64_t, std::int64_t, std::optional<double>>(
        R"sql(SELECT f.focus_id, f.segment, NULL
              FROM coaching_focus_outcomes f JOIN sessions s ON s.session_id = f.session_id
              WHERE f.track = ?1 AND IFNULL(f.layout, '') = ?2 AND f.corner_removed_at IS NULL
                  AND (s.game IS NULL OR s.game = ?3))sql",
        list.track.folded(), list.layout.value_or(""), list.game)));
    const auto renumber = [&](std::int64_t id, std::uint8_t number) {
        return db.run("UPDATE coaching_focus_outcomes SET segment = ?2 WHERE focus_id = ?1", id, number);
    };
    return carry(
        rows, numbers, db.now(), renumber,
        TRY(db.prepare("UPDATE coaching_focus_outcomes SET corner_removed_at = ?2 WHERE focus_id = ?1")));
}

}

CornerRenumbering build_corner_renumbering(std::span<const names::CornerDefinition> old_corners,
                                           std::span<const names::CornerDefinition> new_corners) {
    // Holds copies of both lists, so the result stays usable after the spans it was built from
    // have ended.
    CornerRenumbering renumbering{.old_corners = {old_corners.begin(), old_corners.end()},
                                  .new_corners = {new_corners.begin(), new_corners.end()}};
    // Every old corner gets an entry, with an empty value if it is gone. That keeps "gone" apart
    // from "not in the old list", which match_corner_by_distance treats differently.
    for (const names::CornerDefinition& corner : old_corners)
        renumbering.numbers[corner.corner_number] =
            same_corner(new_corners, old_corners, static_cast<float>(corner.distance_apex));
    return renumbering;
}

std::optional<std::uint8_t> match_corner_by_distance(const CornerRenumbering& renumbering,
                                                     std::int64_t corner_number,
                                                     std::optional<double> distance) {
    // A number of the old list is settled by the map even if its corner is gone; the distance is
    // not asked then. The search compares whole 64-bit numbers, so a stored 260 is not cut down to
    // 4 as it would be by a conversion to the key's type.
    if (const auto old = std::ranges::find(renumbering.numbers, corner_number,
                                           &decltype(renumbering.numbers)::value_type::first);
        old != renumbering.numbers.end())
        return old->second;
    if (!distance || !std::isfinite(*distance) || *distance <= 0) return std::nullopt;
    return only_corner_near(renumbering.new_corners, renumbering.old_corners, static_cast<float>(*distance));
}

Result<std::int64_t> give_back_corner_history(Database& db, const LearnedList& list) {
    // For use without a renumbering: it takes the list as stored at the moment of the call, so
    // that list has to be saved first.
    return give_back(db, TRY(gone_here(db, list)), TRY(get_learned_corners(db, list)));
}

Result<> carry_corner_history(Database& db, const LearnedList& list, const Relearned& corners) {
    const std::string track = list.track.folded();
    // Without a list that the history goes by, or with the same apexes as before, the numbers
    // still hold and passes, mistakes and tips are left alone.
    if (!corners.numbered_by.empty() && !same_apexes(corners.numbered_by, corners.learned)) {
        // Must be read before the rows are carried. Otherwise give_back would also get the rows
        // that are marked as gone just below, and could number them by place without looking at
        // rival old corners.
        const Gone before = TRY(gone_here(db, list));
        const auto numbers = build_corner_renumbering(corners.numbered_by, corners.learned);
        const Carried passes = TRY(carry_performance(db, list, numbers));
        const Carried mistakes = TRY(carry_mistakes(db, list, numbers));
        TRY(carry_tips(db, list, numbers));
        const std::int64_t returned = TRY(give_back(db, before, corners.learned));
        log.info(
            "[CORNERS] '{}': {} history rows renumbered onto the new list ({} to {} corners), {} kept but "
            "excluded (their corner is gone), {} of earlier ones back",
            track, passes.renumbered + mistakes.renumbered, corners.numbered_by.size(),
            corners.learned.size(), passes.gone + mistakes.gone, returned);
    }
    // For a first list own is empty, so the renumbering knows no corner and all focus outcomes
    // found for this track and layout are marked as removed.
    if (corners.own.empty() || !same_apexes(corners.own, corners.learned)) {
        const auto numbers = build_corner_renumbering(corners.own, corners.learned);
        const Carried outcomes = TRY(carry_focus_outcomes(db, list, numbers));
        log.info(
            "[CORNERS] '{}': {} focus outcome rows renumbered onto the new list, {} kept but marked corner "
            "removed",
            track, outcomes.renumbered, outcomes.gone);
    }
    return {};
}

}
