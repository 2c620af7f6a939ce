#pragma once
#include "base/wait_clock.h"

#include <chrono>
#include <condition_variable>
#include <cstddef>
#include <deque>
#include <limits>
#include <memory>
#include <mutex>
#include <optional>
#include <utility>

// Messages from any number of threads to one. The channel ends when its last sender goes: the receiver
// still gets what was sent, then none. When the receiver goes, sending answers false.
//
//     auto [sender, receiver] = make_channel<Tip>();
//     sender.send(tip);
//     while (auto tip = receiver.receive()) write(*tip);
template <class T>
class Sender;
template <class T>
class Receiver;

namespace channel_detail {
template <class T>
struct Shared {
    std::mutex mutex;
    std::condition_variable filled, drained;
    std::deque<T> messages;
    std::size_t capacity = 0;
    std::size_t senders = 0;
    bool receiver_gone = false;
};
}

template <class T>
class Sender {
public:
    Sender() = default;  // of no channel: sending answers false
    explicit Sender(std::shared_ptr<channel_detail::Shared<T>> shared) : shared_(std::move(shared)) {
        join();
    }
    Sender(const Sender& other) : shared_(other.shared_) { join(); }
    Sender(Sender&& other) noexcept : shared_(std::move(other.shared_)) {}
    Sender& operator=(Sender other) noexcept {
        shared_.swap(other.shared_);
        return *this;
    }
    ~Sender() {
        if (!shared_) return;
        const std::lock_guard guard(shared_->mutex);
        if (--shared_->senders == 0) shared_->filled.notify_all();
    }

    // Waits while a bounded channel is full. False: nobody listens any more.
    bool send(T message) const {
        if (!shared_) return false;
        std::unique_lock lock(shared_->mutex);
        shared_->drained.wait(lock, [&] { return shared_->receiver_gone || has_room(); });
        return put(std::move(message));
    }

    // Never waits. False: full, or nobody listens any more.
    bool try_send(T message) const {
        if (!shared_) return false;
        const std::lock_guard guard(shared_->mutex);
        return has_room() && put(std::move(message));
    }

    [[nodiscard]] bool has_receiver() const {
        if (!shared_) return false;
        const std::lock_guard guard(shared_->mutex);
        return !shared_->receiver_gone;
    }

private:
    void join() {
        if (!shared_) return;
        const std::lock_guard guard(shared_->mutex);
        ++shared_->senders;
    }
    [[nodiscard]] bool has_room() const { return shared_->messages.size() < shared_->capacity; }
    bool put(T message) const {
        if (shared_->receiver_gone) return false;
        shared_->messages.push_back(std::move(message));
        shared_->filled.notify_one();
        return true;
    }
    std::shared_ptr<channel_detail::Shared<T>> shared_;
};

template <class T>
class Receiver {
public:
    Receiver() = default;
    explicit Receiver(std::shared_ptr<channel_detail::Shared<T>> shared) : shared_(std::move(shared)) {}
    Receiver(Receiver&& other) noexcept : shared_(std::move(other.shared_)) {}
    Receiver& operator=(Receiver&& other) noexcept {
        std::swap(shared_, other.shared_);
        return *this;
    }
    ~Receiver() {
        if (!shared_) return;
        std::deque<T> unread;  // destroyed after the lock: a message may hold a sender of this very channel
        const std::lock_guard guard(shared_->mutex);
        shared_->receiver_gone = true;
        unread.swap(shared_->messages);
        shared_->drained.notify_all();
    }

    // Waits for the next message. None: the last sender has gone.
    std::optional<T> receive() {
        std::unique_lock lock(shared_->mutex);
        shared_->filled.wait(lock, [&] { return something_to_say(); });
        return take();
    }
    // None: nothing came in time, or the channel has ended.
    std::optional<T> receive_for(std::chrono::milliseconds limit) {
        std::unique_lock lock(shared_->mutex);
        shared_->filled.wait_until(lock, WaitClock::now() + limit, [&] { return something_to_say(); });
        return take();
    }
    std::optional<T> try_receive() {
        const std::lock_guard guard(shared_->mutex);
        return take();
    }
    [[nodiscard]] bool ended() const {
        const std::lock_guard guard(shared_->mutex);
        return shared_->senders == 0 && shared_->messages.empty();
    }

private:
    [[nodiscard]] bool something_to_say() const {
        return !shared_->messages.empty() || shared_->senders == 0;
    }
    std::optional<T> take() {
        if (shared_->messages.empty()) return std::nullopt;
        std::optional<T> message(std::move(shared_->messages.front()));
        shared_->messages.pop_front();
        shared_->drained.notify_one();
        return message;
    }
    std::shared_ptr<channel_detail::Shared<T>> shared_;
};

template <class T>
std::pair<Sender<T>, Receiver<T>> make_channel(
    std::size_t capacity = std::numeric_limits<std::size_t>::max()) {
    auto shared = std::make_shared<channel_detail::Shared<T>>();
    shared->capacity = capacity;
    return {Sender<T>(shared), Receiver<T>(shared)};
}
