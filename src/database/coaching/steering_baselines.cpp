#include "database/coaching/steering_baselines.h"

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

}
