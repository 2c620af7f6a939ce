/*
 * Keeps a JSON file on disk while a load is under way, so that the next start can tell that the
 * program died in it. write_sentinel and clear_sentinel bracket a load; take_sentinel reads and
 * removes what an earlier run left, so it has to come before this run's first write replaces that.
 */
#include "ai_coach/language_model/sentinel.h"

#include "base/log.h"
#include "base/record/json.h"
#include "platform/read_file.h"
#include "platform/replace_file.h"

#include <nlohmann/json.hpp>

#include <utility>

namespace ai_coach {
namespace {

namespace fs = std::filesystem;

constexpr LogTarget log{"corvex_lumora_lib::ai_coach::crash_sentinel"};

}

void LoadSentinel::write_sentinel(const LastCrashInfo& load) {
    const std::lock_guard guard(mutex_);
    // A load that begins while the program closes leaves no file, or its end would look like a
    // crash.
    if (exiting_) return;
    armed_ = true;
    if (const auto written =
            platform::replace_file(path_, nlohmann::ordered_json::parse(to_json(load)).dump(2));
        !written)
        log.warning("[CRASH_SENTINEL] Failed to write sentinel: {}", written.error().text);
}

void LoadSentinel::clear_sentinel() {
    const std::lock_guard guard(mutex_);
    armed_ = false;
    std::error_code error;
    fs::remove(path_, error);
    if (error) log.warning("[CRASH_SENTINEL] Failed to clear sentinel: {}", error.message());
}

std::optional<LastCrashInfo> LoadSentinel::take_sentinel() {
    std::error_code error;
    if (!fs::exists(path_, error)) return std::nullopt;
    const auto text = platform::read_file(path_);
    const auto crash = text.and_then(from_json<LastCrashInfo>);
    if (!crash)
        log.warning("[CRASH_SENTINEL] Found sentinel but failed to {}: {}", text ? "parse" : "read",
                    crash.error().text);
    // Removed even when it could not be parsed, or each later start would warn of it again.
    fs::remove(path_, error);
    if (error) log.warning("[CRASH_SENTINEL] Failed to clear sentinel after read: {}", error.message());
    return crash ? std::optional(*crash) : std::nullopt;
}

void LoadSentinel::disarm_sentinel_on_exit() {
    const std::lock_guard guard(mutex_);
    exiting_ = true;
    std::error_code stays;
    // Without a load of this run under way the file stays, as it may tell of an earlier crash.
    if (std::exchange(armed_, false)) fs::remove(path_, stays);
}

void LoadSentinel::rearm_sentinel() {
    const std::lock_guard guard(mutex_);
    exiting_ = false;
}

}
