/*
 * Stores car setups as rows of one table and reads them back as SetupSnapshotRecord. A row has to
 * be inserted first; add_slides and finalize_snapshot_pace later update rows that they find by
 * session, and without a match they change nothing. The column lists are shared by the insert and
 * by read(), through which the functions that return snapshots go, so the order of columns,
 * described fields and numbered parameters must stay the same. Values for four wheels travel as
 * one text and are taken apart on reading.
 */
#include "database/setups/snapshots.h"

#include "base/numbers.h"
#include "base/statistics.h"
#include "base/text.h"
#include "database/driving/car_models.h"
#include "database/driving/lap_rules.h"
#include "database/driving/sessions_and_laps.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>

namespace database {

// The UNIQUE key is the one that insert_setup_snapshot names in ON CONFLICT, and SQLite refuses
// that statement if the two differ. IF NOT EXISTS leaves an existing table as it is, so a column
// added here alone does not reach a database that already has the table.
constinit const Sql snapshots_tables = R"sql(
-- Four wheels in one text are "quads", in the order FL, FR, RL, RR.
CREATE TABLE IF NOT EXISTS setup_snapshots (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    car TEXT NOT NULL,    -- as given
    track TEXT NOT NULL,  -- folded
    session_id TEXT,      -- the number as a text
    session_type TEXT NOT NULL,
    weather TEXT NOT NULL,
    created_at INTEGER NOT NULL,
    setup_hash TEXT NOT NULL,
    is_proposal INTEGER NOT NULL DEFAULT 0,
    rear_wing INTEGER DEFAULT 0,
    splitter INTEGER DEFAULT 0,
    camber TEXT,
    toe TEXT,
    caster_lf INTEGER DEFAULT 0,
    caster_rf INTEGER DEFAULT 0,
    steer_ratio INTEGER DEFAULT 0,
    tc1 INTEGER DEFAULT 0,
    tc2 INTEGER DEFAULT 0,
    abs INTEGER DEFAULT 0,
    ecu_map INTEGER DEFAULT 0,
    arb_front INTEGER DEFAULT 0,
    arb_rear INTEGER DEFAULT 0,
    wheel_rate TEXT,
    bump_stop_rate TEXT,
    bump_stop_range TEXT,
    ride_height TEXT,
    bump_slow TEXT,
    bump_fast TEXT,
    rebound_slow TEXT,
    rebound_fast TEXT,
    brake_duct_front INTEGER DEFAULT 0,
    brake_duct_rear INTEGER DEFAULT 0,
    brake_bias REAL DEFAULT 0.0,
    brake_torque INTEGER DEFAULT 100,
    brake_pad_front INTEGER DEFAULT 0,
    brake_pad_rear INTEGER DEFAULT 0,
    diff_preload INTEGER DEFAULT 0,
    tire_pressures TEXT,
    fuel_load REAL DEFAULT 0.0,
    tyre_set INTEGER DEFAULT 0,
    avg_lap_time REAL,  -- of a setup that was driven, as the other times
    best_lap_time REAL,
    total_laps INTEGER DEFAULT 0,
    wheelspin_rate REAL DEFAULT 0.0,
    applied_fingerprint TEXT,
    median_lap_time REAL,
    lap_spread REAL,
    zero_quads_recorded INTEGER,
    is_ignored INTEGER NOT NULL DEFAULT 0,
    slide_laps INTEGER NOT NULL DEFAULT 0,  -- on which the next six were counted
    understeers INTEGER NOT NULL DEFAULT 0,
    slow_understeers INTEGER NOT NULL DEFAULT 0,
    fast_understeers INTEGER NOT NULL DEFAULT 0,
    oversteers INTEGER NOT NULL DEFAULT 0,
    slow_oversteers INTEGER NOT NULL DEFAULT 0,
    fast_oversteers INTEGER NOT NULL DEFAULT 0,
    UNIQUE (car, track, session_id, setup_hash, is_proposal)
);
)sql";

namespace {

using S = SetupSnapshotRecord;
using MaybeText = std::optional<std::string>;

// The part of a snapshot that lies in columns as it is
struct PlainValues : S {};
constexpr auto description(Of<PlainValues>) {
    // In the order of `plain_columns`: these fields are bound as ?1 to ?24 on insert and filled
    // from the same columns on reading.
    return record("PlainValues", field<&S::id>(), field<&S::car>(), field<&S::track>(),
                  field<&S::session_id>(), field<&S::session_type>(), field<&S::weather>(),
                  field<&S::created_at>(), field<&S::setup_hash>(), field<&S::is_proposal>(),
                  field<&S::rear_wing>(), field<&S::splitter>(), field<&S::arb_front>(),
                  field<&S::arb_rear>(), field<&S::brake_duct_front>(), field<&S::brake_duct_rear>(),
                  field<&S::diff_preload>(), field<&S::tc1>(), field<&S::tc2>(), field<&S::abs>(),
                  field<&S::ecu_map>(), field<&S::brake_bias>(), field<&S::fuel_load>(),
                  field<&S::applied_fingerprint>(), field<&S::is_ignored>());
}
constexpr std::string_view plain_columns = R"sql(
    id, car, track, session_id, session_type, weather, created_at, setup_hash, is_proposal, rear_wing, splitter,
    arb_front, arb_rear, brake_duct_front, brake_duct_rear, diff_preload, tc1, tc2, abs, ecu_map, brake_bias,
    fuel_load, applied_fingerprint, is_ignored)sql";

// In the order of `quad_columns`. Both the insert and read() go by the index alone, so a swap in
// one list would store or load one quad as another.
constexpr std::array quads{&S::camber,          &S::toe,          &S::wheel_rate,   &S::ride_height,
                           &S::bump_slow,       &S::rebound_slow, &S::rebound_fast, &S::bump_stop_rate,
                           &S::bump_stop_range, &S::bump_fast};
constexpr std::string_view quad_columns = R"sql(
    camber, toe, wheel_rate, ride_height, bump_slow, rebound_slow, rebound_fast, bump_stop_rate, bump_stop_range,
    bump_fast)sql";
using QuadTexts = std::array<MaybeText, quads.size()>;

template <class Number>
std::string quad_text(const std::array<Number, 4>& values) {
    // Values 1, -2, 3, 4 become "[1,-2,3,4]", the form that quad_from takes apart.
    return fmt::format("[{}]", fmt::join(values, ","));
}

// Takes "[1, -2, 3, 4]" as well as the same without brackets or spaces. A missing text, a count
// other than four or a single piece that is no number gives none for the whole quad, never a
// partly filled one.
std::optional<Quad> quad_from(const MaybeText& stored) {
    if (!stored) return std::nullopt;
    std::string_view text = trim(*stored);
    while (text.starts_with('[')) text.remove_prefix(1);
    while (text.ends_with(']')) text.remove_suffix(1);
    const auto pieces = split(text, ',');
    Quad quad{};
    if (pieces.size() != quad.size()) return std::nullopt;
    for (std::size_t i = 0; i < quad.size(); ++i) {
        const auto number = number_from<std::int32_t>(trim(pieces[i]));
        if (!number) return std::nullopt;
        quad[i] = *number;
    }
    return quad;
}

}

Result<> insert_setup_snapshot(Database& db, const SetupSnapshotRecord& snapshot) {
    PlainValues plain{snapshot};
    // An id of NULL lets SQLite assign a new one. The id of a record that was read earlier would
    // collide with its own row, and the conflict clause covers only the UNIQUE key, not the id.
    plain.id.reset();
    // Readers look for the folded name, so the track has to be stored in that form.
    plain.track = TrackName{snapshot.track}.folded();
    QuadTexts texts;
    for (std::size_t i = 0; i < quads.size(); ++i)
        if (const auto& quad = snapshot.*quads[i]) texts[i] = quad_text(*quad);
    // The plain values take ?1 to ?24, the ten quads ?25 to ?34 and the pressures ?35, so a new
    // column shifts the numbers in both lists. On a conflict the row keeps its id, session type
    // and weather. Its slide counts go back to 0, because they belong to the values being
    // replaced. The final 1 marks that zeros in this row's quads are real values, which read()
    // needs to know.
    return db.run({"INSERT INTO setup_snapshots (", plain_columns, ",", quad_columns, R"sql(,
            tire_pressures, zero_quads_recorded)
        VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13, ?14, ?15, ?16, ?17, ?18, ?19, ?20, ?21, ?22,
            ?23, ?24, ?25, ?26, ?27, ?28, ?29, ?30, ?31, ?32, ?33, ?34, ?35, 1)
        ON CONFLICT(car, track, session_id, setup_hash, is_proposal) DO UPDATE SET
            (created_at, rear_wing, splitter, arb_front, arb_rear, brake_duct_front, brake_duct_rear, diff_preload,
             tc1, tc2, abs, ecu_map, brake_bias, fuel_load, applied_fingerprint, is_ignored,)sql",
                   quad_columns, R"sql(,
             tire_pressures, zero_quads_recorded)
            = (?7, ?10, ?11, ?12, ?13, ?14, ?15, ?16, ?17, ?18, ?19, ?20, ?21, ?22, ?23, ?24, ?25, ?26, ?27, ?28,
               ?29, ?30, ?31, ?32, ?33, ?34, ?35, 1),
            (slide_laps, understeers, slow_understeers, fast_understeers, oversteers, slow_oversteers,
             fast_oversteers)
            = (0, 0, 0, 0, 0, 0, 0))sql"},
                  plain, texts, quad_text(snapshot.tire_pressures));
}

// Adds to the counts: calls with 3 and then 2 laps leave 5 in slide_laps. `created_at` must be
// that of the latest insert, since a repeated insert gives the row a new time, and the old one
// then matches nothing. The session number becomes a text because the column holds it as one.
Result<> add_slides(Database& db, std::int64_t session_id, std::int64_t created_at, const Slides& slides) {
    return db.run(R"sql(
        UPDATE setup_snapshots SET slide_laps = slide_laps + ?3, understeers = understeers + ?4,
            slow_understeers = slow_understeers + ?5, fast_understeers = fast_understeers + ?6,
            oversteers = oversteers + ?7, slow_oversteers = slow_oversteers + ?8,
            fast_oversteers = fast_oversteers + ?9
        WHERE session_id = ?1 AND created_at = ?2)sql",
                  std::to_string(session_id), created_at, slides);
}

namespace {

// Follows the two shared lists in a SELECT and ends with WHERE, so a caller goes on directly with
// its condition. The seven slide columns come in the order of the fields of Slides.
constexpr std::string_view read_columns = R"sql(,
    slide_laps, understeers, slow_understeers, fast_understeers, oversteers, slow_oversteers, fast_oversteers,
    IFNULL(zero_quads_recorded, 0), avg_lap_time, median_lap_time, lap_spread, total_laps
    FROM setup_snapshots WHERE)sql";

// A mod may have the id of another game's car. Of old sessions nobody knows the game.
constexpr std::string_view of_last_game = R"sql(
    AND IFNULL((SELECT s.game FROM sessions s
                WHERE s.session_id = CAST(setup_snapshots.session_id AS INTEGER)) = ?3, 1))sql";

template <class... Names>
Result<std::vector<SetupSnapshotRecord>> read(Database& db, const Sql& statement, const Names&... names) {
    using Time = std::optional<double>;
    // The types take the columns from left to right: plain values, quads, slides, the zero marker,
    // three times and the lap count.
    auto rows = TRY(
        (db.rows<PlainValues, QuadTexts, Slides, bool, Time, Time, Time, std::int32_t>(statement, names...)));
    std::vector<SetupSnapshotRecord> snapshots;
    for (auto& [plain, texts, slides, zeros_are_values, average, middle, spread, laps] : rows) {
        S& snapshot = snapshots.emplace_back(std::move(plain));
        // In a row without the zero marker, "[0,0,0,0]" may just mean that nothing was recorded,
        // so the field stays empty. With the marker the same text is read as four zeros.
        for (std::size_t i = 0; i < quads.size(); ++i)
            if (const auto quad = quad_from(texts[i]); zeros_are_values || quad != Quad{})
                snapshot.*quads[i] = quad;
        snapshot.slides = slides;
        snapshot.avg_lap_time = average;
        snapshot.median_lap_time = middle;
        snapshot.lap_spread = spread;
        snapshot.total_laps = laps;
    }
    return snapshots;
}

}

Result<std::vector<SetupSnapshotRecord>> get_setup_snapshots(Database& db, const CarName& car,
                                                             const TrackName& track) {
    // ?1 takes the names under which the car may be stored, ?2 the folded track and ?3 the last
    // game. The id decides between snapshots of the same time.
    return read(db,
                {"SELECT", plain_columns, ",", quad_columns, read_columns, "car", in_list_1, "AND track = ?2",
                 of_last_game, "ORDER BY created_at DESC, id DESC"},
                TRY(names_of_car(db, car.text)), track.folded(), db.last_game());
}

Result<bool> has_any_setup_snapshot(Database& db) {
    return db.row<bool>("SELECT EXISTS (SELECT 1 FROM setup_snapshots)");
}

Result<bool> has_driven_setups(Database& db, const CarName& car, const TrackName& track) {
    // One of three things is enough: laps already counted by finalize_snapshot_pace, a session
    // that is no longer in the table, or a lap with a time. The last one also finds a session
    // whose pace has not been written yet.
    return db.row<bool>({"SELECT EXISTS (SELECT 1 FROM setup_snapshots WHERE car", in_list_1,
                         "AND track = ?2", of_last_game, R"sql(
        AND (total_laps > 0
            OR CAST(setup_snapshots.session_id AS INTEGER) NOT IN (SELECT session_id FROM sessions)
            OR EXISTS (SELECT 1 FROM laps l WHERE l.session_id = CAST(setup_snapshots.session_id AS INTEGER)
                       AND l.lap_time IS NOT NULL))))sql"},
                        TRY(names_of_car(db, car.text)), track.folded(), db.last_game());
}

Result<std::optional<SetupSnapshotRecord>> newest_setup_snapshot(Database& db, std::string_view car,
                                                                 std::string_view track,
                                                                 std::string_view game) {
    // Here the track and the game are compared with those of the session, so the track is not
    // folded. The numeric session ids are cast to text to match the column of the snapshots.
    auto snapshots = TRY(read(db,
                              {"SELECT", plain_columns, ",", quad_columns, read_columns, R"sql(
        session_id IN (SELECT CAST(session_id AS TEXT) FROM sessions
                       WHERE car_name)sql",
                               in_list_1, R"sql(AND track_name = ?2 AND COALESCE(game, '') = ?3)
        ORDER BY created_at DESC, id DESC LIMIT 1)sql"},
                              TRY(names_of_car(db, car)), track, game));
    return snapshots.empty() ? std::nullopt : std::optional(std::move(snapshots[0]));
}

Result<std::int64_t> finalize_snapshot_pace(Database& db, const CarName& car, const TrackName& track,
                                            std::string_view session_id, const SnapshotPace& fallback) {
    // Shared by the SELECT and the UPDATE, so both concern the same rows and ?1 to ?3 mean the
    // same in each. Proposals are left out, as nobody drove them.
    constexpr std::string_view driven =
        "WHERE car = ?1 AND track = ?2 AND session_id = ?3 AND is_proposal = 0";
    const auto session = number_from<std::int64_t>(session_id);
    // Asks for laps in whatever weather. A session id that is no number and a failed look-up both
    // count as no laps and lead to the fallback; the look-up within the loop passes its error on
    // instead.
    const bool has_laps =
        session && !get_valid_lap_times(db, *session, {}).value_or(std::vector<double>()).empty();
    std::int64_t changed = 0;
    for (const std::string& weather :
         TRY(db.rows<std::string>({"SELECT DISTINCT weather FROM setup_snapshots", driven}, car.text,
                                  track.folded(), session_id))) {
        // The fallback serves a session without valid laps, not a weather without them.
        SnapshotPace pace = fallback;
        std::optional<std::array<double, 2>> median_and_spread;
        if (has_laps) {
            // "Wet" and "wet" both ask for wet laps, any other weather for dry ones. Times of 90.0
            // and 92.0 give an average of 91.0 and 2 laps; an empty list gives no average and 0
            // laps. `has_laps` implies that `session` has a number.
            const auto times =
                TRY(get_valid_lap_times(db, *session, {.wet = equal_ignoring_ascii_case(weather, "wet")}));
            pace = {times.empty() ? std::nullopt : std::optional(mean(times)),
                    static_cast<std::int32_t>(times.size())};
            // Remains empty with the fallback, which brings no median or spread of its own.
            if (const auto typical = robust_spread(times))
                median_and_spread = {typical->median, typical->spread};
        }
        // Each weather comes up once, so a snapshot is updated and counted once. Earlier values
        // are overwritten, so a repeated call takes in laps that were added since.
        changed += TRY(db.change({"UPDATE setup_snapshots SET avg_lap_time = ?5, total_laps = ?6, "
                                  "median_lap_time = ?7, lap_spread = ?8",
                                  driven, "AND weather = ?4"},
                                 car.text, track.folded(), session_id, weather, pace.avg_lap_time,
                                 pace.total_laps, median_and_spread));
    }
    return changed;
}

}
