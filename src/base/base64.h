#pragma once
#include <optional>
#include <string>
#include <string_view>

[[nodiscard]] std::string to_base64(std::string_view bytes);
// None: it is no Base64.
[[nodiscard]] std::optional<std::string> from_base64(std::string_view text);
