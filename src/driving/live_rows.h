#pragma once
#include "base/guarded.h"

#include <atomic>
#include <cstdint>
#include <optional>
#include <vector>

namespace driving {

// The id of a stored row, or none. Read from any thread without waiting.
class LiveId {
public:
    [[nodiscard]] std::optional<std::int64_t> get() const {
        const std::int64_t id = id_;
        return id == none ? std::nullopt : std::optional(id);
    }
    void set(std::optional<std::int64_t> id) { id_ = id.value_or(none); }

private:
    static constexpr std::int64_t none = 0;  // the store counts from 1
    std::atomic<std::int64_t> id_ = none;
};

// What is being recorded, for those who link their own rows to it.
struct LiveRows {
    LiveId session;
    LiveId last_session;  // stays when the session is over
    LiveId lap;
    Guarded<std::vector<std::int64_t>> deleted_sessions;  // told by whoever deletes one
};

}
