#include "base/log.h"

#include "base/text.h"

#include <spdlog/logger.h>
#include <spdlog/sinks/basic_file_sink.h>
#include <spdlog/sinks/stdout_sinks.h>

#include <array>
#include <ctime>
#include <memory>
#include <mutex>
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
    std::unique_ptr<spdlog::logger> outputs;  // null until start_log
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
    return names[static_cast<std::size_t>(level)];
}

void write(Log& log, const Record& record) {
    log.outputs->info(format_log_line(record.time, record.level, record.target, record.message));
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
    if (log.outputs)
        write(log, record);
    else
        log.early.push_back(std::move(record));
}

bool start_log(const std::string& file) {
    Log& log = the_log();
    const std::lock_guard guard(log.mutex);
    try {
        const std::shared_ptr<spdlog::sinks::sink> screen = std::make_shared<spdlog::sinks::stdout_sink_mt>();
        const std::shared_ptr<spdlog::sinks::sink> disk =
            std::make_shared<spdlog::sinks::basic_file_sink_mt>(file);
        log.outputs = std::make_unique<spdlog::logger>("log", spdlog::sinks_init_list{screen, disk});
    } catch (const spdlog::spdlog_ex&) {
        return false;
    }
    log.outputs->set_pattern("%v");
    log.outputs->flush_on(spdlog::level::trace);  // a crash must not swallow the lines that explain it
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
    Log& log = the_log();
    const std::lock_guard guard(log.mutex);
    if (log.outputs) log.outputs->flush();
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
