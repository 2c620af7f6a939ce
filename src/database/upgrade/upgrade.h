#pragma once
#include "database/database.h"

namespace database {

// Makes the tables of a new file, and brings a file of any earlier version into today's form: in one
// transaction, so a program that is stopped half-way leaves the file as it was.
Result<> bring_up_to_date(Database& db);
// The same for the samples file, whose rows never had to be corrected.
Result<> bring_samples_up_to_date(Connection& samples);

}
