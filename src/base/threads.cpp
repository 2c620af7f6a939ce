#include "base/threads.h"

namespace {

void name_this_thread(const std::string& name) {
    // The system shows at most 15 characters.
    pthread_setname_np(pthread_self(), name.substr(0, 15).c_str());
}

}

std::jthread start_thread(std::string name, std::function<void(std::stop_token)> work) {
    return std::jthread([name = std::move(name), work = std::move(work)](const std::stop_token& stop) {
        name_this_thread(name);
        contain(name, [&] { work(stop); });
    });
}

bool sleep_unless_stopped(const std::stop_token& stop, std::chrono::milliseconds time) {
    std::mutex mutex;
    std::condition_variable_any woken;
    std::unique_lock lock(mutex);
    woken.wait_until(lock, stop, std::chrono::steady_clock::now() + time, [] { return false; });
    return !stop.stop_requested();
}

BlockingPool::BlockingPool(std::size_t most_threads) : most_threads_(most_threads) {}

BlockingPool::~BlockingPool() {
    {
        const std::lock_guard guard(mutex_);
        closing_ = true;
        queued_.clear();
    }
    changed_.notify_all();
}

void BlockingPool::enqueue(std::string name, Job job) {
    const std::lock_guard guard(mutex_);
    queued_.emplace_back(std::move(name), std::move(job));
    if (queued_.size() > idle_ && threads_.size() < most_threads_)
        threads_.push_back(start_thread("blocking-pool", [this](const std::stop_token&) { work(); }));
    else
        changed_.notify_one();
}

void BlockingPool::work() {
    std::unique_lock lock(mutex_);
    while (true) {
        ++idle_;
        changed_.wait(lock, [this] { return closing_ || !queued_.empty(); });
        --idle_;
        if (closing_) return;
        auto [name, job] = std::move(queued_.front());
        queued_.pop_front();
        ++running_;
        lock.unlock();
        job(name);
        job = nullptr;  // what it holds ends outside the lock
        lock.lock();
        --running_;
        job_ended_.notify_all();
    }
}

void BlockingPool::wait_until_idle() {
    std::unique_lock lock(mutex_);
    job_ended_.wait(lock, [this] { return queued_.empty() && running_ == 0; });
}
