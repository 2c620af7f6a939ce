#pragma once
#include <array>
#include <optional>
#include <string>
#include <string_view>

using CipherKey = std::array<unsigned char, 32>;
using CipherNonce = std::array<unsigned char, 12>;

// AES-256-GCM: 12 bytes nonce, the text, 16 bytes tag. Two texts under one key need two nonces.
[[nodiscard]] std::string encrypt(std::string_view text, const CipherKey& key, const CipherNonce& nonce);
// None: damaged, or made with another key.
[[nodiscard]] std::optional<std::string> decrypt(std::string_view sealed, const CipherKey& key);
