/*
 * Turns the outcomes of single writes into one warning and one notice for each run of failures,
 * and withdraws the notice at the first success.
 */
#include "database/write_health.h"

#include "base/notices.h"
#include "database/database.h"

#include <utility>

namespace database {

void WriteHealth::succeeded(const std::string& file) {
    if (!std::exchange(is_failing_, false)) return;
    log.info("[DATABASE] Recording into '{}' again", file);
    if (notices_) notices_->withdraw(Notice::Kind::not_recording, file);
}

void WriteHealth::failed(const std::string& file, const Error& error) {
    // The order matters: an error that is held elsewhere leaves the flag alone, so a real failure
    // after it is still reported.
    if (is_held_elsewhere(error) || std::exchange(is_failing_, true)) return;
    log.warning("[DATABASE] Nothing can be recorded into '{}': {}", file, error.text);
    if (notices_) notices_->raise({.kind = Notice::Kind::not_recording, .reason = error.text, .file = file});
}

}
