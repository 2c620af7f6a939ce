#pragma once
#include "base/record/describe.h"
#include "base/result.h"

#include <string>
#include <string_view>
#include <vector>

// Described values as TOML, for files that people may open. The plain values of a table come first, then its
// sub-tables, both in the order of the description; absent values are left out; secrets are written as empty.
//
// Reading follows the rules of JSON. A number that is inf or nan leaves the default, and its key is noted.

namespace records {

[[nodiscard]] Result<std::string> write_toml(const Type& type, const void* value);
[[nodiscard]] Result<> read_toml(const Type& type, void* value, std::string_view text,
                                 std::vector<std::string>& not_finite);

}

template <class T>
[[nodiscard]] Result<std::string> to_toml(const T& value) {
    return records::write_toml(records::type_of<T>, &value);
}
template <class T>
[[nodiscard]] Result<T> from_toml(std::string_view text, std::vector<std::string>* not_finite = nullptr) {
    T value{};
    std::vector<std::string> ignored;
    TRY(records::read_toml(records::type_of<T>, &value, text, not_finite ? *not_finite : ignored));
    return value;
}
