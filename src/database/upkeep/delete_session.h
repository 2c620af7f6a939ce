#pragma once
#include "database/database.h"

namespace database {

// Removes a session with everything that belongs to it, or nothing. A personal best whose lap goes with it
// moves to the next best lap of its kind. Answers with the number of laps; 0 when there is no such session.
// Runs on the handle that writes, with the samples attached.
Result<std::int64_t> delete_session(Database& db, std::int64_t session_id);

}
