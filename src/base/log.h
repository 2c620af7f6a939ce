#pragma once
#include "base/clock.h"

#include <fmt/core.h>

#include <cstdint>
#include <string>
#include <string_view>

// One line a record, to standard output and to the run's log file:
//     [2026-03-14 09:30:05 INFO corvex_lumora_lib::telemetry] Connected to iRacing
// What is logged before start_log is kept and written then.
enum class LogLevel : std::uint8_t { trace, debug, info, warning, error };

void write_log(LogLevel level, std::string_view target, std::string_view message);
[[nodiscard]] std::string format_log_line(WallTime time, LogLevel level, std::string_view target,
                                          std::string_view message);

// False when the file cannot be opened. Called once, at start. A full file begins anew; the part before stays
// beside it as "NAME.1.log".
bool start_log(const std::string& file, std::size_t most_bytes = 100'000'000);
void flush_log();

// Where a line comes from: the program's root, or a module below it.
struct LogTarget {
    std::string_view name = "corvex_lumora_lib";

    template <class... Args>
    void info(fmt::format_string<Args...> text, Args&&... args) const {
        write_log(LogLevel::info, name, fmt::format(text, std::forward<Args>(args)...));
    }
    template <class... Args>
    void warning(fmt::format_string<Args...> text, Args&&... args) const {
        write_log(LogLevel::warning, name, fmt::format(text, std::forward<Args>(args)...));
    }
    template <class... Args>
    void error(fmt::format_string<Args...> text, Args&&... args) const {
        write_log(LogLevel::error, name, fmt::format(text, std::forward<Args>(args)...));
    }
};

template <class... Args>
void log_info(fmt::format_string<Args...> text, Args&&... args) {
    LogTarget().info(text, std::forward<Args>(args)...);
}
template <class... Args>
void log_warning(fmt::format_string<Args...> text, Args&&... args) {
    LogTarget().warning(text, std::forward<Args>(args)...);
}
template <class... Args>
void log_error(fmt::format_string<Args...> text, Args&&... args) {
    LogTarget().error(text, std::forward<Args>(args)...);
}

// True once a run for each text: for what is true on every tick and worth one line.
[[nodiscard]] bool first_time(std::string_view what);

// What a test wants to read back: everything logged while it lives.
class LogCapture {
public:
    LogCapture();
    ~LogCapture();
    LogCapture(const LogCapture&) = delete;
    LogCapture& operator=(const LogCapture&) = delete;

    [[nodiscard]] std::string text() const;  // "INFO message" lines
    [[nodiscard]] std::size_t count(std::string_view part) const;
    [[nodiscard]] bool has(std::string_view part) const { return count(part) > 0; }
};
