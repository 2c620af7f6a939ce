#pragma once
#include <chrono>
#include <cstddef>
#include <functional>
#include <memory>
#include <string>
#include <thread>

// The thread behind one output of a log, so that whoever logs never waits for a disk or a terminal. Its queue
// is bounded: a line that finds it full is dropped and counted. flush_log() drains every writer.
class LogWriter {
public:
    struct Output {
        std::string thread_name;
        std::function<void(const std::string& line)> write;      // may block
        std::function<std::string(std::size_t count)> gap_line;  // stands where lines were dropped
        bool is_file = true;                                     // else nobody may be reading it
        std::size_t capacity = 10'000;                           // lines
    };
    explicit LogWriter(Output output);
    ~LogWriter();  // writes what is queued

    void add(std::string line);

    // Waits until what has been added so far is written, but for no longer than `limit` in all.
    enum class Which : bool { files, others };
    static void drain_all(Which which, std::chrono::milliseconds limit);

    struct Queue;

private:
    std::shared_ptr<Queue> queue_;
    std::jthread thread_;
};
