#pragma once
#include <string>
#include <string_view>

// "%2F" becomes "/"; what is no escape stays as it is. The bytes that come out need not be UTF-8.
[[nodiscard]] std::string decode_url_escapes(std::string_view text);
