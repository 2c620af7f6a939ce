#pragma once
#include "database/database.h"

namespace database {

extern const Sql brake_attempts_tables;

}
