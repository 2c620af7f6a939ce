#pragma once
#include "base/threads.h"

#include <chrono>
#include <future>
#include <optional>
#include <string_view>
#include <utility>

// What takes too long for the loop's thread, a query or a file, is read in the pool and taken on a later
// tick.
//
//     SlowRead<Gears> seed{"gear seeding"};
//     seed.start(pool, [&store, car] { return read_gears(*store.lock(), car); });
//     if (auto answer = seed.take()) ...    // a Result: what the work answered, or what it threw
//
// Nothing here waits. Work whose answer nobody wants any more still runs to its end, so it captures values,
// and references only to what outlives the pool's jobs. In a test, `pool.wait_until_idle()` between two ticks
// makes every run the same.
template <class T>
class SlowRead {
public:
    explicit SlowRead(std::string_view name) : name_(name) {}  // a literal, for the report of a failure

    // Voids the answer to an earlier request. `work` answers T or Result<T>.
    template <class Work>
    void start(BlockingPool& pool, Work work) {
        answer_ = pool.run(name_, std::move(work));
    }
    void cancel() { answer_ = {}; }

    // From start until its answer is taken
    [[nodiscard]] bool is_pending() const { return answer_.valid(); }

    // Once for each request, when its answer is there.
    [[nodiscard]] std::optional<Result<T>> take() {
        if (!is_pending() || answer_.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
            return std::nullopt;
        return std::exchange(answer_, {}).get();
    }

private:
    std::string_view name_;
    std::future<Result<T>> answer_;
};
