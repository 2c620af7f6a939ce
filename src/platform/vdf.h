#pragma once
#include "base/result.h"

#include <array>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

struct VdfEntry;

// The text format of Steam's own files: quoted strings, and lists of named values in braces.
struct VdfValue {
    bool is_dictionary = false;
    std::string text;
    std::vector<VdfEntry> entries;  // in the order of the file

    // Null: there is none. Of several the last counts.
    [[nodiscard]] const VdfValue* find(std::string_view key) const;
    [[nodiscard]] const std::string* find_text(std::string_view key) const;
};
struct VdfEntry {
    std::string key;
    VdfValue value;
};

// A dictionary with one entry: the document's name and its value.
[[nodiscard]] Result<VdfValue> parse_vdf(std::string_view text);

// What a file of Steam holds under its one name, which Steam has spelled in two ways.
[[nodiscard]] Result<VdfValue> read_vdf_dictionary(const std::filesystem::path& file,
                                                   const std::array<std::string_view, 2>& names);

}
