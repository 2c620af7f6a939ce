#pragma once
#include "base/record/describe.h"
#include "base/result.h"

#include <string>
#include <string_view>
#include <vector>

// Described values as TOML, for files that people may open. The plain values of a table come first, then its
// sub-tables, both in the order of the description; absent values are left out; secrets are written as empty.
//
// Reading follows the rules of JSON. A number that is inf or nan leaves the default, and is noted.

namespace records {

[[nodiscard]] Result<std::string> write_toml(const Type& type, const void* value);
[[nodiscard]] Result<> read_toml(const Type& type, void* value, std::string_view text, FileNotes& notes);

}

template <class T>
[[nodiscard]] Result<std::string> to_toml(const T& value) {
    return records::write_toml(records::type_of<T>, &value);
}
template <class T>
[[nodiscard]] Result<T> from_toml(std::string_view text, records::FileNotes* notes = nullptr) {
    T value{};
    records::FileNotes ignored;
    TRY(records::read_toml(records::type_of<T>, &value, text, notes ? *notes : ignored));
    return value;
}
