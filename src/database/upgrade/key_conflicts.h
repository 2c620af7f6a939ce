/*
 * Declares the script that creates track_key_fold_conflicts, defined in key_conflicts.cpp.
 */
#pragma once
#include "database/sqlite/sql.h"

namespace database {

extern const Sql key_conflicts_tables;

}
