#pragma once
#include "database/database.h"

namespace database {

extern const Sql goals_tables;

}
