#pragma once
#include "base/record/json.h"

#include <nlohmann/json.hpp>

#include <string>
#include <vector>

// JSON values in memory. Costs two seconds a file to include: only where a tree is really walked or merged.
using Json = nlohmann::json;  // its members stand in sorted order

// Refuses what is nested deeper than any message of ours, before anything recurses into it.
[[nodiscard]] Result<Json> parse_json(std::string_view text);
[[nodiscard]] Result<Json> parse_toml(std::string_view text);

namespace records {

[[nodiscard]] Result<> read_json(const Type& type, void* value, const Json& json);
// One member alone, with the rules that it has in its record.
[[nodiscard]] Result<> read_json_member(const Field& field, void* record, const Json& json);
[[nodiscard]] Json to_tree(const Type& type, const void* value);
// As read_json, with the two things that only TOML has: inf and nan, which leave the member's default; and a
// choice without data may be an empty table, since there is no null.
[[nodiscard]] Result<> read_toml_tree(const Type& type, void* value, const Json& json, FileNotes& notes);

}

template <class T>
[[nodiscard]] Json to_json_tree(const T& value) {
    return records::to_tree(records::type_of<T>, &value);
}
template <class T>
[[nodiscard]] Result<T> from_json_tree(const Json& json) {
    T value{};
    TRY(records::read_json(records::type_of<T>, &value, json));
    return value;
}
