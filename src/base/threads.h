#pragma once
#include "base/clock.h"
#include "base/contain.h"
#include "base/result.h"

#include <chrono>
#include <condition_variable>
#include <cstddef>
#include <deque>
#include <functional>
#include <future>
#include <memory>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

// Every thread and every blocking job of the program starts here: what it throws is reported once, with its
// name, and ends only that work.

// The thread ends when `work` returns. Destroying the handle asks it to stop and waits for it.
[[nodiscard]] std::jthread start_thread(std::string name, std::function<void(std::stop_token)> work);

// Sleeps that end early when the thread is asked to stop. False: it was.
bool sleep_unless_stopped(const std::stop_token& stop, std::chrono::milliseconds time);

// What a job answers: its own Result, or its value as one.
template <class T>
struct JobAnswer {
    using type = Result<T>;
};
template <class T>
struct JobAnswer<Result<T>> {
    using type = Result<T>;
};

// Threads for work that waits: disk, network, a simulator that is slow to answer. It grows up to its limit.
class BlockingPool {
public:
    explicit BlockingPool(std::size_t most_threads = 64);
    ~BlockingPool();  // waits for the jobs that run; those still queued are dropped
    BlockingPool(const BlockingPool&) = delete;
    BlockingPool& operator=(const BlockingPool&) = delete;

    // The answer, or the text of what the job threw.
    template <class F>
    auto run(std::string_view name, F job) {
        using Value = std::invoke_result_t<F&>;
        using Answer = typename JobAnswer<Value>::type;
        auto promise = std::make_shared<std::promise<Answer>>();
        auto future = promise->get_future();
        enqueue(std::string(name), [promise, job = std::move(job)](std::string_view job_name) mutable {
            Answer answer = fail("not run");
            const auto thrown = contain(job_name, [&] {
                if constexpr (std::is_void_v<Value>) {
                    job();
                    answer = {};
                } else {
                    answer = job();
                }
            });
            if (thrown) answer = fail("{}", *thrown);
            promise->set_value(std::move(answer));
        });
        return future;
    }

    void wait_until_idle();  // no job runs or is queued

private:
    using Job = std::function<void(std::string_view name)>;
    void enqueue(std::string name, Job job);
    void work();

    std::mutex mutex_;
    std::condition_variable changed_, job_ended_;
    std::deque<std::pair<std::string, Job>> queued_;
    std::size_t most_threads_, idle_ = 0, running_ = 0;
    bool closing_ = false;
    std::vector<std::jthread> threads_;
};
