/*
 * Makes the awkward moments of threads, blocking jobs, channels and guarded values happen for
 * real: an escaping exception, a job that hangs, a full channel, a lock held elsewhere. Threads
 * are joined either explicitly or by a destructor at the end of a scope, and whatever they refer
 * to is declared before them so that it outlives the join. Waits that should end are given a
 * bound, or would hang the test if they failed.
 */
#include "base/threads.h"

#include "base/channel.h"
#include "base/guarded.h"
#include "base/log.h"
#include "base/reports.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>

using namespace std::chrono_literals;

namespace {

TEST(Threads, an_exception_ends_only_its_thread_and_is_reported_once) {
    const LogCapture log;
    Guarded<std::vector<Report>> reports;
    set_report_listener([&](const Report& report) { reports.lock()->push_back(report); });
    start_thread("overlay-watchdog", [](const std::stop_token&) {
        throw std::runtime_error("no screen");
    }).join();
    // The listener refers to the local reports, so it has to go before the test returns; a later
    // report would write into a dead object.
    set_report_listener({});
    ASSERT_EQ(reports.lock()->size(), 1U);
    EXPECT_EQ(reports.lock()->front().message, "overlay-watchdog ended by: no screen");
    EXPECT_EQ(log.count("overlay-watchdog ended by: no screen (tests/base/threads_test.cpp:"), 1U)
        << log.text();
}

TEST(Threads, a_failure_that_a_library_notices_is_ours) {
    const LogCapture log;
    // at(7) on three elements throws from inside the standard library, yet the log must name the
    // file that called contain.
    contain("sum", [] { (void)std::vector<int>(3).at(7); });
    EXPECT_TRUE(log.has(" (tests/base/threads_test.cpp:")) << log.text();
}

TEST(Threads, a_thread_that_sleeps_wakes_when_it_is_asked_to_stop) {
    const auto start = std::chrono::steady_clock::now();
    {
        // The destructor at the closing brace asks for the stop and joins. A sleep that ignored
        // the token would keep the block for 60 s, well over the 30 s allowed below.
        const auto thread =
            start_thread("sleeper", [](const std::stop_token& stop) { sleep_unless_stopped(stop, 60s); });
    }
    EXPECT_LT(std::chrono::steady_clock::now() - start, 30s);
}

// A compiler's library for Windows lost one in a hundred.
TEST(Threads, each_hears_that_it_should_stop) {
    for (int i = 0; i < 1000; ++i) {
        std::mutex mutex;
        std::condition_variable_any woken;
        const std::jthread waits = start_thread("waits", [&](const std::stop_token& stop) {
            std::unique_lock lock(mutex);
            // The predicate is never true, so only the stop request can end this wait. A single
            // lost request hangs the join at the end of the round.
            woken.wait(lock, stop, [] { return false; });
        });
    }
}

TEST(BlockingPool, hands_on_answers_errors_and_exceptions) {
    const LogCapture log;
    BlockingPool pool;
    // Whatever the job does arrives as a Result: a plain value is wrapped, a Result is passed on
    // without a second wrapping, and an exception becomes an error with its text.
    EXPECT_EQ(pool.run("sum", [] { return 42; }).get(), Result<int>(42));
    EXPECT_EQ(pool.run("refuse", []() -> Result<int> { return fail("no"); }).get().error().text, "no");
    EXPECT_EQ(pool.run("throw", [] { throw std::runtime_error("broken"); }).get().error().text, "broken");
}

TEST(BlockingPool, goes_on_without_the_jobs_that_hang) {
    BlockingPool pool(3);
    std::promise<void> release;
    const std::shared_future<void> released = release.get_future().share();
    auto first = pool.run("hang", [released] { released.wait(); });
    auto second = pool.run("hang", [released] { released.wait(); });
    // The release comes only after this line, so a pool that ran its jobs one after another would
    // wait here for ever.
    EXPECT_TRUE(pool.run("quick", [] {}).get());
    release.set_value();
    EXPECT_TRUE(first.get() && second.get());
}

TEST(Channel, loses_nothing_from_eight_threads_and_ends_with_its_last_sender) {
    // Thread t sends t * 1250 to t * 1250 + 1249, so the eight ranges cover 0 to 9999 without
    // overlap and a lost or doubled message shows after sorting.
    constexpr int threads = 8, each = 1250;
    auto [sender, receiver] = make_channel<int>(100);
    std::vector<std::jthread> senders;
    senders.reserve(threads);
    for (int t = 0; t < threads; ++t)
        senders.push_back(start_thread("sender", [sender = sender, t](const std::stop_token&) {
            for (int i = 0; i < each; ++i) sender.send(t * each + i);
        }));
    // The threads hold copies. This original has to go too, or receive would go on waiting for it
    // and the loop below would never end.
    sender = {};
    std::vector<int> got;
    while (const auto message = receiver.receive()) got.push_back(*message);
    std::ranges::sort(got);
    std::vector<int> all(std::size_t{threads * each});
    std::iota(all.begin(), all.end(), 0);
    EXPECT_EQ(got, all);
}

TEST(Channel, tells_its_senders_that_nobody_listens) {
    auto [sender, receiver] = make_channel<int>(1);
    EXPECT_TRUE(sender.try_send(1));
    EXPECT_FALSE(sender.try_send(2));
    receiver = {};
    // The channel is still full with the 1, but with no receiver left to make room, send gives up
    // instead of waiting.
    EXPECT_FALSE(sender.send(3));
    EXPECT_FALSE(sender.has_receiver());
}

TEST(Guarded, trying_never_waits) {
    Guarded<int> shared(1);
    const TryOnly<int> loop(shared);
    {
        const auto held = shared.lock();
        // Another thread has to try, because this one holds the lock.
        std::thread([&] {
            EXPECT_FALSE(loop.try_lock());
            EXPECT_FALSE(loop.try_with([](int& value) { value = 5; }));
            EXPECT_EQ(loop.try_with([](const int& value) { return value; }), std::nullopt);
            EXPECT_FALSE(shared.try_lock_for(1ms));
        }).join();
    }
    // Still 1 and not 5: the refused callback was not run.
    EXPECT_EQ(loop.try_with([](const int& value) { return value; }), 1);
}

TEST(Snapshot, a_reader_keeps_the_version_it_got) {
    Snapshot<std::vector<int>> shared({1, 2});
    const auto before = shared.get();
    const auto writer = start_thread("writer", [&](const std::stop_token&) {
        for (int i = 0; i < 1000; ++i) shared.set(std::vector<int>{i, i});
    });
    for (int i = 0; i < 1000; ++i) {
        const auto now = shared.get();
        // Both the first version and every later one have two elements, so another size would mean
        // a half-made version was seen.
        ASSERT_TRUE(now->size() == 2);
    }
    EXPECT_EQ(*before, (std::vector<int>{1, 2}));
}

}
