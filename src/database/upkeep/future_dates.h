#pragma once
#include "database/database.h"

namespace database {

// While the computer's clock was ahead, what was driven got dates that are still to come, and for as long it
// would be the newest. Moves each such run of sessions, with all that was stored meanwhile, back by one span:
// to just before the session that followed it, or to now.
//
// When it is today's clock that is wrong, nothing moves: most sessions are ahead of it then, or the run does
// not fit between the session before it and the next.
Result<> move_future_dates_back(Database& db);

}
