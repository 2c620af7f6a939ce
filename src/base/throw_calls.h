#pragma once
#include <array>
#include <cstddef>
#include <cstdint>

// What the systems find out for throw_site.h, each in its own way.

struct ThrowCalls {
    std::array<std::uintptr_t, 64> at{};  // the innermost first
    std::size_t count = 0;
};
inline ThrowCalls& calls_to_last_throw() {
    thread_local ThrowCalls calls;
    return calls;
}

[[nodiscard]] const char* file_with_line_tables();
