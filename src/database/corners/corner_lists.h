#pragma once
#include "database/database.h"

namespace database {

extern const Sql corner_lists_tables;

}
