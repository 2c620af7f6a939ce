#pragma once
#include "database/database.h"

namespace database {

extern const Sql driver_history_tables;

}
