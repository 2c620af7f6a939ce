/*
 * Turns what the coach said or left out into stamped lines and keeps them in a file of limited
 * size. write() words a line on the calling thread and hands it to the LogWriter, whose thread
 * calls append(), which first swaps a full file for a new one. After the constructor only that
 * thread touches file_ and may_rotate_, so no lock guards them. When the file could not be opened
 * there is no writer_, and write() does nothing.
 */
#include "coaching/coaching_log.h"

#include "base/log.h"
#include "base/text.h"

#include <fmt/chrono.h>

#include <cerrno>
#include <cstring>
#include <filesystem>
#include <system_error>

namespace coaching {

namespace fs = std::filesystem;

namespace {

constexpr LogTarget target{"corvex_lumora_lib::coaching_log"};

// A disk that is full stays full: each fault is told once.
void complain(std::string_view what, std::string_view why) {
    if (first_time(what)) target.info("[COACHING_LOG] {}: {}", what, why);
}

std::string local_time(WallTime time) {
    // The time_t below holds whole seconds, so the milliseconds are put on by hand: 5250 ms since
    // the epoch end in .250.
    const auto milliseconds = std::chrono::floor<std::chrono::milliseconds>(time.time_since_epoch());
    return fmt::format("{:%Y-%m-%d %H:%M:%S}.{:03}",
                       fmt::localtime(std::chrono::system_clock::to_time_t(time)),
                       milliseconds.count() % 1000);
}

}

CoachingLog::CoachingLog(const fs::path& path, const Clock& clock)
    : path_(path.string()), clock_(&clock), file_(open(path_)) {
    if (!file_) {
        target.info("[COACHING_LOG] Failed to open log file: {}", std::strerror(errno));
        return;
    }
    target.info("[COACHING_LOG] Initialized: {}", path.filename().string());
    // Made only once the file is open. Both callbacks keep `this`, so an opened log must not be
    // moved.
    writer_ = std::make_unique<LogWriter>(LogWriter::Output{
        .thread_name = "coaching log",
        .write = [this](const std::string& line) { append(line); },
        .gap_line =
            [this](std::size_t count) {
                return format("ERROR", fmt::format("{} lines dropped: the disk did not keep up", count));
            }});
}

// Unbuffered, so that each line reaches the file with one write, whatever happens to the program next.
CoachingLog::File CoachingLog::open(const std::string& path) {
    File file(std::fopen(path.c_str(), "ab"));
    if (file) std::setvbuf(file.get(), nullptr, _IONBF, 0);
    return file;
}

void CoachingLog::write(std::string_view state, std::string_view details) {
    if (writer_) writer_->add(format(state, details));
}

// The clock is read when write() is called, so the stamp does not include the wait for the disk.
// Control characters leave the details, so that a line break in a text cannot split an entry.
std::string CoachingLog::format(std::string_view state, std::string_view details) const {
    return fmt::format("[{}] [{}] {}\n", local_time(clock_->wall_now()), state,
                       without_control_characters(details));
}

void CoachingLog::append(const std::string& line) {
    if (!file_) return;
    rotate_when_full();
    // Empty when reopening after a rotation failed; from then on each line ends at the first
    // check.
    if (!file_) return;
    if (std::fwrite(line.data(), 1, line.size(), file_.get()) != line.size())
        complain("Failed to write to log file", std::strerror(errno));
}

void CoachingLog::queued(const CoachingMessage& line) {
    write("QUEUED",
          fmt::format("[P{}] [{}] \"{}\"", static_cast<int>(line.priority), category_name(line), line.text));
}
void CoachingLog::dropped(const CoachingMessage& line, std::string_view reason) {
    write("DROPPED", fmt::format("[P{}] [{}] ({}) \"{}\"", static_cast<int>(line.priority),
                                 category_name(line), reason, first_characters(line.text, 60)));
}
void CoachingLog::replaced(const CoachingMessage& old_line, const CoachingMessage& new_line) {
    write("REPLACED", fmt::format("[P{}] [{}] \"{}\" -> \"{}\"", static_cast<int>(new_line.priority),
                                  category_name(new_line), old_line.text, new_line.text));
}

void CoachingLog::rotate_when_full() {
    if (!may_rotate_) return;
    // Not asked of the folder: for a file that is being written Windows' says an older size, often 0.
    const long size = std::fseek(file_.get(), 0, SEEK_END) == 0 ? std::ftell(file_.get()) : -1;
    if (size < 0) return complain("Failed to stat log file", std::strerror(errno));
    // The check comes before the line is written, so a file may pass the limit by one line: at
    // size_limit - 1 bytes it still takes one more.
    if (static_cast<std::uintmax_t>(size) < size_limit) return;

    // Closed first, as Windows does not rename a file that is held open this way.
    file_.reset();
    move_older_files();
    std::error_code error;
    fs::rename(path_, older(1), error);
    may_rotate_ = !error;  // else every line would push the older files one further
    if (error) complain("Failed to rotate current log", error.message());
    file_ = open(path_);
    if (!file_)
        complain("Failed to reopen log after rotation", std::strerror(errno));
    else if (may_rotate_)
        target.info("[COACHING_LOG] Rotated: {} (>= {} bytes)", path_, size_limit);
}

void CoachingLog::move_older_files() {
    std::error_code error;
    fs::remove(older(4), error);
    if (error) complain("Failed to remove stale rotated file", error.message());
    fs::remove(older(3), error);
    if (error) complain("Failed to drop rotated file", error.message());
    // From the top down: .2 has to be out of the way before .1 takes its name. Numbers that do not
    // exist are skipped.
    for (const int n : {2, 1}) {
        if (!fs::exists(older(n), error)) continue;
        fs::rename(older(n), older(n + 1), error);
        if (error) complain("Failed to shift rotated file", error.message());
    }
}

std::string CoachingLog::older(int n) const { return fmt::format("{}.{}", path_, n); }

}
