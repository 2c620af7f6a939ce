/*
 * Runs slow reads in a pool and checks what the caller finds on asking: nothing while a read is
 * pending or after a cancel, the newest answer once, or the error of a read that threw.
 */
#include "base/slow_read.h"

#include "base/log.h"

#include <gtest/gtest.h>
#include <latch>

namespace {

TEST(SlowRead, a_newer_request_voids_an_older_answer) {
    std::latch may_answer(1);
    BlockingPool pool;
    SlowRead<int> read("test");
    // Each task waits for the latch, so no answer can be there when take is first called.
    const auto answer = [&](int value) {
        return [&may_answer, value] {
            may_answer.wait();
            return value;
        };
    };
    read.start(pool, answer(1));
    read.start(pool, answer(2));
    EXPECT_FALSE(read.take());
    EXPECT_TRUE(read.is_pending());
    may_answer.count_down();
    pool.wait_until_idle();
    EXPECT_EQ(read.take().value().value(), 2);
    EXPECT_FALSE(read.take());

    read.start(pool, answer(3));
    pool.wait_until_idle();
    // The answer is already there, yet cancel discards it.
    read.cancel();
    EXPECT_FALSE(read.take());
}

TEST(SlowRead, answers_what_was_thrown) {
    const LogCapture log;
    BlockingPool pool;
    SlowRead<int> read("test");
    read.start(pool, []() -> int { throw std::runtime_error("torn file"); });
    pool.wait_until_idle();
    EXPECT_EQ(read.take().value().error().text, "torn file");
}

}
