/*
 * Brings stored corner performance into line with freshly loaded corners by following the names of
 * sections. It reads which names are stored at which numbers and then looks for reasons not to
 * trust them: too few names in common, names moved while the count stayed, or a name changed
 * between recorded versions. If none holds, rows take the number that their name has now, and
 * those whose name has disappeared are parked at number 0. The loaded names are recorded as a
 * version before the last check, which depends on finding them there.
 */
#include "database/corners/section_versions.h"

#include "base/digest.h"
#include "database/corners/corner_performance.h"

#include <algorithm>
#include <set>

namespace database {
namespace {

using Names = std::vector<std::string>;
using NumberedNames = std::vector<std::tuple<std::int64_t, std::string>>;

// Rows that go by the corners of track ?1, layout ?2 and game ?3; those of no known game only where nothing
// is changed.
constexpr std::string_view in_scope_from =
    "FROM corner_performance cp LEFT JOIN laps l ON l.lap_id = cp.lap_id WHERE cp.track_name = ?1 AND";
constexpr std::string_view of_game_or_unknown = "AND (cp.game IS NULL OR cp.game = ?3)";
constexpr std::string_view of_game = "AND cp.game = ?3";

// One change of section data after the other, since the program first saw the track: what each version calls
// its corners.
struct Version {
    std::string hash;
    Names names;
};
// The order by rowid makes the versions follow one another as they were first recorded, which the
// search for renames needs. A row whose hash was seen before adds its name to that entry and does
// not start a new one.
Result<std::vector<Version>> recorded_versions(Database& db, const std::string& track) {
    std::vector<Version> versions;
    for (const auto& [hash, name] :
         TRY((db.rows<std::string, std::string>("SELECT section_hash, corner_name FROM section_name_history "
                                                "WHERE track_name = ?1 ORDER BY rowid",
                                                track)))) {
        auto version = std::ranges::find(versions, hash, &Version::hash);
        if (version == versions.end()) version = versions.insert(version, Version{hash, {}});
        version->names.push_back(name);
    }
    return versions;
}

Result<> insert_section_names(Database& db, const TrackName& track,
                              std::span<const names::CornerDefinition> corners) {
    // The hash covers all corners, but only those with a name are stored below, so a version's
    // list of names can be shorter than its list of corners.
    const auto hash = compute_section_hash(corners);
    if (!hash) return {};
    for (const names::CornerDefinition& corner : corners)
        if (!corner.corner_name.empty())
            TRY(
                db.run("INSERT OR IGNORE INTO section_name_history (track_name, section_hash, corner_number, "
                       "corner_name, recorded_at) VALUES (?1, ?2, ?3, ?4, ?5)",
                       track.folded(), *hash, corner.corner_number, corner.corner_name, db.now()));
    return {};
}

// One reconciliation: the corners that were loaded, and what is stored under their track.
class Reconciliation {
public:
    // Keeps a reference to the database and a view of the loaded corners, so both must outlive
    // this object.
    Reconciliation(Database& db, const LoadedCorners& loaded)
        : db_(db),
          track_(loaded.track.folded()),
          layout_(loaded.layout.value_or("")),
          game_(loaded.game),
          corners_(loaded.corners) {
        std::set<std::string> repeated;
        for (const names::CornerDefinition& corner : corners_) {
            if (corner.corner_name.empty()) continue;
            // A name at both 3 and 5 stays in names_ but leaves numbers_. Its rows are then
            // neither moved, as the target would be unclear, nor parked, as the name still exists.
            if (!names_.insert(corner.corner_name).second) repeated.insert(corner.corner_name);
            numbers_[corner.corner_name] = corner.corner_number;
        }
        // Erased only after the loop, because a third corner of the same name would otherwise put
        // it back.
        for (const std::string& name : repeated) numbers_.erase(name);
    }

    Result<std::int64_t> run(const TrackName& track) {
        stored_ = TRY((db_.rows<std::int64_t, std::string>(
            {"SELECT DISTINCT cp.corner_number, cp.corner_name", in_scope_from,
             "cp.corner_name IS NOT NULL AND", lap_has_the_layout, of_game_or_unknown, "AND",
             corner_is_current},
            track_, layout_, game_)));
        // Comes before the names are recorded, so that a different source does not enter this
        // track's series of versions.
        if (is_another_source()) return 0;
        const auto old_count = TRY(stored_section_count());
        TRY(insert_section_names(db_, track, corners_));
        // The count was read before, and the names are recorded even if the history then stays as
        // it is, so a later run can see this version.
        if (is_a_rename(old_count) || !TRY(are_names_trustworthy())) return 0;
        return follow_names();
    }

private:
    bool is_another_source() const {
        std::set<std::string> stored_names;
        for (const auto& [number, name] : stored_) stored_names.insert(name);
        const auto shared =
            std::ranges::count_if(stored_names, [&](auto& name) { return names_.contains(name); });
        // At least half of the stored names must be known: of ten, five are enough and four are
        // not. With no names stored there is nothing to contradict the loaded corners.
        if (stored_names.empty() || static_cast<std::size_t>(2 * shared) >= stored_names.size()) return false;
        log.info(
            "[CVX-3955] {}: loaded corner set shares only {}/{} stored names; treating it as a different "
            "corner source and leaving history untouched",
            track_, shared, stored_names.size());
        return true;
    }

    struct SectionCount {
        std::int64_t count = 0;
        bool stamped = false;  // or estimated
    };
    // Takes the count from the newest row that has one. Otherwise the highest number among the
    // stored names stands in for it, which is too low if the last corners have no named rows.
    Result<SectionCount> stored_section_count() {
        const auto stamped = TRY(db_.first_row<std::int64_t>(
            {"SELECT cp.section_count", in_scope_from, "cp.section_count IS NOT NULL AND", lap_has_the_layout,
             of_game_or_unknown, "AND", corner_is_current, "ORDER BY cp.created_at DESC, cp.id DESC LIMIT 1"},
            track_, layout_, game_));
        if (stamped) return SectionCount{*stamped, true};
        std::int64_t highest = 0;
        for (const auto& [number, name] : stored_) highest = std::max(highest, number);
        return SectionCount{highest, false};
    }

    // As many corners as before, but names at other numbers.
    bool is_a_rename(const SectionCount& old) const {
        std::int64_t count = 0;
        // This is the highest number and not the number of entries, so that it can be compared
        // with the estimate from stored rows.
        for (const names::CornerDefinition& corner : corners_)
            count = std::max<std::int64_t>(count, corner.corner_number);
        const auto moved = std::ranges::count_if(stored_, [&](const auto& row) {
            const auto& [number, name] = row;
            const auto now = numbers_.find(name);
            // Parked rows at 0 have not moved, and names that are gone or occur twice have no
            // single new number, so none of them count.
            return number != 0 && now != numbers_.end() && now->second != number;
        });
        // If "Hairpin" goes from 4 to 5 and there are 12 corners before and after, the names were
        // changed and the numbers still hold. With 13 corners now, one was put in before it and
        // the rows should follow the name.
        if (count != old.count || moved == 0) return false;
        log.info(
            "[CVX-4296] {}: {} stored names sit at a different corner number but the section count is "
            "unchanged ({}, {}); that reads as a rename, not a reorder, so history stays where it was "
            "recorded",
            track_, moved, count, old.stamped ? "stamped" : "estimated from stored rows");
        return true;
    }

    // Not when some version since the one of the stored rows gave an old name to another corner.
    Result<bool> are_names_trustworthy() {
        const auto stored_hash = TRY(db_.first_row<std::string>(
            {"SELECT cp.section_hash", in_scope_from, "cp.section_hash IS NOT NULL AND", lap_has_the_layout,
             of_game_or_unknown, "AND", corner_is_current, "ORDER BY cp.created_at DESC, cp.id DESC LIMIT 1"},
            track_, layout_, game_));
        // Without a hash there is nothing to check, and renumber changes no row that lacks one. An
        // equal hash means that numbers and names are the same as when the row was stored.
        if (!stored_hash || stored_hash == compute_section_hash(corners_)) return true;
        const auto versions = TRY(recorded_versions(db_, track_));
        const auto stored = std::ranges::find(versions, *stored_hash, &Version::hash);
        if (stored == versions.end()) {
            log.info(
                "[CVX-4643] {}: rows carry section version {}, which was never recorded, so their names "
                "cannot "
                "be checked and history stays where it was recorded",
                track_, *stored_hash);
            return false;
        }
        // Looks at each pair of neighbours from the stored version on. A, B, C followed by A, D, C
        // is a rename; followed by A, B, X, C it is not, as the number of names differs. The order
        // counts too, so two names that change places are also taken for a rename.
        const bool renamed =
            std::adjacent_find(stored, versions.end(),
                               [](const Version& a, const Version& b) {
                                   return a.names.size() == b.names.size() && a.names != b.names;
                               })
            != versions.end();
        if (renamed)
            log.info(
                "[CVX-4643] {}: a section was renamed in place since the version these rows were recorded "
                "under, so their names no longer identify their corners; history stays where it was recorded",
                track_);
        return !renamed;
    }

    Result<std::int64_t> follow_names() {
        std::int64_t named = 0, moved = 0, parked = 0;
        // Rows without a name first get the one that the loaded list has at their number; their
        // number stays.
        for (const auto& [name, number] : numbers_)
            named +=
                TRY(db_.change({"UPDATE corner_performance SET corner_name = ?4 WHERE id IN (SELECT cp.id",
                                in_scope_from, "cp.corner_number = ?5 AND cp.corner_name IS NULL AND",
                                lap_has_the_layout, of_game, "AND", corner_is_current, ")"},
                               track_, layout_, game_, name, number));
        // The rows are chosen by name and not by number, so the moves do not disturb each other: a
        // row of one name that arrives at 4 is not taken along when the name that was at 4 goes to
        // 5.
        for (const auto& [name, number] : numbers_) moved += TRY(renumber(name, number));
        std::set<std::string> gone;
        for (const auto& [number, name] : stored_)
            if (!names_.contains(name)) gone.insert(name);
        for (const std::string& name : gone) parked += TRY(renumber(name, 0));
        if (moved != 0 || parked != 0)
            log.info(
                "[CVX-3955] {} section layout changed: moved {} corner_performance rows, parked {} whose "
                "section is not in the current file",
                track_, moved, parked);
        return named + moved + parked;
    }

    // Rows that already have the number are left out, so the result counts real changes. Parked
    // rows stay at 0. The condition on the hash spares rows that relearn_corners.cpp has numbered
    // by place, as it clears their hash.
    Result<std::int64_t> renumber(const std::string& name, std::int64_t number) {
        return db_.change(
            {"UPDATE corner_performance SET corner_number = ?5 WHERE id IN (SELECT cp.id", in_scope_from,
             "cp.corner_name = ?4 AND cp.corner_number NOT IN (0, ?5)", "AND cp.section_hash IS NOT NULL AND",
             lap_has_the_layout, of_game, "AND", corner_is_current, ")"},
            track_, layout_, game_, name, number);
    }

    Database& db_;
    std::string track_, layout_, game_;
    std::span<const names::CornerDefinition> corners_;
    std::set<std::string> names_;
    std::map<std::string, std::int64_t> numbers_;  // by name; without names that occur twice
    NumberedNames stored_;
};

}

std::optional<std::string> compute_section_hash(std::span<const names::CornerDefinition> corners) {
    if (corners.empty()) return std::nullopt;
    std::vector<std::pair<std::uint8_t, std::string>> names;
    for (const names::CornerDefinition& corner : corners)
        names.emplace_back(corner.corner_number, corner.corner_name);
    // Sorted by number and then name, so the same corners give the same hash in whatever order
    // they were loaded.
    std::ranges::sort(names);
    std::string bytes;
    // Corner 1 named "A" adds the byte 1, then "A" and a line break. Distances are not part of it,
    // so a moved apex alone gives no new version.
    for (const auto& [number, name] : names)
        bytes.append(1, static_cast<char>(number)).append(name).append(1, '\n');
    return blake3_hex(bytes).substr(0, 16);
}

Result<std::int64_t> reconcile_corner_names(Database& db, const LoadedCorners& loaded) {
    if (loaded.corners.empty()) return 0;
    // The recorded names and the changed rows belong together in one transaction. It is committed
    // even if no row was changed, since the loaded version may have been recorded all the same.
    auto transaction = TRY(db.begin());
    const std::int64_t changed = TRY(Reconciliation(db, loaded).run(loaded.track));
    TRY(transaction.commit());
    return changed;
}

}
