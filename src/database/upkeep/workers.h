#pragma once
#include "database/open_at_start.h"
#include "settings/sections/database.h"

#include <functional>
#include <thread>
#include <vector>

namespace database {

// Whether a session is being driven: then the loop comes first, and upkeep gives way.
using SessionIsActive = std::function<bool()>;
// As they are now: what the driver wants kept may change while the program runs.
using CurrentSettings = std::function<settings::DatabaseConfig()>;

// The threads that keep the files in shape. Each ends when its handle is destroyed.
[[nodiscard]] std::vector<std::jthread> start_upkeep(Store& store, const CurrentSettings& settings,
                                                     const SessionIsActive& session_is_active);

// What one of them does once a day, when nobody has driven for a while: deletes samples that are too old or
// too many, and gives their space back to the disk for as long as nobody drives.
void clean_up_samples(const std::stop_token& stop, Store& store, const CurrentSettings& settings,
                      const SessionIsActive& session_is_active,
                      std::chrono::milliseconds quiet = std::chrono::minutes(1));

// Folds the write-ahead logs of both files into them, on a connection of its own, so that no writer ever does
// it while the loop waits. While a session is driven nobody waits for it either.
Result<> checkpoint(Database& own, bool session_is_active);

// The last work on a store. Whoever makes a copy of its two files does not think of their logs; and SQLite
// would play a log that stays behind into whatever file is put in the place of its own.
void fold_logs(Store& store);

}
