#pragma once
#include "base/clock.h"
#include "base/log_writer.h"
#include "coaching/line.h"

#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>

namespace coaching {

// A file in which one can read back what the coach said, and why it stayed silent:
//     [2026-03-14 09:30:05.250] [QUEUED] [P1] [weather] "It is starting to rain."
// Any thread may write, and none waits for the disk; flush_log() does. What goes wrong stands in the main
// log, once, and costs at most the line.
class CoachingLog {
public:
    // Then a new file begins; three older ones are kept.
    static constexpr std::uintmax_t size_limit = 104'857'600;

    CoachingLog() = default;  // never opened: writes nothing
    CoachingLog(const std::filesystem::path& path, const Clock& clock);

    void write(std::string_view state, std::string_view details);
    void queued(const CoachingMessage& line);
    void dropped(const CoachingMessage& line, std::string_view reason);
    void replaced(const CoachingMessage& old_line, const CoachingMessage& new_line);
    void error(std::string_view details) { write("ERROR", details); }

private:
    struct Close {
        void operator()(std::FILE* file) const { std::fclose(file); }
    };
    using File = std::unique_ptr<std::FILE, Close>;
    [[nodiscard]] static File open(const std::string& path);
    [[nodiscard]] std::string format(std::string_view state, std::string_view details) const;
    void append(const std::string& line);
    void rotate_when_full();
    void move_older_files();
    [[nodiscard]] std::string older(int n) const;

    std::string path_;
    const Clock* clock_ = nullptr;
    File file_;
    bool may_rotate_ = true;
    std::unique_ptr<LogWriter> writer_;  // its thread owns the file
};

}
