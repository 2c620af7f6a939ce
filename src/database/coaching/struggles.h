#pragma once
#include "database/database.h"

namespace database {

extern const Sql struggles_tables;

}
