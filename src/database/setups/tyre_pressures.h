#pragma once
#include "database/database.h"

namespace database {

extern const Sql tyre_pressures_tables;

}
