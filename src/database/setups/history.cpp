/*
 * Keeps one row of averaged telemetry for a car, track, condition, game and layout in SQLite, and
 * answers questions about setups and fuel from those rows. Saving and reading turn car and track
 * names into the same stored forms, so that a row is found again whatever form the caller used.
 * Rows without a game or a layout act as a fallback: the SQL lets them through, and a later sort
 * or filter prefers the more exact ones. Columns and record fields meet by position, so the column
 * lists, the record descriptions and the bound values must change together.
 */
#include "database/setups/history.h"

#include "base/record/json.h"
#include "base/text.h"
#include "database/driving/car_models.h"
#include "names/track_identity.h"

#include <algorithm>
#include <functional>

namespace database {

// The unique index at the end decides which row a save replaces. Its IFNULL makes two rows without
// a game collide, and treats a missing layout like an empty one. CREATE TABLE IF NOT EXISTS leaves
// an existing table as it is, so a column that is only added here does not reach a database that
// already has the table.
constinit const Sql history_tables = R"sql(
-- Averages over every session of a car, track, condition, game and layout. NULL means never measured.
CREATE TABLE IF NOT EXISTS setup_telemetry_history (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    car TEXT NOT NULL,            -- display name of the canonical key
    track TEXT NOT NULL,          -- folded
    condition_key TEXT NOT NULL,  -- session type, weather, compound
    avg_hot_pressure_fl REAL DEFAULT 0.0,
    avg_hot_pressure_fr REAL DEFAULT 0.0,
    avg_hot_pressure_rl REAL DEFAULT 0.0,
    avg_hot_pressure_rr REAL DEFAULT 0.0,
    avg_pressure_gain_fl REAL DEFAULT 0.0,
    avg_pressure_gain_fr REAL DEFAULT 0.0,
    avg_pressure_gain_rl REAL DEFAULT 0.0,
    avg_pressure_gain_rr REAL DEFAULT 0.0,
    avg_tire_temp_fl REAL DEFAULT 0.0,
    avg_tire_temp_fr REAL DEFAULT 0.0,
    avg_tire_temp_rl REAL DEFAULT 0.0,
    avg_tire_temp_rr REAL DEFAULT 0.0,
    avg_brake_temp_fl REAL DEFAULT 0.0,
    avg_brake_temp_fr REAL DEFAULT 0.0,
    avg_brake_temp_rl REAL DEFAULT 0.0,
    avg_brake_temp_rr REAL DEFAULT 0.0,
    lockup_rate_front REAL DEFAULT 0.0,  -- this and the next: events a lap
    lockup_rate_rear REAL DEFAULT 0.0,
    tc_activation_rate REAL DEFAULT 0.0,
    abs_activation_rate REAL DEFAULT 0.0,
    understeer_rate REAL DEFAULT 0.0,
    oversteer_rate REAL DEFAULT 0.0,
    understeer_rate_low REAL,
    understeer_rate_mid REAL,
    understeer_rate_high REAL,
    oversteer_rate_low REAL,
    oversteer_rate_mid REAL,
    oversteer_rate_high REAL,
    understeer_rate_no_abs REAL,
    understeer_rate_low_no_abs REAL,
    understeer_rate_high_no_abs REAL,
    oversteer_rate_no_tc REAL,
    oversteer_rate_low_no_tc REAL,
    oversteer_rate_high_no_tc REAL,
    wheelspin_rate REAL DEFAULT 0.0,
    avg_lateral_g REAL DEFAULT 0.0,
    avg_braking_g REAL DEFAULT 0.0,
    total_laps INTEGER DEFAULT 0,
    total_sessions INTEGER DEFAULT 0,
    last_updated INTEGER NOT NULL,
    avg_corner_entry_speed REAL DEFAULT 0.0,
    avg_apex_speed REAL DEFAULT 0.0,
    avg_corner_exit_speed REAL DEFAULT 0.0,
    avg_min_corner_speed REAL DEFAULT 0.0,
    avg_front_load_ratio REAL DEFAULT 0.5,
    avg_weight_transfer_variation REAL DEFAULT 0.0,
    avg_overlap_time REAL DEFAULT 0.0,
    avg_overlap_events REAL DEFAULT 0.0,
    avg_steering_correlation REAL DEFAULT 0.0,
    avg_steering_smoothness REAL DEFAULT 50.0,
    avg_steering_response_delay_ms REAL DEFAULT 0.0,
    steering_response_delay_samples INTEGER DEFAULT 0,
    avg_oscillation_front_mm_s2 REAL DEFAULT 0.0,
    avg_oscillation_rear_mm_s2 REAL DEFAULT 0.0,
    oscillation_samples INTEGER DEFAULT 0,
    peak_kerb_impact_severity REAL DEFAULT 0.0,
    avg_kerb_impact_severity REAL DEFAULT 0.0,
    kerb_severity_samples INTEGER DEFAULT 0,
    kerb_jolt_full_scale_ms2 REAL,
    last_session_id TEXT,
    avg_fuel_per_lap REAL DEFAULT 0.0,  -- litres
    min_fuel_per_lap REAL DEFAULT 0.0,
    max_fuel_per_lap REAL DEFAULT 0.0,
    fuel_consumption_samples INTEGER DEFAULT 0,
    game TEXT,
    app_version TEXT,
    track_layout TEXT,
    aid_rates_debounced INTEGER
);
CREATE INDEX IF NOT EXISTS idx_setup_history_lookup ON setup_telemetry_history(car, track);
CREATE INDEX IF NOT EXISTS idx_setup_history_condition ON setup_telemetry_history(car, track, condition_key);
-- Not a key of the table, in which every NULL would be a value of its own.
CREATE UNIQUE INDEX IF NOT EXISTS idx_setup_history_unique_game
    ON setup_telemetry_history(car, track, condition_key, IFNULL(game, ''), IFNULL(track_layout, ''));
)sql";

namespace {

// SetupHistoryRecord, but for its last
constexpr std::string_view columns = R"sql(
    id, car, track, condition_key,
    avg_hot_pressure_fl, avg_hot_pressure_fr, avg_hot_pressure_rl, avg_hot_pressure_rr,
    avg_pressure_gain_fl, avg_pressure_gain_fr, avg_pressure_gain_rl, avg_pressure_gain_rr,
    avg_tire_temp_fl, avg_tire_temp_fr, avg_tire_temp_rl, avg_tire_temp_rr,
    avg_brake_temp_fl, avg_brake_temp_fr, avg_brake_temp_rl, avg_brake_temp_rr,
    lockup_rate_front, lockup_rate_rear, tc_activation_rate, abs_activation_rate, understeer_rate, oversteer_rate,
    understeer_rate_low, understeer_rate_mid, understeer_rate_high,
    oversteer_rate_low, oversteer_rate_mid, oversteer_rate_high,
    understeer_rate_no_abs, understeer_rate_low_no_abs, understeer_rate_high_no_abs,
    oversteer_rate_no_tc, oversteer_rate_low_no_tc, oversteer_rate_high_no_tc,
    wheelspin_rate, avg_lateral_g, avg_braking_g, total_laps, total_sessions, last_updated,
    avg_corner_entry_speed, avg_apex_speed, avg_corner_exit_speed, avg_min_corner_speed,
    avg_front_load_ratio, avg_weight_transfer_variation, avg_overlap_time, avg_overlap_events,
    avg_steering_correlation, avg_steering_smoothness, avg_steering_response_delay_ms,
    steering_response_delay_samples, avg_oscillation_front_mm_s2, avg_oscillation_rear_mm_s2, oscillation_samples,
    peak_kerb_impact_severity, avg_kerb_impact_severity, kerb_severity_samples, kerb_jolt_full_scale_ms2,
    last_session_id, avg_fuel_per_lap, min_fuel_per_lap, max_fuel_per_lap, fuel_consumption_samples,
    track_layout)sql";

// Of car ?1, track ?2, game ?3 and layout ?4
constexpr std::string_view rows_that_serve = R"sql(
    FROM setup_telemetry_history WHERE car IN (SELECT value FROM json_each(?1)) AND track = ?2
    AND (game IS NULL OR game = ?3)
    AND (IFNULL(?4, '') = '' OR track_layout IS NULL OR track_layout = ?4))sql";

// The others know what a lap burns, and no more.
constexpr std::string_view tell_of_the_car = "AND total_laps > 0";

// The two counts have no column and stand outside the record's description, so they are worked out
// after each read of whole records.
SetupHistoryRecord with_corner_speed_counts(SetupHistoryRecord history) {
    // The column defaults to 0, so a zero apex speed means that no corner speeds were kept. A row
    // of 12 laps with an apex speed of 0 therefore keeps both counts at 0, while with any positive
    // speed it reports 12 laps.
    if (history.avg_apex_speed > 0) {
        history.corner_speed_laps = history.total_laps;
        history.corner_speed_sessions = history.total_sessions;
    }
    return history;
}

// Keeps the rows that fit, unless none does.
template <class Rows, class Fits>
bool prefer(Rows& rows, Fits fits) {
    // On an empty list none_of is true, so the result is false there too and nothing is erased.
    if (std::ranges::none_of(rows, fits)) return false;
    std::erase_if(rows, std::not_fn(fits));
    return true;
}

// With layout "gp" asked for, rows of "gp" push out those without a layout; if there are only rows
// without one, they all stay. To be called after the other filters, or a row that is dropped later
// could already have displaced a useful one.
template <class Rows>
void prefer_layout(Rows& rows, const HistoryOf& of) {
    if (of.layout && !of.layout->empty())
        prefer(rows, [&](const auto& row) { return row.track_layout == of.layout; });
}

// One history row, reduced to what pooling needs. The sample count is the weight of its average.
struct FuelRow {
    std::string condition_key, track;
    std::optional<std::string> track_layout;
    double litres_per_lap = 0;
    std::uint32_t samples = 0;
};
constexpr auto description(Of<FuelRow>) {
    using R = FuelRow;
    // The same order as the columns of select_fuel below, whose names differ from the fields.
    return record("FuelRow", field<&R::condition_key>(), field<&R::track>(), field<&R::track_layout>(),
                  field<&R::litres_per_lap>(), field<&R::samples>());
}
constexpr std::string_view select_fuel =
    "SELECT condition_key, track, track_layout, avg_fuel_per_lap, fuel_consumption_samples";

// `whose` is for the log: "car/track".
std::optional<HistoricalFuel> pooled(std::vector<FuelRow> rows, std::optional<std::string_view> weather,
                                     std::string_view whose) {
    // The weather is the second piece of the key: "practice_dry_wet" splits into practice, dry and
    // wet, and counts as dry. A key with no underscore matches no weather.
    const auto has_the_weather = [&](const FuelRow& row) {
        const auto pieces = split(row.condition_key, '_');
        return pieces.size() > 1 && pieces[1] == weather;
    };
    // If no row has the weather, prefer leaves the list whole and the other weather's rows are
    // averaged. The check for an empty list keeps this message from announcing a substitute that
    // does not exist.
    if (weather && !rows.empty() && !prefer(rows, has_the_weather))
        log.info("[FUEL] CVX-5976 no {} fuel history for {}, using the other weather's", *weather, whose);
    double litres = 0;
    std::uint32_t samples = 0;
    for (const FuelRow& row : rows) {
        // Weighted by samples, so that a long session counts for more than a short one: 10 laps at
        // 2.8 and 30 at 3.2 litres give 124 / 40 = 3.1, not 3.0.
        litres += row.litres_per_lap * row.samples;
        samples += row.samples;
    }
    // Also the way out for an empty list, and it keeps the divisions below from dividing by zero.
    if (samples == 0) {
        log.info("[DATABASE] No historical fuel data for {}", whose);
        return std::nullopt;
    }
    log.info("[DATABASE] Historical fuel for {}: {:.2f}L/lap ({} samples, {} rows)", whose, litres / samples,
             samples, rows.size());
    return HistoricalFuel{static_cast<float>(litres / samples), samples};
}

// Whoever saves has read the row without a game and averaged it in.
Result<> retire_rows_without_a_game(Database& db, const SetupHistoryRecord& saved) {
    // Without a session game the row just saved has a NULL game itself, and the DELETE would take
    // it away again. A row saved with a layout covers only that layout, so the row without a game
    // stays as a fallback for the others.
    if (saved.track_layout || !db.session_game) return {};
    const auto retired = TRY(db.change(R"sql(
        DELETE FROM setup_telemetry_history
        WHERE game IS NULL AND car = ?1 AND track = ?2 AND condition_key = ?3)sql",
                                       saved.car, saved.track, saved.condition_key));
    if (retired > 0)
        log.info(
            "[SETUP] CVX-4865: history for {} at {} ({}) moved onto {}, retired {} unstamped row(s) it "
            "already contains",
            saved.car, saved.track, saved.condition_key, *db.session_game, retired);
    return {};
}

}

Result<std::int64_t> save_setup_history(Database& db, SetupHistoryRecord history) {
    // Must equal the number of names in columns, from id to track_layout. The record has one more
    // described field, aid_rates_debounced, which goes to the separate NULLIF mark.
    constexpr std::size_t values_of_columns = 69;
    // A NULL id makes SQLite assign a fresh one. An id left over from a read would be a second
    // ground for OR REPLACE to delete a row, besides the unique index. Each save thus changes the
    // id, even when it replaces a row.
    history.id.reset();
    // The readers apply the same two conversions to their arguments. Without them one car or track
    // could get several rows, and lookups would miss them.
    history.car = CarName{history.car}.display_name_of_key();
    history.track = TrackName{history.track}.folded();
    if (history.track_layout == "") history.track_layout.reset();
    // OR REPLACE deletes the old row and writes a whole new one; nothing is merged, so the caller
    // must pass complete averages. NULLIF stores false as NULL, which the readers turn back into
    // 0.
    const std::string insert = fmt::format(
        "INSERT OR REPLACE INTO setup_telemetry_history ({}, aid_rates_debounced, game, app_version) "
        "VALUES ({}, NULLIF(?, 0), ?, ?)",
        columns, marks(values_of_columns));
    // The new row and the removal of the one it absorbed are committed together, so that the same
    // laps are not left standing in both.
    auto transaction = TRY(db.begin());
    // The record fills the marks up to the NULLIF, then come game and version. The order of these
    // arguments is the order of the marks.
    const auto id = TRY(db.insert(Sql::assembled(insert), history, db.session_game, db.program().version));
    TRY(retire_rows_without_a_game(db, history));
    TRY(transaction.commit());
    return id;
}

// Finds the single best row for one exact condition. Unlike the lists it does not ask for laps, so
// a row that knows only the fuel can be returned.
Result<std::optional<SetupHistoryRecord>> get_setup_history(Database& db, const HistoryOf& of,
                                                            std::string_view condition_key) {
    // IS NULL yields 0 or 1, so rows with a game come first, and among equals those with a layout.
    // The game weighs more: a row of this game without a layout beats one of this layout without a
    // game.
    auto history = TRY(db.first_row<SetupHistoryRecord>(
        {"SELECT", columns, ", IFNULL(aid_rates_debounced, 0)", rows_that_serve,
         "AND condition_key = ?5 ORDER BY game IS NULL, track_layout IS NULL LIMIT 1"},
        to_json(std::array{of.car.display_name_of_key()}), of.track.folded(), db.last_game(), of.layout,
        condition_key));
    if (!history) return std::nullopt;
    return with_corner_speed_counts(std::move(*history));
}

Result<std::vector<SetupHistoryRecord>> get_setup_history_ending_in(Database& db, const HistoryOf& of,
                                                                    std::string_view suffix) {
    auto rows = TRY(db.rows<SetupHistoryRecord>(
        {"SELECT", columns, ", IFNULL(aid_rates_debounced, 0)", rows_that_serve, tell_of_the_car},
        TRY(display_names_of_car(db, of.car)), of.track.folded(), db.last_game(), of.layout));
    // ends_with takes the underscores of "_dry_dry" literally, whereas in a LIKE pattern each
    // would match any character. It runs before the choice of layout, so that a row of another
    // condition cannot decide that choice.
    std::erase_if(rows, [&](const SetupHistoryRecord& row) { return !row.condition_key.ends_with(suffix); });
    prefer_layout(rows, of);
    std::ranges::transform(rows, rows.begin(), with_corner_speed_counts);
    return rows;
}

Result<std::vector<SetupHistorySummary>> list_setup_history_conditions(Database& db, const CarName& car,
                                                                       const TrackName& track,
                                                                       std::optional<std::string_view> game) {
    // 2 laps are learning, 3 to 10 preliminary, 11 confident. The empty last argument switches the
    // layout test off, so one condition can appear once for each layout. With no game given, "game
    // = NULL" is never true and only rows without a game remain.
    return db.readable_rows_logged<SetupHistorySummary>(
        "[DATABASE] Failed to parse setup history row",
        {R"sql(
        SELECT car, track, condition_key, total_laps,
            CASE WHEN total_laps < 3 THEN 'learning' WHEN total_laps <= 10 THEN 'preliminary' ELSE 'confident' END,
            last_updated)sql",
         rows_that_serve, tell_of_the_car, "ORDER BY last_updated DESC"},
        TRY(display_names_of_car(db, car)), track.folded(), game, std::nullopt);
}

Result<std::vector<SetupHistoryCombo>> list_setup_history_combos(Database& db) {
    // Sums over all conditions and layouts. GROUP BY puts the rows without a game into one group
    // of their own, so a car and track can appear once for each game and once more without any.
    return db.readable_rows_logged<SetupHistoryCombo>(
        "[DATABASE] Failed to parse setup history combination row", R"sql(
        SELECT car, track, SUM(total_laps), MAX(last_updated), game FROM setup_telemetry_history
        WHERE total_laps > 0 GROUP BY car, track, game ORDER BY SUM(total_laps) DESC)sql");
}

Result<std::optional<HistoricalFuel>> get_historical_fuel(Database& db, const HistoryOf& of,
                                                          std::optional<std::string_view> weather) {
    const std::string car = of.car.display_name_of_key(), track = of.track.folded();
    // Rows without laps are welcome here, since fuel samples are all that is needed. They come
    // from every session type.
    auto rows =
        TRY(db.rows<FuelRow>({select_fuel, rows_that_serve, "AND fuel_consumption_samples > 0"},
                             TRY(display_names_of_car(db, of.car)), track, db.last_game(), of.layout));
    // The layout is chosen before the weather: wet rows of the right layout win over dry ones
    // without a layout.
    prefer_layout(rows, of);
    return pooled(std::move(rows), weather, car + '/' + track);
}

Result<std::optional<HistoricalFuel>> get_historical_fuel_any_track(Database& db, const CarName& car,
                                                                    float lap_length_m,
                                                                    std::optional<std::string_view> weather) {
    const std::string key = car.display_name_of_key();
    // The shared condition is tied to one track, so this query has its own, in which the game is
    // ?2.
    auto rows = TRY(db.rows<FuelRow>({select_fuel, "FROM setup_telemetry_history WHERE car", in_list_1,
                                      "AND (game IS NULL OR game = ?2) AND fuel_consumption_samples > 0"},
                                     TRY(display_names_of_car(db, car)), db.last_game()));
    std::erase_if(rows, [&](FuelRow& row) {
        const auto driven_m = names::lap_length_of_key(row.track, row.track_layout);
        // Scales consumption by distance: 3.0 litres on a lap of 5000 m become 2.4 for one of 4000
        // m. The average is only meaningful once all rows refer to the same length.
        if (driven_m) row.litres_per_lap *= lap_length_m / *driven_m;
        return !driven_m;
    });
    // The weather is chosen only among tracks of known length, so a dry row that had to be dropped
    // cannot rule out usable wet ones.
    return pooled(std::move(rows), weather, key + "/any track");
}

}
