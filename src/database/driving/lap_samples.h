#pragma once
#include "database/database.h"

namespace database {

extern const Sql lap_samples_tables;

}
