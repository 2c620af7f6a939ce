#pragma once
#include <fmt/core.h>
#include <tl/expected.hpp>

#include <string>
#include <type_traits>
#include <utility>

// What went wrong, as a value. `code` tells cases apart where a caller must: 0 means "read the text".
struct Error {
    std::string text;
    int code = 0;

    bool operator==(const Error&) const = default;
};

template <class T = void>
using Result = tl::expected<T, Error>;

// return fail("Failed to open {}: {}", path, reason);
template <class... Args>
[[nodiscard]] tl::unexpected<Error> fail(fmt::format_string<Args...> text, Args&&... args) {
    return tl::unexpected<Error>(Error{fmt::format(text, std::forward<Args>(args)...)});
}
[[nodiscard]] inline tl::unexpected<Error> fail_with(int code, std::string text) {
    return tl::unexpected<Error>(Error{std::move(text), code});
}

// const Config config = TRY(load(path));   hands an error on to the caller
#define TRY(...)                                                                                     \
    ({                                                                                               \
        auto&& tried = (__VA_ARGS__);                                                                \
        if (!tried.has_value()) return tl::unexpected(std::forward<decltype(tried)>(tried).error()); \
        result_detail::value_of(std::forward<decltype(tried)>(tried));                               \
    })

namespace result_detail {
template <class E>
void value_of(tl::expected<void, E>&&) {}
template <class E>
void value_of(const tl::expected<void, E>&) {}
template <class T, class E>
T value_of(tl::expected<T, E>&& result) {
    return std::move(*result);
}
template <class T, class E>
T value_of(const tl::expected<T, E>& result) {
    return *result;
}
}
