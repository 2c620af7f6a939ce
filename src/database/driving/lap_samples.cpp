/*
 * Writes recorded frames, with the opponents around them, to the samples file and reads laps back
 * as frames. On the way in a frame becomes a FrameRow: values that are not finite are replaced or
 * left out, and what the game does not tell stays empty. On the way back each row is laid over a
 * blank frame that carries the track and the car. The row, its description, the column list and
 * the marks of the insert share one order and have to change together. Writing wants a handle on
 * the samples file itself, reading one that has it attached as `samples`.
 */
#include "database/driving/lap_samples.h"

#include "base/numbers.h"

#include <algorithm>
#include <cmath>

namespace database {

// SQLite's foreign keys do not reach into another file, so lap_id is a plain number here, and
// deleting a lap does not take its samples along. An existing table is not altered by this text: a
// new column also needs a step that brings old files up to date.
constinit const Sql lap_samples_tables = R"sql(
CREATE TABLE IF NOT EXISTS telemetry_samples (
    sample_id INTEGER PRIMARY KEY AUTOINCREMENT,
    lap_id INTEGER NOT NULL,
    timestamp REAL NOT NULL,
    distance INTEGER NOT NULL,
    speed REAL NOT NULL,
    gear INTEGER,
    brake REAL,
    throttle REAL,
    sector_index INTEGER,
    last_sector_time INTEGER,
    is_valid BOOLEAN DEFAULT 1,
    tyre_temp_fl REAL,
    tyre_temp_fr REAL,
    tyre_temp_rl REAL,
    tyre_temp_rr REAL,
    fuel REAL,
    rpms REAL,
    steer_angle REAL,
    tc REAL,
    g_lat REAL,
    g_lon REAL,
    brake_temp_fl REAL,
    brake_temp_fr REAL,
    brake_temp_rl REAL,
    brake_temp_rr REAL,
    world_x REAL,
    world_y REAL,
    world_z REAL,
    abs REAL,
    slip_balance REAL,  -- positive: the rear wheels slip more
    lockup INTEGER,
    wheelspin INTEGER,
    is_off_track INTEGER,
    is_in_pit_lane INTEGER,
    is_in_pit INTEGER,
    suspension_travel_fl REAL,
    suspension_travel_fr REAL,
    suspension_travel_rl REAL,
    suspension_travel_rr REAL,
    slip_angle_fl REAL,
    slip_angle_fr REAL,
    slip_angle_rl REAL,
    slip_angle_rr REAL,
    wheel_slip_fl REAL,
    wheel_slip_fr REAL,
    wheel_slip_rl REAL,
    wheel_slip_rr REAL,
    vert_accel_ms2 REAL,
    gap_to_ahead_s REAL,
    gap_to_behind_s REAL,
    gap_to_ahead_raw_s REAL,
    gap_to_behind_raw_s REAL,
    slip_ratio_fl REAL,
    slip_ratio_fr REAL,
    slip_ratio_rl REAL,
    slip_ratio_rr REAL,
    kerb_vibration REAL
);
CREATE INDEX IF NOT EXISTS idx_telemetry_lap ON telemetry_samples(lap_id);

-- A row for each opponent in every second recorded frame; lap_id and timestamp are the player's. Earlier versions
-- also filled spline and speed.
CREATE TABLE IF NOT EXISTS opponent_samples (
    sample_id INTEGER PRIMARY KEY AUTOINCREMENT,
    lap_id INTEGER NOT NULL,
    timestamp REAL NOT NULL,
    opponent_id INTEGER NOT NULL,
    spline REAL,
    world_x REAL NOT NULL,
    world_y REAL,
    world_z REAL NOT NULL,
    heading REAL,
    speed REAL
);
CREATE INDEX IF NOT EXISTS idx_opponent_lap ON opponent_samples(lap_id);

CREATE TABLE IF NOT EXISTS opponent_meta (
    lap_id INTEGER NOT NULL,
    opponent_id INTEGER NOT NULL,
    car_number TEXT,
    name TEXT,
    car_model TEXT,
    PRIMARY KEY (lap_id, opponent_id)
);
)sql";

namespace {

using telemetry::TelemetryData;
using telemetry::Vec3;
using telemetry::Wheels;

// ---- a frame as a row -------------------------------------------------------------------------------------

// Files that were made by earlier versions hold their columns in another order, and rows with gaps.
constexpr std::string_view frame_columns = R"sql(
    timestamp, distance, speed, gear, brake, throttle, sector_index, last_sector_time, is_valid,
    tyre_temp_fl, tyre_temp_fr, tyre_temp_rl, tyre_temp_rr, fuel, rpms, steer_angle, tc, g_lat, g_lon,
    brake_temp_fl, brake_temp_fr, brake_temp_rl, brake_temp_rr, world_x, world_y, world_z, abs, slip_balance,
    lockup, wheelspin, is_off_track, is_in_pit_lane, is_in_pit,
    suspension_travel_fl, suspension_travel_fr, suspension_travel_rl, suspension_travel_rr,
    slip_angle_fl, slip_angle_fr, slip_angle_rl, slip_angle_rr,
    wheel_slip_fl, wheel_slip_fr, wheel_slip_rl, wheel_slip_rr, vert_accel_ms2,
    gap_to_ahead_s, gap_to_behind_s, gap_to_ahead_raw_s, gap_to_behind_raw_s,
    slip_ratio_fl, slip_ratio_fr, slip_ratio_rl, slip_ratio_rr, kerb_vibration)sql";

using Maybe = std::optional<float>;
using MaybeWheels = std::array<Maybe, 4>;

// One frame in the order of frame_columns. An array stands for several columns side by side,
// wheels as fl, fr, rl, rr, so the fields fill 55 columns. The optional ones are NULL where
// nothing is known.
struct FrameRow {
    double timestamp = 0;
    std::int32_t distance = 0;
    float speed = 0;
    std::int32_t gear = 0;
    float brake = 0, throttle = 0;
    std::int32_t sector_index = 0, last_sector_time = 0;
    bool is_valid = false;
    MaybeWheels tyre_temp;
    Maybe fuel;
    float rpms = 0, steer_angle = 0;
    Maybe tc;
    float g_lat = 0, g_lon = 0;
    MaybeWheels brake_temp;
    std::array<Maybe, 3> world;
    Maybe abs, slip_balance;
    std::optional<bool> lockup, wheelspin, is_off_track, is_in_pit_lane, is_in_pit;
    MaybeWheels suspension_travel, slip_angle, wheel_slip;
    Maybe vert_accel, gap_to_ahead, gap_to_behind, gap_to_ahead_raw, gap_to_behind_raw;
    MaybeWheels slip_ratio;
    Maybe kerb_vibration;
};
constexpr auto description(Of<FrameRow>) {
    using R = FrameRow;
    // Fields and columns meet by position, not by name: vert_accel goes to vert_accel_ms2. Two
    // fields of the same type that change places here would swap their data without an error.
    return record("FrameRow", field<&R::timestamp>(), field<&R::distance>(), field<&R::speed>(),
                  field<&R::gear>(), field<&R::brake>(), field<&R::throttle>(), field<&R::sector_index>(),
                  field<&R::last_sector_time>(), field<&R::is_valid>(), field<&R::tyre_temp>(),
                  field<&R::fuel>(), field<&R::rpms>(), field<&R::steer_angle>(), field<&R::tc>(),
                  field<&R::g_lat>(), field<&R::g_lon>(), field<&R::brake_temp>(), field<&R::world>(),
                  field<&R::abs>(), field<&R::slip_balance>(), field<&R::lockup>(), field<&R::wheelspin>(),
                  field<&R::is_off_track>(), field<&R::is_in_pit_lane>(), field<&R::is_in_pit>(),
                  field<&R::suspension_travel>(), field<&R::slip_angle>(), field<&R::wheel_slip>(),
                  field<&R::vert_accel>(), field<&R::gap_to_ahead>(), field<&R::gap_to_behind>(),
                  field<&R::gap_to_ahead_raw>(), field<&R::gap_to_behind_raw>(), field<&R::slip_ratio>(),
                  field<&R::kerb_vibration>());
}

// SQLite stores a NaN as NULL, so a field that has to hold a number gets 0 instead.
float finite(float value) { return std::isfinite(value) ? value : 0; }
// The check for finite values comes first because clamp lets a NaN through. With a limit of 7, 9
// becomes 7, but infinity becomes 0.
float within(float value, float limit) { return std::clamp(finite(value), -limit, limit); }
// For values where 0 would be a statement of its own, such as a gap: here a bad number becomes
// none.
Maybe if_finite(Maybe value) { return value && std::isfinite(*value) ? value : std::nullopt; }
bool is_finite(const Vec3& place) {
    return std::ranges::all_of(place, [](float value) { return std::isfinite(value); });
}

MaybeWheels finite(const Wheels& wheels) {
    return {finite(wheels[0]), finite(wheels[1]), finite(wheels[2]), finite(wheels[3])};
}
// A game that tells nothing leaves them empty.
MaybeWheels if_told(const telemetry::Told<Wheels>& wheels) {
    // Either all four wheels get a value or none does: in a set that the game tells, a NaN becomes
    // 0 for its wheel only.
    const Wheels* told = wheels.if_told();
    return told ? finite(*told) : MaybeWheels{};
}
Maybe if_told(const telemetry::Told<float>& value) {
    const float* told = value.if_told();
    return told ? Maybe(finite(*told)) : std::nullopt;
}
// The way back from if_told. One missing wheel, as in rows with gaps, makes the whole set untold,
// so nobody meets a set that is half known.
telemetry::Told<Wheels> told_if_known(const MaybeWheels& wheels) {
    if (!std::ranges::all_of(wheels, &Maybe::has_value)) return {};
    return Wheels{*wheels[0], *wheels[1], *wheels[2], *wheels[3]};
}
// For a field of the frame that cannot say "not told": a missing wheel reads as 0.
Wheels or_zero(const MaybeWheels& wheels) {
    return {wheels[0].value_or(0), wheels[1].value_or(0), wheels[2].value_or(0), wheels[3].value_or(0)};
}

// Positive: the rear slips more
Maybe slip_balance(const telemetry::Told<Wheels>& wheels) {
    const Wheels* slip = wheels.if_told();
    if (!slip) return std::nullopt;
    // Half the difference of the sums is the difference between the means of the two axles. Slips
    // of 0.1 and 0.1 in front and 0.3 and 0.3 behind give (0.6 - 0.2) / 2 = 0.2. Signs do not
    // count, and one NaN makes the result 0.
    const auto [fl, fr, rl, rr] = *slip;
    return finite((std::fabs(rl) + std::fabs(rr) - std::fabs(fl) - std::fabs(fr)) / 2);
}

// Whether a wheel locks or spins. None: the game does not tell.
std::optional<bool> any_wheel(const telemetry::Told<Wheels>& slip_ratio, auto&& slips) {
    const Wheels* ratios = slip_ratio.if_told();
    // A NaN fails both comparisons, so that wheel counts as neither locked nor spinning. False
    // means that the game told and no wheel slipped.
    return ratios ? std::optional(std::ranges::any_of(*ratios, slips)) : std::nullopt;
}

// Timestamp and speed go in as they are: insert_sample_batch has to sort out frames where they are
// not finite. Distance becomes an integer, so its fraction is not kept, and rpm below 0 become 0.
FrameRow row_of(const TelemetryData& frame) {
    constexpr float highest_g = 7, highest_vertical = 100;  // m/s²
    constexpr float pressed = 0.1F, slipping = 0.12F;
    // The place is stored whole or not at all: one coordinate that is not finite empties all
    // three, and fill takes only a whole one.
    const auto& place = frame.player_world_position;
    // Slip counts only with the pedal pressed. A slip of -0.2 is a lockup with the brake at 0.5,
    // but not at 0.05; wheelspin mirrors this with the throttle and positive slip.
    const auto locks = [&](float slip) { return frame.brake > pressed && slip < -slipping; };
    const auto spins = [&](float slip) { return frame.throttle > pressed && slip > slipping; };
    return {
        .timestamp = frame.timestamp,
        .distance = saturated<std::int32_t>(frame.distance),
        .speed = frame.speed,
        .gear = frame.gear,
        .brake = finite(frame.brake),
        .throttle = finite(frame.throttle),
        .sector_index = frame.sector_index,
        .last_sector_time = frame.last_sector_time,
        .is_valid = frame.is_valid_lap,
        .tyre_temp = if_told(frame.tyre_core_temp),
        .fuel = if_told(frame.fuel),
        .rpms = std::max(finite(frame.rpms), 0.F),
        .steer_angle = finite(frame.steer_angle),
        .tc = if_told(frame.tc),
        .g_lat = within(frame.g_lat, highest_g),
        .g_lon = within(frame.g_lon, highest_g),
        .brake_temp = if_told(frame.brake_temp),
        .world = place && is_finite(*place) ? std::array<Maybe, 3>{(*place)[0], (*place)[1], (*place)[2]}
                                            : std::array<Maybe, 3>{},
        .abs = if_told(frame.abs),
        .slip_balance = slip_balance(frame.wheel_slip),
        .lockup = any_wheel(frame.slip_ratio, locks),
        .wheelspin = any_wheel(frame.slip_ratio, spins),
        .is_off_track = frame.is_off_track,
        .is_in_pit_lane = frame.is_in_pit_lane,
        .is_in_pit = frame.is_in_pit,
        .suspension_travel = finite(frame.suspension_travel),
        .slip_angle = if_told(frame.slip_angle),
        .wheel_slip = if_told(frame.wheel_slip),
        .vert_accel = within(frame.local_acceleration[1], highest_vertical),
        .gap_to_ahead = if_finite(frame.opponents.gap_to_ahead),
        .gap_to_behind = if_finite(frame.opponents.gap_to_behind),
        .gap_to_ahead_raw = if_finite(frame.unsmoothed_gap_to_ahead),
        .gap_to_behind_raw = if_finite(frame.unsmoothed_gap_to_behind),
        .slip_ratio = if_told(frame.slip_ratio),
        .kerb_vibration = if_finite(frame.kerb_vibration_opt()),
    };
}

// Expects a frame that is still blank, since what the row does not know keeps the value it had.
// Not everything stored comes back: off track, lockup, wheelspin, slip balance and the smoothed
// gaps are left out, and a caller finds the blank's values there.
void fill(TelemetryData& frame, const FrameRow& row) {
    frame.timestamp = row.timestamp;
    frame.distance = static_cast<float>(row.distance);
    frame.speed = row.speed;
    frame.gear = row.gear;
    frame.brake = row.brake;
    frame.throttle = row.throttle;
    frame.sector_index = row.sector_index;
    frame.last_sector_time = row.last_sector_time;
    frame.is_valid_lap = row.is_valid;
    // Only the core temperature is stored, so after reading the surface shows the same values.
    frame.tyre_core_temp = frame.tyre_surface_temp = told_if_known(row.tyre_temp);
    // Assigned only when known, so that a missing value stays untold and does not turn into 0. The
    // same goes for tc and abs below.
    if (row.fuel) frame.fuel = *row.fuel;
    frame.rpms = row.rpms;
    // There is no column for this, so it is derived: 100 rpm is still off, 101 is running.
    frame.is_engine_running = row.rpms > 100;
    frame.steer_angle = row.steer_angle;
    if (row.tc) frame.tc = *row.tc;
    if (row.abs) frame.abs = *row.abs;
    frame.g_lat = row.g_lat;
    frame.g_lon = row.g_lon;
    frame.brake_temp = told_if_known(row.brake_temp);
    if (const auto& [x, y, z] = row.world; x && y && z) frame.player_world_position = Vec3{*x, *y, *z};
    // A row that does not know about the pits counts as being out of them.
    frame.is_in_pit_lane = row.is_in_pit_lane.value_or(false);
    frame.is_in_pit = row.is_in_pit.value_or(false);
    frame.suspension_travel = or_zero(row.suspension_travel);
    frame.slip_angle = told_if_known(row.slip_angle);
    frame.wheel_slip = told_if_known(row.wheel_slip);
    frame.slip_ratio = told_if_known(row.slip_ratio);
    frame.local_acceleration[1] = row.vert_accel.value_or(0);
    frame.unsmoothed_gap_to_ahead = row.gap_to_ahead_raw;
    frame.unsmoothed_gap_to_behind = row.gap_to_behind_raw;
    frame.kerb_vibration = row.kerb_vibration.value_or(0);
    // Keeps a recorded 0 apart from no record at all, since the value above is 0 in both cases.
    frame.kerb_vibration_published = row.kerb_vibration.has_value();
    // Grip is not stored with the samples, so each frame that is read gets the same value.
    frame.surface_grip = 1;
}

}

// ---- writing ----------------------------------------------------------------------------------------------

Result<std::size_t> insert_sample_batch(Database& samples, std::span<const SampleBatchEntry> batch) {
    // Returns before the transaction, so an empty batch does not ask for the write lock.
    if (batch.empty()) return 0;
    // One transaction for the whole batch: an error on the way returns before the commit, so none
    // of its rows stay. It also spares a commit for each frame.
    auto transaction = TRY(samples.begin_writing());
    // One mark for lap_id and 55 for the columns of a FrameRow, 56 in all. A new column needs
    // another mark here.
    auto insert_frame =
        TRY(samples.prepare({"INSERT INTO telemetry_samples (lap_id,", frame_columns, ") VALUES (",
                             "?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,",
                             "?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,?,?)"}));
    // Seven marks for five arguments, as the position fills three of them.
    auto insert_opponent =
        TRY(samples.prepare("INSERT INTO opponent_samples (lap_id, timestamp, opponent_id, world_x, world_y, "
                            "world_z, heading) VALUES (?,?,?,?,?,?,?)"));
    // The first one stays; only a number that the game tells later is added
    auto insert_identity =
        TRY(samples.prepare("INSERT INTO opponent_meta (lap_id, opponent_id, car_number, name, car_model) "
                            "VALUES (?,?,?,?,?) ON CONFLICT DO UPDATE SET car_number = excluded.car_number "
                            "WHERE car_number IS NULL AND excluded.car_number IS NOT NULL"));
    std::size_t written = 0;
    for (const auto& [lap_id, frame, with_cars] : batch) {
        // Both columns are NOT NULL and a NaN would arrive as NULL, so one such frame would fail
        // the whole batch. It is skipped instead, together with its opponents, and not counted.
        if (!std::isfinite(frame->timestamp) || !std::isfinite(frame->speed)) continue;
        TRY(insert_frame.run(lap_id, row_of(*frame)));
        ++written;
        if (!with_cars) continue;
        for (const telemetry::OpponentData& car : frame->opponents.opponents) {
            // An opponent without a usable place gets no row, and no identity from this frame
            // either: opponent_meta only learns of cars that were placed at least once in the lap.
            if (!car.is_active || !car.world_position || !is_finite(*car.world_position)) continue;
            TRY(insert_opponent.run(lap_id, frame->timestamp, car.id, *car.world_position, car.heading));
            // Runs again for each stored position; the key of lap and opponent keeps it to one
            // row. If the number is missing at first and 12 later, 12 is filled in, and a 13 after
            // that changes nothing.
            TRY(insert_identity.run(lap_id, car.id, car.car_number, car.name, car.car_model));
        }
    }
    TRY(transaction.commit());
    // Counts frames, not opponents, and may be less than the size of the batch.
    return written;
}

// ---- reading ----------------------------------------------------------------------------------------------

Result<std::int64_t> count_lap_samples(Database& db, std::int64_t lap_id) {
    return db.row<std::int64_t>("SELECT COUNT(*) FROM samples.telemetry_samples WHERE lap_id = ?1", lap_id);
}

Result<std::vector<TelemetryData>> get_lap_samples(Database& db, std::int64_t lap_id) {
    // Samples carry neither track nor car. Both are read once from the session, and each frame
    // starts as a copy of this one.
    TelemetryData blank;
    std::tie(blank.track, blank.car) = TRY(db.row<std::string, std::string>(
        "SELECT s.track_name, s.car_name FROM laps l JOIN sessions s USING (session_id) WHERE l.lap_id = ?1",
        lap_id));
    std::vector<TelemetryData> frames;
    // The extra count lets the vector take its memory at once, instead of moving all frames each
    // time it grows.
    frames.reserve(static_cast<std::size_t>(TRY(count_lap_samples(db, lap_id))));
    // Rows are read one at a time and turned into frames straight away, so the lap is not held
    // twice. An error halfway returns the error and drops the frames read so far.
    auto rows = TRY(db.query(
        {"SELECT", frame_columns, "FROM samples.telemetry_samples WHERE lap_id = ?1 ORDER BY timestamp"},
        lap_id));
    while (const auto row = TRY(rows.next<FrameRow>())) fill(frames.emplace_back(blank), *row);
    return frames;
}

}
