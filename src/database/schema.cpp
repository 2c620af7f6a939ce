#include "database/schema.h"

#include "database/coaching/analyzer_resets.h"
#include "database/coaching/brake_attempts.h"
#include "database/coaching/driver_history.h"
#include "database/coaching/focus_outcomes.h"
#include "database/coaching/goals.h"
#include "database/coaching/mistakes.h"
#include "database/coaching/steering_baselines.h"
#include "database/coaching/struggles.h"
#include "database/coaching/tips.h"
#include "database/corners/corner_lists.h"
#include "database/corners/corner_performance.h"
#include "database/driving/brake_points.h"
#include "database/driving/car_models.h"
#include "database/driving/lap_samples.h"
#include "database/driving/personal_bests.h"
#include "database/driving/sessions_and_laps.h"
#include "database/driving/track_geometry.h"
#include "database/liveries.h"
#include "database/setups/balance_evidence.h"
#include "database/setups/electronics.h"
#include "database/setups/history.h"
#include "database/setups/issues.h"
#include "database/setups/snapshots.h"
#include "database/setups/tyre_pressures.h"
#include "database/upgrade/key_conflicts.h"
#include "database/upkeep/data_repairs.h"

namespace database {

Result<> create_tables(Connection& connection) {
    constexpr std::array stores{
        // driving
        &sessions_and_laps_tables, &personal_bests_tables, &brake_points_tables, &track_geometry_tables,
        &car_models_tables,
        // corners
        &corner_lists_tables, &corner_performance_tables,
        // coaching
        &mistakes_tables, &focus_outcomes_tables, &tips_tables, &goals_tables, &steering_baselines_tables,
        &driver_history_tables, &struggles_tables, &brake_attempts_tables, &analyzer_resets_tables,
        // setups
        &issues_tables, &history_tables, &snapshots_tables, &tyre_pressures_tables, &electronics_tables,
        &balance_evidence_tables,
        // upkeep, and what other rooms keep here
        &data_repairs_tables, &key_conflicts_tables, &liveries_tables};
    for (const Sql* tables : stores) TRY(connection.run_script(*tables));
    return {};
}

Result<> create_samples_tables(Connection& connection) { return connection.run_script(lap_samples_tables); }

}
