#pragma once
#include "base/guarded.h"

#include <functional>
#include <optional>
#include <string_view>

class BlockingPool;
template <class T>
class SlowRead;

namespace database {
class Database;
}

namespace driving {

// Queries that take too long for a tick. They run in the pool, on the handle that only reads, and see what
// has been written by then; base/slow_read.h says how their answer is taken.
//
//     tick.reads.start(seed_, [car = tick.frame.car](Database& db) { return read_gears(db, car); });
struct StoreReads {
    template <class T, class Query>
    void start(SlowRead<T>& read, Query query) const {
        if (!pool) return;
        read.start(*pool, [reads = *this, query = std::move(query)]() mutable {
            std::optional<std::invoke_result_t<Query&, database::Database&>> answer;
            reads.with_store([&](database::Database& db) { answer.emplace(query(db)); });
            return std::move(*answer);
        });
    }

    BlockingPool* pool = nullptr;  // null in the test of a rule: no answer ever comes
    Guarded<database::Database>* store = nullptr;
    std::string_view game;  // its id, by which a query filters that names none

private:
    void with_store(const std::function<void(database::Database&)>& query) const;
};

}
