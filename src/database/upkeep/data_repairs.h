#pragma once
#include "database/database.h"

namespace database {

extern const Sql data_repairs_tables;

}
