#pragma once
#include "database/setups/history.h"

#include <span>

namespace setups {

using database::SetupHistoryRecord;

// As one record, in which each row counts by its laps. They are at least one.
[[nodiscard]] SetupHistoryRecord merge_setup_history(std::span<const SetupHistoryRecord> rows);

// Of all conditions whose key ends in `suffix`, in the handle's last game.
[[nodiscard]] Result<std::optional<SetupHistoryRecord>> load_setup_telemetry_history(
    database::Database& db, const database::HistoryOf& of, std::string_view suffix);

}
