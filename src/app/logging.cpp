/*
 * Clears out old logs, names the files of this run and opens the run's own log. start_logging
 * deletes before it opens, and it logs nothing until start_log has succeeded; a failure there
 * comes back as a text for the user. The coaching log is merely named here: its path travels in
 * the returned LogFiles, empty for the broadcast edition.
 */
#include "app/logging.h"

#include "app/app_context.h"
#include "base/log.h"
#include "shell/shell.h"

#include <array>
#include <ctime>

namespace app {

void remove_old_logs(const std::filesystem::path& folder, std::filesystem::file_time_type now) {
    const auto oldest = now - std::chrono::days(7);
    std::error_code ignored;
    const std::filesystem::directory_iterator end;
    // A folder that cannot be read yields the end iterator at once, and so does a failed
    // increment, so trouble here ends the sweep without an exception.
    for (std::filesystem::directory_iterator at(folder, ignored); at != end; at.increment(ignored)) {
        const std::filesystem::directory_entry& entry = *at;
        // A failed last_write_time gives the earliest possible time, which looks older than the
        // limit. The check of this error at the end of the condition therefore keeps the file.
        std::error_code unreadable;
        // The coaching log's older parts end in ".log.1" and so on
        if ((entry.path().extension() == ".log" || entry.path().stem().extension() == ".log")
            && entry.symlink_status(unreadable).type() == std::filesystem::file_type::regular
            && entry.last_write_time(unreadable) < oldest && !unreadable)
            std::filesystem::remove(entry.path(), unreadable);
    }
}

LogFiles log_files(const AppFolders& folders, names::Edition edition, WallTime start) {
    const std::time_t seconds = std::chrono::system_clock::to_time_t(start);
    std::tm local{};
    localtime_r(&seconds, &local);
    // Eight digits, an underscore and six digits take 15 characters and a NUL, well within 32.
    std::array<char, 32> stamp{};
    std::strftime(stamp.data(), stamp.size(), "%Y%m%d_%H%M%S", &local);
    const auto named = [&](std::string_view stem) {
        return folders.logs / fmt::format("{}_{}.log", stem, stamp.data());
    };
    if (edition == names::Edition::broadcast) return {.run = named("corvex_castora"), .coaching = {}};
    return {.run = named("corvex_lumora"), .coaching = named("coaching_debug")};
}

Result<LogFiles> start_logging(const AppFolders& folders, names::Edition edition) {
    remove_old_logs(folders.logs, std::filesystem::file_time_type::clock::now());
    LogFiles files = log_files(folders, edition, std::chrono::system_clock::now());
    if (!start_log(files.run.string()))
        return fail(
            "Failed to open log file '{}'. This account may not be allowed to write there, or the disk is "
            "full.",
            files.run.string());
    log_info("{} v{} starting...", display_name(edition), product_version);
    log_info("Log file: {}", files.run.string());
    const auto web_view = shell::web_view_version();
    log_info("[STARTUP] WebView2 runtime version{}",
             web_view ? ": " + *web_view : " unavailable: " + web_view.error().text);
    if (edition == names::Edition::broadcast) log_info("[APP_MODE] Broadcast mode (VITE_APP_MODE env var)");
    return files;
}

}
