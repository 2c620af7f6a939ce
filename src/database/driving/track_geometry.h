#pragma once
#include "database/database.h"

namespace database {

extern const Sql track_geometry_tables;

}
