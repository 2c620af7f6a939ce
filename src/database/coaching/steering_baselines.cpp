/*
 * Keeps one typical rate of steering corrections for each track and car and returns it unless it
 * is too old; saving uses the exact spelling, while loading accepts the car's other names too, so
 * several rows may match and the newest wins.
 */
#include "database/coaching/steering_baselines.h"

#include "database/driving/car_models.h"

namespace database {

constinit const Sql steering_baselines_tables = R"sql(
-- Track and car stand here exactly as the telemetry writes them, since that is the key of the steering analysis.
CREATE TABLE IF NOT EXISTS steering_baselines (
    track_name TEXT NOT NULL,
    car_name TEXT NOT NULL,
    median_correction_rate REAL NOT NULL,
    sample_count INTEGER NOT NULL,  -- of corners: 30 say less than 100
    updated_at INTEGER NOT NULL,
    PRIMARY KEY (track_name, car_name)
);
)sql";

Result<> save_steering_baseline(Database& db, const TrackName& track, const CarName& car,
                                const SteeringBaseline& baseline) {
    // The baseline is one argument but fills ?3 and ?4 with its two described fields, which makes
    // the time ?5.
    return db.run(R"sql(
        INSERT OR REPLACE INTO steering_baselines (track_name, car_name, median_correction_rate, sample_count,
            updated_at) VALUES (?1, ?2, ?3, ?4, ?5))sql",
                  track.text, car.text, baseline, db.now());
}

Result<std::optional<SteeringBaseline>> load_steering_baseline(Database& db, const TrackName& track,
                                                               const CarName& car,
                                                               std::uint32_t max_age_days) {
    // Its 64 bits keep the product below from wrapping: 50,000 days are 4,320,000,000 seconds, too
    // many for 32 bits.
    constexpr std::int64_t day = 86'400;
    return db.first_row<SteeringBaseline>(
        {"SELECT median_correction_rate, sample_count FROM steering_baselines WHERE track_name = ?1",
         "AND car_name", in_list_2, "AND updated_at >= ?3 ORDER BY updated_at DESC LIMIT 1"},
        track.text, TRY(names_of_car(db, car.text)), max_age_days == 0 ? 0 : db.now() - max_age_days * day);
}

}
