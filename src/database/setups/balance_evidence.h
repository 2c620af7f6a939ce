#pragma once
#include "database/database.h"

namespace database {

extern const Sql balance_evidence_tables;

}
