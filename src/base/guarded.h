#pragma once
#include "base/wait_clock.h"

#include <chrono>
#include <memory>
#include <mutex>
#include <optional>
#include <type_traits>
#include <utility>

// A value with its lock: only the lock gives access to the value.
//
//     Guarded<Queue> queue;
//     queue.with([&](Queue& q) { q.push(line); });           // waits
//     queue.try_with([&](Queue& q) { q.push(line); });       // false when somebody else is inside
//     if (auto q = queue.try_lock()) q->push(line);          // the same for a scope
template <class T>
class Guarded {
public:
    // Access for as long as it lives.
    class Locked {
    public:
        explicit operator bool() const { return lock_.owns_lock(); }
        T& operator*() const { return *value_; }
        T* operator->() const { return value_; }
        void unlock() {
            lock_.unlock();
            value_ = nullptr;
        }

    private:
        friend Guarded;
        Locked(std::unique_lock<std::timed_mutex> lock, T* value)
            : lock_(std::move(lock)), value_(lock_.owns_lock() ? value : nullptr) {}
        std::unique_lock<std::timed_mutex> lock_;
        T* value_;
    };

    Guarded() = default;
    explicit Guarded(T value) : value_(std::move(value)) {}
    template <class... Args>
    explicit Guarded(std::in_place_t, Args&&... args) : value_(std::forward<Args>(args)...) {}

    [[nodiscard]] Locked lock() { return {std::unique_lock(mutex_), &value_}; }
    [[nodiscard]] Locked try_lock() { return {std::unique_lock(mutex_, std::try_to_lock), &value_}; }
    [[nodiscard]] Locked try_lock_for(std::chrono::milliseconds limit) {
        return {std::unique_lock(mutex_, WaitClock::now() + limit), &value_};
    }

    template <class F>
    decltype(auto) with(F&& f) {
        const std::lock_guard guard(mutex_);
        return std::forward<F>(f)(value_);
    }

    // For an f that returns nothing: whether it ran. Otherwise: its answer, or none.
    template <class F>
    auto try_with(F&& f) {
        using Answer = std::invoke_result_t<F, T&>;
        const std::unique_lock guard(mutex_, std::try_to_lock);
        if constexpr (std::is_void_v<Answer>) {
            if (guard) std::forward<F>(f)(value_);
            return guard.owns_lock();
        } else {
            return guard ? std::optional<Answer>(std::forward<F>(f)(value_)) : std::nullopt;
        }
    }

private:
    std::timed_mutex mutex_;
    T value_{};
};

// The handle that the 33 ms loop gets to shared values: it can only try, never wait.
template <class T>
class TryOnly {
public:
    TryOnly(Guarded<T>& shared)
        : shared_(&shared) {}  // NOLINT(google-explicit-constructor): stands in for a Guarded

    [[nodiscard]] typename Guarded<T>::Locked try_lock() const { return shared_->try_lock(); }
    template <class F>
    auto try_with(F&& f) const {
        return shared_->try_with(std::forward<F>(f));
    }

private:
    Guarded<T>* shared_;
};

// A record that is read everywhere and replaced whole. A reader keeps the version that it got for as long
// as it likes; the lock is held only while one pointer is copied.
template <class T>
class Snapshot {
public:
    Snapshot() : current_(std::make_shared<const T>()) {}
    explicit Snapshot(T value) : current_(std::make_shared<const T>(std::move(value))) {}

    [[nodiscard]] std::shared_ptr<const T> get() const {
        const std::lock_guard guard(mutex_);
        return current_;
    }
    void set(T value) { set(std::make_shared<const T>(std::move(value))); }
    void set(std::shared_ptr<const T> next) {
        const std::lock_guard guard(mutex_);
        current_.swap(next);
    }  // the old version, if this was its last holder, ends after the lock

private:
    mutable std::mutex mutex_;
    std::shared_ptr<const T> current_;
};
