#pragma once
#include "database/database.h"

namespace database {

extern const Sql steering_baselines_tables;

}
