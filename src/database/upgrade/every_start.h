#pragma once
#include "database/upgrade/steps.h"

namespace database {

// What every start looks after in a file of any version, since rows that need it may come again or could not
// be helped before.

// Only one issue of a kind counts in a pass; its unique index could not be made while there are more.
Result<> drop_repeated_issues(Database& db);

Result<> before_the_steps(Upgrade& upgrade);
Result<> after_the_steps(Upgrade& upgrade);

// Rows that must not be learned from. Failures do not matter.
void drop_unusable_rows(Database& db);

}
