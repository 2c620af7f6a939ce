#pragma once
#include "database/database.h"

namespace database {

extern const Sql focus_outcomes_tables;

}
