#include "database/schema.h"

#include "database/driving/sessions_and_laps.h"

namespace database {

Result<> create_tables(Connection& connection) {
    for (const Sql* tables : {&sessions_and_laps_tables}) TRY(connection.run_script(*tables));
    return {};
}

}
