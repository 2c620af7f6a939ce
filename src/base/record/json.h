#pragma once
#include "base/record/describe.h"
#include "base/result.h"

#include <string>
#include <string_view>

// Described values as JSON. Text is written straight from the record, in the order of its description; absent
// values and numbers that are not finite are null.
//
// Reading takes a record from an object, or from an array of its members in order. Unknown keys are skipped,
// everything else that does not fit refuses the whole record with one text that names the fault.
// Trees of JSON values, for merging and for looking into foreign answers: json_tree.h.

namespace records {

void write_json(const Type& type, const void* value, std::string& out);
[[nodiscard]] Result<> read_json_text(const Type& type, void* value, std::string_view text);

}

// A text as a JSON string, quotes included.
[[nodiscard]] std::string json_quoted(std::string_view text);

template <class T>
[[nodiscard]] std::string to_json(const T& value) {
    std::string text;
    records::write_json(records::type_of<T>, &value, text);
    return text;
}
template <class T>
[[nodiscard]] Result<T> from_json(std::string_view text) {
    T value{};
    TRY(records::read_json_text(records::type_of<T>, &value, text));
    return value;
}

// Equal in everything that the description lists.
template <class T>
[[nodiscard]] bool same_record(const T& a, const T& b) {
    return to_json(a) == to_json(b);
}
