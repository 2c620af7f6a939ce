#pragma once
#include "database/database.h"

namespace database {

extern const Sql corner_performance_tables;

}
