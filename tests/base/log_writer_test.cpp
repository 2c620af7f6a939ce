/*
 * Feeds the same five lines to a writer whose output hangs and to one whose output works, and
 * checks that neither the caller nor the second writer waits for the first. Latches fix the order
 * of the threads, so the number of dropped lines is exact. The screen's lines are read only after
 * the scope of its writer has ended.
 */
#include "base/log_writer.h"

#include "base/guarded.h"

#include <gmock/gmock.h>
#include <latch>

using namespace std::chrono_literals;
using testing::ElementsAre;

namespace {

TEST(LogWriter, an_output_that_blocks_drops_and_counts_and_holds_up_nobody) {
    std::latch is_stuck(1), is_read(1);
    std::vector<std::string> screen_lines;
    Guarded<std::vector<std::string>> file_lines;
    const auto gap = [](std::size_t count) { return std::to_string(count) + " dropped"; };
    {
        LogWriter screen({.thread_name = "screen",
                          .write =
                              [&](const std::string& line) {
                                  if (line == "a") is_stuck.count_down();
                                  is_read.wait();
                                  screen_lines.push_back(line);
                              },
                          .gap_line = gap,
                          .is_file = false,
                          .capacity = 2});
        LogWriter file({"file", [&](const std::string& line) { file_lines.lock()->push_back(line); }, gap});
        for (const char* line : {"a", "b", "c", "d", "e"}) {
            screen.add(line);
            file.add(line);
            // With "a" stuck in write, the screen's queue of 2 takes "b" and "c", so "d" and "e"
            // are the 2 dropped.
            is_stuck.wait();
        }
        LogWriter::drain_all(LogWriter::Which::others, 1ms);
        // The hour is only an upper bound; the hanging screen must not use it up.
        LogWriter::drain_all(LogWriter::Which::files, 1h);
        EXPECT_THAT(*file_lines.lock(), ElementsAre("a", "b", "c", "d", "e"));
        is_read.count_down();
    }
    EXPECT_THAT(screen_lines, ElementsAre("a", "b", "c", "2 dropped"));
}

}
