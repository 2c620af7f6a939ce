#pragma once
#include "base/result.h"

#include <map>
#include <string>
#include <string_view>

// The form in which the program carries its data: compressed with zstd, then encrypted. Whoever has the
// program has the key as well. This protects nothing, so no secret may ever go in.
//
// What does not open gives a code as its error: "ED-1004".
using StringTable = std::map<std::string, std::string>;

[[nodiscard]] std::string pack_asset(std::string_view content);
[[nodiscard]] std::string pack_asset(const StringTable& table);

[[nodiscard]] Result<std::string> decipher_embedded_blob(std::string_view blob);
[[nodiscard]] Result<std::string> open_embedded_asset(std::string_view blob);  // a text
[[nodiscard]] Result<StringTable> decrypt_embedded_asset(std::string_view blob);
