#pragma once
#include "database/database.h"

namespace database {

extern const Sql personal_bests_tables;

}
