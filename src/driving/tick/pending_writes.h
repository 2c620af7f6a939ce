#pragma once
#include "base/guarded.h"
#include "database/database.h"

#include <functional>
#include <utility>
#include <vector>

namespace driving {

// Empty while anybody is at work in the store, be it another program: the loop does not wait for them.
[[nodiscard]] inline Guarded<database::Database>::Locked try_lock_database(
    TryOnly<database::Database> shared) {
    auto store = shared.try_lock();
    if (store && store->is_held_elsewhere()) store.unlock();
    return store;
}

// What is to be written as soon as the store is free, in its order. The loop never waits for that, and loses
// nothing.
class PendingWrites {
public:
    // A write that fails has told so itself, and is not tried again.
    void add(std::function<void(database::Database&)> write) { writes_.push_back(std::move(write)); }
    void flush(database::Database& db) {
        for (const auto& write : std::exchange(writes_, {})) write(db);
    }
    [[nodiscard]] bool is_empty() const { return writes_.empty(); }

private:
    std::vector<std::function<void(database::Database&)>> writes_;
};

}
