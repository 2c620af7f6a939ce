#pragma once
#include <array>
#include <cstddef>
#include <string_view>
#include <type_traits>

// GCC and Clang print the value of an enumeration by its name, and any other number as "(T)12".
template <auto value>
constexpr bool is_enumerator() {
    const std::string_view text = __PRETTY_FUNCTION__;
    return text[text.find("value = ") + 8] != '(';
}

// Of an enumeration whose values go up from 0 by one
template <class T, std::size_t count>
constexpr bool has_enumerators = is_enumerator<static_cast<T>(count - 1)>()
                                 && !is_enumerator<static_cast<T>(count)>();

// The row of `value` in a table that goes by the order of an enumeration. With a row too few or too many it
// does not compile.
template <class Row, std::size_t count, class T>
requires std::is_enum_v<T>
constexpr Row& row_for(std::array<Row, count>& rows, T value) {
    static_assert(has_enumerators<T, count>, "the table has a row for each value");
    return rows[static_cast<std::size_t>(value)];
}
template <class Row, std::size_t count, class T>
requires std::is_enum_v<T>
constexpr const Row& row_for(const std::array<Row, count>& rows, T value) {
    static_assert(has_enumerators<T, count>, "the table has a row for each value");
    return rows[static_cast<std::size_t>(value)];
}
