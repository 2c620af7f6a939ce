#include "base/log.h"

#include "base/log_writer.h"
#include "base/row_for.h"
#include "base/text.h"

#include <ext/stdio_filebuf.h>
#include <spdlog/logger.h>
#include <spdlog/sinks/rotating_file_sink.h>

#include <array>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <memory>
#include <mutex>
#include <ostream>
#include <set>
#include <vector>

namespace {

struct Record {
    WallTime time;
    LogLevel level;
    std::string target, message;
};

struct Log {
    std::mutex mutex;
    std::unique_ptr<LogWriter> file, screen;  // null until start_log
    std::vector<Record> early;
    std::string* capture = nullptr;
    std::set<std::string, std::less<>> told;
};

Log& the_log() {
    static Log& log = *new Log;  // never destroyed: threads may log until the very end
    return log;
}

std::string_view name_of(LogLevel level) {
    constexpr std::array<std::string_view, 5> names{"TRACE", "DEBUG", "INFO", "WARN", "ERROR"};
    return row_for(names, level);
}

void write(Log& log, const Record& record) {
    std::string line = format_log_line(record.time, record.level, record.target, record.message);
    log.file->add(line);
    log.screen->add(std::move(line));
}

std::string gap_line(std::size_t count) {
    return format_log_line(std::chrono::system_clock::now(), LogLevel::warning, LogTarget().name,
                           fmt::format("[LOG] {} lines dropped: this output did not keep up", count));
}

// Past stdio: an output that blocks would hold its lock, and with it every library that flushes.
void write_to_screen(const std::string& line) {
    static auto& screen = *new __gnu_cxx::stdio_filebuf<char>(fileno(stdout), std::ios::out);
    std::ostream(&screen) << line << std::endl;
}

}

std::string format_log_line(WallTime time, LogLevel level, std::string_view target,
                            std::string_view message) {
    const std::time_t seconds = std::chrono::system_clock::to_time_t(time);
    std::tm local{};
    localtime_r(&seconds, &local);
    std::array<char, 32> stamp{};
    const std::size_t length = std::strftime(stamp.data(), stamp.size(), "%Y-%m-%d %H:%M:%S", &local);
    return fmt::format("[{} {} {}] {}", std::string_view(stamp.data(), length), name_of(level), target,
                       without_control_characters(message));
}

void write_log(LogLevel level, std::string_view target, std::string_view message) {
    if (level < LogLevel::info) return;
    Log& log = the_log();
    const std::lock_guard guard(log.mutex);
    if (log.capture) {
        log.capture->append(name_of(level)).append(" ").append(message).append("\n");
        return;
    }
    Record record{std::chrono::system_clock::now(), level, std::string(target), std::string(message)};
    if (log.file)
        write(log, record);
    else
        log.early.push_back(std::move(record));
}

bool start_log(const std::string& file, std::size_t most_bytes) {
    Log& log = the_log();
    const std::lock_guard guard(log.mutex);
    std::shared_ptr<spdlog::logger> disk;
    try {
        disk = std::make_shared<spdlog::logger>(
            "log", std::make_shared<spdlog::sinks::rotating_file_sink_st>(file, most_bytes, 1));
    } catch (const spdlog::spdlog_ex&) {
        return false;
    }
    disk->set_pattern("%v");
    disk->flush_on(spdlog::level::trace);  // a crash must not swallow the lines that explain it
    log.file = std::make_unique<LogWriter>(
        LogWriter::Output{.thread_name = "log file",
                          .write = [disk](const std::string& line) { disk->info(line); },
                          .gap_line = gap_line});
    log.screen = std::make_unique<LogWriter>(LogWriter::Output{
        .thread_name = "log output", .write = write_to_screen, .gap_line = gap_line, .is_file = false});
    std::atexit(flush_log);
    for (const Record& record : log.early) write(log, record);
    log.early.clear();
    return true;
}

bool first_time(std::string_view what) {
    Log& log = the_log();
    const std::lock_guard guard(log.mutex);
    return !log.told.contains(what) && log.told.emplace(what).second;
}

void flush_log() {
    LogWriter::drain_all(LogWriter::Which::files, std::chrono::seconds(5));
    LogWriter::drain_all(LogWriter::Which::others, std::chrono::milliseconds(500));
}

LogCapture::LogCapture() {
    Log& log = the_log();
    const std::lock_guard guard(log.mutex);
    log.capture = new std::string;
    log.told.clear();
}

LogCapture::~LogCapture() {
    Log& log = the_log();
    const std::lock_guard guard(log.mutex);
    delete std::exchange(log.capture, nullptr);
}

std::string LogCapture::text() const {
    Log& log = the_log();
    const std::lock_guard guard(log.mutex);
    return *log.capture;
}

std::size_t LogCapture::count(std::string_view part) const {
    const std::string all = text();
    std::size_t found = 0;
    for (std::size_t at = all.find(part); at != std::string::npos; at = all.find(part, at + part.size()))
        ++found;
    return found;
}
