/*
 * Matches a car of the blocks to its row on the standings page, and blanks the live values that
 * were heard too long ago. Both only read: the row found points into the caller's list, and the
 * stored state stays as it is.
 */
#include "telemetry/lmu/rest/live_values.h"

#include "base/text.h"

#include <algorithm>

namespace telemetry::lmu {

const StandingRow* find_standings_row(const StandingRows& rows, std::int32_t id, std::string_view driver) {
    const auto has_id = [&](const StandingRow& row) { return row.slot == static_cast<std::uint32_t>(id); };
    const auto has_name = [name = trim(driver)](const StandingRow& row) {
        return row.driver && equal_ignoring_ascii_case(*row.driver, name);
    };
    // A single row with an id rules out names for the whole page: an id that is not listed then
    // gives null, even where a name would fit.
    if (std::ranges::any_of(rows, [](const StandingRow& row) { return row.slot.has_value(); })) {
        const auto row = std::ranges::find_if(rows, has_id);
        return row == rows.end() ? nullptr : &*row;
    }
    const auto row = std::ranges::find_if(rows, has_name);
    const bool is_only_one = row != rows.end() && std::find_if(row + 1, rows.end(), has_name) == rows.end();
    return is_only_one && !trim(driver).empty() ? &*row : nullptr;
}

LiveValues LiveState::at(Instant now) const {
    using std::chrono::seconds;
    // At exactly the limit a value still counts; one that was never heard is old.
    const auto is_old = [&](std::optional<Instant> heard, seconds limit) {
        return !heard || now - *heard > limit;
    };
    LiveValues fresh = values;
    if (is_old(standings_at, seconds(30))) fresh.energy.reset();
    if (is_old(condition_at, seconds(30))) {
        fresh.tyres.reset();
        fresh.brakes.reset();
        fresh.suspension_damage.reset();
    }
    if (is_old(discs_at, seconds(120))) fresh.discs.reset();
    return fresh;
}

}
